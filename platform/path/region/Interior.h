#pragma once

#include <optional>
#include <vector>

#include "platform/path/region/LoopRows.h"

namespace zerafin::region {

// What a path covers under the even-odd rule, for many questions.
class Interior {
  public:
    explicit Interior(std::span<const PathElement>);

    bool contains(Point);

  private:
    std::vector<RangeRows::Range> ranges() const;

    std::vector<Contour> loops;
    Rect box;                                   // of all
    RangeRows columns;                          // of the loops, across the longer side of the box
    std::vector<std::optional<LoopRows>> rows;  // of each loop, when first asked for
};

}  // namespace zerafin::region
