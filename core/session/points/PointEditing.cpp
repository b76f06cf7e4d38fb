// Point editing as a state of the session: one object shows its points, and what is picked of them.

#include <algorithm>

#include "core/session/CanvasObjectIndex.h"
#include "core/session/DocumentSession.h"
#include "core/session/points/EditableOutline.h"

namespace zerafin {

// ---- Entering and leaving

bool DocumentSession::beginPointEditing(UUID id) {
    const Command command(*this);
    // This and the gradient channel are done with even if the object turns out not to allow point
    // editing.
    cancelGesture();
    gradientChannel = std::nullopt;
    const auto* object = committedObjectIndex().find(id);
    // Made before the checks and kept if they pass, so the nodes are tested with the same ids that
    // are shown afterwards.
    const PointEditingState state(id);
    // These cases are turned down silently. The two below have a remedy, which the message names.
    if (!object || !object->groupPath.empty() || !isEditable(*object) ||
        !editableCurveNodes(*object, state))
        return false;
    if (!linkedObjectIDs(id).empty())
        return refuse("Unlink the concentric pair before editing its vertices.");
    if (object->padding)
        return refuse("Clear padding before converting a layout box to editable vertices.");
    // Copied, so that `object` isn't needed any more once activating the artboard has begun to
    // change the session.
    const UUID layerID = object->layerID;
    activateArtboard(object->artboardID);
    setActiveLayerID(layerID);
    selectedGuideID = std::nullopt;
    tool = EditorTool::selection;
    selectedIDs = IDSet{id};
    pointEditing = state;
    presentSelectionInspector();
    return true;
}

// The conditions of beginPointEditing without its messages, for callers that only need a yes or
// no. A change to one belongs in the other.
bool DocumentSession::hasFreePoints(const DrawingObject& object) const {
    return isEditable(object) && object.groupPath.empty() && !object.padding &&
           linkedObjectIDs(object.id).empty();
}

// An undo, for example, may have changed the object while its points weren't shown.
void DocumentSession::prunePointEditing() {
    if (!pointEditing()) return;
    if (!hasFreePoints(*committedObjectIndex().find(pointEditing()->objectID))) {
        pointEditing = std::nullopt;
        return;
    }
    // Points that have gone must leave the selection too, or later edits would be given ids that
    // no node has.
    IDSet& selected = pointEditing.edit()->selectedVertexIDs;
    selected = selected.intersected(IDSet::of(editingVertices()));
}

void DocumentSession::endPointEditing() {
    const Command command(*this);
    cancelGesture();
    pointEditing = std::nullopt;
}

// Returns whether the click had a target. Outside of point editing it enters an object or selects
// one in a group, and false means that nothing was hit. While editing it is true in any case,
// whether the points stay or are left.
bool DocumentSession::doubleClick(Point view) {
    const Attempt attempt(*this);
    if (!view.isFinite()) return false;
    cancelGesture();
    if (!pointEditing()) {
        activateArtboard(view);
        const auto hit = object(worldPoint(view));
        if (!hit) return false;
        if (hit->groupPath.empty())
            beginPointEditing(hit->id);
        else
            select({hit->id});
        return true;
    }
    const Point point = worldPoint(view);
    const auto* edited = committedObjectIndex().find(pointEditing()->objectID);
    // Corners are tried as well as the area, because a click on one may lie just outside of the
    // shape.
    if (!vertex(point) && !(edited && objectContains(*edited, point))) endPointEditing();
    return true;
}

// ---- What is shown

std::vector<PathVertex> DocumentSession::editingVertices() const {
    // Taken from what is displayed and not from what is committed, so the points follow a gesture
    // while it lasts.
    const auto* object =
        pointEditing() ? displayedObjectIndex().find(pointEditing()->objectID) : nullptr;
    if (!object) return {};
    auto vertices = distinctVertices(*object, *pointEditing());
    // From the object's own coordinates to those of the artboard, which is where clicks are
    // compared with them.
    for (auto& vertex : vertices) vertex.position = object->transform.applying(vertex.position);
    return vertices;
}

std::vector<BezierHandle> DocumentSession::bezierHandles() const {
    const auto* object =
        pointEditing() ? displayedObjectIndex().find(pointEditing()->objectID) : nullptr;
    const auto path = object ? editableCurveNodes(*object, *pointEditing()) : std::nullopt;
    if (!path) return {};
    std::vector<BezierHandle> handles;
    // Only selected nodes show handles, and one without length has nothing to take hold of. The
    // incoming handle comes before the outgoing one, so where both exist they stand in that order.
    const auto add = [&](const auto& contours) {
        for (const auto& contour : contours)
            for (const auto& node : contour.nodes) {
                if (!pointEditing()->selectedVertexIDs.contains(node.anchor.id)) continue;
                const Point anchor = node.anchor.position;
                for (const bool incoming : {true, false})
                    if (const Point handle = incoming ? node.incoming : node.outgoing;
                        handle != Point{})
                        handles.push_back({node.anchor.id, incoming,
                                           object->transform.applying(anchor),
                                           object->transform.applying(anchor + handle)});
            }
    };
    add(path->contours);
    add(path->openContours);
    return handles;
}

void DocumentSession::selectVertices(IDSet ids) {
    const Command command(*this);
    cancelGesture();
    if (!pointEditing()) return;
    // Ids that aren't among the points shown are dropped, so callers may pass any.
    pointEditing.edit()->selectedVertexIDs = ids.intersected(IDSet::of(editingVertices()));
}

}  // namespace zerafin
