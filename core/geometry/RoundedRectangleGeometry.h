#pragma once

#include <span>
#include <tuple>

#include "core/geometry/CurveNode.h"
#include "platform/base/Geometry.h"
#include "platform/json/Coding.h"

namespace zerafin {

struct RoundedRectangleGeometry {
    Rect bounds;
    double radius = 1;  // whole, at most half the shorter side

    static constexpr auto fields() {
        return std::tuple{json::field("bounds", &RoundedRectangleGeometry::bounds),
                          json::field("radius", &RoundedRectangleGeometry::radius)};
    }

    // The largest whole radius that fits.
    static double maximumRadius(const Rect& bounds);

    bool isValid() const;
    // Two nodes a corner, clockwise from the end of the top edge. Takes eight ids.
    ClosedCurve closedCurve(std::span<const UUID> vertexIDs) const;

    bool operator==(const RoundedRectangleGeometry&) const = default;
};

}  // namespace zerafin
