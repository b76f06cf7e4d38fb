#pragma once

#include <span>
#include <vector>

#include "platform/path/region/Contour.h"
#include "platform/path/region/Selection.h"
#include "platform/path/region/WorkLimit.h"

namespace zerafin::region {

struct SelectedContour {
    std::vector<Segment> segments;
    int index;  // of the first contour that it comes from
};

// The outline of all places that the selection takes, as closed contours with the inside to their
// left: outer ones run anticlockwise, holes clockwise. They follow each other, and begin, as what
// they come from.
std::vector<SelectedContour> selectRegion(std::span<const Contour>, const Selection&, WorkLimit&);

}  // namespace zerafin::region
