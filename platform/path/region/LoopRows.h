#pragma once

#include <span>
#include <utility>
#include <vector>

#include "platform/path/region/Contour.h"

namespace zerafin::region {

// Ranges of numbers, sorted into rows so that few need a look to find those around a number.
class RangeRows {
  public:
    using Range = std::pair<double, double>;  // from the lower number to the higher one

    explicit RangeRows(std::span<const Range>);

    // The places of all ranges that hold the number, and of others.
    std::span<const int> near(double number) const {
        const std::size_t row = rowAt(number);
        return std::span(members).subspan(starts[row], starts[row + 1] - starts[row]);
    }

  private:
    std::size_t rowAt(double number) const;

    double low = 0, rowsPerUnit = 0;
    std::vector<int> starts{0, 0};  // of each row in `members`
    std::vector<int> members;
};

// The sides of a loop in rows by height, so that the winding around a point takes a look at a few
// of them only, however many points ask. The loop has to stay where it is.
class LoopRows {
  public:
    explicit LoopRows(const Contour& loop);

    int windingAround(Point) const;

  private:
    std::span<const Segment> sides;
    RangeRows rows;
};

}  // namespace zerafin::region
