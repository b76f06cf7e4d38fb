/*
 * Chooses what the selected artwork is aligned to, tells why an alignment can't be done, and does
 * it as one edit. align() first asks alignmentUnavailableReason(), then moves the
 * alignmentCandidates() by the offsets that alignedObjects() finds for the box from
 * alignmentReference(). The outcome is kept in `lastAlignment` with the revision, selection and
 * active artboard of that moment. The report and the message read it through currentAlignment(),
 * which withholds it once one of these differs.
 */
#include <algorithm>

#include "core/model/ObjectGroups.h"
#include "core/session/CanvasObjectIndex.h"
#include "core/session/DocumentSession.h"
#include "platform/base/FindByID.h"
#include "platform/base/LocalizedNumber.h"

namespace zerafin {

namespace {

std::string_view nameOf(const AlignmentTarget& target) {
    switch (target.kind) {
        case AlignmentTarget::object:
            return "Object";
        case AlignmentTarget::selection:
            return "Selection";
        // Covers both the active artboard and a referenced one.
        default:
            return "Artboard";
    }
}

}  // namespace

void DocumentSession::setAlignmentTarget(AlignmentTarget target) {
    const Command command(*this);
    alignmentTarget = target;
    // The last result was for the earlier target, so the message must not go on showing it.
    lastAlignment.edit().reset();
}

bool DocumentSession::pickAlignmentTarget(Point view) {
    const Attempt attempt(*this);
    if (isInteracting() || pointEditing() || !view.isFinite()) return false;
    const Point master = masterPoint(view);
    AlignmentTarget target;
    // An object under the point wins over its artboard. The active artboard and the empty canvas
    // both leave `target` as it was default-made, so a click there still sets a target and
    // succeeds.
    if (const auto hit = objectAtMaster(master, true))
        target = {AlignmentTarget::object, hit->id};
    else if (const auto board = artboardAt(master); board && board->id != activeArtboardID())
        target = {AlignmentTarget::artboardReference, board->id};
    setAlignmentTarget(target);
    return true;
}

// The box of a fixed target, as the active artboard sees it.
std::optional<Rect> DocumentSession::alignmentReference(const AlignmentTarget& target) const {
    const auto boxOn = [&](const UUID& artboardID, const Rect& box) -> std::optional<Rect> {
        const auto* board = findByID(artboards(), artboardID);
        if (!board) return std::nullopt;
        // Boxes are relative to their artboard. With the target's artboard at x 500 and the active
        // one at 200, a box at x 10 becomes one at 310.
        const Point way = board->position - artboard().position;
        return box.translated(way.x, way.y);
    };
    switch (target.kind) {
        case AlignmentTarget::selection:
            // A selection has no fixed box. alignmentUnavailableReason() therefore excepts this
            // kind when it takes a missing box for a missing target.
            return std::nullopt;
        case AlignmentTarget::artboard:
            return artboard().bounds;
        case AlignmentTarget::artboardReference: {
            const auto* board = findByID(artboards(), target.id);
            return board ? boxOn(target.id, board->bounds) : std::nullopt;
        }
        case AlignmentTarget::object: {
            const auto* object = committedObjectIndex().find(target.id);
            // A target that was deleted or hidden after it was picked gives no box, which makes
            // the alignment unavailable.
            if (!object || !isVisible(*object)) return std::nullopt;
            return boxOn(object->artboardID, object->visualBounds());
        }
    }
    return std::nullopt;
}

// What an alignment may move: children of linked rectangles follow their parents.
DrawingObjects DocumentSession::alignmentCandidates(const AlignmentTarget& target) const {
    // The target object stays put, and with it its whole group and their followers, even where
    // they are selected too.
    IDSet fixed;
    if (target.kind == AlignmentTarget::object)
        fixed = withFollowers(committedObjectIndex().expandedToGroups({target.id}));
    const IDSet wanted = selectedIDs().united(selectedLinkedObjectIDs()).subtracting(fixed);
    // Filtering the document's objects keeps their order, on which the loop in align() relies.
    return objects().filtered([&](const auto& object) {
        return wanted.contains(object.id) && !object.concentricOuterID;
    });
}

std::optional<std::string> DocumentSession::alignmentUnavailableReason() const {
    return alignmentUnavailableReason(alignmentTarget());
}

std::optional<std::string> DocumentSession::alignmentUnavailableReason(
    const AlignmentTarget& target) const {
    // The first reason that applies is the one told, so the checks go from the state of the
    // session to the details of the selection.
    if (pointEditing()) return "Exit point editing to align whole objects.";
    if (isInteracting()) return "Finish or cancel the current drag.";
    if (selectedIDs().empty()) return "Select artwork to align.";
    if (target.kind != AlignmentTarget::selection && !alignmentReference(target))
        return "Option-click a visible object or the canvas to choose an alignment target.";

    const auto& index = committedObjectIndex();
    const auto isUsable = [&](const UUID& id) {
        const auto* object = index.find(id);
        return object && object->artboardID == activeArtboardID() && isEditable(*object);
    };
    if (!std::ranges::all_of(selectedIDs(), isUsable))
        return "Select editable artwork on the active artboard.";
    const DrawingObjects candidates = alignmentCandidates(target);
    const IDSet moving = IDSet::of(candidates);
    // Moving one rectangle of a linked pair affects the other, so both must be usable, even if
    // just one is a candidate.
    for (const auto& pair : concentricPairs())
        if ((moving.contains(pair.outerID) || moving.contains(pair.innerID)) &&
            !(isUsable(pair.outerID) && isUsable(pair.innerID)))
            return "All linked objects must be visible and unlocked.";
    if (candidates.empty()) return "Select artwork other than the fixed alignment target.";

    // Without a fixed target the units are aligned to each other, which takes two. The set counts
    // objects that share a unit once.
    if (target.kind == AlignmentTarget::selection && IDSet(selectionUnits(candidates)).size() < 2)
        return "Select at least two objects, or Option-click an object or the canvas to set a "
               "target.";
    return std::nullopt;
}

bool DocumentSession::align(ArtworkAlignment alignment, std::optional<AlignmentTarget> explicitly) {
    const Attempt attempt(*this);
    const AlignmentTarget target = explicitly.value_or(alignmentTarget());
    if (const auto reason = alignmentUnavailableReason(target)) return refuse(*reason);

    const DrawingObjects candidates = alignmentCandidates(target);
    const auto ways = alignedObjects(candidates, alignment, target, alignmentReference(target),
                                     artboard().bounds);
    AlignmentReport report{alignment, target, 0, ways ? ways->maximumVisualOffset : 0};
    DrawingObjects edited = objects();
    bool isValid = ways.has_value();
    // Walks both lists in step: `i` runs over all objects, `next` over the candidates. With
    // objects A, B, C, D and candidates B, D, offset 0 goes to B at `i` 1 and offset 1 to D at `i`
    // 3; then `next` is 2 and the loop ends.
    for (std::size_t i = 0, next = 0; isValid && next < candidates.size(); ++i) {
        if (edited[i].id != candidates[next].id) continue;
        const Point way = ways->offsets[next++];
        // Objects already in place are neither edited nor counted. If that holds for all, the
        // count stays 0 and the message says "Already aligned."
        if (way == Point{}) continue;
        auto moved = edited[i].translated(way.x, way.y);
        // One object that would become invalid ends the loop, and nothing is committed: the moves
        // so far were made in a copy.
        isValid = moved.isValid();
        edited.edit(i) = std::move(moved);
        ++report.movedObjectCount;
    }
    if (isValid && !commitEdit(std::move(edited), selectedIDs(),
                               "Align " + std::string(rawValue(alignment)) + " to " +
                                   std::string(nameOf(target))))
        return false;
    // Stored after the commit, so that revision() is the one the commit left; an earlier one could
    // make the feedback look outdated at once. A failed alignment is stored without a report,
    // which alignmentMessage() explains. A refused commit stores nothing.
    lastAlignment.edit() = AlignmentFeedback{isValid ? std::optional(report) : std::nullopt,
                                             revision(), selectedIDs(), activeArtboardID()};
    return isValid;
}

// Of the last alignment, as long as nothing else has happened.
const DocumentSession::AlignmentFeedback* DocumentSession::currentAlignment() const {
    const auto& last = lastAlignment();
    return last && last->revision == revision() && last->selection == selectedIDs() &&
                   last->artboardID == activeArtboardID()
               ? &*last
               : nullptr;
}

// Empty both when the last alignment is outdated and when it failed; alignmentMessage() tells the
// two apart.
std::optional<AlignmentReport> DocumentSession::alignmentReport() const {
    const auto* last = currentAlignment();
    return last ? last->report : std::nullopt;
}

std::string DocumentSession::alignmentTargetDescription() const {
    const AlignmentTarget& target = alignmentTarget();
    if (target.kind == AlignmentTarget::selection) return "Selection";
    if (target.kind == AlignmentTarget::object) {
        const auto* object = committedObjectIndex().find(target.id);
        return object ? std::string(object->kind()) + " (fixed target)" : "Unavailable object";
    }
    // The `artboard` kind follows whichever artboard is active, while a referenced one keeps its
    // own id.
    const UUID id = target.kind == AlignmentTarget::artboard ? activeArtboardID() : target.id;
    const auto board = std::ranges::find(artboards(), id, &Artboard::id);
    if (board == artboards().end()) return "Unavailable artboard";
    // Numbers count from 1 in list order, so the third artboard reads "Artboard: 3. " and its
    // name.
    return "Artboard: " + std::to_string(board - artboards().begin() + 1) + ". " + board->name;
}

std::string DocumentSession::alignmentMessage() const {
    // A reason against aligning now comes before the result of the last alignment, even if that is
    // still current.
    if (const auto reason = alignmentUnavailableReason()) return *reason;
    const auto* last = currentAlignment();
    if (!last) return "Visual bounds include stroke. Objects and groups move on whole pixels.";
    if (!last->report) return "Alignment exceeds supported coordinates or visual bounds.";
    const int count = last->report->movedObjectCount;
    std::string text =
        count == 0 ? "Already aligned."
                   : "Aligned " + std::to_string(count) + (count == 1 ? " object." : " objects.");
    // Whole-pixel moves can leave visual bounds a fraction off. The largest such offset is told
    // with up to two decimals; at 0 the alignment is called exact.
    if (last->report->maximumVisualOffset > 0)
        return text + " Whole-pixel moves; visual offset up to " +
               localizedNumber(last->report->maximumVisualOffset, 2) + " px.";
    return text + " Visual alignment is exact.";
}

}  // namespace zerafin
