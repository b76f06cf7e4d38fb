#pragma once

#include <functional>
#include <optional>

#include "core/model/ResizeHandle.h"
#include "platform/base/Geometry.h"

namespace zerafin {

// A resize in progress. Not only the handle snaps then: the whole dragged edge does.
struct ResizeSnapContext {
    ResizeHandle handle = ResizeHandle::right;
    Rect bounds;                         // the box so far, in the local space of what is resized
    AffineTransform transform;           // from there to the document
    std::function<Rect(Point)> resized;  // the box when the handle is dragged on by a local offset

    bool isCorner() const;
    // None for the handle of a corner.
    std::optional<Rect> edgeBounds() const;
    // The point of the dragged edge that the resize can carry exactly onto the given one, if it
    // lies within the tolerance.
    std::optional<Point> edgeTarget(Point, double tolerance) const;

    // In the document. (0, 0) for the handle of a corner.
    Point edgeDirection() const;    // along the dragged edge
    Point handleDirection() const;  // the way it moves
};

}  // namespace zerafin
