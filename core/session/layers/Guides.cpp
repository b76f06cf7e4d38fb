/*
 * Finds, selects and edits the layout guides and the grid of the active artboard. Changes go
 * through editArtboard, which receives the name of the action and a function that alters the
 * board. Most guide commands first check that the artboard is visible and unlocked and, where an
 * id is given, that the guide exists. Selecting a guide is exclusive with selecting objects or
 * points.
 */
#include <algorithm>
#include <cmath>

#include "core/geometry/Coordinates.h"
#include "core/session/DocumentSession.h"
#include "platform/base/FindByID.h"

namespace zerafin {

namespace {

bool isUsable(const Artboard& board) {
    return board.isVisible && !board.isLocked;
}

}  // namespace

std::optional<LayoutGuide> DocumentSession::selectedGuide() const {
    // Looks among the displayed artboards and returns a copy. An id whose guide is no longer there
    // gives nothing.
    const auto* board =
        selectedGuideID() ? findByID(displayedArtboards(), activeArtboardID()) : nullptr;
    const auto* guide = board ? findByID(board->layout.guides, *selectedGuideID()) : nullptr;
    return guide ? std::optional(*guide) : std::nullopt;
}

// Two limits apply: one for the active artboard and one for the guides of all artboards together.
bool DocumentSession::canAddGuide() const {
    std::size_t total = 0;
    for (const auto& board : artboards()) total += board.layout.guides.size();
    return isUsable(artboard()) && artboard().layout.guides.size() < LayoutGuide::maximumCount &&
           total < NativeDocumentContent::maximumGuides && !isInteracting();
}

bool DocumentSession::canClearGuides() const {
    return isUsable(artboard()) && !artboard().layout.guides.empty() && !isInteracting();
}

void DocumentSession::selectGuide(UUID id) {
    const Command command(*this);
    // Comes before the checks, since ending a gesture may change which artboard is active.
    cancelGesture();
    if (!isUsable(artboard()) || !artboard().layout.guidesVisible ||
        !findByID(artboard().layout.guides, id))
        return;
    selectedGuideID = id;
    selectedIDs = IDSet{};
    pointEditing = std::nullopt;
}

std::optional<UUID> DocumentSession::addGuide(GuideOrientation orientation,
                                              std::optional<double> position) {
    const Attempt attempt(*this);
    if (!canAddGuide()) return std::nullopt;
    const Rect& box = artboard().bounds;
    // Without a position the guide goes through the middle of the artboard.
    const LayoutGuide guide{UUID::random(), orientation,
                            position.value_or(coordinate(orientation, {box.midX(), box.midY()}))};
    // Showing the guides is part of the same edit, and selectGuide below needs it: it does nothing
    // while they are hidden.
    if (!guide.isValid() || !editArtboard(activeArtboardID(), "Add Guide", [&](auto& board) {
            board.layout.guides.push_back(guide);
            board.layout.guidesVisible = true;
        }))
        return std::nullopt;
    selectGuide(guide.id);
    return guide.id;
}

bool DocumentSession::setGuidePosition(UUID id, double value) {
    const Attempt attempt(*this);
    // The edit below uses the found guide without a test, so its existence has to be settled here.
    if (!isUsable(artboard()) || !findByID(artboard().layout.guides, id)) return false;
    if (!isWithinLimit(value)) return refuse(tooLarge);
    return editArtboard(activeArtboardID(), "Move Guide", [&](auto& board) {
        findByID(board.layout.guides.edit(), id)->position = value;
    });
}

bool DocumentSession::deleteGuide(UUID id) {
    const Attempt attempt(*this);
    if (!isUsable(artboard()) || !findByID(artboard().layout.guides, id)) return false;
    return editArtboard(activeArtboardID(), "Delete Guide", [&](auto& board) {
        std::erase_if(board.layout.guides.edit(), [&](const auto& g) { return g.id == id; });
    });
}

bool DocumentSession::clearGuides() {
    const Attempt attempt(*this);
    return canClearGuides() && editArtboard(activeArtboardID(), "Clear Guides", [](auto& board) {
               board.layout.guides = SharedList<LayoutGuide>();
           });
}

bool DocumentSession::setGuidesVisible(bool visible) {
    return editArtboard(activeArtboardID(), visible ? "Show Guides" : "Hide Guides",
                        [&](auto& board) { board.layout.guidesVisible = visible; });
}

bool DocumentSession::setGridVisible(bool visible) {
    return editArtboard(activeArtboardID(), visible ? "Show Grid" : "Hide Grid",
                        [&](auto& board) { board.layout.grid.isVisible = visible; });
}

bool DocumentSession::setGrid(GridField field, double value) {
    const Attempt attempt(*this);
    // Rounded before the checks, so a spacing of 0.5 becomes 1 and passes, while 0.4 becomes 0 and
    // is refused. An origin may be zero or negative.
    value = std::round(value);
    if (!isWithinLimit(value)) return refuse(tooLarge);
    if ((field == GridField::spacingX || field == GridField::spacingY) && value < 1)
        return refuse(notWholeFrom1);
    return editArtboard(activeArtboardID(), "Set Grid", [&](auto& board) {
        LayoutGrid& grid = board.layout.grid;
        double& number = field == GridField::spacingX   ? grid.spacingX
                         : field == GridField::spacingY ? grid.spacingY
                         : field == GridField::originX  ? grid.originX
                                                        : grid.originY;
        number = value;
    });
}

}  // namespace zerafin
