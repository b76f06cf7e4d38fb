#pragma once

#include <span>
#include <vector>

#include "platform/path/region/Contour.h"
#include "platform/path/region/Selection.h"

namespace zerafin::region {

struct SelectedRegion {
    std::vector<Contour> contours;          // with the index of the first one that they come from
    int leastWinding = 0, mostWinding = 0;  // of the first operand, anywhere
};

// The outline of all places that the selection takes, as closed contours with the inside to their
// left: outer ones run anticlockwise, holes clockwise. They follow each other, and begin, as what
// they come from. Regions too thin to be more than a rounding error are left out.
SelectedRegion selectRegion(std::span<const Contour>, const Selection&, PathBudget&);

}  // namespace zerafin::region
