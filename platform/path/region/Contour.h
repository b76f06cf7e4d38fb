#pragma once

#include <span>
#include <vector>

#include "platform/path/Segment.h"
#include "platform/path/region/BoxPairs.h"

namespace zerafin::region {

// Of an operation's extent: what is nearer than this counts as one point. Some transforms there and
// back leave smaller errors, and no shape worth drawing is as thin.
inline constexpr double relativeTolerance = 0x1p-40;

// A closed contour of an operand.
struct Contour {
    std::vector<Segment> segments;
    Rect box;  // of the control points
    int operand;
    int index;  // among all contours of both operands

    Box boxAlong(Point direction) const;
    double doubledArea() const;  // positive when it runs anticlockwise
    double roughLength() const;
    // Whether it bends one way all along and goes round once, with an area worth the name.
    bool isConvex() const;
    int windingAround(Point) const;
};

// The sides of one contour of a path, closed, as a part of the first operand.
Contour closedContour(std::span<const PathElement>, int index);

Rect boxOf(std::span<const Contour>);
Point mainDirection(std::span<const Contour>);

}  // namespace zerafin::region
