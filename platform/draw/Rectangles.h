#pragma once

#include <optional>

#include "platform/path/Path.h"

namespace zerafin {

// The upright rectangle that a path traces, in whatever direction, and nothing else.
std::optional<Rect> tracedRectangle(const Path&);

}  // namespace zerafin
