/*
 * Chooses the active layer of an artboard and edits the list of layers. Most edits cancel the
 * running gesture, change a copy of the list and hand it to commitLayers, which puts it into the
 * active artboard and commits it together with the objects. Moving objects to a layer changes only
 * the objects, so it commits them directly. The active layer is kept both as the current one and
 * per artboard, and setActiveLayerID keeps the two in step.
 */
#include <algorithm>
#include <string>

#include "core/session/CanvasObjectIndex.h"
#include "core/session/DocumentSession.h"
#include "platform/base/FindByID.h"
#include "platform/base/Text.h"

namespace zerafin {

// Falls back to the first layer if the active id isn't found. This relies on an artboard having at
// least one layer, which deleteLayer maintains.
const DrawingLayer& DocumentSession::layer() const {
    const auto* active = findByID(layers(), activeLayerID());
    return active ? *active : layers().front();
}

std::optional<DrawingLayer> DocumentSession::activeLayer(const UUID& artboardID) const {
    const auto* board = findByID(displayedArtboards(), artboardID);
    if (!board || board->layers.empty()) return std::nullopt;

    // For the copy of an artboard that is being dragged, the active layer is matched by its
    // position in the list, not by its id. This needs both lists to have the same order.
    if (const auto* copy = draggedArtboardCopy(); copy && copy->id == artboardID)
        if (const auto* active = findByID(layers(), activeLayerID()))
            return board->layers[active - layers().vector().data()];

    // Another artboard uses the layer remembered for it. If there is none, or it is gone, the
    // first visible and unlocked layer serves, and failing that the first of all.
    std::optional<UUID> wanted = activeLayerID();
    if (artboardID != activeArtboardID()) {
        const auto remembered = activeLayerByArtboard.find(artboardID);
        wanted = remembered == activeLayerByArtboard.end() ? std::nullopt
                                                           : std::optional(remembered->second);
    }
    if (const auto* layer = wanted ? findByID(board->layers, *wanted) : nullptr) return *layer;
    const auto usable = std::ranges::find_if(
        board->layers, [](const auto& layer) { return layer.isVisible && !layer.isLocked; });
    return usable == board->layers.end() ? board->layers.front() : *usable;
}

bool DocumentSession::canDraw() const {
    return artboard().isVisible && !artboard().isLocked && layer().isVisible && !layer().isLocked;
}

void DocumentSession::setActiveLayerID(const UUID& id) {
    activeLayerID = id;
    activeLayerByArtboard[activeArtboardID()] = id;
}

void DocumentSession::activateLayer(UUID id) {
    const Command command(*this);
    cancelGesture();  // it may bring another artboard back
    if (!findByID(layers(), id)) return;
    setActiveLayerID(id);
}

// Commits other layers for the active artboard.
bool DocumentSession::commitLayers(SharedList<DrawingLayer> edited, std::string actionName,
                                   std::optional<UUID> activeID, DrawingObjects remaining) {
    // The snapshot has to precede the new artboards and active layer, as both are set before
    // commitEdit runs and it is told the earlier state through this.
    const Snapshot before = captureSnapshot();
    auto boards = artboards();
    for (auto& board : boards.edit())
        if (board.id == before.activeArtboardID) board.layers = std::move(edited);
    artboards = std::move(boards);
    if (activeID) setActiveLayerID(*activeID);
    return commitEdit(std::move(remaining), selectedIDs(), std::move(actionName),
                      {.before = before});
}

std::optional<UUID> DocumentSession::addLayer() {
    const Command command(*this);
    cancelGesture();
    if (layers().size() >= maximumLayers) {
        refuse("This artboard has 256 layers.");
        return std::nullopt;
    }
    auto edited = layers();
    // The number is the new count, so the layer added to a single one is "Layer 2". Layers are
    // told apart by id, not by name.
    const DrawingLayer added{.id = UUID::random(),
                             .name = "Layer " + std::to_string(edited.size() + 1)};
    edited.push_back(added);
    if (!commitLayers(std::move(edited), "Add Layer", added.id, objects())) return std::nullopt;
    return added.id;
}

bool DocumentSession::editLayer(UUID id, std::string actionName,
                                const std::function<void(DrawingLayer&)>& change) {
    const Command command(*this);
    cancelGesture();
    auto edited = layers();
    const auto* layer = findByID(edited, id);
    if (!layer) return false;
    // An index stays good when edit() gives the list storage of its own, where the pointer might
    // not.
    const auto position = layer - edited.vector().data();
    auto& changed = edited.edit()[position];
    change(changed);
    // The change was made to a copy, so an invalid layer is dropped here without touching the
    // document.
    return changed.isValid() &&
           commitLayers(std::move(edited), std::move(actionName), std::nullopt, objects());
}

bool DocumentSession::renameLayer(UUID id, std::string name) {
    return editLayer(id, "Rename Layer", [&](auto& layer) { layer.name = trimmed(name); });
}

bool DocumentSession::setLayerVisibility(UUID id, bool visible) {
    return editLayer(id, visible ? "Show Layer" : "Hide Layer",
                     [&](auto& layer) { layer.isVisible = visible; });
}

bool DocumentSession::setLayerLocked(UUID id, bool locked) {
    return editLayer(id, locked ? "Lock Layer" : "Unlock Layer",
                     [&](auto& layer) { layer.isLocked = locked; });
}

// The index is the final position, counted after the layer is taken out: moving A in A, B, C to 2
// leaves B, C and then gives B, C, A.
bool DocumentSession::reorderLayer(UUID id, std::size_t index) {
    const Command command(*this);
    cancelGesture();
    const auto* layer = findByID(layers(), id);
    if (!layer || index >= layers().size()) return false;
    auto edited = layers().vector();
    const DrawingLayer moved = *layer;
    std::erase(edited, moved);
    edited.insert(edited.begin() + index, moved);
    return commitLayers(std::move(edited), "Reorder Layers", std::nullopt, objects());
}

bool DocumentSession::deleteLayer(UUID id, bool includingContents) {
    const Command command(*this);
    cancelGesture();
    const auto* layer = findByID(layers(), id);
    if (!layer || layers().size() < 2) return false;
    auto remaining = objects().filtered([&](const auto& o) { return o.layerID != id; });
    // A difference in size means that the layer has objects, which the caller must agree to lose.
    if (!includingContents && remaining.size() != objects().size()) return false;

    auto edited = layers().vector();
    const std::size_t position = layer - layers().vector().data();
    edited.erase(edited.begin() + position);
    std::optional<UUID> active;
    // The layer that moves into the gap becomes active, or the new last one. In A, B, C, deleting
    // B activates C, and deleting C gives min(2, 1) = 1, which is B.
    if (activeLayerID() == id) active = edited[std::min(position, edited.size() - 1)].id;
    return commitLayers(std::move(edited), "Delete Layer", active, std::move(remaining));
}

bool DocumentSession::assignSelectionToLayer(UUID id) {
    const Attempt attempt(*this);
    return !pointEditing() && assignObjects(selectedIDs(), id);
}

bool DocumentSession::assignObjects(IDSet ids, UUID layerID) {
    const Command command(*this);
    cancelGesture();
    const auto* target = findByID(layers(), layerID);
    if (ids.empty() || !target || !target->isVisible || target->isLocked) return false;

    const auto isMoving = [&](const auto& object) { return ids.contains(object.id); };
    // In stacking order, so that appending them one by one below keeps their order among
    // themselves.
    const auto moving = stackingOrdered(objects().filtered(isMoving));
    // Equal sizes mean that each id was found. One missing, uneditable or foreign object refuses
    // the whole assignment.
    const bool canMove =
        moving.size() == ids.size() && std::ranges::all_of(moving, [&](const auto& object) {
            return object.artboardID == activeArtboardID() && isEditable(object);
        });
    // A group can't be split between layers: the ids must already include all members of the
    // groups they touch.
    if (!canMove || committedObjectIndex().expandedToGroups(ids) != ids) return false;
    // Nothing would change, so the layer is only activated and no edit is committed.
    if (std::ranges::all_of(moving, [&](const auto& o) { return o.layerID == layerID; })) {
        activateLayer(layerID);
        return true;
    }

    const Snapshot before = captureSnapshot();
    // The moved objects are taken out and appended, which puts them in front of what the layer
    // already holds. Each also loses its circular repeat.
    auto edited = objects().filtered([&](const auto& object) { return !isMoving(object); });
    for (auto object : moving) {
        object.layerID = layerID;
        object.circularRepeat.reset();
        edited.push_back(std::move(object));
    }
    setActiveLayerID(layerID);
    return commitEdit(std::move(edited), selectedIDs(), "Assign Layer", {.before = before});
}

}  // namespace zerafin
