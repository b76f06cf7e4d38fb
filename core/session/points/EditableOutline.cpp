/*
 * Gives the geometries of a drawing one common form, a compound path of contours and lines with
 * editable nodes, and puts edited outlines back into objects. The lookups of vertices start from
 * editableCurveNodes(), and so does curveEditableObject(), which also turns a line into a stroked
 * open curve. On the way back, objectWithCompound() picks the simplest geometry and withOutline()
 * swaps it in and adjusts the gradients. Shapes that store no vertex ids take them from the
 * editing state, so the same state has to be passed for ids to stay the same between calls.
 */
#include "core/session/points/EditableOutline.h"

#include <tuple>
#include <utility>

namespace zerafin {

namespace {

CompoundPath closed(ClosedCurve curve) {
    return {.contours = {std::move(curve)}};
}

// The nodes get an anchor and no handles, so the sides between them are straight.
CompoundPath cornersOf(std::span<const PathVertex> vertices) {
    std::vector<CurveNode> nodes;
    nodes.reserve(vertices.size());
    for (const auto& vertex : vertices) nodes.push_back({.anchor = vertex});
    return closed({std::move(nodes)});
}

}  // namespace

std::optional<CompoundPath> editableCurveNodes(const DrawingObject& object,
                                               const PointEditingState& state) {
    const DrawingGeometry& geometry = object.geometry;
    const auto& ids = state.primitiveVertexIDs;
    if (const auto* compound = geometry.as<CompoundPath>()) return *compound;
    if (const auto* curve = geometry.as<ClosedCurve>()) return closed(*curve);
    // A line stays a line here and has no curve nodes, just two ends. Callers that need segments
    // to bend use curveEditableObject().
    if (const auto* line = geometry.as<LineGeometry>()) return CompoundPath{.lines = {*line}};
    if (const auto* polygon = geometry.as<PolygonGeometry>()) return cornersOf(polygon->vertices);
    if (const auto* ellipse = geometry.as<EllipseGeometry>())
        return closed(ClosedCurve::ellipse(ellipse->bounds, ids));
    if (const auto* rounded = geometry.as<RoundedRectangleGeometry>())
        return closed(rounded->closedCurve(ids));
    if (const auto* rectangle = geometry.as<RectangleGeometry>()) {
        const Rect& box = rectangle->bounds;
        // The order fixes which id belongs to which corner and where dashes begin. It starts at
        // the corner with the smallest x and y and goes on along x first.
        return cornersOf({{{ids[0], {box.minX(), box.minY()}},
                           {ids[1], {box.maxX(), box.minY()}},
                           {ids[2], {box.maxX(), box.maxY()}},
                           {ids[3], {box.minX(), box.maxY()}}}});
    }
    return std::nullopt;
}

std::vector<PathVertex> editableVertices(const DrawingObject& object,
                                         const PointEditingState& state) {
    const auto nodes = editableCurveNodes(object, state);
    return nodes ? nodes->vertices() : std::vector<PathVertex>();
}

std::vector<PathVertex> distinctVertices(const DrawingObject& object,
                                         const PointEditingState& state) {
    auto vertices = editableVertices(object, state);
    // Of the geometries handled here a compound path is the one that stores welds, so the object
    // is asked rather than its outline.
    const auto* compound = object.geometry.as<CompoundPath>();
    if (!compound || compound->welds.empty()) return vertices;
    std::vector<UUID> partners;
    // Skips the leader of each weld: of {a, b, c}, b and c are hidden and a stays. This needs
    // welds that aren't empty.
    for (const auto& weld : compound->welds)
        partners.insert(partners.end(), weld.begin() + 1, weld.end());
    std::erase_if(vertices, [hidden = IDSet(std::move(partners))](const auto& vertex) {
        return hidden.contains(vertex.id);
    });
    return vertices;
}

DrawingObject objectWithCompound(CompoundPath compound, const DrawingObject& object) {
    // A closed curve has room for a single contour. Anything beside it, even a weld between its
    // own nodes, would be lost, so the path then stays compound.
    const bool isCurve = compound.contours.size() == 1 && compound.openContours.empty() &&
                         compound.lines.empty() && compound.welds.empty() &&
                         compound.contours.front().isValid();
    return isCurve ? withOutline(object, compound.contours.front())
                   : withOutline(object, std::move(compound));
}

DrawingObject withOutline(const DrawingObject& object, DrawingGeometry geometry) {
    DrawingObject result = object;
    result.geometry = std::move(geometry);
    // Gradients are placed relative to the bounds, so they have to be mapped when these change and
    // can stay as they are when they don't.
    const Rect from = object.geometry.bounds(), to = result.geometry.bounds();
    if (from != to)
        // A gradient that can't be placed in the new bounds stretches with them.
        if (auto mapped = object.appearance.mappingGradients(from, to))
            result.appearance = std::move(*mapped);
    return result;
}

std::optional<CurveEditableObject> curveEditableObject(const DrawingObject& object,
                                                       const PointEditingState& state) {
    auto nodes = editableCurveNodes(object, state);
    if (!nodes) return std::nullopt;
    const auto* line = object.geometry.as<LineGeometry>();
    // Other kinds already have segments, so the object itself stays unchanged.
    if (!line) return CurveEditableObject{object, std::move(*nodes)};
    // Without a length there is no direction across which the body could be placed.
    if (line->normal() == Point{}) return std::nullopt;

    const Point shift = object.lineBodyOffset();
    PathVertex first{line->start.id, line->start.position + shift};
    // Both ends keep their ids, so a selection of them still holds. The end with the smaller x
    // comes first, or with the smaller y where x is equal: a line from {10, 2} to {0, 2} is turned
    // round.
    PathVertex last{line->end.id, line->end.position + shift};
    // Dashes begin at the same end as before.
    if (std::tie(last.position.x, last.position.y) < std::tie(first.position.x, first.position.y))
        std::swap(first, last);
    CurveEditableObject result{object, {.openContours = {OpenCurve{{{first}, {last}}}}}};

    // The object and the nodes must describe the same outline from here on.
    result.object.geometry = result.nodes;
    ObjectAppearance& appearance = result.object.appearance;
    // The points already lie in the middle of the body, so the stroke is as wide as the line and
    // centred. Any other placement would shift it a second time.
    appearance.strokeStyle.weight = line->thickness;
    appearance.strokeStyle.alignment = StrokeAlignment::center;
    appearance.strokeStyle.usesLegacyLinePlacement = false;
    if (const auto* gradient = appearance.stroke.gradient()) {
        auto mapped =
            remappedPaint(*gradient, object.geometry.bounds(), result.object.geometry.bounds());
        // Unlike in withOutline(), a gradient that can't be mapped stops the conversion, since the
        // curve wouldn't look like the line.
        if (!mapped) return std::nullopt;
        appearance.stroke = std::move(*mapped);
    }
    return result;
}

}  // namespace zerafin
