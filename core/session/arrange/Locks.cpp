/*
 * Locks and unlocks objects through one shared helper that sets the flag and commits the edit.
 * Each command first asks its own can-function, and these answer no during an interaction or point
 * editing.
 */
#include <algorithm>

#include "core/session/CanvasObjectIndex.h"
#include "core/session/DocumentSession.h"

namespace zerafin {

// Only the flag changes, not a shape or a link, so commitEdit is told to leave out the validation
// of linked groups.
bool DocumentSession::setLocked(const IDSet& ids, bool locked, std::string actionName) {
    const auto edited = changing(objects(), ids, [&](auto& object) { object.isLocked = locked; });
    return edited && commitEdit(*edited, selectedIDs(), std::move(actionName),
                                {.validatesLinkedGroups = false});
}

// A single selected object that isn't editable is enough to prevent locking the rest.
bool DocumentSession::canLockSelection() const {
    return !isInteracting() && !pointEditing() && !selectedIDs().empty() &&
           std::ranges::all_of(objects(), [&](const auto& object) {
               return !selectedIDs().contains(object.id) || isEditable(object);
           });
}

bool DocumentSession::lockSelection() {
    const Attempt attempt(*this);
    return canLockSelection() && setLocked(selectedIDs(), true, "Lock Objects");
}

bool DocumentSession::canUnlockObject(const UUID& id) const {
    const auto* object = committedObjectIndex().find(id);
    // An id that isn't in the index gives a null pointer, which is tested before the flag is read.
    return !isInteracting() && !pointEditing() && object && object->isLocked;
}

bool DocumentSession::unlockObject(UUID id) {
    const Attempt attempt(*this);
    return canUnlockObject(id) &&
           setLocked(committedObjectIndex().expandedToGroups({id}), false, "Unlock Object");
}

DrawingObjects DocumentSession::lockedObjects(const UUID& artboardID) const {
    return objects().filtered(
        [&](const auto& object) { return object.isLocked && object.artboardID == artboardID; });
}

bool DocumentSession::canUnlockAllObjects(const UUID& artboardID) const {
    return !isInteracting() && !pointEditing() && !lockedObjects(artboardID).empty();
}

bool DocumentSession::unlockAllObjects(UUID artboardID) {
    const Attempt attempt(*this);
    // The ids are gathered from the one artboard, so locks on other boards remain.
    return canUnlockAllObjects(artboardID) &&
           setLocked(IDSet::of(lockedObjects(artboardID)), false, "Unlock All Objects");
}

}  // namespace zerafin
