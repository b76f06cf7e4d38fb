#pragma once

#include <optional>

#include "core/model/ResizeHandle.h"
#include "core/snapping/SnapSettings.h"
#include "platform/base/Geometry.h"

namespace zerafin {

// Straight paths have no extent across, and lines only a thickness: a selection with nothing else
// can't be resized there, and a repeat not by a side that is next to nothing.
struct ResizableSides {
    bool width = true, height = true;
};

enum class BoxSide { width, height };

// The one that changes more, by its factors.
BoxSide moreChangedSide(Size scale);

// The sizes that a selection can take.
struct ResizeRules {
    bool isRepeat = false;     // a circular repeat stays round, whatever is asked for
    bool anySize = false;      // exactly as large as asked for; otherwise at least 1 × 1
    bool wholePixels = false;  // whole numbers only
    bool wholePlace = false;   // moves by whole numbers only
    ResizableSides sides;

    bool keepsAspect(bool wanted) const {
        return isRepeat || (wanted && sides.width && sides.height);
    }
    // What a box becomes when it gets a wanted size as nearly as possible. A fraction of it stays
    // in its place. With kept proportions, one side leads and the other one follows. On demand,
    // whole sides that grow about their middle stay even or odd, which keeps their edges whole.
    Rect resized(const Rect& box, Size wanted, Point fixed, std::optional<BoxSide> leading,
                 bool keepsParity = false) const;
};

// How a box follows one of its handles. All boxes are in the space that the resize happens in.
struct BoxResize {
    ResizeHandle handle;
    TransformOrigin origin = TransformOrigin::topLeft;
    bool fromCenter = false;
    bool keepsAspect = false;
    ResizeRules rules;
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
    // The sides that can tell the size of a box with kept proportions. By its thin side, the corner
    // of a divider would make it enormous.
    ResizableSides leadingSides() const;
    std::optional<BoxSide> leadingSide(Size wanted) const;
};

}  // namespace zerafin
