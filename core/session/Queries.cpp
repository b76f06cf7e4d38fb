/*
 * Answers what the canvas shows and what can be edited, from the committed objects and a running
 * preview. previewedObjects picks the preview, displayedObjects recolours it for a previewed
 * palette, and displayedObjectIndex indexes the result for rendering, lookup and counting. Each
 * stage keeps its last result and recognises unchanged input by shared storage instead of
 * comparing objects, so these const methods do write to the session.
 */
#include <algorithm>
#include <unordered_map>

#include "core/base/NativeDocumentError.h"
#include "core/model/CircularRepeat.h"
#include "core/session/CanvasObjectIndex.h"
#include "core/session/DocumentSession.h"
#include "core/session/drags/Drag.h"
#include "core/session/palette/LinkedColors.h"
#include "platform/base/FindByID.h"

namespace zerafin {

const CanvasObjectIndex& DocumentSession::committedObjectIndex() const {
    // The old index is handed to the new one as it is built and is released afterwards. References
    // returned earlier are therefore not to be held across a change of the objects.
    if (!committedIndex || !committedIndex->objects().sharesStorage(objects()))
        committedIndex = std::make_shared<const CanvasObjectIndex>(objects(), committedIndex.get());
    return *committedIndex;
}

const CanvasObjectIndex& DocumentSession::displayedObjectIndex() const {
    const DrawingObjects shown = displayedObjects();
    const auto& committed = committedObjectIndex();
    // Shared storage means that nothing is previewed. The committed index then serves for both,
    // and the preview's index is let go.
    if (shown.sharesStorage(committed.objects())) {
        previewIndex = nullptr;
        return committed;
    }
    // The preview has an index of its own, built with the help of the committed one, which stays
    // intact for when the preview ends.
    if (!previewIndex || !previewIndex->objects().sharesStorage(shown))
        previewIndex = std::make_shared<const CanvasObjectIndex>(shown, &committed);
    return *previewIndex;
}

// In the colours that they have, also while another palette is previewed.
DrawingObjects DocumentSession::previewedObjects() const {
    // The preview of a circular repeat comes before the others and is returned as it is, without
    // passing through repeated().
    if (circularPreview()) return *circularPreview();
    // Picked objects win over a transform, and a transform over a text font. The first one present
    // is shown; they are not combined.
    const auto preview = pickedObjects()      ? pickedObjects()
                         : transformPreview() ? transformPreview()
                                              : textFontPreview();
    if (preview) return repeated(*preview);
    repeatedPreview.reset();
    return objects();
}

DrawingObjects DocumentSession::displayedObjects() const {
    DrawingObjects shown = previewedObjects();
    // A palette preview counts while the palette it started from is still the current one. Once
    // that has changed, the objects are shown in their own colours.
    if (!palettePreview() || palettePreview()->original != palette()) {
        recoloredPreview.reset();
        return shown;
    }
    const DocumentPalette& previewed = palettePreview()->value;
    // Recolouring is repeated when either the objects or the previewed palette differ. Handing out
    // the kept result otherwise also lets displayedObjectIndex recognise the storage it has
    // already indexed.
    if (!recoloredPreview || !recoloredPreview->objects.sharesStorage(shown) ||
        recoloredPreview->palette != previewed)
        recoloredPreview = {shown, previewed, resolvingSwatches(shown, previewed)};
    return recoloredPreview->result;
}

// A preview with the copies of its circular repeats following their sources.
DrawingObjects DocumentSession::repeated(const DrawingObjects& preview) const {
    // The outcome is kept for this preview even if generating copies has failed, so a failing
    // preview is not tried again at each query.
    if (!repeatedPreview || !repeatedPreview->first.sharesStorage(preview)) {
        DrawingObjects output = preview;
        try {
            output = CircularRepeat::generateCopies(preview, objects(), selectedIDs());
        } catch (const NativeDocumentError&) {
            // The edit that it previews will be refused; until then it is shown as it is.
        }
        repeatedPreview = {preview, output};
    }
    return repeatedPreview->second;
}

std::optional<DrawingObject> DocumentSession::displayedObject(const UUID& id) const {
    const auto* object = displayedObjectIndex().find(id);
    return object ? std::optional(*object) : std::nullopt;
}

DrawingObjects DocumentSession::renderedObjects(const Artboard& board) const {
    return displayedObjectIndex().visibleObjects(board);
}

DrawingObjects DocumentSession::renderedObjects() const {
    const auto& index = displayedObjectIndex();
    const auto& boards = displayedArtboards();
    if (boards.size() == 1) return index.visibleObjects(boards.front());
    DrawingObjects all;
    for (const auto& board : boards) all.append(index.visibleObjects(board));
    return all;
}

DocumentSession::ObjectCounts DocumentSession::objectCounts(const UUID& artboardID) const {
    const auto& index = displayedObjectIndex();
    ObjectCounts counts{index.count(artboardID), 0};
    for (const auto& id : selectedIDs()) {
        const auto* object = index.find(id);
        // Adds 0 or 1. Selected objects that are not displayed or are on another artboard do not
        // count: of three selected with one elsewhere, two are counted.
        counts.selected += object && object->artboardID == artboardID;
    }
    return counts;
}

// Sorts by artboard, then by layer, and keeps the order of the list within a layer. It collects
// positions per layer in one pass and then strings them together.
DrawingObjects DocumentSession::stackingOrdered(const DrawingObjects& list) const {
    struct Layer {
        UUID artboardID;
        std::vector<std::size_t> positions;
    };
    std::unordered_map<UUID, Layer> layers;
    for (const auto& board : displayedArtboards())
        for (const auto& layer : board.layers) layers.try_emplace(layer.id, Layer{board.id, {}});
    // Objects whose layer is unknown, or belongs to another artboard than the object names, get no
    // position and so drop out of the result.
    for (std::size_t i = 0; i < list.size(); ++i)
        if (const auto found = layers.find(list[i].layerID);
            found != layers.end() && found->second.artboardID == list[i].artboardID)
            found->second.positions.push_back(i);

    std::vector<std::size_t> order;
    for (const auto& board : displayedArtboards())
        for (const auto& layer : board.layers) {
            const auto& positions = layers.at(layer.id).positions;
            order.insert(order.end(), positions.begin(), positions.end());
        }
    // With objects on layers 2, 1, 2 the order becomes 1, 0, 2 and the list is rearranged. If
    // nothing moves, the list itself is returned and keeps its storage. The size has to be
    // compared as well, since 0, 2 is sorted although an object was dropped.
    return order.size() == list.size() && std::ranges::is_sorted(order) ? list
                                                                        : list.picking(order);
}

DrawingObjects DocumentSession::activeObjects() const {
    return stackingOrdered(objects().filtered(
        [&](const auto& object) { return object.artboardID == activeArtboardID(); }));
}

DrawingObjects DocumentSession::selectableObjects() const {
    return activeObjects().filtered([&](const auto& object) { return isEditable(object); });
}

// Goes by the displayed artboards, previews included, whereas isEditable goes by the committed
// ones. A missing artboard or layer counts as hidden.
bool DocumentSession::isVisible(const DrawingObject& object) const {
    const auto* board = findByID(displayedArtboards(), object.artboardID);
    const auto* layer =
        board && board->isVisible ? findByID(board->layers, object.layerID) : nullptr;
    return layer && layer->isVisible;
}

bool DocumentSession::isEditable(const DrawingObject& object) const {
    return isEditable(object, artboards());
}

bool DocumentSession::isEditable(const DrawingObject& object,
                                 const SharedList<Artboard>& boards) const {
    if (object.isLocked) return false;
    const auto* board = findByID(boards, object.artboardID);
    if (!board || !board->isVisible || board->isLocked) return false;
    // For an object in groups the last group of its path decides, by way of the committed index.
    // The layer check below is for objects outside groups.
    if (!object.groupPath.empty())
        return committedObjectIndex().isGroupEditable(object.groupPath.back(), *board);
    const auto* layer = findByID(board->layers, object.layerID);
    return layer && layer->isVisible && !layer->isLocked;
}

// The isEditable callback holds a pointer to the session, so the context must not outlive it.
EditingContext DocumentSession::editingContext() const {
    return {.objects = objects(),
            .selectedIDs = selectedIDs(),
            .activeArtboardID = activeArtboardID(),
            .isInteracting = isInteracting(),
            .isPointEditing = pointEditing().has_value(),
            .isEditable = [this](const auto& object) { return isEditable(object); }};
}

std::optional<DrawingObject> DocumentSession::drawingPreview() const {
    // Without an ID and valid geometry there is nothing to draw yet, as at the start of a gesture.
    if (!drawingObjectID() || !previewGeometry() || !previewGeometry()->isValid())
        return std::nullopt;
    DrawingObject object{.id = *drawingObjectID(),
                         .geometry = *previewGeometry(),
                         .appearance = newObjectAppearance(tool()),
                         .artboardID = artboard().id,
                         .layerID = layer().id};
    const auto* compound = object.geometry.as<CompoundPath>();
    // A pen path without contours is previewed with a default Paint in place of the tool's fill.
    if (tool() == EditorTool::pen && compound && compound->contours.empty())
        object.appearance.fill = Paint();
    return object;
}

}  // namespace zerafin
