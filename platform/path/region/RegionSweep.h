#pragma once

#include <vector>

#include "platform/path/region/PlanarGraph.h"

namespace zerafin::region {

// An edge of the result's outline, in the direction that has the inside to its left.
struct Side {
    int edge;
    bool forward;  // from the edge's start to its end
};

// Closed loops. Outer ones run anticlockwise, holes clockwise. Regions that touch in a vertex have
// a loop each, and a hole that touches its outer contour is part of that contour's loop.
struct Outline {
    std::vector<std::vector<Side>> loops;
    int leastWinding = 0, mostWinding = 0;  // of the first operand, anywhere
};
Outline findOutline(const PlanarGraph&, const Selection&);

}  // namespace zerafin::region
