/*
 * Works out the stroke of a drawing object: its outline, the parts to paint and the bounds it
 * covers. Dashes are limited before an outline is built, since a short pattern on a long path
 * would give a huge number of pieces. Outlines of texts and compound paths are looked up in a
 * cache, others are built anew. Painting can fall back to separate pieces when an outline is too
 * complex.
 */
#include "core/model/DrawingObject.h"
#include "core/model/stroke/GeometryStroke.h"
#include "core/model/stroke/KeptStrokes.h"
#include "core/model/stroke/LineStroke.h"

namespace zerafin {

// A line has a thickness of its own, which counts instead of the weight in its style.
double DrawingObject::strokeWeight() const {
    const auto* line = geometry.as<LineGeometry>();
    return line ? line->thickness : appearance.strokeStyle.weight;
}

bool DrawingObject::hasValidStrokeStyle() const {
    constexpr double maximumDashCycles = 10'000;
    const auto& style = appearance.strokeStyle;
    if (!style.isValid()) return false;
    if (!style.isDashed) return true;

    // A dash of 4 and a gap of 2 allow a length of 60'000.
    const double maximumLength = maximumDashCycles * (style.dash + style.gap);
    if (const auto* text = geometry.as<NativeText>())
        return textOutlines.find(*this)->areWithin(maximumLength, *text);
    // The control polygon is never shorter than its curve, so the estimate may refuse a little
    // early but lets no longer path through.
    double total;
    if (const auto* line = geometry.as<LineGeometry>())
        total = length(line->end.position - line->start.position);
    else if (const auto* compound = geometry.as<CompoundPath>())
        total = compound->cachedPaths().outline.controlPolygonLength();
    else
        total = geometry.path().controlPolygonLength();
    return total <= maximumLength;
}

Path DrawingObject::localStrokePath() const {
    // Too many dashes give an empty path, which also leaves strokeParts with nothing to paint.
    if (!hasValidStrokeStyle()) return {};
    const bool isKept = geometry.is<NativeText>() || geometry.is<CompoundPath>();
    return isKept ? keptStroke.find(*this)->outline()
                  : strokeOutline(geometry, appearance.strokeStyle);
}

std::vector<StrokePart> DrawingObject::strokeParts() const {
    // A text with a valid style takes its kept part as it is; everything else is one path. A
    // PathTooComplex from either leads on to the pieces below.
    try {
        if (geometry.is<NativeText>() && hasValidStrokeStyle())
            return {keptStroke.find(*this)->get()};
        return {{localStrokePath(), FillRule::evenOdd}};
    } catch (const PathTooComplex&) {
        // Painting needs no clean outline.
    }
    try {
        return strokePieces(geometry, appearance.strokeStyle);
    } catch (const PathTooComplex&) {
        return {};  // more than a million pieces
    }
}

Path DrawingObject::strokePath() const {
    // Empty as well when the transformed path has no value.
    return localStrokePath().transformed(transform.affine()).value_or(Path());
}

Point DrawingObject::lineBodyOffset() const {
    const auto* line = geometry.as<LineGeometry>();
    return line ? bodyOffset(*line, appearance.strokeStyle) : Point{};
}

std::optional<Path> DrawingObject::localSelectionPath() const {
    const auto* line = geometry.as<LineGeometry>();
    if (!line) return std::nullopt;
    StrokeStyle solid = appearance.strokeStyle;
    // Without dashes the gaps belong to the selection path too, so a dashed line is one solid
    // body.
    solid.isDashed = false;
    return lineBody(*line, solid);
}

Rect DrawingObject::visualBounds() const {
    // The null box is the start for uniting, so a missing fill adds nothing to the stroke's box.
    Rect box = Rect::null();
    if (!appearance.fill.isNone()) {
        const auto* text = geometry.as<NativeText>();
        box = text ? transform.affine().apply(text->inkBounds())
                   : placedBox(geometry.fillPath(), transform.affine());
    }
    if (!appearance.stroke.isNone()) box = box.united(strokeBox.find(*this)->box);
    // With neither fill nor stroke nothing is visible, and the plain bounds stand in.
    return box.isNull() ? bounds() : box;
}

}  // namespace zerafin
