/*
 * Creates, changes, previews and dissolves circular repeats, which are copies of some source
 * objects set around a centre. The description of a repeat is stored in its first source alone,
 * while the copies are ordinary entries of the object list, known by their ids. A change goes
 * through settingRepeat(), which brings the number of copies into line, and then through
 * commitEdit(), which puts them in their places. The selection tells which repeat is meant, so
 * most calls start with selectedCircularRepeat().
 */
#include <algorithm>

#include "core/base/NativeDocumentError.h"
#include "core/geometry/Coordinates.h"
#include "core/model/CircularRepeat.h"
#include "core/session/CanvasObjectIndex.h"
#include "core/session/DocumentSession.h"
#include "core/snapping/SnapScene.h"

namespace zerafin {

namespace {

// An index into the list given, so it holds only for that list. It equals the size of the list if
// the first source isn't in it.
std::size_t ownerOf(const CircularRepeat& repeat, const DrawingObjects& objects) {
    return std::ranges::find(objects, repeat.sources.front(), &DrawingObject::id) - objects.begin();
}

// The objects with a repeat as wished, given with the copies that there are. Copies keep their ids
// as far as they are still needed. Nothing when it would pass a limit.
std::optional<DrawingObjects> settingRepeat(const DrawingObjects& objects, CircularRepeat repeat) {
    const std::size_t sourceCount = repeat.sources.size();
    // The sources themselves are the first turn: 2 sources with a count of 4 need 2 · 3 = 6
    // copies.
    const std::size_t needed = sourceCount * (repeat.count - 1);
    auto copies = repeat.copies.vector();
    // The present copies are taken off first, as they are reused or removed. A full drawing can
    // therefore still change a repeat without growing it.
    if (objects.size() - copies.size() + needed > NativeDocumentContent::maximumObjects)
        return std::nullopt;

    const IDSet old = copies;
    // Copies are listed turn by turn, so cutting the end drops the last turns. From 4 to 3 turns
    // of 2 sources, the first 4 of 6 ids stay. The old ids have to be noted before this, or the
    // surplus would be lost.
    copies.resize(std::min(copies.size(), needed));
    const IDSet surplus = old.subtracting(copies);
    DrawingObjects edited =
        objects.filtered([&](const auto& object) { return !surplus.contains(object.id); });

    // Looked up after the surplus is gone, as removing objects shifts the positions.
    const auto positions = positionsByID(edited);
    std::vector<std::size_t> sources;
    for (const auto& id : repeat.sources) sources.push_back(positions.at(id));
    if (!CircularRepeat::vertexCount(edited.picking(sources), repeat.count)) return std::nullopt;

    const IDSet members = IDSet(repeat.sources.vector()).united(copies);
    // Stops at the latest at a source, as the sources are still in the list. New copies go in
    // here, so they lie right above the members and below the objects that follow.
    std::size_t end = edited.size();  // behind the last member
    while (!members.contains(edited[end - 1].id)) --end;

    DrawingObjects added;  // the commit puts them in their places
    while (copies.size() < needed) {
        // The remainder goes through the sources in turn and continues where the kept copies end:
        // with 2 sources and 4 copies left, copy 4 is made from source 0 and copy 5 from source 1.
        added.push_back(edited[sources[copies.size() % sourceCount]].duplicated(0, 0));
        copies.push_back(added.back().id);
    }
    repeat.copies = std::move(copies);
    if (!repeat.isValid()) return std::nullopt;
    // Only a repeat that passed the check is stored. The positions of the sources stay right
    // during the insertion, which happens behind them.
    edited.edit(sources.front()).circularRepeat = std::move(repeat);
    edited.insert(end, added);
    return edited;
}

}  // namespace

std::optional<CircularRepeat> DocumentSession::selectedCircularRepeat() const {
    if (selectedIDs().empty()) return std::nullopt;
    for (const auto& owner : objects()) {
        const auto& repeat = owner.circularRepeat;
        if (!repeat ||
            !repeat->anyMember([&](const UUID& id) { return selectedIDs().contains(id); }))
            continue;
        // An object belongs to one repeat at most.
        if (!selectedIDs().subtracting(repeat->members()).empty()) return std::nullopt;
        return repeat;
    }
    return std::nullopt;
}

bool DocumentSession::canCreateCircularRepeat() const {
    if (isInteracting() || selectedIDs().empty()) return false;
    const auto isSelected = [&](const UUID& id) { return selectedIDs().contains(id); };
    const DrawingObject* first = nullptr;
    for (const auto& object : objects()) {
        // Asked before unselected objects are skipped: the repeat is stored in its first source,
        // which may be unselected while one of its copies is selected.
        if (object.circularRepeat && object.circularRepeat->anyMember(isSelected)) return false;
        if (!isSelected(object.id)) continue;
        if (!first) first = &object;
        if (object.layerID != first->layerID || !object.groupPath.empty() ||
            object.geometry.is<ReferenceImage>() || object.concentricOuterID || !isEditable(object))
            return false;
    }
    // Still null when none of the selected ids is in the list.
    return first;
}

void DocumentSession::promptForCircularCenter() {
    const Command command(*this);
    message = "Click the circular repeat center. Press Escape to cancel.";
}

Point DocumentSession::snappedCircularCenter(Point point, GestureModifiers modifiers) {
    const Command command(*this);
    const Point center = snapping().pixel ? rounded(point) : point;
    const auto repeat = selectedCircularRepeat();
    // The copies move with the centre, so they must not attract it. The sources stay where they
    // are and can.
    const IDSet following = repeat ? repeat->copies.vector() : std::vector<UUID>();
    const SnapScene scene(selectableObjects().filtered(
                              [&](const auto& object) { return !following.contains(object.id); }),
                          artboard());
    // The offset is added to the rounded point, so without attraction the centre stays on a whole
    // pixel.
    const Point offset = snapped({.points = {center}}, modifiers,
                                 [&](const auto& query) { return scene.snapPoint(query); });
    snapMatches = std::vector<SnapMatch>();  // nothing is being dragged
    return center + offset;
}

void DocumentSession::previewCircularRepeat(Point center, double sweep) {
    const Command command(*this);
    const auto repeat = selectedCircularRepeat();
    if (!repeat) return;
    // The new values go into a changed list, and the committed objects stay untouched. Count and
    // copies are those of the existing repeat, so a repeat has to be committed once before it can
    // be previewed.
    DrawingObjects shown = objects();
    auto& changed = *shown.edit(ownerOf(*repeat, shown)).circularRepeat;
    changed.center = center;
    changed.sweep = sweep;
    try {
        circularPreview = CircularRepeat::generateCopies(shown, objects(), selectedIDs());
    } catch (const NativeDocumentError&) {
        // Values that can't be shown remove the preview, so that no outdated one stays on the
        // canvas.
        circularPreview = std::nullopt;
    }
}

void DocumentSession::clearCircularPreview() {
    const Command command(*this);
    circularPreview = std::nullopt;
    message = "";
}

bool DocumentSession::setCircularRepeat(Point center, int count, double sweep, bool keepUpright) {
    const Attempt attempt(*this);
    if (isInteracting() || count < 2 || count > maximumRepeatCount) return false;
    CircularRepeat repeat;
    if (const auto existing = selectedCircularRepeat()) {
        // Starting from the existing repeat keeps its sources and the ids of its copies, whichever
        // of its members are selected.
        repeat = *existing;
    } else {
        if (!canCreateCircularRepeat()) return false;
        // Follows the order of the object list and not that of the selection, so the lowest
        // position becomes the owner.
        for (const auto& object : objects())
            if (selectedIDs().contains(object.id)) repeat.sources.push_back(object.id);
    }
    if (!std::ranges::all_of(repeat.sources, [&](const UUID& id) {
            return isEditable(*committedObjectIndex().find(id));
        }))
        return false;

    repeat.center = center;
    repeat.count = count;
    repeat.sweep = sweep;
    repeat.keepUpright = keepUpright;
    // Has to be copied before repeat is moved away in the next line. The sources alone are
    // selected afterwards, without the copies.
    const IDSet sources = repeat.sources.vector();
    auto edited = settingRepeat(objects(), std::move(repeat));
    return edited && commitEdit(std::move(*edited), sources, "Circular Repeat");
}

void DocumentSession::selectWholeCircularRepeat() {
    if (const auto repeat = selectedCircularRepeat()) select(repeat->members());
}

bool DocumentSession::expandCircularRepeat() {
    const Attempt attempt(*this);
    const auto repeat = selectedCircularRepeat();
    if (isInteracting() || !repeat) return false;
    DrawingObjects edited = objects();
    const std::size_t owner = ownerOf(*repeat, edited);
    if (!isEditable(edited[owner])) return false;
    // Removes the description only. The copies are full objects already and stay in place, with
    // their ids.
    edited.edit(owner).circularRepeat.reset();
    return commitEdit(std::move(edited), repeat->members(), "Expand to Objects");
}

}  // namespace zerafin
