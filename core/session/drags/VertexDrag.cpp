/*
 * Turns a press in point editing into a drag and, for vertices, carries it through to the commit.
 * The constructor splits the object's vertices into those that move and those that stay. Each
 * update then measures the way from the press, lets snapping correct it, builds the edited object
 * and shows it as the session's preview. Since it builds on the objects from before the press, the
 * steps don't add up. Release either finishes a click or commits the preview, merging vertices
 * that were dropped on another point.
 */
#include "core/session/drags/VertexDrag.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "core/model/ReplacedObjects.h"
#include "core/session/CanvasObjectIndex.h"
#include "core/session/drags/BezierDrag.h"
#include "core/session/drags/MoveDrag.h"
#include "core/session/points/EditableOutline.h"
#include "core/session/points/MergedVertices.h"
#include "core/session/points/MovingVertices.h"
#include "platform/base/FindByID.h"

namespace zerafin {

// What a press does in point editing, apart from drawing and selecting.
std::shared_ptr<DocumentSession::Drag> DocumentSession::dragOfPoints(Point view,
                                                                     GestureModifiers modifiers) {
    const Point point = worldPoint(view);
    // Handles are tested before vertices, so a handle that lies over a vertex wins.
    if (const auto handle = bezierHandle(point))
        return std::make_shared<BezierDrag>(*this, view, *handle);

    // Taken before the selection changes below, so that the drag starts from the state ahead of
    // the press.
    const Snapshot before = captureSnapshot();
    if (const auto hit = vertex(point)) {
        const bool option = modifiers.contains(GestureModifiers::option);
        // Option outranks Shift: with both held the press copies and doesn't toggle.
        const bool toggles = modifiers.contains(GestureModifiers::shift) && !option;
        const bool isSelected = pointEditing()->selectedVertexIDs.contains(hit->id);
        if (!isSelected) {
            IDSet& selected = pointEditing.edit()->selectedVertexIDs;
            if (!toggles) selected = {};
            selected.insert(hit->id);
        }
        // Pressing a selected vertex with Shift mustn't deselect it yet, because the press may
        // become a drag of the whole selection. Its id goes along, and end() removes it if nothing
        // moved.
        return std::make_shared<VertexDrag>(
            *this, view, before, option,
            toggles && isSelected ? std::optional(hit->id) : std::nullopt);
    }
    // A line pressed away from its ends moves as a whole, except with the pen. Anything else
    // yields null, which means no drag.
    const auto* edited = committedObjectIndex().find(pointEditing()->objectID);
    if (tool() != EditorTool::pen && edited && edited->geometry.is<LineGeometry>() &&
        objectContains(*edited, point))
        return std::make_shared<MoveDrag>(*this, view, before, IDSet{edited->id}, false);
    return nullptr;
}

DocumentSession::VertexDrag::VertexDrag(DocumentSession& session, Point view, Snapshot snapshot,
                                        bool duplicate, std::optional<UUID> clicked)
    : Drag(session, duplicate ? copyingVertices : vertices, view, std::move(snapshot)),
      object(*session.committedObjectIndex().find(session.pointEditing()->objectID)),
      state(*session.pointEditing()),
      moving(state.selectedVertexIDs),
      clicked(clicked) {
    std::vector<PathVertex> taken;
    // When copying, the moving vertices also count as staying, since the originals keep their
    // places and the copies can meet them.
    for (const auto& vertex : session.editingVertices()) {
        const bool moves = moving.contains(vertex.id);
        if (moves) taken.push_back(vertex);
        if (!moves || duplicate) staying.push_back(vertex);
    }
    // Needs at least one moving vertex. The press has seen to that by selecting the one it hit.
    dragged = *std::ranges::min_element(
        taken, {}, [&](const auto& vertex) { return length(vertex.position - start); });
    // With both ends of a line selected nothing stays, so there is no fixed end and the line moves
    // like other shapes.
    if (!duplicate) {
        if (object.geometry.is<LineGeometry>() && !staying.empty()) fixedEnd = staying.front();
        return;
    }
    source = *editableCurveNodes(object, state);
    std::vector<UUID> fresh;
    // Welded partners get copies too, even if they aren't selected themselves, so that each vertex
    // of a weld has an entry in the map.
    for (const auto& id : CompoundPath::includingWeldPartners(moving, source.welds))
        fresh.push_back(copies[id] = UUID::random());
    copiedIDs = std::move(fresh);
}

// ---- Where to

// Along one axis, or a line to a multiple of 45°.
Point DocumentSession::VertexDrag::constrained(Point way) const {
    // Until something has moved, a zero way skips the angle and comes out as zero below. Otherwise
    // a line at 30° would jump to 45° or 0° on a mere press.
    if (fixedEnd && (way != Point{} || hasMoved)) {
        const Point line = dragged.position - fixedEnd->position;
        return constrainedToAngle(line + way, session.snapping().pixel) - line;
    }
    // The longer axis wins, and x on a tie: (7, -3) becomes (7, 0), and (3, 3) becomes (3, 0).
    return std::abs(way.x) >= std::abs(way.y) ? Point{way.x, 0} : Point{0, way.y};
}

// The other points of the object. Those that meet become one, so small shapes would lose theirs to
// the slightest drag, if it didn't have to come nearer to the other point than to the old place.
std::vector<PathVertex> DocumentSession::VertexDrag::pointsToMeet(Point place) const {
    std::vector<PathVertex> near;
    if (fixedEnd) return near;  // a line needs a length
    // With the old place at 0 and another point at 10, a place of 4 is 6 away from the point and
    // doesn't meet it, while 6 is only 4 away and does. Copies have no such condition.
    std::ranges::copy_if(staying, std::back_inserter(near), [&](const PathVertex& vertex) {
        return kind == copyingVertices ||
               length(vertex.position - place) < length(dragged.position - place);
    });
    return near;
}

DocumentSession::VertexDrag::Offset DocumentSession::VertexDrag::snappedOffset(
    Point exact, Point whole, GestureModifiers modifiers) {
    const bool isConstrained = modifiers.contains(GestureModifiers::shift);
    const Point place = dragged.position + whole;
    // The point is at its whole pixel and the offset holds the remainder: for an exact way of 10.4
    // and a whole one of 10 it is 0.4. Together they give the pointer's true place.
    SnapQuery query{.points = {place}, .offset = exact - whole, .isExact = !isConstrained};
    query.adjust = [&](Point correction) -> std::optional<Point> {
        if (!isConstrained) return correction;
        if (fixedEnd) return followingAngle(place - fixedEnd->position, correction);
        return Point{whole.x == 0 ? 0 : correction.x, whole.y == 0 ? 0 : correction.y};
    };
    // With Shift, an exact way of (7.2, -3.1) has the whole way (7, 0) and would leave an offset
    // of (0.2, -3.1). Clearing y keeps the query on the axis.
    if (isConstrained) {
        if (whole.x == 0) query.offset.x = 0;
        if (whole.y == 0) query.offset.y = 0;
    } else if (fixedEnd) {
        query.originalAngleLine = SnapSegment{dragged.position, fixedEnd->position};
    }
    // Renewed before each snap, because which points can be met depends on the current place.
    if (scene) scene->extraPoints = pointsToMeet(place + query.offset);
    const Point correction = snapped(std::move(query), modifiers);
    const bool meetsTarget =
        !isConstrained && std::ranges::any_of(session.snapMatches(), [](const SnapMatch& match) {
            return match.kind != SnapKind::edge && match.kind != SnapKind::glyph;
        });
    // A line that is kept to an angle ends where that takes it.
    return {whole + correction, meetsTarget || (isConstrained && fixedEnd)};
}

bool DocumentSession::VertexDrag::update(const Pointer& pointer) {
    const SnapSettings& settings = session.snapping();
    const bool isConstrained = pointer.modifiers.contains(GestureModifiers::shift);
    const Point exact = session.worldPoint(pointer.view) - start;
    const Point whole = isConstrained ? constrained(wholePixels(exact)) : wholePixels(exact);
    // Stays set once the drag has moved, so returning to the start is still a drag and not a
    // click.
    hasMoved |= whole != Point{};
    // What attracts may lie between two pixels.
    if (!isConstrained && (settings.point || settings.grid || settings.guide || settings.smart))
        hasMoved |= length(exact) * session.zoom() >= clickDistance;
    if (!hasMoved) return true;

    // Kept because snappedOffset replaces both, and a refused step has to put them back.
    const auto matches = session.snapMatches();
    const std::string snapMessage = session.snapMessage();
    const Offset offset = snappedOffset(exact, whole, pointer.modifiers);
    // The second try is made only if snapping shifted the place by at least the click distance on
    // screen. It drops the matches, as the pointer's own place no longer follows from them.
    auto result = edited(offset);
    // What attracts may be an impossible place, and the pointer's own one not.
    if (!result && length(whole - offset.way) * session.zoom() >= clickDistance) {
        session.snapMatches = std::vector<SnapMatch>();
        session.snapMessage = "";
        result = edited({whole, isConstrained && fixedEnd});
    }
    if (!result) {  // the last possible place stays, with what it has snapped to
        session.snapMatches = matches;
        session.snapMessage = snapMessage;
        return false;
    }
    // Copies that were merged away can't stay selected. This has to read the result before it is
    // moved into the preview.
    if (kind == copyingVertices)
        session.pointEditing.edit()->selectedVertexIDs =
            copiedIDs.intersected(IDSet::of(distinctVertices(*result, state)));
    if (fixedEnd) session.message = "Moving endpoint";
    session.transformPreview = replacing(before.objects, std::move(*result));
    return true;
}

std::optional<DrawingObject> DocumentSession::VertexDrag::edited(const Offset& offset) const {
    if (kind == vertices)
        return withVerticesMoved(object, state, moving, offset.isExact || !session.snapping().pixel,
                                 offset.way);

    DrawingObject original = object;
    original.appearance.strokeStyle.weight = object.strokeWeight();  // of a line, its thickness
    // The way is measured on the artboard, but the nodes are in the object's own coordinates.
    const Point way = object.transform.localPoint(offset.way);
    auto result = objectWithCompound(movingVertices(copies, source, way), original);
    if (!result.isValid()) return std::nullopt;
    return result;
}

// ---- Release

void DocumentSession::VertexDrag::end(const Pointer&) {
    if (!hasMoved) {
        if (clicked) session.pointEditing.edit()->selectedVertexIDs.erase(*clicked);
        return finishClick(session.selectedIDs());
    }
    // Without a preview, as when each step was refused, the present objects are committed.
    DrawingObjects edited = session.transformPreview().value_or(session.objects());
    // Only a plain move that ends on a point merges vertices.
    if (kind == vertices && std::ranges::find(session.snapMatches(), SnapKind::point,
                                              &SnapMatch::kind) != session.snapMatches().end()) {
        const auto* dropped = findByID(edited, object.id);
        // All that follows the object, as the members of a repeat, follows it anew.
        edited = replacing(before.objects,
                           mergingDroppedVertices(*dropped, moving, *session.pointEditing.edit()));
    }
    commit(std::move(edited), session.selectedIDs(),
           kind == copyingVertices ? "Duplicate Vertices" : "Move Vertices");
}

}  // namespace zerafin
