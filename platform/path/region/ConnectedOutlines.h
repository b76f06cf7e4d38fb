#pragma once

#include <span>
#include <vector>

#include "platform/path/Path.h"

namespace zerafin::region {

// Splits a normalised outline into those of its separate regions, each with its holes, in their
// order.
std::vector<std::vector<PathElement>> connectedOutlines(std::span<const PathElement>);

}  // namespace zerafin::region
