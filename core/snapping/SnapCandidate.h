#pragma once

#include <compare>
#include <optional>
#include <string>

#include "core/snapping/SnapMatch.h"

namespace zerafin {

// A way for a drag to snap, before it has won.
struct SnapCandidate {
    SnapKind kind = SnapKind::point;
    Point target;
    Point probe;  // the dragged point, without the query's offset
    Point delta;  // the offset that the drag would get
    std::string key;
    SnapAxes axes = bothAxes;
    double distance = 0;         // from the pointer's place, along the axes, as it is seen
    double spatialDistance = 0;  // the same along both axes, in the document
    bool isHeld = false;         // it was a match of the last update
    std::optional<GlyphFeature> feature;

    // Those that the drag would snap on. An adjusted offset may move the other axis too: that one
    // is no longer free to snap elsewhere.
    SnapAxes snappedAxes() const {
        if (axes == xAxis && delta.y == 0) return xAxis;
        if (axes == yAxis && delta.x == 0) return yAxis;
        return bothAxes;
    }
    // Text that comes to stand on a guide or on the grid wins over everything.
    bool isBaselineOnLine() const {
        return feature == GlyphFeature::baseline &&
               (kind == SnapKind::guide || kind == SnapKind::grid);
    }
    // The lesser one is better. Equivalent ones differ in nothing but their keys, which decide
    // then. `spatially` prefers what lies nearby among things that are equally well in line.
    std::weak_ordering ranking(const SnapCandidate&, bool spatially) const;
};

}  // namespace zerafin
