/*
 * Removes the selected vertices from the object being edited and rebuilds what is left of its
 * shape. The object is first turned into an editable outline, whose nodes are filtered by id. The
 * remains then either replace the old geometry or, when they make no valid shape, cause the whole
 * object to be dropped from the list.
 */
#include "core/session/arrange/VertexDeletion.h"

#include <algorithm>

#include "core/model/ReplacedObjects.h"
#include "core/session/points/EditableOutline.h"
#include "platform/base/FindByID.h"

namespace zerafin {

namespace {

std::vector<CurveNode> nodesRemovingVertices(const SharedList<CurveNode>& nodes,
                                             const IDSet& removed) {
    std::vector<CurveNode> kept;
    std::ranges::copy_if(nodes, std::back_inserter(kept),
                         [&](const auto& node) { return !removed.contains(node.anchor.id); });
    return kept;
}

CompoundPath removingVertices(const CompoundPath& path, const IDSet& selected) {
    // Welded vertices go together: if 12 and 30 are welded, selecting either one removes both.
    const IDSet removed = CompoundPath::includingWeldPartners(selected, path.welds);
    std::vector<ClosedCurve> contours;
    for (const auto& contour : path.contours) {
        const ClosedCurve rest{nodesRemovingVertices(contour.nodes, removed)};
        // One that is as it was needs no test: the whole path has passed it.
        if (rest.nodes.size() == contour.nodes.size() || CompoundPath{.contours = {rest}}.isValid())
            contours.push_back(rest);
    }
    // An open contour stays as long as one node is left, while a closed one that has lost nodes
    // must still pass isValid.
    std::vector<OpenCurve> openContours;
    for (const auto& contour : path.openContours)
        if (auto rest = nodesRemovingVertices(contour.nodes, removed); !rest.empty())
            openContours.push_back({std::move(rest)});
    // A line needs both ends, so losing one removes it along with the other end.
    std::vector<LineGeometry> lines;
    for (const auto& line : path.lines)
        if (!removed.contains(line.start.id) && !removed.contains(line.end.id))
            lines.push_back(line);

    CompoundPath result{.contours = std::move(contours),
                        .openContours = std::move(openContours),
                        .lines = std::move(lines)};
    // Dropped contours and lines take vertices with them that were not in the removed set. Welds
    // are therefore checked against what really remains, and one that has shrunk to a single id is
    // dropped, as it no longer joins anything.
    const IDSet remaining = IDSet::of(result.vertices());
    std::vector<CompoundPath::Weld> welds;
    for (auto weld : path.welds) {
        std::erase_if(weld, [&](const UUID& id) { return !remaining.contains(id); });
        if (weld.size() > 1) welds.push_back(std::move(weld));
    }
    result.welds = std::move(welds);
    return result;
}

// Shapes other than compound paths are read from the first contour of the outline, so there must
// be one. Rectangles and polygons stay straight-edged as polygons; the others become closed
// curves, since their nodes may carry more than a corner.
DrawingGeometry removingVertices(const DrawingGeometry& geometry, const CompoundPath& outline,
                                 const IDSet& removed) {
    if (geometry.is<CompoundPath>()) return removingVertices(outline, removed);
    ClosedCurve rest{nodesRemovingVertices(outline.contours.front().nodes, removed)};
    if (geometry.is<RectangleGeometry>() || geometry.is<PolygonGeometry>())
        return PolygonGeometry{rest.vertices()};
    return rest;
}

}  // namespace

std::optional<DrawingObjects> deletingVertices(const DrawingObjects& objects,
                                               const PointEditingState& state) {
    const auto* found = findByID(objects, state.objectID);
    if (!found) return std::nullopt;
    const auto outline = editableCurveNodes(*found, state);
    if (!outline || std::ranges::none_of(outline->vertices(), [&](const auto& vertex) {
            return state.selectedVertexIDs.contains(vertex.id);
        }))
        return std::nullopt;

    // Stays empty for a line, which can't spare an end and so takes the path that removes the
    // object.
    std::optional<DrawingGeometry> rest;
    if (!found->geometry.is<LineGeometry>())
        rest = removingVertices(found->geometry, *outline, state.selectedVertexIDs);
    if (!rest || !rest->isValid())
        return objects.filtered([&](const auto& object) { return object.id != state.objectID; });
    DrawingObject edited = withOutline(*found, std::move(*rest));
    if (!edited.isValid()) return std::nullopt;
    return replacing(objects, std::move(edited));
}

}  // namespace zerafin
