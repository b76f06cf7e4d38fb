// The points of one object, as they are shown and picked.

#include "core/session/CanvasObjectIndex.h"
#include "core/session/DocumentSession.h"
#include "core/session/points/EditableOutline.h"

namespace zerafin {

std::vector<PathVertex> DocumentSession::editingVertices() const {
    const auto* object =
        pointEditing() ? displayedObjectIndex().find(pointEditing()->objectID) : nullptr;
    if (!object) return {};
    auto vertices = editableVertices(*object, *pointEditing());
    if (const auto* compound = object->geometry.as<CompoundPath>()) {
        // The first vertex of a weld stands for all of them.
        std::vector<UUID> hidden;
        for (const auto& weld : compound->welds)
            hidden.insert(hidden.end(), weld.begin() + 1, weld.end());
        if (!hidden.empty())
            std::erase_if(vertices, [hidden = IDSet(std::move(hidden))](const auto& vertex) {
                return hidden.contains(vertex.id);
            });
    }
    for (auto& vertex : vertices) vertex.position = object->transform.applying(vertex.position);
    return vertices;
}

void DocumentSession::selectVertices(const IDSet& ids) {
    cancelGesture();
    if (!pointEditing()) return;
    pointEditing.edit()->selectedVertexIDs = ids.intersected(IDSet::of(editingVertices()));
    notify();
}

}  // namespace zerafin
