#pragma once

#include "core/model/ResizeHandle.h"
#include "core/session/placing/FrameMapping.h"
#include "core/snapping/SnapSettings.h"
#include "platform/base/Geometry.h"

namespace zerafin {

// How a box follows one of its handles. All boxes are in the space that the resize happens in.
struct BoxResize {
    ResizeHandle handle;
    TransformOrigin origin = TransformOrigin::topLeft;
    bool fromCenter = false;
    bool keepsAspect = false;
    bool wholePixels = false;
    bool anySize = false;  // of the side that follows in proportion; otherwise at least 1
    ResizableSides sides;  // where one stays, the other is free
    Rect start;

    ResizeAnchor anchor() const;

    // The box when the handle has been dragged so far. It never gets smaller than 1, or than it was
    // at the start.
    Rect resized(Point offset) const;
    // The same with the size at the nearest levels of a scale.
    Rect snapped(const Rect& proposed, const ScaleSnapSettings&) const;

    // With kept proportions, an offset whose one coordinate has changed takes the other along.
    Point followingAspect(Point offset, Point change) const;

  private:
    bool isProportional() const;
    bool isCorner() const;
    // The sides that can tell the size of a box with kept proportions. By its thin side, the corner
    // of a divider would make it enormous.
    ResizableSides leadingSides() const;
    bool widthLeads(Size wanted) const;
    Rect placed(double width, double height) const;
};

}  // namespace zerafin
