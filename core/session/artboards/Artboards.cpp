/*
 * Keeps the session's list of artboards, the active one, and the order in which they cover one
 * another. Edits to the list check their input first, capture a snapshot, store the new list and
 * then call commitEdit with that snapshot, because boards are not among its arguments. Whoever
 * switches to another board calls setActiveArtboardID and then ensureActiveLayer, as the second
 * reads what the first has stored. Functions with "displayed" in their name read the preview list
 * while there is one, and the stored list otherwise.
 */
#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <unordered_set>

#include "core/geometry/Coordinates.h"
#include "core/session/DocumentSession.h"
#include "platform/base/FindByID.h"
#include "platform/base/Text.h"

namespace zerafin {

namespace {

constexpr double newArtboardDistance = 100;

// The distance from the first element gives the index, so the boards must lie next to each other
// in memory. front() is not reached for an empty list, where nothing is found.
std::optional<std::size_t> positionOf(const UUID& id, const SharedList<Artboard>& boards) {
    const auto* board = findByID(boards, id);
    return board ? std::optional<std::size_t>(board - &boards.front()) : std::nullopt;
}

// Counts from 1. An id that isn't in the list gives 1 as well.
int number(const SharedList<Artboard>& boards, const UUID& id) {
    return static_cast<int>(positionOf(id, boards).value_or(0)) + 1;
}

}  // namespace

// Falls back to the first board if the active id is unknown, so the list must not be empty;
// deleteArtboard refuses to remove the last one.
const Artboard& DocumentSession::artboard() const {
    const auto* active = findByID(artboards(), activeArtboardID());
    return active ? *active : artboards().front();
}

const SharedList<Artboard>& DocumentSession::displayedArtboards() const {
    return artboardPreview() ? *artboardPreview() : artboards();
}

// A copy that is being dragged comes before the active board. If the preview list holds neither,
// the stored active board is returned.
const Artboard& DocumentSession::displayedActiveArtboard() const {
    const auto& boards = displayedArtboards();
    if (const auto* copy = draggedArtboardCopy())
        if (const auto* found = findByID(boards, copy->id)) return *found;
    const auto* active = findByID(boards, activeArtboardID());
    return active ? *active : artboard();
}

std::vector<Artboard> DocumentSession::exportableArtboards() const {
    std::vector<Artboard> visible;
    std::ranges::copy_if(artboards(), std::back_inserter(visible), &Artboard::isVisible);
    return visible;
}

std::vector<Artboard> DocumentSession::stackedArtboards() const {
    // Boards that were never activated, or came back with an undo, lie below the others.
    std::unordered_map<UUID, int> places;
    // The size is read before the new entry is inserted, so places start at 1, and 0 is left for
    // boards that aren't in the stack.
    for (const auto& id : artboardStack()) places[id] = static_cast<int>(places.size()) + 1;
    std::vector<Artboard> stack;
    std::ranges::copy_if(displayedArtboards(), std::back_inserter(stack), &Artboard::isVisible);
    // The result runs from bottom to top. A stable sort keeps boards without a place in document
    // order: for boards a, b, c and a stack of b, a, it gives c, b, a.
    std::ranges::stable_sort(stack, {}, [&](const auto& board) {
        const auto place = places.find(board.id);
        return place == places.end() ? 0 : place->second;
    });
    return stack;
}

int DocumentSession::activeArtboardNumber() const {
    return number(artboards(), activeArtboardID());
}

int DocumentSession::artboardNumber(const UUID& id) const {
    return number(displayedArtboards(), id);
}

// A dragged copy takes the mode of the active board, as its own id isn't looked up. A mode chosen
// by hand comes first; without one, a board with a white preview color, or one that isn't found,
// counts as light, and another color as custom.
ArtboardPreview DocumentSession::previewMode(const UUID& wanted) const {
    const auto* copy = draggedArtboardCopy();
    const UUID id = copy && copy->id == wanted ? activeArtboardID() : wanted;
    if (const auto chosen = previewModes().find(id); chosen != previewModes().end())
        return chosen->second;
    const auto* board = findByID(artboards(), id);
    return !board || board->previewColor == PreviewColor::white() ? ArtboardPreview::light
                                                                  : ArtboardPreview::custom;
}

PreviewColor DocumentSession::previewColor(const Artboard& board, const PreviewColor& dark,
                                           const PreviewColor& light) const {
    switch (previewMode(board.id)) {
        case ArtboardPreview::custom:
            return board.previewColor;
        case ArtboardPreview::dark:
            return dark;
        case ArtboardPreview::light:
            return light;
    }
    // Reached only with a value outside the three modes.
    return light;
}

// The mode is kept per board in the session and doesn't pass through commitEdit, so listeners are
// told here.
void DocumentSession::setArtboardPreview(ArtboardPreview mode) {
    const Command command(*this);
    auto modes = previewModes();
    modes[activeArtboardID()] = mode;
    previewModes = std::move(modes);
    notify();
}

// Puts the board on top of the stack and keeps each id there once: activating a in a, b, c gives
// b, c, a. Ids of boards that are gone are dropped on the way, so the board list should be up to
// date before this is called.
void DocumentSession::setActiveArtboardID(const UUID& id) {
    activeArtboardID = id;
    std::unordered_set<UUID> existing;
    for (const auto& board : artboards()) existing.insert(board.id);
    std::vector<UUID> stack;
    std::ranges::copy_if(artboardStack(), std::back_inserter(stack), [&](const UUID& other) {
        return other != id && existing.contains(other);
    });
    stack.push_back(id);
    artboardStack = std::move(stack);
}

void DocumentSession::activateArtboard(UUID id) {
    const Command command(*this);
    if (!findByID(artboards(), id)) return;
    if (id == activeArtboardID()) {
        // The active board can lie below another, for one when it has no place at the top of the
        // visible stack. It is then raised, while gesture, selection and point editing are left as
        // they are.
        const auto stack = stackedArtboards();
        if (!stack.empty() && stack.back().id == id) return;
        setActiveArtboardID(id);
        return;
    }
    cancelGesture();
    // The new board has to be active before ensureActiveLayer looks for its layer. Selected
    // objects, the selected guide and point editing belong to the board that was left, so they are
    // cleared.
    setActiveArtboardID(id);
    selectedGuideID = std::nullopt;
    ensureActiveLayer();
    selectedIDs = IDSet{};
    pointEditing = std::nullopt;
}

// The layer that was active when the artboard was, or the first usable one.
void DocumentSession::ensureActiveLayer() {
    // The remembered id is just a proposal. activeLayer decides which layer of the board is used,
    // and its answer is stored. The result is dereferenced without a test, so the board must have
    // a layer to give.
    const auto remembered = activeLayerByArtboard.find(activeArtboardID());
    if (remembered != activeLayerByArtboard.end()) activeLayerID = remembered->second;
    setActiveLayerID(activeLayer(activeArtboardID())->id);
}

// Takes the lowest free number, so gaps are filled: with "Artboard 1", "Back" and "Artboard 3" the
// next name is "Artboard 2". The loop ends because a finite list can't hold every number. The
// views point into the boards' names and stay good while the list is unchanged.
std::string DocumentSession::nextArtboardName() const {
    std::unordered_set<std::string_view> names;
    for (const auto& board : artboards()) names.insert(board.name);
    for (int n = 1;; ++n)
        if (const auto name = "Artboard " + std::to_string(n); !names.contains(name)) return name;
}

// To the right of all others.
Point DocumentSession::nextArtboardPosition() const {
    // Hidden boards count too, so a new one won't cover them when they are shown again. With one
    // board from 0 to 1000 the result is x 1100; y is that of the active board.
    double right = -maximumCoordinate;
    for (const auto& board : artboards()) right = std::max(right, board.frame().maxX());
    return {std::round(right + newArtboardDistance), artboard().position.y};
}

std::optional<UUID> DocumentSession::addArtboard(std::optional<Point> at) {
    const Command command(*this);
    cancelGesture();
    if (artboards().size() >= maximumArtboards) {
        refuse(noMoreArtboards);
        return std::nullopt;
    }
    // Built and checked before the snapshot, so a board that isn't valid, for example because of
    // where it would lie, leaves the document untouched.
    const Artboard added{
        .id = UUID::random(),
        .name = nextArtboardName(),
        .bounds = {0, 0, defaultArtboardSize().width, defaultArtboardSize().height},
        .position = at ? rounded(*at) : nextArtboardPosition(),
        .previewColor = artboard().previewColor};
    if (!added.isValid()) return std::nullopt;

    // Must come before the list, the active board and the selection change; taken later, it would
    // hold the new board already.
    const Snapshot before = captureSnapshot();
    artboards.edit().push_back(added);
    setActiveArtboardID(added.id);
    ensureActiveLayer();
    selectedIDs = IDSet{};
    pointEditing = std::nullopt;
    if (!commitEdit(objects(), {}, "Add Artboard", {.before = before})) return std::nullopt;
    return added.id;
}

bool DocumentSession::useArtboardSizeAsDefault(UUID id) {
    const Attempt attempt(*this);
    const auto* board = findByID(artboards(), id);
    if (isInteracting() || !board) return false;
    const Snapshot before = captureSnapshot();
    // Objects and selection go to commitEdit unchanged. What differs from the snapshot is the
    // default size.
    defaultArtboardSize = ArtboardSize{board->bounds.extentX(), board->bounds.extentY()};
    return commitEdit(objects(), selectedIDs(), "Set Default Artboard Size", {.before = before});
}

// The way in for changes to a single board. The change is made on a copy of the list and stored if
// the board is still valid, so callers can set a value and leave the final check to this method.
// An unknown id or an invalid result returns false with the stored boards as they were.
bool DocumentSession::editArtboard(UUID id, std::string actionName,
                                   const std::function<void(Artboard&)>& change) {
    const Command command(*this);
    cancelGesture();
    auto edited = artboards();
    const auto position = positionOf(id, edited);
    if (!position) return false;
    change(edited.edit()[*position]);
    if (!edited[*position].isValid()) return false;

    const Snapshot before = captureSnapshot();
    artboards = std::move(edited);
    return commitEdit(objects(), selectedIDs(), std::move(actionName), {.before = before});
}

bool DocumentSession::setPaletteOnly(bool value, UUID id) {
    const Attempt attempt(*this);
    const auto* board = findByID(artboards(), id);
    // A value that is already set is turned down here, so no edit is started for it.
    if (!board || board->paletteOnly == value) return false;
    return editArtboard(id, "Use Palette Colors Only",
                        [&](auto& edited) { edited.paletteOnly = value; });
}

// Positions are rounded to whole points, but sizes are kept as given: an x of 10.5 becomes 11,
// while a width of 10.5 stays. A hidden or locked board is turned down without a message, and
// values out of range with one.
bool DocumentSession::setArtboardGeometry(ArtboardField field, double value) {
    const Attempt attempt(*this);
    const bool isExtent = field == ArtboardField::width || field == ArtboardField::height;
    if (!artboard().isVisible || artboard().isLocked) return false;
    // Comes before the test for the minimum and applies to positions as well as sizes. Infinity
    // fails here.
    if (!isWithinLimit(value)) return refuse(tooLarge);
    if (isExtent && value < Artboard::minimumExtent) return refuse(tooSmall);
    return editArtboard(activeArtboardID(), "Set Artboard Geometry", [&](auto& board) {
        switch (field) {
            case ArtboardField::x:
                board.position.x = std::round(value);
                break;
            case ArtboardField::y:
                board.position.y = std::round(value);
                break;
            case ArtboardField::width:
                board.bounds.width = value;
                break;
            case ArtboardField::height:
                board.bounds.height = value;
                break;
        }
    });
}

bool DocumentSession::renameArtboard(UUID id, std::string name) {
    std::string wanted(trimmed(name));
    // The board's present name counts as taken. Clearing the name of a lone "Artboard 1" therefore
    // gives "Artboard 2".
    if (wanted.empty()) wanted = nextArtboardName();
    return editArtboard(id, "Rename Artboard", [&](auto& board) { board.name = wanted; });
}

bool DocumentSession::setArtboardPreviewColor(PreviewColor color) {
    return editArtboard(activeArtboardID(), "Artboard Background",
                        [&](auto& board) { board.previewColor = color; });
}

bool DocumentSession::setArtboardVisibility(UUID id, bool visible) {
    return editArtboard(id, visible ? "Show Artboard" : "Hide Artboard",
                        [&](auto& board) { board.isVisible = visible; });
}

bool DocumentSession::setArtboardLocked(UUID id, bool locked) {
    return editArtboard(id, locked ? "Lock Artboard" : "Unlock Artboard",
                        [&](auto& board) { board.isLocked = locked; });
}

// The index is the place the board has afterwards, not a gap between two boards. Moving the first
// of A, B, C, D to 2 gives B, C, A, D; moving the last to 0 gives D, A, B, C.
bool DocumentSession::reorderArtboard(UUID id, std::size_t index) {
    const Command command(*this);
    cancelGesture();
    const auto position = positionOf(id, artboards());
    if (index >= artboards().size() || !position) return false;
    const Snapshot before = captureSnapshot();
    auto edited = artboards().vector();
    const auto from = edited.begin() + *position;
    const auto to = edited.begin() + index;
    // Moving up shifts the boards in between down by one, and moving down shifts them up. With
    // equal places the second branch rotates by nothing.
    if (from < to)
        std::rotate(from, from + 1, to + 1);
    else
        std::rotate(to, from, from + 1);
    artboards = std::move(edited);
    return commitEdit(objects(), selectedIDs(), "Reorder Artboards", {.before = before});
}

// Refuses to remove the last board, and a board with objects on it unless includingContents is
// set. Both are settled before the snapshot, so a refusal changes neither boards nor objects.
bool DocumentSession::deleteArtboard(UUID id, bool includingContents) {
    const Command command(*this);
    cancelGesture();
    const auto position = positionOf(id, artboards());
    if (artboards().size() < 2 || !position) return false;
    auto remaining = objects().filtered([&](const auto& o) { return o.artboardID != id; });
    if (!includingContents && remaining.size() != objects().size()) return false;

    const Snapshot before = captureSnapshot();
    auto edited = artboards().vector();
    edited.erase(edited.begin() + *position);
    // After the erasure the same index holds the board that followed. If the last one was deleted,
    // min steps back to the new last: of three boards, deleting index 2 picks index 1.
    const UUID neighbour = edited[std::min(*position, edited.size() - 1)].id;
    artboards = std::move(edited);
    // If another board was active, it stays so, and its layer needs no new choice.
    if (id == before.activeArtboardID) {
        setActiveArtboardID(neighbour);
        ensureActiveLayer();
    }
    return commitEdit(std::move(remaining), selectedIDs(), "Delete Artboard", {.before = before});
}

}  // namespace zerafin
