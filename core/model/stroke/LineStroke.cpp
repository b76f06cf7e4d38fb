/*
 * Derives a line's whole placement from one number, how much of its thickness lies against the
 * normal, so that the plain body and the middle used for dashes agree.
 */
#include "core/model/stroke/LineStroke.h"

#include <cmath>
#include <utility>

#include "core/model/stroke/ShapeStroke.h"

namespace zerafin {

// The part of a line's thickness that lies against its normal.
static double thicknessAgainstNormal(const LineGeometry& line, const StrokeStyle& style) {
    // Rounded down, so a thickness of 3 puts 1 against the normal and 2 along it, and the middle
    // moves by 1.5 - 1 = 0.5.
    if (style.usesLegacyLinePlacement) return std::floor(line.thickness / 2);
    if (style.alignment == StrokeAlignment::center) return line.thickness / 2;
    return style.alignment == StrokeAlignment::outside ? line.thickness : 0;
}

Point bodyOffset(const LineGeometry& line, const StrokeStyle& style) {
    return line.normal() * (line.thickness / 2 - thicknessAgainstNormal(line, style));
}

Path lineMiddle(const LineGeometry& line, const StrokeStyle& style) {
    if (line.normal() == Point{}) return {};  // no length
    Point first = line.start.position, second = line.end.position;
    // The shift comes from the line's own normal, so swapping the ends changes where dashes begin
    // but not the side.
    if (second.x < first.x || (second.x == first.x && second.y < first.y)) std::swap(first, second);
    const Point shift = bodyOffset(line, style);
    PathBuilder middle;
    middle.move(first + shift);
    middle.line(second + shift);
    return dashedIfSet(middle.build(), style);
}

Path lineBody(const LineGeometry& line, const StrokeStyle& style) {
    if (style.usesLegacyLinePlacement && !style.isDashed) return line.path();
    if (!style.isDashed) return line.strip(thicknessAgainstNormal(line, style));
    return lineMiddle(line, style).stroked({.width = line.thickness});
}

}  // namespace zerafin
