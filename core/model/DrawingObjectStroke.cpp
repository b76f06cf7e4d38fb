#include <cmath>

#include "core/model/DrawingObject.h"

namespace zerafin {

namespace {

// No less than the length of the path, and quickly found.
double controlPolygonLength(const Path& path) {
    double total = 0;
    Point start, current;
    const auto goTo = [&](Point next) {
        total += length(next - current);
        current = next;
    };
    for (const auto& element : path.elements()) {
        if (element.kind == PathElement::move)
            start = current = element.points[0];
        else if (element.kind == PathElement::close)
            goTo(start);
        else
            for (int i = 0; i < element.pointCount(); ++i) goTo(element.points[i]);
    }
    return total;
}

Path dashedIfSet(const Path& path, const StrokeStyle& style) {
    if (!style.isDashed) return path;
    const double lengths[] = {style.dash, style.gap};
    return path.dashed(0, lengths);
}

Path band(const Path& path, double width) {
    return path.stroked({.width = width});
}

// The stroke along closed outlines.
Path clippedBand(const Path& shape, const StrokeStyle& style) {
    if (shape.isEmpty()) return {};
    const Path outline = dashedIfSet(shape, style);
    if (style.alignment == StrokeAlignment::center) return band(outline, style.weight);
    const Path both = band(outline, style.weight * 2);
    return style.alignment == StrokeAlignment::inside ? both.intersection(shape, FillRule::evenOdd)
                                                      : both.subtracting(shape, FillRule::evenOdd);
}

// What a line covers, whichever end comes first.
Path lineBody(const LineGeometry& line, const StrokeStyle& style) {
    if (style.usesLegacyLinePlacement && !style.isDashed) return line.path();
    const Point normal = line.normal();
    if (normal == Point{}) return {};

    const double thickness = line.thickness;
    double shift = 0;  // along the normal
    if (style.usesLegacyLinePlacement)
        shift = (thickness - 2 * std::floor(thickness / 2)) / 2;
    else if (style.alignment == StrokeAlignment::inside)
        shift = thickness / 2;
    else if (style.alignment == StrokeAlignment::outside)
        shift = -thickness / 2;

    // Dashes begin at the left end, or at the upper one.
    Point first = line.start.position, second = line.end.position;
    if (second.x < first.x || (second.x == first.x && second.y < first.y)) std::swap(first, second);
    PathBuilder center;
    center.move(first + normal * shift);
    center.line(second + normal * shift);
    return band(dashedIfSet(center.build(), style), thickness);
}

Path compoundStroke(const CompoundPath& compound, const StrokeStyle& style) {
    Path result = clippedBand(compound.cachedPaths().fill, style);
    const auto add = [&](const Path& piece) {
        if (result.isEmpty())
            result = piece;
        else if (!piece.isEmpty())
            result = result.united(piece, FillRule::evenOdd);
    };
    for (const auto& contour : compound.openContours)  // always centred: they have no inside
        if (contour.nodes.size() > 1) add(band(dashedIfSet(contour.path(), style), style.weight));
    for (const auto& line : compound.lines) add(lineBody(line, style));
    return result;
}

}  // namespace

double DrawingObject::strokeWeight() const {
    const auto* line = geometry.as<LineGeometry>();
    return line ? line->thickness : appearance.strokeStyle.weight;
}

bool DrawingObject::hasValidStrokeStyle() const {
    constexpr double maximumDashCycles = 10'000;
    const auto& style = appearance.strokeStyle;
    if (!style.isValid()) return false;
    if (!style.isDashed) return true;

    double total;
    if (const auto* line = geometry.as<LineGeometry>())
        total = length(line->end.position - line->start.position);
    else if (const auto* compound = geometry.as<CompoundPath>())
        total = controlPolygonLength(compound->cachedPaths().outline);
    else
        total = controlPolygonLength(geometry.path());
    return total / (style.dash + style.gap) <= maximumDashCycles;
}

Path DrawingObject::localStrokePath() const {
    if (!hasValidStrokeStyle()) return {};
    const auto& style = appearance.strokeStyle;
    if (const auto* line = geometry.as<LineGeometry>()) return lineBody(*line, style);
    if (const auto* compound = geometry.as<CompoundPath>()) return compoundStroke(*compound, style);
    return clippedBand(geometry.path(), style);
}

Path DrawingObject::strokePath() const {
    return localStrokePath().transformed(transform.affine()).value_or(Path());
}

std::optional<Path> DrawingObject::localSelectionPath() const {
    const auto* line = geometry.as<LineGeometry>();
    if (!line) return std::nullopt;
    StrokeStyle solid = appearance.strokeStyle;
    solid.isDashed = false;
    return lineBody(*line, solid);
}

Rect DrawingObject::visualBounds() const {
    Rect box = Rect::null();
    if (const auto* text = geometry.as<NativeText>(); text && !appearance.fill.isNone()) {
        box = transform.affine().apply(text->inkBounds());
    } else if (!appearance.fill.isNone()) {
        const Path fill = geometry.fillPath();
        box = fill.transformed(transform.affine()).value_or(fill).boundingBox();
    }
    if (!appearance.stroke.isNone()) box = box.united(strokePath().boundingBox());
    return box.isNull() ? bounds() : box;
}

}  // namespace zerafin
