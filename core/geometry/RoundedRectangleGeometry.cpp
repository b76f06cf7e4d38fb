/*
 * Checks a rectangle with rounded corners and describes its outline as a closed curve of eight
 * nodes, one at each end of each corner's arc.
 */
#include "core/geometry/RoundedRectangleGeometry.h"

#include <algorithm>
#include <cmath>

#include "core/geometry/Coordinates.h"

namespace zerafin {

double RoundedRectangleGeometry::maximumRadius(const Rect& bounds) {
    // Sides of 10 and 7 give floor(3.5) = 3, so the arcs at both ends of the shorter side can't
    // overlap.
    return std::floor(std::min(bounds.extentX(), bounds.extentY()) * 0.5);
}

bool RoundedRectangleGeometry::isValid() const {
    return rectIsValid(bounds, false) && isWhole(radius) && radius >= 1 &&
           radius <= maximumRadius(bounds);
}

ClosedCurve RoundedRectangleGeometry::closedCurve(std::span<const UUID> ids) const {
    const double left = bounds.minX(), right = bounds.maxX();
    const double top = bounds.minY(), bottom = bounds.maxY();
    const double r = radius, h = CurveNode::quarterCircleHandle * radius;
    // Each node has one handle, of length h towards its corner; the empty one faces the straight
    // edge.
    return {{
        {{ids[0], {right - r, top}}, {}, {h, 0}},
        {{ids[1], {right, top + r}}, {0, -h}, {}},
        {{ids[2], {right, bottom - r}}, {}, {0, h}},
        {{ids[3], {right - r, bottom}}, {h, 0}, {}},
        {{ids[4], {left + r, bottom}}, {}, {-h, 0}},
        {{ids[5], {left, bottom - r}}, {0, h}, {}},
        {{ids[6], {left, top + r}}, {}, {0, -h}},
        {{ids[7], {left + r, top}}, {-h, 0}, {}},
    }};
}

}  // namespace zerafin
