#include "core/model/stroke/ShapeStroke.h"

namespace zerafin {

Path dashedIfSet(const Path& path, const StrokeStyle& style) {
    if (!style.isDashed) return path;
    const double lengths[] = {style.dash, style.gap};
    return path.dashed(0, lengths);
}

StrokeOptions uncutPen(const Path& shape, const StrokeStyle& style) {
    if (style.alignment == StrokeAlignment::center) return {.width = style.weight};
    return {.width = style.weight * 2,
            .visibleSide = ShapeSide{shape, style.alignment == StrokeAlignment::inside}};
}

Path shapeStroke(const Path& shape, const StrokeStyle& style) {
    const Path both = dashedIfSet(shape, style).stroked(uncutPen(shape, style));
    if (style.alignment == StrokeAlignment::center) return both;
    return style.alignment == StrokeAlignment::inside ? both.intersection(shape, FillRule::evenOdd)
                                                      : both.subtracting(shape, FillRule::evenOdd);
}

}  // namespace zerafin
