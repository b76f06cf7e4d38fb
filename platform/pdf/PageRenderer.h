#pragma once

#include "platform/draw/Bitmap.h"
#include "platform/pdf/PDFDocument.h"

namespace zerafin {

// Draws a page in its default user space, cut at its crop box, without annotations and without
// paper. A page that can't be drawn leaves nothing.
void renderPage(const PDFPage&, Bitmap&);

}  // namespace zerafin
