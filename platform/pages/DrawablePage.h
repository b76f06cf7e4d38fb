#pragma once

#include "platform/pdf/PDFDocument.h"

namespace zerafin {

// Whether drawing the page shows it. Nothing is drawn of one that is damaged beyond repair, or that
// could end the process.
bool canBeDrawn(const PDFPage&);

}  // namespace zerafin
