/*
 * Strokes a closed outline with a pen and, for strokes on one side, doubles the pen's width and
 * cuts away the half on the other side. The cut is either worked out as a new path or left to
 * whoever paints, as a clip. Upright rectangles need neither, being a frame between two
 * rectangles.
 */
#include "core/model/stroke/ShapeStroke.h"

namespace zerafin {

namespace {

// Covers the stroke along closed outlines and, unless it is centred, as much on the side where it
// will be cut off.
StrokeOptions uncutPen(const Path& shape, const StrokeStyle& style) {
    if (style.alignment == StrokeAlignment::center) return {.width = style.weight};
    // Half the pen falls on either side: a weight of 3 needs a pen of 6, of which 3 remain after
    // the cut.
    return {.width = style.weight * 2,
            .visibleSide = ShapeSide{shape, style.alignment == StrokeAlignment::inside}};
}

Path frame(const Rect& outer, const Rect& hole) {
    PathBuilder path;
    path.rectangle(outer);
    // A weight of 5 inside a rectangle 10 wide leaves no hole, and the outer rectangle stays
    // filled.
    if (!hole.isEmpty()) {  // the other way round
        path.move({hole.minX(), hole.minY()});
        path.line({hole.minX(), hole.maxY()});
        path.line({hole.maxX(), hole.maxY()});
        path.line({hole.maxX(), hole.minY()});
        path.close();
    }
    return path.build();
}

}  // namespace

Path dashedIfSet(const Path& path, const StrokeStyle& style) {
    if (!style.isDashed) return path;
    const double lengths[] = {style.dash, style.gap};
    return path.dashed(0, lengths);
}

Path shapeStroke(const Path& shape, const StrokeStyle& style) {
    const Path both = dashedIfSet(shape, style).stroked(uncutPen(shape, style));
    if (style.alignment == StrokeAlignment::center) return both;
    return style.alignment == StrokeAlignment::inside ? both.intersection(shape, FillRule::evenOdd)
                                                      : both.subtracting(shape, FillRule::evenOdd);
}

Path rectangleStroke(const Rect& shape, const StrokeStyle& style) {
    // Put this way round, the test also turns away a weight that is not a number.
    if (!(style.weight > 0)) return {};
    const double outside = style.alignment == StrokeAlignment::inside   ? 0
                           : style.alignment == StrokeAlignment::center ? style.weight / 2
                                                                        : style.weight;
    const double inside = style.weight - outside;
    return frame(shape.inset(-outside, -outside), shape.inset(inside, inside));
}

StrokePart shapeStrokePieces(const Path& shape, const StrokeStyle& style) {
    const StrokeOptions pen = uncutPen(shape, style);
    const Path area = dashedIfSet(shape, style).strokePieces(pen);
    StrokePart part{area, FillRule::nonZero};
    if (style.alignment == StrokeAlignment::inside) part.clip = shape;
    if (style.alignment == StrokeAlignment::outside) {
        // By the even-odd rule, a box with the shape in it shows only what is outside the shape.
        // The margin keeps the box's edge clear of the stroke.
        const Rect box = area.boundingBox().united(shape.boundingBox());
        PathBuilder surroundings;
        surroundings.rectangle(box.inset(-pen.width, -pen.width));
        surroundings.append(shape);
        part.clip = surroundings.build();
    }
    return part;
}

}  // namespace zerafin
