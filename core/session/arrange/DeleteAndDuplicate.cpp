/*
 * Removes or copies what is selected and hands the new object list to commitEdit. With point
 * editing on, deleting concerns the selected vertices instead of whole objects, and duplicating is
 * refused. Both commands cancel a running gesture before they read the objects.
 */
#include "core/model/ObjectGroups.h"
#include "core/session/CanvasObjectIndex.h"
#include "core/session/DocumentSession.h"
#include "core/session/arrange/VertexDeletion.h"

namespace zerafin {

// Works out the result without changing anything, so it serves both the question whether deletion
// is possible and the deletion itself. It is empty without point editing, when the edited object
// is gone or not editable, or when deletingVertices gives no result.
std::optional<DrawingObjects> DocumentSession::vertexDeletionPlan() const {
    if (!pointEditing()) return std::nullopt;
    const auto* object = committedObjectIndex().find(pointEditing()->objectID);
    if (!object || !isEditable(*object)) return std::nullopt;
    return deletingVertices(objects(), *pointEditing());
}

bool DocumentSession::canDeleteSelection() const {
    if (isInteracting()) return false;
    return pointEditing()
               ? answeredOnce("delete", [&] { return vertexDeletionPlan().has_value(); })
               : !selectedIDs().empty();
}

bool DocumentSession::deleteSelection(std::string actionName) {
    const Command command(*this);
    cancelGesture();
    if (!pointEditing()) {
        if (selectedIDs().empty()) return false;
        const auto stays = [&](const auto& object) { return !selectedIDs().contains(object.id); };
        return commitEdit(objects().filtered(stays), {}, std::move(actionName));
    }
    // Must come before the selected vertices are cleared, since the plan is made from them.
    auto remaining = vertexDeletionPlan();
    if (!remaining) return false;
    // Taken while the vertices are still selected, so the state passed on as the one before the
    // edit includes that selection.
    const Snapshot before = captureSnapshot();
    pointEditing.edit()->selectedVertexIDs = {};
    return commitEdit(std::move(*remaining), selectedIDs(), "Delete Vertices", {.before = before});
}

bool DocumentSession::duplicateSelection() {
    constexpr Point offset{10, 10};
    const Command command(*this);
    cancelGesture();
    if (pointEditing()) return false;
    const auto copies = remapConcentricLinks(selectedIn(objects()), offset);
    if (copies.empty()) return false;
    DrawingObjects edited = objects();
    // The copies go to the end of the list, which is the front of the stack. They become the
    // selection, so a repeat starts from them and shifts by another 10, 10.
    edited.append(copies);
    return commitEdit(std::move(edited), IDSet::of(copies), "Duplicate",
                      {.repeatOperation = Translation{offset}, .repeatCreatesCopies = true});
}

}  // namespace zerafin
