#pragma once

#include <cstddef>

#include "platform/pdf/PDFDocument.h"

namespace zerafin {

// What a document keeps from drawing its pages, in bytes: fonts above all. The decoded pictures of
// all documents have a limit of their own and don't count. Waits while another thread draws.
std::size_t bytesForDrawing(const PDFDocument&);

}  // namespace zerafin
