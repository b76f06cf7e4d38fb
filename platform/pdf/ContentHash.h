#pragma once

#include <cstddef>
#include <optional>

#include "platform/pdf/PDFObject.h"

namespace zerafin {

// The same for objects that are written the same in other documents, with all that they refer to.
// Nothing for one that refers to too much, or can't be read.
std::optional<std::size_t> contentHash(const PDFObject&);

}  // namespace zerafin
