#pragma once

#include "platform/path/Path.h"
#include "platform/path/region/Regions.h"

namespace zerafin::region {

// The outline of all places whose windings around the two operands qualify.
std::vector<PathElement> regionOutline(const Path& a, const Path& b, const Membership&);

}  // namespace zerafin::region
