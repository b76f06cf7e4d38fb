/*
 * Copies the selected objects to a new artboard that is just large enough for them. The reason for
 * a refusal comes from a separate query, which the command asks before doing anything else. The
 * copies are made by ArtboardCopy while the document is still unchanged; then the board is added
 * and activated, and the objects are shifted and committed.
 */
#include <algorithm>
#include <unordered_set>

#include "core/geometry/Coordinates.h"
#include "core/session/DocumentSession.h"
#include "core/session/artboards/ArtboardCopy.h"
#include "core/session/artboards/ArtboardResize.h"

namespace zerafin {

std::optional<std::string> DocumentSession::newArtboardFromSelectionUnavailableReason() const {
    if (isInteracting() || pointEditing()) return "Finish the current edit first.";
    if (artboards().size() >= maximumArtboards) return noMoreArtboards;
    if (selectedIDs().empty()) return "Select objects to copy to a new artboard.";
    return std::nullopt;
}

std::optional<UUID> DocumentSession::createArtboardFromSelection() {
    const Attempt attempt(*this);
    if (const auto reason = newArtboardFromSelectionUnavailableReason()) {
        refuse(*reason);
        return std::nullopt;
    }
    const auto sources = selectedIn(activeObjects());
    // Grows to take in the visual bounds of each source, and is then widened to whole points so
    // that nothing is cut off at a fraction.
    Rect box = Rect::null();
    std::unordered_set<UUID> usedLayers;
    for (const auto& object : sources) {
        box = box.united(object.visualBounds());
        usedLayers.insert(object.layerID);
    }
    box = outwardIntegralRect(box);
    if (!rectIsValid(box, true)) return std::nullopt;

    const Artboard& active = artboard();
    // Just the layers in use are copied, in the order of the active board. Each source's layer is
    // among them, as ArtboardCopy requires.
    std::vector<DrawingLayer> copiedLayers;
    std::ranges::copy_if(active.layers, std::back_inserter(copiedLayers),
                         [&](const auto& layer) { return usedLayers.contains(layer.id); });
    // Name and position are worked out before the new board joins the list, so it doesn't count
    // itself. A tiny selection still gets a board of the minimum extent.
    ArtboardCopy copy({.id = UUID::random(),
                       .name = nextArtboardName(),
                       .bounds = {0, 0, std::max(box.width, Artboard::minimumExtent),
                                  std::max(box.height, Artboard::minimumExtent)},
                       .cmykBlendingProfile = active.cmykBlendingProfile,
                       .position = nextArtboardPosition(),
                       .previewColor = active.previewColor},
                      copiedLayers, sources);
    if (!copy.board.isValid()) return std::nullopt;

    // Taken before the board list and the active board change, so that commitEdit gets the state
    // from before all of it.
    const Snapshot before = captureSnapshot();
    artboards.edit().push_back(copy.board);
    setActiveArtboardID(copy.board.id);
    ensureActiveLayer();
    pointEditing = std::nullopt;
    selectedGuideID = std::nullopt;
    DrawingObjects edited = objects();
    // Moves the box's corner to the new board's origin: with a box at (30, 40), an object at (35,
    // 50) lands at (5, 10).
    for (const auto& object : copy.objects) edited.push_back(keptInPlace(object, box.origin()));
    if (!commitEdit(std::move(edited), IDSet::of(copy.objects), "Copy Selection to Artboard",
                    {.before = before, .validatesLinkedGroups = false}))
        return std::nullopt;
    return copy.board.id;
}

}  // namespace zerafin
