#pragma once

#include <span>
#include <vector>

#include "platform/path/Segment.h"

namespace zerafin::region {

// A closed contour of an operand.
struct Contour {
    std::vector<Segment> segments;
    Rect box;  // of the control points
    int operand;
    int index;  // among all contours of both operands

    double doubledArea() const;  // positive when it runs anticlockwise
    // Whether it bends one way all along and goes round once, with an area worth the name.
    bool isConvex() const;
    int windingAround(Point) const;
};

}  // namespace zerafin::region
