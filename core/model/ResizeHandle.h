#pragma once

#include <array>
#include <optional>

#include "core/model/TransformOrigin.h"
#include "platform/base/Geometry.h"
#include "platform/base/UUID.h"

namespace zerafin {

// What can be dragged at the box of a selection or an artboard.
enum class ResizeHandle { topLeft, top, topRight, right, bottomRight, bottom, bottomLeft, left };

inline constexpr std::array allResizeHandles{
    ResizeHandle::topLeft,     ResizeHandle::top,    ResizeHandle::topRight,   ResizeHandle::right,
    ResizeHandle::bottomRight, ResizeHandle::bottom, ResizeHandle::bottomLeft, ResizeHandle::left,
};

// From the centre of the box: -1, 0 or 1 each way, y down.
Point fraction(ResizeHandle);
Point position(ResizeHandle, const Rect& box);

// The point that stays while a handle is dragged, as a fraction of the box, and the signed way from
// it to the handle. The size grows by the way dragged over the span; an axis with span 0 doesn't
// change.
struct ResizeAnchor {
    Point anchor, span;

    bool operator==(const ResizeAnchor&) const = default;
};
ResizeAnchor resizeAnchorFraction(ResizeHandle, std::optional<TransformOrigin>, bool fromCenter);

struct ArtboardResizeTarget {
    UUID artboardID;
    ResizeHandle handle;

    bool operator==(const ArtboardResizeTarget&) const = default;
};

}  // namespace zerafin
