/*
 * Keeps the set of selected objects in step with what can be edited. A new selection and the
 * pruning of the present one both widen the ids to whole groups through the committed index, then
 * drop what isn't editable. Selecting also ends point editing and moves the active artboard and
 * layer along. Queries about a single object build on selectedObject(), which is empty unless
 * exactly one is selected.
 */
#include <algorithm>
#include <unordered_set>

#include "core/model/ObjectGroups.h"
#include "core/session/CanvasObjectIndex.h"
#include "core/session/DocumentSession.h"
#include "platform/base/FindByID.h"

namespace zerafin {

namespace {

// Which entry of a list comes next when the first one that `isSelected` accepts is left.
template <class List, class Test>
std::size_t next(const List& list, bool backward, std::size_t without, Test isSelected) {
    const std::size_t count = list.size();
    const auto found = std::ranges::find_if(list, isSelected);
    if (found == list.end()) return without;
    // Going back adds count - 1, as the unsigned index can't go below zero: of 5 entries, entry 0
    // is followed backward by (0 + 4) % 5 = 4. An empty list has returned above, so count isn't
    // zero here.
    return (found - list.begin() + (backward ? count - 1 : 1)) % count;
}

}  // namespace

void DocumentSession::select(IDSet ids) {
    const Command command(*this);
    cancelGesture();
    gradientChannel = std::nullopt;
    selectedGuideID = std::nullopt;
    pointEditing = std::nullopt;

    // The first editable object in stacking order decides on artboard and layer. This must come
    // before the filter below, which compares with activeArtboardID(): of ids from two artboards,
    // those on the other one are dropped. With no such object, the active artboard stays as it is.
    const auto ordered = stackingOrdered(objects());
    const auto first = std::ranges::find_if(
        ordered, [&](const auto& object) { return ids.contains(object.id) && isEditable(object); });
    if (first != ordered.end()) {
        setActiveArtboardID(first->artboardID);
        setActiveLayerID(first->layerID);
    }
    std::vector<UUID> selected;
    // Widening can bring in locked members of a group, so editability is tested after it.
    for (const auto& id : committedObjectIndex().expandedToGroups(ids)) {
        const auto* object = committedObjectIndex().find(id);
        if (object && object->artboardID == activeArtboardID() && isEditable(*object))
            selected.push_back(id);
    }
    selectedIDs = std::move(selected);

    presentSelectionInspector();
}

void DocumentSession::selectAll() {
    if (pointEditing())
        selectVertices(IDSet::of(editingVertices()));
    else
        select(IDSet::of(selectableObjects()));
}

void DocumentSession::cycleSelection(bool backward) {
    const Command command(*this);
    selectedGuideID = std::nullopt;
    if (pointEditing()) {
        const auto vertices = editingVertices();
        // next() answers 0 for an empty list, which would be no valid index.
        if (vertices.empty()) return;
        const auto& selected = pointEditing()->selectedVertexIDs;
        selectVertices({vertices[next(vertices, backward, 0, [&](const auto& vertex) {
                            return selected.contains(vertex.id);
                        })].id});
        return;
    }
    // A group is stepped over as one.
    std::unordered_set<UUID> seen;
    // The insertion succeeds once for each unit, so its first object stands for it. select()
    // widens that to the whole group again.
    const auto units = selectableObjects().filtered(
        [&](const auto& object) { return seen.insert(selectionUnit(object)).second; });
    if (units.empty()) return;
    // With nothing selected, going back starts at the last unit and going forward at the first.
    const auto position =
        next(units, backward, backward ? units.size() - 1 : 0,
             [&](const auto& object) { return selectedIDs().contains(object.id); });
    select({units[position].id});
}

void DocumentSession::pruneSelection() {
    const Artboard& board = artboard();
    if (selectedGuideID() && (!board.isVisible || board.isLocked || !board.layout.guidesVisible ||
                              !findByID(board.layout.guides, *selectedGuideID())))
        selectedGuideID = std::nullopt;

    const auto& index = committedObjectIndex();
    std::vector<UUID> kept;
    for (const auto& id : index.expandedToGroups(selectedIDs())) {
        const auto* object = index.find(id);
        if (object && isEditable(*object)) kept.push_back(id);
    }
    selectedIDs = std::move(kept);

    // Reads the pruned set, so it must follow the assignment above.
    if (pointEditing() && !selectedIDs().contains(pointEditing()->objectID))
        pointEditing = std::nullopt;
}

DrawingObjects DocumentSession::selectedIn(const DrawingObjects& list) const {
    return list.filtered([&](const auto& object) { return selectedIDs().contains(object.id); });
}

std::optional<DrawingObject> DocumentSession::selectedObject() const {
    if (selectedIDs().size() != 1) return std::nullopt;
    const UUID& id = selectedIDs().front();
    if (!palettePreview()) return displayedObject(id);
    // Edits begin here, and must not take colours along that are only previewed.
    const DrawingObjects shown = previewedObjects();
    const auto* object = findByID(shown, id);
    return object ? std::optional(*object) : std::nullopt;
}

std::optional<LineGeometry> DocumentSession::selectedLine() const {
    // The pointer below leads into this copy, which has to live until the geometry is copied out.
    const auto object = selectedObject();
    const auto* line = object ? object->geometry.as<LineGeometry>() : nullptr;
    return line ? std::optional(*line) : std::nullopt;
}

// Counts from 1 and within the layer alone: with layers A, B, A in the list, the last object has
// position 2.
std::optional<int> DocumentSession::stackingPosition(const DrawingObject& wanted) const {
    int position = 0;
    for (const auto& object : objects()) {
        if (object.layerID != wanted.layerID) continue;
        ++position;
        if (object.id == wanted.id) return position;
    }
    return std::nullopt;
}

std::optional<int> DocumentSession::selectionZ() const {
    const auto object = selectedObject();
    return object ? stackingPosition(*object) : std::nullopt;
}

}  // namespace zerafin
