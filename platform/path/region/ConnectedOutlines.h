#pragma once

#include <span>
#include <vector>

#include "platform/path/region/Contour.h"

namespace zerafin::region {

// For every loop of a normalised outline the one around its region: for holes the outer loop, for
// outer loops themselves.
std::vector<int> outerLoops(std::span<const Contour>);

// Splits a normalised outline into those of its separate regions, each with its holes, in their
// order.
std::vector<std::vector<PathElement>> connectedOutlines(std::span<const PathElement>);

}  // namespace zerafin::region
