/*
 * Moves chosen vertices of an object, or adds shifted copies of them to a path.
 * withVerticesMoved() shifts the vertices of the editable outline, picks the kind of shape that
 * results and decides whether gradients stay on the page or travel along. movingVertices() leaves
 * the source in place and appends the copies under the ids given for them, with VertexCopies doing
 * the copying. Both treat welds with care: in the first all members move together, in the second
 * the copied members are welded to each other.
 */
#include "core/session/points/MovingVertices.h"

#include <algorithm>
#include <utility>

#include "core/geometry/Coordinates.h"
#include "core/session/points/EditableOutline.h"
#include "core/session/points/NodeRuns.h"

namespace zerafin {

namespace {

// The kind of shape that an object is once its vertices have been moved.
DrawingGeometry freeShape(const DrawingGeometry& original, CompoundPath moved, bool staysOnPixels) {
    if (original.is<CompoundPath>()) return moved;
    // Relies on the outline of a line holding that one line, and below on the outline of any other
    // simple shape holding one contour.
    if (original.is<LineGeometry>()) return moved.lines.front();
    const ClosedCurve& curve = moved.contours.front();
    const bool hasCorners = original.is<RectangleGeometry>() || original.is<PolygonGeometry>();
    const auto isOnPixels = [](const CurveNode& node) { return isWhole(node.anchor.position); };
    // Rectangles and polygons become polygons if the shift was whole or all corners are whole now.
    // After a shift by half a pixel they become a closed curve with the same corners. Ellipses and
    // rounded rectangles always become curves.
    if (hasCorners && (staysOnPixels || std::ranges::all_of(curve.nodes, isOnPixels)))
        return PolygonGeometry{curve.vertices()};
    return curve;
}

constexpr double coincidence = 1e-7;

bool isPoint(const LineGeometry& line) {
    return length(line.end.position - line.start.position) < coincidence;
}

// Whether nothing of a curve would be seen once its points have been merged.
bool isPoint(const OpenCurve& curve) {
    const auto& nodes = curve.nodes;
    if (!std::ranges::all_of(nodes, [&](const CurveNode& node) {
            return length(node.anchor.position - nodes[0].anchor.position) < coincidence;
        }))
        return false;
    // Anchors in one place can still have handles that draw a loop, so a cleaned copy is measured
    // by its bounds.
    CompoundPath merged{.openContours = {curve}};
    merged.cleanOverlappingVertices();
    const Rect box = merged.bounds();
    return std::max(box.width, box.height) < coincidence;
}

template <class Part>
bool anyShrinksToAPoint(const SharedList<Part>& before, const SharedList<Part>& after) {
    // Compares parts by index, which works because moving vertices neither adds nor removes any. A
    // part that was a point before doesn't count.
    for (std::size_t i = 0; i < after.size(); ++i)
        if (isPoint(after[i]) && !isPoint(before[i])) return true;
    return false;
}

}  // namespace

std::optional<DrawingObject> withVerticesMoved(const DrawingObject& object,
                                               const PointEditingState& state,
                                               const IDSet& vertexIDs, bool keepsFractions,
                                               Point offset) {
    const auto before = editableCurveNodes(object, state);
    if (!before) return object;
    auto outline = before;
    // Rounding happens before the change to the object's own coordinates, so {3.4, -1.2} counts as
    // {3, -1}. In a turned or scaled object the result may have fractions again.
    const Point way = object.transform.localPoint(keepsFractions ? offset : rounded(offset));
    // The partners have to come along, or welded vertices would be pulled apart.
    const IDSet moving = CompoundPath::includingWeldPartners(vertexIDs, outline->welds);
    // Moving all vertices is a shift of the whole shape, moving some is a change of form.
    // Gradients are treated differently in the two cases.
    bool anyMoves = false, anyStays = false;
    outline->editVertices([&](PathVertex& vertex) {
        const bool moves = moving.contains(vertex.id);
        (moves ? anyMoves : anyStays) = true;
        if (!moves) return;
        // Noise would keep shapes from being flat when all their points come to lie on a line.
        const Point place = vertex.position + way;
        vertex.position = {withoutNoise(place.x, 1e-9), withoutNoise(place.y, 1e-9)};
    });
    // Nothing to do gives the object itself, while an empty result below means that the move isn't
    // possible.
    if (!anyMoves || way == Point{}) return object;
    if (anyShrinksToAPoint(before->openContours, outline->openContours) ||
        anyShrinksToAPoint(before->lines, outline->lines))
        return std::nullopt;

    // The way is tested again for being whole, since the rounded offset may have lost that in the
    // object's coordinates.
    const DrawingGeometry geometry =
        freeShape(object.geometry, std::move(*outline), !keepsFractions && isWhole(way));
    if (!geometry.isValid()) return std::nullopt;
    DrawingObject moved = object;
    if (geometry.is<LineGeometry>()) {  // its gradient runs from end to end, wherever these are
        moved.geometry = geometry;
        return moved;
    }
    if (anyStays) return withOutline(object, geometry);
    // The whole shape moves, and its gradients with it.
    moved.geometry = object.geometry.translated(way.x, way.y);
    // Starts from the shifted original, so its bounds match the new ones and the gradients keep
    // their place in the shape. A box at x = 0 moved by 10 is compared with a box at x = 10.
    // Starting from the object would hold the colours where they were on the page.
    return withOutline(moved, geometry);
}

namespace {

// Keeps a reference to the map of ids, so it must not outlive the map.
class VertexCopies {
  public:
    VertexCopies(const std::unordered_map<UUID, UUID>& ids, Point offset)
        : ids(ids), offset(offset) {}

