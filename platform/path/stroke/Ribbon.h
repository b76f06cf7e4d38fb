#pragma once

#include <optional>
#include <vector>

#include "platform/path/Segment.h"

namespace zerafin {

// How a pen of some radius rounds a corner, on the side where a gap opens.
struct Corner {
    Point before, after;  // unit directions
    Point tip, inner;     // where the outer and the inner edges meet when they go on straight
    // The outer edge round the corner. Empty for a miter, which goes by way of the tip.
    std::vector<Segment> edge;
};

// The band that a pen leaves along sides that keep to about one direction. As one piece they spare
// the union thousands of overlapping ones where a line has many points.
class Ribbon {
  public:
    bool isEmpty() const { return left.empty(); }

    // Lengthens the band by a smooth stretch, given by its edges and its directions at both ends.
    // False when it turns too far from the band's beginning.
    bool extend(const Segment& leftEdge, const Segment& rightEdge, Point startDirection,
                Point endDirection);

    // Goes round a corner to a straight stretch of the given length, which has to follow. False
    // when the directions or the inner edges don't allow it.
    bool bend(const Corner&, double nextLength);

    // The outline, anticlockwise; the ribbon is empty afterwards.
    std::vector<Segment> takeOutline();

  private:
    bool keepsDirection(Point direction) const { return dot(direction, firstDirection) > 0.77; }

    std::vector<Segment> left, right;
    Point firstDirection;
    // After a corner: where the next stretch begins.
    std::optional<std::pair<Point, Point>> nextStart;
};

}  // namespace zerafin
