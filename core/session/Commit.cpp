/*
 * Carries an edit from a command into the document and its history, or back out again.
 * commitEdit() has settled() work out what follows from the edit and check it, which throws for
 * what isn't allowed; only then does commitSettled() assign the objects and register the undo
 * step. A failure leads through restoreSnapshot() and refuseFailure() to a sentence in the status.
 * For undo and redo, stepUndo() runs a closure of the history, which calls restore(), and that
 * registers the step leading back.
 */
#include <algorithm>
#include <iterator>
#include <new>
#include <utility>

#include "core/base/NativeDocumentError.h"
#include "core/model/CircularRepeat.h"
#include "core/model/ConcentricCorners.h"
#include "core/model/EarlierObjects.h"
#include "core/model/ObjectChanges.h"
#include "core/model/ObjectGroups.h"
#include "core/session/CanvasObjectIndex.h"
#include "core/session/DocumentSession.h"
#include "core/session/drags/Drag.h"
#include "platform/path/Path.h"

namespace zerafin {

namespace {

// Carries no sentence of its own: refusalReason() knows it by its type.
struct TooManyDashes : std::exception {};

// An outline may be too long for its dashes. Where they aren't painted, the stroke becomes solid
// instead.
DrawingObjects withPossibleDashes(DrawingObjects edited, const DrawingObjects& before) {
    for (const auto i : ObjectChanges(before, edited).added) {
        const DrawingObject& object = edited[i];
        const StrokeStyle& style = object.appearance.strokeStyle;
        // Invalid styles and outlines are passed over, so what gets beyond this line has failed
        // for its dashes on this particular outline. settled() has the whole content validated
        // afterwards.
        if (!style.isDashed || !style.isValid() || !object.geometry.isValid() ||
            object.hasValidStrokeStyle())
            continue;
        // Making an unpainted stroke solid changes nothing that can be seen. With a painted one it
        // would, so the whole edit is given up instead.
        if (!object.appearance.stroke.isNone()) throw TooManyDashes();
        edited.edit(i).appearance.strokeStyle.isDashed = false;
    }
    return edited;
}

}  // namespace

// Throws the current exception again to sort it by type, so it may only be called while one is
// being handled: otherwise `throw;` ends the program. A type without a clause here leaves the
// function and goes on to the callers.
std::string DocumentSession::refusalReason() {
    try {
        throw;
    } catch (const ConcentricFailure& failure) {
        return failure.what();
    } catch (const BooleanPathError& error) {
        return error.what();
    } catch (const NativeDocumentError& error) {
        // The same word means two things here: the error's reason is compared, and the session's
        // own sentence is returned.
        if (error.reason() == NativeDocumentError::tooComplex) return tooComplex;
        if (error.reason() == NativeDocumentError::tooLarge)
            return "The document would exceed the 32 MiB file limit.";
        return invalidEdit;
    } catch (const TooManyDashes&) {
        return "The stroke would have too many dashes. Choose a longer dash or gap, or a solid "
               "stroke.";
    } catch (const PathTooComplex&) {
        return "The artwork is too detailed for this edit.";
    } catch (const std::bad_alloc&) {
        // This text needs memory itself. When there is none for it either, another std::bad_alloc
        // leaves the function in place of a sentence.
        return "There is not enough memory for this edit.";
    }
}

// The values stand in the order of Snapshot's fields. The two ids next to each other have the same
// type, so swapping them would still compile.
DocumentSession::Snapshot DocumentSession::captureSnapshot() const {
    return {artboards(),   activeArtboardID(),    activeLayerID(),   objects(),
            selectedIDs(), pointEditing(),        selectedGuideID(), snapping(),
            palette(),     defaultArtboardSize(), repeatOperation(), repeatCreatesCopies()};
}

// Leaves the revision, the history and the notice to the host to its callers. The artboards come
// back before the active ids are set, because those setters also update the stack and the layer
// remembered for an artboard.
void DocumentSession::restoreSnapshot(const Snapshot& snapshot) {
    artboards = snapshot.artboards;
    snapping = snapshot.snapping;
    palette = snapshot.palette;
    defaultArtboardSize = snapshot.defaultArtboardSize;
    repeatOperation = snapshot.repeatOperation;
    repeatCreatesCopies = snapshot.repeatCreatesCopies;
    setActiveArtboardID(snapshot.activeArtboardID);
    setActiveLayerID(snapshot.activeLayerID);
    objects = snapshot.objects;
    selectedIDs = snapshot.selection;
    pointEditing = snapshot.pointEditing;
    selectedGuideID = snapshot.selectedGuideID;
}

bool DocumentSession::commitEdit(DrawingObjects edited, const IDSet& selection,
                                 std::string actionName, CommitOptions options) {
    const Command command(*this);
    // This empties the value inside the options. commitSettled() gets `before` as an argument of
    // its own and doesn't read the one in the options.
    const Snapshot before = options.before ? std::move(*options.before) : captureSnapshot();
    try {
        edited = settled(before, edited, selection, options.validatesLinkedGroups);
    } catch (...) {
        restoreSnapshot(before);  // first, since an unknown failure is thrown on
        return refuseFailure();
    }
    commitSettled(before, std::move(edited), selection, std::move(actionName), std::move(options));
    return true;
}

// The comparison covers artboards, objects, snapping, palette and default size. An edit that only
// changes the selection therefore succeeds without a step in the history, and the revision stays
// as it is.
void DocumentSession::commitSettled(const Snapshot& before, DrawingObjects settled,
                                    const IDSet& selection, std::string actionName,
                                    CommitOptions options) {
    objects = std::move(settled);
    selectedIDs = selection;
    // The wanted selection may name objects that the edit has removed or made uneditable, so it is
    // pruned once the new objects are in place.
    pruneSelection();
    clearPreviews();
    message = "";
    if (documentContent() != before.content()) {
        // An edit that brings no operation clears the last one, so an older transform can't be
        // repeated after it. Undo brings the old one back with the snapshot.
        repeatOperation = std::move(options.repeatOperation);
        repeatCreatesCopies = options.repeatCreatesCopies;
        ++revision.edit();
        // The new objects must be assigned by now, since registerUndo() stores the old ones as
        // their difference from objects().
        registerUndo(before, actionName);
    }
    canUndo = history.canUndo();
    canRedo = history.canRedo();
    notify();
}

// Each step works on the result of the one before. The check comes last, so what has been checked
// is exactly what gets committed.
DrawingObjects DocumentSession::settled(const Snapshot& before, const DrawingObjects& edited,
                                        const IDSet& selection, bool validatesLinkedGroups) {
    DrawingObjects result = validatesLinkedGroups
                                ? followingRepeatsAndLinks(before, edited, selection)
                                : CircularRepeat::generateCopies(edited, before.objects, selection);
    result = normalizedGroupPaths(result, before.objects);
    result = withPossibleDashes(std::move(result), before.objects);
    // All but the objects is read from the session, not from `before`: a command that has already
    // changed the artboards or the palette gets these checked along with its objects.
    requireSavable({artboards(), result, snapping(), palette(), defaultArtboardSize()}, before);
    return result;
}

// Ids that no object has are passed over. The selection stays, apart from what commitSettled()
// prunes.
bool DocumentSession::commitObjects(const IDSet& ids,
                                    const std::function<void(DrawingObject&)>& change,
                                    std::string actionName) {
    DrawingObjects edited = objects();
    for (std::size_t i = 0; i < edited.size(); ++i)
        if (ids.contains(edited[i].id)) change(edited.edit(i));
    return commitEdit(std::move(edited), selectedIDs(), std::move(actionName));
}

// Whether an object may be edited is judged by the artboards in `before`, so a layer that the same
// command has just locked or unlocked doesn't count as such yet.
DrawingObjects DocumentSession::followingLinks(const Snapshot& before,
                                               const DrawingObjects& edited) const {
    return validateLinkedGroups(before.objects, edited, [&](const DrawingObject& object) {
        return isEditable(object, before.artboards);
    });
}

DrawingObjects DocumentSession::followingRepeatsAndLinks(const Snapshot& before,
                                                         const DrawingObjects& edited,
                                                         const IDSet& selection) const {
    // An edited copy of a repeat hands its edit to the source, which may be linked.
    const auto repeated = CircularRepeat::generateCopies(edited, before.objects, selection);
    const auto linked = followingLinks(before, repeated);
    // Shared storage means that the links have changed nothing, and the copies made above still
    // fit. Otherwise a source may have changed, and the copies are made anew from it.
    if (linked.sharesStorage(repeated)) return repeated;
    return CircularRepeat::generateCopies(linked, before.objects, selection);
}

IDSet DocumentSession::withFollowers(IDSet ids) const {
    const auto isEdited = [&](const UUID& id) { return ids.contains(id); };
    // Goes round until a pass adds no id, since links and repeats can lead to each other. Say A is
    // linked with B, and B's repeat has the members B, C and D. From {A}, the first pass gives {A,
    // B}, the second {A, B, C, D}, and the third finds nothing new and ends the loop. An empty set
    // comes back at once.
    for (std::size_t known = 0; known < ids.size();) {
        known = ids.size();
        std::vector<UUID> more;
        for (const auto& pair : concentricPairs())
            if (isEdited(pair.outerID) || isEdited(pair.innerID))
                more.insert(more.end(), {pair.outerID, pair.innerID});
        for (const auto& owner : objects())
            if (owner.circularRepeat && owner.circularRepeat->anyMember(isEdited))
                std::ranges::copy(owner.circularRepeat->members(), std::back_inserter(more));
        if (!more.empty()) ids = ids.united(std::move(more));
    }
    return ids;
}

bool DocumentSession::refuse(const std::string& reason) {
    const Command command(*this);
    // Kept beside the message so that Attempt can tell the sentence of a refusal, which it may
    // clear, from one that something else has put there.
    refusal = reason;
    message = reason;
    notify();
    return false;
}

void DocumentSession::requireSavable(const NativeDocumentContent& edited, const Snapshot& before) {
    const NativeDocumentContent valid = before.content();
    // The rules come before the size: when both are broken, the user reads about the rule.
    edited.validate(&valid);
    fileSize.check(edited);
}

// Nothing has to be restored here, for `edited` is only a proposal. The caller assigns it after a
// true answer.
bool DocumentSession::acceptsContent(const NativeDocumentContent& edited, const Snapshot& before) {
    try {
        requireSavable(edited, before);
        return true;
    } catch (const std::exception&) {
        return refuseFailure();
    }
}

bool DocumentSession::takesNewObjects() {
    if (pointEditing()) return refuse("Finish the current edit first.");
    // refuse() returns false, so the status is only set where canDraw() fails, and the answer is
    // false then.
    return canDraw() || refuse(noEditableLayer);
}

// The sentence is made before refuse() is entered. If that throws, message and refusal are still
// the old ones.
bool DocumentSession::refuseFailure() {
    return refuse(refusalReason());
}

// The history goes back from version to version, so it only holds what they differ in.
void DocumentSession::registerUndo(Snapshot restoring, const std::string& actionName) {
    // Takes the list out of the snapshot, so that the closure keeps the difference instead of a
    // whole list.
    const EarlierObjects earlier(std::exchange(restoring.objects, {}), objects());
    history.registerStep(
        actionName,
        [this, snapshot = std::move(restoring), earlier, actionName] {
            Snapshot whole = snapshot;
            // Only right on the very list that the difference was taken from. Steps are undone in
            // reverse order, so each one leaves behind the list that the next one needs.
            whole.objects = earlier.restored(objects());
            restore(whole, actionName);
        },
        earlier.byteCount());
}

void DocumentSession::restore(const Snapshot& snapshot, const std::string& actionName) {
    // Taken before anything is reset, as it becomes the step that leads back here.
    Snapshot current = captureSnapshot();
    resetGestureState();
    clearPreviews();
    restoreSnapshot(snapshot);
    ++revision.edit();
    pruneSelection();
    registerUndo(std::move(current), actionName);
    // Tool settings aren't part of a snapshot, so they have to be fitted to the palette that has
    // just come back.
    conformToolSettings();
}

void DocumentSession::stepUndo(void (UndoManager::*step)()) {
    const Command command(*this);
    if (hasCurrentColorPickerDraft()) return cancelColorPicker();
    // restore() records the present selection and active artboard for the way back. Without this,
    // it would record them as they are in the middle of a drag.
    cancelGesture();
    (history.*step)();
    canUndo = history.canUndo();
    canRedo = history.canRedo();
}

void DocumentSession::undo() {
    stepUndo(&UndoManager::undo);
}

void DocumentSession::redo() {
    stepUndo(&UndoManager::redo);
}

void DocumentSession::cancelGesture() {
    const Command command(*this);
    colorPickerDraft = nullptr;
    clearPreviews();
    // A pointer of its own keeps the drag, and the snapshot inside it, alive to the end of this
    // block, whatever happens to the session's.
    if (const auto running = drag()) {
        running->cancel();
        // The document itself is only changed when a drag ends.
        const Snapshot& before = running->before;
        setActiveArtboardID(before.activeArtboardID);
        setActiveLayerID(before.activeLayerID);
        selectedIDs = before.selection;
        pointEditing = before.pointEditing;
        selectedGuideID = before.selectedGuideID;
    }
    resetGestureState();
    notify();
}

// Both hold lists made from the earlier objects, which would otherwise go on being shown in place
// of the new ones.
void DocumentSession::clearPreviews() {
    circularPreview = std::nullopt;
    textFontPreview = std::nullopt;
}

}  // namespace zerafin
