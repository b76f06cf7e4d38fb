#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "core/snapping/SnapMatch.h"
#include "platform/base/Geometry.h"

namespace zerafin {

// A point that others line up with, on one axis at a time.
struct AlignmentPoint {
    Point point;
    std::uint32_t object;       // its position in the list
    std::uint32_t number : 24;  // among the targets of the object
    SnapKind kind : 8;
};

// Alignment targets by each of their coordinates. Drawings are full of things in line: those with
// the very same coordinate form one line, in which the best one for a point is found at once.
class AlignmentIndex {
  public:
    explicit AlignmentIndex(std::vector<AlignmentPoint>);

    const AlignmentPoint& operator[](std::uint32_t target) const { return targets[target]; }

    // Targets sorted by their x (or y). Places run from 0 to the number of targets.
    std::size_t firstFrom(SnapAxes axis, double position) const;
    double position(SnapAxes axis, std::size_t place) const;  // infinite behind the last one
    // All targets with the same position as the one at this place, by kind, then along the line,
    // then as they were given.
    std::span<const std::uint32_t> line(SnapAxes axis, std::size_t place) const;

  private:
    // Buckets of equal width. A few targets each make both building and finding quick.
    struct Order {
        double Point::*coordinate;
        double start = 0, bucketsPerPoint = 0;
        std::vector<std::uint32_t> bucketEnds;
        std::vector<std::uint32_t> sorted;

        std::size_t bucket(double position) const;
    };
    Order sortedBy(double Point::*coordinate) const;
    const Order& order(SnapAxes axis) const { return axis == xAxis ? byX : byY; }

    std::vector<AlignmentPoint> targets;
    Order byX, byY;
};

}  // namespace zerafin
