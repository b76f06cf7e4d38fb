#pragma once

#include <cstddef>
#include <optional>

#include "core/geometry/CompoundPath.h"

namespace zerafin {

// A point on an outline where a node can be inserted.
struct SegmentPlace {
    bool isClosed = false;  // which of the two lists the contour is in
    std::size_t contour = 0;
    std::size_t segment = 0;  // by the node where it begins
    double t = 0;             // from 0 to 1 on the segment
    double distance = 0;

    // Returns the id of the new vertex.
    UUID insertNode(CompoundPath&) const;
};

// The place nearest to a point, as the placed outline is seen. Nothing when it is further away than
// the given distance, or at an end of its segment.
std::optional<SegmentPlace> nearestSegmentPlace(const CompoundPath&, const AffineTransform&, Point,
                                                double within);

}  // namespace zerafin
