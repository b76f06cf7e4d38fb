/*
 * Measures and hit-tests strokes from their pieces and clip, without working out the outline that
 * remains.
 */
#include "core/model/stroke/StrokePart.h"

namespace zerafin {

Rect placedBox(const Path& path, const AffineTransform& place) {
    return path.transformed(place).value_or(path).boundingBox();
}

Rect StrokePart::boundingBox(const AffineTransform& place) const {
    Rect box = Rect::null();
    for (const PlacedPath& part : area) box = box.united(part.boundingBox(place));
    // The overlap of two boxes, so it can be larger than what is visible.
    return clip ? box.intersected(placedBox(*clip, place)) : box;
}

Rect boundingBox(std::span<const StrokePart> parts, const AffineTransform& place) {
    Rect box = Rect::null();
    for (const StrokePart& part : parts) box = box.united(part.boundingBox(place));
    return box;
}

bool StrokePart::contains(Point point) const {
    // Joined first, because the windings of overlapping pieces add up under the non-zero rule.
    return joined(area).contains(point, rule) &&
           (!clip || clip->contains(point, FillRule::evenOdd));
}

}  // namespace zerafin
