/*
 * Works out the stroke of a geometry by kind. Lines get their body directly, closed shapes go
 * through closedStroke, and compound paths have both sorts of part and their open contours united
 * into one even-odd path. Outlines that take long are made through findOrMakeStroke, and
 * knownStrokeOutline asks the same memory without making anything. strokePieces goes another way:
 * it gathers overlapping pieces for painting and never unites them.
 */
#include "core/model/stroke/GeometryStroke.h"

#include <span>
#include <utility>

#include "core/model/stroke/KnownStrokes.h"
#include "core/model/stroke/LineStroke.h"
#include "core/model/stroke/ShapeStroke.h"
#include "platform/draw/Rectangles.h"

namespace zerafin {

namespace {

Path closedStroke(const Path& shape, const StrokeStyle& style) {
    if (shape.isEmpty()) return {};
    // An undashed rectangle is quick to stroke, so it is neither looked up nor stored. One without
    // an area takes the general way.
    if (const auto rectangle = tracedRectangle(shape);
        rectangle && !rectangle->isEmpty() && !style.isDashed)
        return rectangleStroke(*rectangle, style);
    return findOrMakeStroke({shape, style, {}}, [&] { return shapeStroke(shape, style); });
}

// Half by half, so that nothing is gone through once for every other part.
Path unitedParts(std::span<const Path> parts) {
    if (parts.size() <= 1) return parts.empty() ? Path() : parts[0];
    // Five parts are split into two and three, and the three into one and two.
    const std::size_t half = parts.size() / 2;
    return unitedParts(parts.first(half))
        .united(unitedParts(parts.subspan(half)), FillRule::evenOdd);
}

Path makeCompoundStroke(const CompoundPath& compound, const StrokeStyle& style) {
    std::vector<Path> parts;
    // Parts without a stroke are dropped here, so that they cost no union.
    const auto add = [&](Path part) {
        if (!part.isEmpty()) parts.push_back(std::move(part));
    };
    add(closedStroke(compound.cachedPaths().fill, style));
    for (const auto& contour : compound.openContours)  // always centred: they have no inside
        if (contour.nodes.size() > 1)
            add(dashedIfSet(contour.path(), style).stroked({.width = style.weight}));
    for (const auto& line : compound.lines) add(lineBody(line, style));
    // The parts may overlap, and the result is filled by the even-odd rule. If they were only
    // appended, each double overlap would become a hole.
    return unitedParts(parts);
}

// The thicknesses belong to the source because neither the outline nor the style holds them. Two
// compounds that differ only in a line of 4 or 6 would otherwise count as equal.
StrokeSource strokeSource(const CompoundPath& compound, const StrokeStyle& style) {
    StrokeSource source{compound.cachedPaths().outline, style, {}};
    for (const LineGeometry& line : compound.lines) source.thicknesses.push_back(line.thickness);
    return source;
}

Path compoundStroke(const CompoundPath& compound, const StrokeStyle& style) {
    // With closed contours alone the fill is all there is to stroke, so the result is remembered
    // as that of a plain shape.
    if (compound.openContours.empty() && compound.lines.empty())
        return closedStroke(compound.cachedPaths().fill, style);
    return findOrMakeStroke(strokeSource(compound, style),
                            [&] { return makeCompoundStroke(compound, style); });
}

}  // namespace

Path strokeOutline(const DrawingGeometry& geometry, const StrokeStyle& style) {
    if (const auto* line = geometry.as<LineGeometry>()) return lineBody(*line, style);
    if (const auto* compound = geometry.as<CompoundPath>()) return compoundStroke(*compound, style);
    return closedStroke(geometry.path(), style);
}

// Must build its source just as the making functions do, or their strokes aren't found. Undashed
// rectangles aren't stored by closedStroke, so callers need another way when nothing comes back.
std::optional<Path> knownStrokeOutline(const DrawingGeometry& geometry, const StrokeStyle& style) {
    if (geometry.is<LineGeometry>()) return std::nullopt;
    const auto* compound = geometry.as<CompoundPath>();
    return findStroke(compound ? strokeSource(*compound, style)
                               : StrokeSource{geometry.path(), style, {}});
}

std::vector<StrokePart> strokePieces(const DrawingGeometry& geometry, const StrokeStyle& style) {
    const auto* line = geometry.as<LineGeometry>();
    const auto* compound = geometry.as<CompoundPath>();
    // A line has no closed part, so its shape stays empty and only its middle is drawn below.
    const Path shape = line ? Path() : compound ? compound->cachedPaths().fill : geometry.path();
    std::vector<StrokePart> parts;
    PathBuilder whole;  // all that isn't cut off
    const auto addPen = [&](const Path& path, double width) {
        whole.append(path.strokePieces({.width = width}));
    };

    if (!shape.isEmpty()) {
        StrokePart closed = shapeStrokePieces(shape, style);
        // A clip holds for its whole part, so a clipped stroke can't be put together with the open
        // contours and lines, which mustn't be cut.
        if (closed.clip)
            parts.push_back(std::move(closed));
        else
            whole.append(closed.area[0].path);
    }
    if (line) addPen(lineMiddle(*line, style), line->thickness);
    if (compound) {
        for (const auto& contour : compound->openContours)
            if (contour.nodes.size() > 1) addPen(dashedIfSet(contour.path(), style), style.weight);
        for (const auto& part : compound->lines) addPen(lineMiddle(part, style), part.thickness);
    }
    // By the non-zero rule, pieces that overlap and run the same way stay filled, which spares
    // uniting them.
    if (!whole.isEmpty()) parts.push_back({whole.build(), FillRule::nonZero});
    return parts;
}

}  // namespace zerafin
