#pragma once

#include "inspection/ScanState.h"
#include "platform/pdf/ContentScanner.h"
#include "platform/pdf/PDFDocument.h"

namespace zerafin::PDFInspector {

// A page's resources and all that it draws, forms included.
void scanPage(const PDFPage&, ScanState&);
// The same of a form that other content draws.
void scanForm(const PDFObject& form, const ContentStream& enclosing, ScanState&);

}  // namespace zerafin::PDFInspector
