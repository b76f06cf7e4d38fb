#pragma once

#include "inspection/ScanState.h"
#include "platform/pdf/PDFDocument.h"

namespace zerafin::PDFInspector {

// A page's resources and all that it draws, forms included.
void scanPage(const PDFPage&, ScanState&);

}  // namespace zerafin::PDFInspector
