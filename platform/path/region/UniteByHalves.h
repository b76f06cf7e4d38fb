#pragma once

#include <optional>
#include <span>
#include <vector>

#include "platform/path/region/Contour.h"

namespace zerafin::region {

// Whether each contour covers what it winds around, or windings add up and may cancel.
enum class Windings { separate, summed };

// Contours of the first operand that cover the same under the non-zero rule, for those that lie
// upon each other in many layers. To find all their crossings would take time with the square of
// their number, though hardly any is left to be seen. So one half is united, then the other one,
// and then the two.
//
// Nothing when there are few layers, or when windings cancel. Otherwise outlines run anticlockwise.
std::optional<std::vector<Contour>> uniteByHalves(std::span<const Contour>, bool isClockwise,
                                                  Windings, PathBudget&);

}  // namespace zerafin::region
