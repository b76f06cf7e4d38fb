// Edits of an object's outline by its points.

#include <algorithm>

#include "core/model/ReplacedObjects.h"
#include "core/session/CanvasObjectIndex.h"
#include "core/session/DocumentSession.h"
#include "core/session/points/CurveNodeEditing.h"
#include "core/session/points/EditableOutline.h"
#include "core/session/points/MovingVertices.h"
#include "core/session/points/SegmentPlace.h"
#include "platform/base/FindByID.h"

namespace zerafin {

namespace {

// Calls edit(std::vector<CurveNode>&, bool closed) for every contour.
template <class Edit>
void editContoursAsSeen(CompoundPath& path, const ObjectTransform& transform, Edit edit) {
    // One edit serves both kinds of contours. It is told which it has, since the first and last
    // nodes are neighbours only in a closed one.
    const auto editAll = [&](auto& contours, bool closed) {
        if (contours.empty()) return;
        for (auto& contour : contours.edit())
            editAsSeen(contour.nodes.edit(), transform.affine(),
                       [&](auto& nodes) { edit(nodes, closed); });
    };
    editAll(path.contours, true);
    editAll(path.openContours, false);
}

}  // namespace

std::optional<DrawingObjects> DocumentSession::movingSelectedVertices(const DrawingObjects& objects,
                                                                      const IDSet& vertexIDs,
                                                                      bool keepsFractions,
                                                                      Point offset) const {
    // Works on the objects it is given and changes nothing in the session, so it can be asked
    // while a move is still being tried out.
    if (!pointEditing()) return std::nullopt;
    const auto* object = findByID(objects, pointEditing()->objectID);
    if (!object) return std::nullopt;
    auto moved = withVerticesMoved(*object, *pointEditing(), vertexIDs, keepsFractions, offset);
    if (!moved) return std::nullopt;
    // The same objects mean a move without effect. Nothing means that there is no move to be had,
    // because no points are being edited, the object isn't there or withVerticesMoved has refused.
    return *moved == *object ? objects : replacing(objects, std::move(*moved));
}

// ---- Adding

bool DocumentSession::addPoint(Point view) {
    const Attempt attempt(*this);
    // Divided by the zoom wherever it is compared with distances in the document, so the pen
    // reaches equally far on the screen at any zoom.
    constexpr double reach = 6;  // in view points
    if (isInteracting() || !view.isFinite()) return false;
    const Point point = worldPoint(view);
    // Both halves of a concentric pair are left out, as in beginPointEditing, where linked objects
    // can't show their points either.
    std::vector<UUID> linked;
    for (const auto& pair : concentricPairs()) {
        linked.push_back(pair.innerID);
        linked.push_back(pair.outerID);
    }
    struct Candidate {
        CurveEditableObject editable;
        PointEditingState state;
        SegmentPlace place;
    };
    std::optional<Candidate> nearest;
    const auto consider = [&, linkedIDs = IDSet(std::move(linked))](const DrawingObject& object) {
        if (!object.groupPath.empty() || object.padding || linkedIDs.contains(object.id)) return;
        // Shapes that store no corners get theirs named by the state, and a new state makes up new
        // ids. The object being edited has to keep its own, and a candidate carries the state that
        // its nodes were made with.
        const bool isEdited = pointEditing() && pointEditing()->objectID == object.id;
        const auto state = isEdited ? *pointEditing() : PointEditingState(object.id);
        auto editable = curveEditableObject(object, state);
        if (!editable) return;
        const auto place =
            nearestSegmentPlace(editable->nodes, object.transform.affine(), point, reach / zoom());
        // With equal distances the object that was considered first stays.
        if (place && (!nearest || place->distance < nearest->place.distance))
            nearest = Candidate{std::move(*editable), state, *place};
    };
    // Used as a walk over the objects near the point. The callback turns each of them down, so the
    // search goes on, and `nearest` holds the result.
    committedObjectIndex().topmostObject(artboard(), false, point, reach / zoom(),
                                         [&](const DrawingObject& object) {
                                             consider(object);
                                             return false;  // a lower one may be nearer
                                         });
    if (!nearest) return false;

    // Taken before point editing and the active layer change, so that an undo brings these back
    // along with the objects.
    const Snapshot before = captureSnapshot();
    CompoundPath& path = nearest->editable.nodes;
    // The node has to be inserted before the path is moved into the new object. Its id then
    // becomes the whole selection.
    nearest->state.selectedVertexIDs = {nearest->place.insertNode(path)};
    const auto edited = objectWithCompound(std::move(path), nearest->editable.object);
    // Set ahead of the commit, so the session is already editing the object that gets the point,
    // which may be another one than before.
    pointEditing = nearest->state;
    setActiveLayerID(edited.layerID);
    if (!commitEdit(replacing(objects(), edited), {edited.id}, "Add Point", {.before = before}))
        return false;
    presentSelectionInspector();
    return true;
}

// ---- Bending

bool DocumentSession::setPointSmooth(bool smooth, UUID vertexID) {
    return bend(vertexID, smooth ? PointBend::smooth : PointBend::corner);
}

bool DocumentSession::separatePointHandles(UUID vertexID) {
    return bend(vertexID, PointBend::separate);
}

// A selected point stands for the whole selection.
bool DocumentSession::bend(const UUID& vertexID, PointBend how) {
    const Attempt attempt(*this);
    if (isInteracting() || !pointEditing()) return false;
    const auto* object = committedObjectIndex().find(pointEditing()->objectID);
    auto editable = object ? curveEditableObject(*object, *pointEditing()) : std::nullopt;
    if (!editable) return false;

    const Snapshot before = captureSnapshot();
    const IDSet& selected = pointEditing()->selectedVertexIDs;
    // A point outside of the selection is bent alone, and the selection is left out of it. This is
    // a copy, since the selection is replaced below.
    const IDSet targets = selected.contains(vertexID) ? selected : IDSet{vertexID};
    CompoundPath& path = editable->nodes;
    // Welded points lie on one another and have to bend together, so the partners join in even if
    // only one of them was picked. They are looked up before the welds of the path are worked on.
    const IDSet bent = CompoundPath::includingWeldPartners(targets, path.welds);
    path.collapseCoincidentWelds(targets);
    editContoursAsSeen(path, object->transform,
                       [&](auto& nodes, bool closed) { bendPoints(nodes, closed, bent, how); });

    const auto edited = objectWithCompound(std::move(path), editable->object);
    // Partners of a weld show as one point, so only ids that the edited object still shows may
    // remain selected.
    pointEditing.edit()->selectedVertexIDs =
        bent.intersected(IDSet::of(distinctVertices(edited, *pointEditing())));
    // Bending a corner into a corner changes nothing. The commit may go through all the same, so
    // the revision tells whether there was an edit; it is read again only after the commit.
    const auto revisionBefore = revision();
    return commitEdit(replacing(objects(), edited), selectedIDs(), std::string(rawValue(how)),
                      {.before = before}) &&
           revision() != revisionBefore;
}

// ---- Smoothing

bool DocumentSession::canSmoothObject(const UUID& id) const {
    const auto* object = isInteracting() ? nullptr : committedObjectIndex().find(id);
    // Smoothing needs a contour with at least three nodes. A plain line has two and is turned
    // down.
    if (!object || !hasFreePoints(*object)) return false;
    const auto path = editableCurveNodes(*object, PointEditingState(id));
    const auto canBend = [](const auto& contour) { return contour.nodes.size() >= 3; };
    return path && (std::ranges::any_of(path->contours, canBend) ||
                    std::ranges::any_of(path->openContours, canBend));
}

bool DocumentSession::smoothObject(UUID id) {
    const Attempt attempt(*this);
    if (!canSmoothObject(id)) return false;
    const DrawingObject original = *committedObjectIndex().find(id);
    // The state in use is taken again for the edited object, as its ids are what the selection
    // refers to.
    const bool isEdited = pointEditing() && pointEditing()->objectID == id;
    const auto state = isEdited ? *pointEditing() : PointEditingState(id);
    CompoundPath path = *editableCurveNodes(original, state);
    // Points in welds are handed to smoothedNodes as protected, since each contour is smoothed by
    // itself and a weld can tie one to another.
    std::vector<UUID> welded;
    for (const auto& weld : path.welds) welded.insert(welded.end(), weld.begin(), weld.end());
    const IDSet protectedIDs = std::move(welded);
    editContoursAsSeen(path, original.transform, [&](auto& nodes, bool closed) {
        nodes = smoothedNodes(std::move(nodes), closed, protectedIDs);
    });
    const auto edited = objectWithCompound(std::move(path), original);
    // A shape that is smooth already leaves no undo step, and returning here also keeps the active
    // artboard and layer as they were.
    if (edited == original) return false;

    const Snapshot before = captureSnapshot();
    activateArtboard(edited.artboardID);
    setActiveLayerID(edited.layerID);
    // Points of another object are no longer shown once this one is smoothed.
    pointEditing = isEdited ? std::optional(state) : std::nullopt;
    // Smoothing can drop nodes, and their ids must not stay selected.
    if (isEdited)
        pointEditing.edit()->selectedVertexIDs =
            state.selectedVertexIDs.intersected(IDSet::of(editableVertices(edited, state)));
    if (!commitEdit(replacing(objects(), edited), {id}, "Smooth Shape", {.before = before}))
        return false;
    presentSelectionInspector();
    return true;
}

// ---- Separating

const DrawingObject* DocumentSession::separableObject() const {
    // The separated part becomes an object of its own, so a document that is full has no room for
    // it.
    if (!pointEditing() || pointEditing()->selectedVertexIDs.empty() || isInteracting() ||
        hasCurrentColorPickerDraft() || selectedCircularRepeat() ||
        objects().size() >= NativeDocumentContent::maximumObjects)
        return nullptr;
    const auto* object = committedObjectIndex().find(pointEditing()->objectID);
    return object && isEditable(*object) ? object : nullptr;
}

std::optional<SeparatedObjects> DocumentSession::separationPlan(PathSeparationMode mode) const {
    const auto* object = separableObject();
    return object ? separatedObjects(*object, *pointEditing(), mode) : std::nullopt;
}

bool DocumentSession::canSeparateSelected(PathSeparationMode mode) const {
    // Makes the same plan that separateSelected would carry out, only to see whether there is one.
    // A path that is too complex counts as a no here, without a message.
    return separableObject() && answeredOnce(rawValue(mode), [&] {
               try {
                   return separationPlan(mode).has_value();
               } catch (const PathTooComplex&) {
                   return false;
               }
           });
}

bool DocumentSession::separateSelected(PathSeparationMode mode) {
    const Attempt attempt(*this);
    std::optional<SeparatedObjects> plan;
    // Unlike the question above, the command reports a failure, and it does so before anything has
    // changed.
    try {
        plan = separationPlan(mode);
    } catch (const std::exception&) {
        return refuseFailure();
    }
    if (!plan) return false;
    // Noted now, as the object is moved into the list before the commit needs its id.
    const UUID separatedID = plan->separated.id;
    DrawingObjects edited = replacing(objects(), std::move(plan->remaining));
    // The remaining part has to keep the id of the edited object, because its place is found by
    // it. The separated one goes right behind it in the list, which draws it just above.
    const auto place = std::ranges::find(edited, pointEditing()->objectID, &DrawingObject::id);
    edited.insert(place - edited.begin() + 1, {std::move(plan->separated)});
    return commitEdit(std::move(edited), {separatedID}, std::string(rawValue(mode)));
}

}  // namespace zerafin
