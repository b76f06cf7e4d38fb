#pragma once

#include <vector>

#include "platform/path/region/PlanarGraph.h"

namespace zerafin::region {

// An edge of the result's outline, in the direction that has the inside to its left.
struct Side {
    int edge;
    bool forward;  // from the edge's start to its end
};

// The outline as closed loops. Outer ones run anticlockwise, holes clockwise. Regions that touch in
// a vertex have a loop each, and a hole that touches its outer contour is part of that contour's
// loop.
std::vector<std::vector<Side>> findOutline(const PlanarGraph&, const Selection&);

}  // namespace zerafin::region