    bool isCopied(const PathVertex& vertex) const { return ids.contains(vertex.id); }

    // The vertex must be in the map, as at() throws otherwise. Callers ask isCopied() first.
    PathVertex copy(const PathVertex& vertex) const {
        return {ids.at(vertex.id), vertex.position + offset};
    }
    std::vector<CurveNode> copies(std::span<const CurveNode> nodes) const {
        std::vector<CurveNode> result(nodes.begin(), nodes.end());
        // Handles are offsets from the anchor, so they stay right without being touched.
        for (auto& node : result) node.anchor = copy(node.anchor);
        return result;
    }
    // Members without a copy are left out, so fewer than two may remain. The caller drops such
    // welds.
    CompoundPath::Weld copies(const CompoundPath::Weld& weld) const {
        CompoundPath::Weld result;
        for (const auto& id : weld)
            if (const auto found = ids.find(id); found != ids.end())
                result.push_back(found->second);
        return result;
    }

    // Each run of copied nodes as an open curve.
    void appendRuns(std::vector<CurveNode> nodes, bool closed, SharedList<OpenCurve>& to) const {
        // In a closed list a, b, c, d with d and a copied, turning it to b, c, d, a makes one run
        // of d and a instead of two. The list must have a node that isn't copied to turn to, so
        // fully copied contours are handled by the caller.
        const auto test = [&](const CurveNode& node) { return isCopied(node.anchor); };
        // A run may pass the point where the list begins.
        if (closed && test(nodes.front()) && test(nodes.back()))
            std::ranges::rotate(nodes, std::ranges::find_if_not(nodes, test));
        // The last index belongs to the run, hence the 1 that is added to the length.
        for (const auto run : nodeRuns(nodes, test))
            to.push_back({copies(std::span(nodes).subspan(run.first, run.last - run.first + 1))});
    }

  private:
    const std::unordered_map<UUID, UUID>& ids;
    const Point offset;
};

}  // namespace

CompoundPath movingVertices(const std::unordered_map<UUID, UUID>& copyIDs,
                            const CompoundPath& source, Point offset) {
    const VertexCopies copies(copyIDs, offset);
    // The originals stay and the copies follow them in the same lists, so the new ids have to
    // differ from those in the source.
    CompoundPath result = source;
    // A contour stays closed when all its nodes are copied. Otherwise its copied stretches become
    // open curves.
    for (const auto& contour : source.contours)
        if (std::ranges::all_of(contour.nodes,
                                [&](const auto& node) { return copies.isCopied(node.anchor); }))
            result.contours.push_back({copies.copies(contour.nodes)});
        else
            copies.appendRuns(contour.nodes.vector(), true, result.openContours);
    for (const auto& contour : source.openContours)
        copies.appendRuns(contour.nodes.vector(), false, result.openContours);
    // With both ends copied the line stays a line and keeps its thickness. Otherwise its ends are
    // treated like an open curve of two nodes.
    for (const auto& line : source.lines)
        if (copies.isCopied(line.start) && copies.isCopied(line.end))
            result.lines.push_back(
                {copies.copy(line.start), copies.copy(line.end), line.thickness});
        else
            copies.appendRuns({{line.start}, {line.end}}, false, result.openContours);
    // A weld {a, b} of which just a is copied would leave a weld of one, which joins nothing.
    for (const auto& weld : source.welds)
        if (auto copied = copies.copies(weld); copied.size() > 1)
            result.welds.push_back(std::move(copied));
    return result;
}

}  // namespace zerafin
