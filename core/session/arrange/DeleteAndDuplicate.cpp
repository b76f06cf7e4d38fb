#include "core/model/ObjectGroups.h"
#include "core/session/CanvasObjectIndex.h"
#include "core/session/DocumentSession.h"
#include "core/session/arrange/VertexDeletion.h"

namespace zerafin {

std::optional<DrawingObjects> DocumentSession::vertexDeletionPlan() const {
    if (!pointEditing()) return std::nullopt;
    const auto* object = committedObjectIndex().find(pointEditing()->objectID);
    if (!object || !isEditable(*object)) return std::nullopt;
    return deletingVertices(objects(), *pointEditing());
}

bool DocumentSession::canDeleteSelection() const {
    if (isInteracting()) return false;
    return pointEditing() ? vertexDeletionPlan().has_value() : !selectedIDs().empty();
}

void DocumentSession::deleteSelection(std::string actionName) {
    cancelGesture();
    if (!pointEditing()) {
        commitEdit(objects().filtered(
                       [&](const auto& object) { return !selectedIDs().contains(object.id); }),
                   {}, std::move(actionName));
        return;
    }
    auto remaining = vertexDeletionPlan();
    if (!remaining) return;
    const Snapshot before = captureSnapshot();
    pointEditing.edit()->selectedVertexIDs = {};
    if (commitEdit(std::move(*remaining), selectedIDs(), "Delete Vertices", {.before = before}))
        updateStatusHint();
}

void DocumentSession::duplicateSelection() {
    constexpr Point offset{10, 10};
    cancelGesture();
    if (pointEditing()) return;
    const auto copies = remapConcentricLinks(selectedIn(objects()), offset);
    if (copies.empty()) return;
    DrawingObjects edited = objects();
    edited.append(copies);
    commitEdit(std::move(edited), IDSet::of(copies), "Duplicate",
               {.repeatOperation = Translation{offset}, .repeatCreatesCopies = true});
}

}  // namespace zerafin
