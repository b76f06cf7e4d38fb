#pragma once

#include <functional>
#include <vector>

#include "platform/path/region/PlanarGraph.h"

namespace zerafin::region {

// Whether a place with these windings belongs to the result: the fill rule and the operation in
// one.
using Membership = std::function<bool(const Winding&)>;

// An edge of the result's outline, in the direction that has the inside to its left.
struct Side {
    int edge;
    bool forward;  // from the edge's start to its end
};

// The outline as closed loops. Outer ones run anticlockwise, holes clockwise. Regions that touch in
// a vertex have a loop each, and a hole that touches its outer contour is part of that contour's
// loop.
std::vector<std::vector<Side>> findOutline(const PlanarGraph&, const Membership&);

}  // namespace zerafin::region
