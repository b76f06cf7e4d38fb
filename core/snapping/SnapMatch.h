#pragma once

#include <optional>
#include <string>
#include <vector>

#include "core/snapping/SnapSettings.h"
#include "core/text/GlyphSnapGeometry.h"
#include "platform/base/Geometry.h"

namespace zerafin {

// A set of axes, one bit for each.
enum SnapAxes : int { noAxis = 0, xAxis = 1, yAxis = 2, bothAxes = 3 };

constexpr SnapAxes operator&(SnapAxes a, SnapAxes b) {
    return static_cast<SnapAxes>(static_cast<int>(a) & static_cast<int>(b));
}

// What a dragged point snapped to, on one axis or on both.
struct SnapMatch {
    SnapKind kind = SnapKind::point;
    Point target;
    Point actual;     // where the point lands; rounding may keep it off the target
    std::string key;  // names the target for as long as the drag lasts
    SnapAxes axes = bothAxes;
    double residual = 0;  // from `actual` to the target, along the axes
    std::optional<GlyphFeature> feature;
    bool tied = false;  // another target was just as near

    bool operator==(const SnapMatch&) const = default;
};

struct SnapResult {
    std::vector<SnapMatch> matches;  // at most two, the better one first
    Point offset;                    // to add to the dragged points; (0, 0) without a match

    bool operator==(const SnapResult&) const = default;
};

}  // namespace zerafin
