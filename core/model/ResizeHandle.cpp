/*
 * Places the eight handles on a box and finds the point that stays while one is dragged.
 * Everything follows from a handle's direction.
 */
#include "core/model/ResizeHandle.h"

namespace zerafin {

Point fraction(ResizeHandle handle) {
    // In the order of the enum, whose value is the index.
    constexpr Point directions[] = {{-1, -1}, {0, -1}, {1, -1}, {1, 0},
                                    {1, 1},   {0, 1},  {-1, 1}, {-1, 0}};
    return directions[static_cast<int>(handle)];
}

Point position(ResizeHandle handle, const Rect& box) {
    const Point direction = fraction(handle);
    return {box.midX() + box.extentX() * direction.x * 0.5,
            box.midY() + box.extentY() * direction.y * 0.5};
}

ResizeAnchor resizeAnchorFraction(ResizeHandle handle, std::optional<TransformOrigin> origin,
                                  bool fromCenter) {
    const Point direction = fraction(handle);
    // From -1 to 1 into 0 to 1: the top handle, {0, -1}, is at {0.5, 0} and its opposite at {0.5,
    // 1}.
    const Point own{(direction.x + 1) / 2, (direction.y + 1) / 2}, opposite{1 - own.x, 1 - own.y};

    Point anchor = opposite;
    if (fromCenter) {
        anchor = {0.5, 0.5};
    } else if (origin) {
        // An origin on the dragged side can't stay: the opposite side does.
        anchor = fraction(*origin);
        if (direction.x != 0 && anchor.x == own.x) anchor.x = opposite.x;
        if (direction.y != 0 && anchor.y == own.y) anchor.y = opposite.y;
    }
    // Without a direction the span is 0 even if the anchor is elsewhere, so dragging the right
    // handle leaves the height alone.
    return {anchor,
            {direction.x == 0 ? 0 : own.x - anchor.x, direction.y == 0 ? 0 : own.y - anchor.y}};
}

}  // namespace zerafin
