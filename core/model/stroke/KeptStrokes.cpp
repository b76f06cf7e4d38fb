/*
 * Fills an object's three memories of its stroke. Each constructor copies what its result depends
 * on, so that belongTo can tell later whether the result still fits the object. StrokeBox takes
 * the cheapest way that gives the box, KeptStroke makes the stroke itself, and TextOutlines
 * measures a text once at its natural size. A stroke that is too complex is remembered as a
 * missing one.
 */
#include "core/model/stroke/KeptStrokes.h"

#include <algorithm>
#include <limits>

#include "core/model/stroke/GeometryStroke.h"
#include "core/model/stroke/LetterStrokes.h"

namespace zerafin {

// The box starts as null and stays so when the style isn't valid or the stroke is too complex.
DrawingObject::StrokeBox::StrokeBox(const DrawingObject& object)
    : geometry(object.geometry),
      style(object.appearance.strokeStyle),
      transform(object.transform),
      box(Rect::null()) {
    if (!object.hasValidStrokeStyle()) return;
    try {
        measure(object);
    } catch (const PathTooComplex&) {
        // Then it isn't drawn either.
    }
}

void DrawingObject::StrokeBox::measure(const DrawingObject& object) {
    const AffineTransform place = transform.affine();
    if (geometry.is<NativeText>()) {
        box = boundingBox(object.strokeParts(), place);
        return;
    }
    const bool isCutOff = style.alignment != StrokeAlignment::center;
    const bool isShape = !geometry.is<LineGeometry>() && !geometry.is<CompoundPath>();
    // Such a stroke touches the shape's outline from within, so the shape's own box will do.
    // Compound paths are left out, since their open contours are centered and reach further.
    if (isShape && !style.isDashed && style.alignment == StrokeAlignment::inside) {
        box = placedBox(geometry.path(), place);
        return;
    }
    if (const auto known = knownStrokeOutline(geometry, style)) {
        box = placedBox(*known, place);
        return;
    }
    // Where dashes are cut off, only the outline tells how far they reach.
    box = boundingBox(
        style.isDashed && isCutOff ? object.strokeParts() : strokePieces(geometry, style), place);
}

DrawingObject::KeptStroke::KeptStroke(const DrawingObject& object)
    : geometry(object.geometry), style(object.appearance.strokeStyle) {
    try {
        // A text's stroke is a list of placed paths that may overlap, hence the non-zero rule. The
        // other outlines are already united and need the even-odd one.
        if (const auto* text = geometry.as<NativeText>())
            stroke.emplace(letterStrokes(*text, style), FillRule::nonZero);
        else
            stroke.emplace(strokeOutline(geometry, style), FillRule::evenOdd);
    } catch (const PathTooComplex&) {
    }
}

const StrokePart& DrawingObject::KeptStroke::get() const {
    // Throws each time without trying the stroke again.
    if (!stroke) throw PathTooComplex();
    return *stroke;
}

Path DrawingObject::KeptStroke::outline() const {
    if (!geometry.is<NativeText>()) return get().area[0].path;
    // Uniting a text's strokes takes long and painting doesn't need it, so it waits for the first
    // call. The flag lets several threads share the object: one does the work and the others wait
    // for it.
    std::call_once(lettersCleaned, [&] { clean.emplace([&] { return united(get().area); }); });
    return clean->path();
}

// The object must hold a text, since the pointers aren't checked.
DrawingObject::TextOutlines::TextOutlines(const DrawingObject& object)
    : runs(object.geometry.as<NativeText>()->runs),
      size(object.geometry.as<NativeText>()->layoutSize()),
      length(NativeText{{0, 0, size.width, size.height}, runs}.outlineLength(
          std::numeric_limits<double>::infinity())) {}

// Where the axes are stretched differently, only measuring may tell.
bool DrawingObject::TextOutlines::areWithin(double limit, const NativeText& text) const {
    // A stretched outline is at least `least` and at most `most` times as long. With a length of
    // 100, stretched by 2 and 1, it lies between 100 and 200: a limit of 250 holds and one of 90
    // fails at once, while 150 needs measuring.
    const auto [least, most] =
        std::minmax({text.bounds.extentX() / size.width, text.bounds.extentY() / size.height});
    return length * most <= limit ||
           (length * least <= limit && text.outlineLength(limit) <= limit);
}

}  // namespace zerafin
