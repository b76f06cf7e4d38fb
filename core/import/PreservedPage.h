#pragma once

#include <optional>

#include "core/model/PreservedPDF.h"

namespace zerafin {

// The page as a document of its own that looks the same, upright and without annotations. Nothing
// when it is too large, or when drawing it gives another picture than drawing the source.
std::optional<PreservedPDF> preservedPage(const PDFPage&, Size artboardSize);

}  // namespace zerafin
