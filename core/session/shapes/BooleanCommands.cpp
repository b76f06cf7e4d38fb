// Merge, Minus, Subtract from Each and Divide.

#include <algorithm>

#include "core/base/NativeDocumentError.h"
#include "core/model/ReplacedObjects.h"
#include "core/session/CanvasObjectIndex.h"
#include "core/session/DocumentSession.h"
#include "core/session/points/EditableOutline.h"
#include "core/session/points/MergedVertices.h"
#include "core/session/shapes/CombinedShapes.h"

namespace zerafin {

// Taken from objects() and not from the displayed list, so previews have no part in it. The order
// matters, as some operations treat the backmost or frontmost object differently from the rest.
DrawingObjects DocumentSession::booleanOperands() const {
    return stackingOrdered(selectedIn(objects()));
}

// Gives the first reason that applies, or nothing when the operation can go ahead. Without an
// operation, as for Subtract from Each and Divide, the exceptions for merging don't hold.
std::optional<std::string> DocumentSession::booleanUnavailableReason(
    std::optional<BooleanOperation> operation) const {
    // The message below names this number in its text, so both have to change together.
    constexpr std::size_t maximumOperands = 32;
    const bool merges = operation == BooleanOperation::unite;
    if (isInteracting()) return "Finish the current gesture before combining artwork.";
    // Cleaning up the vertices of one object is possible during point editing and needs no second
    // object. It has to be asked before the checks that would refuse both.
    if (merges && answeredOnce("merge", [&] { return mergeCandidate().has_value(); }))
        return std::nullopt;
    if (pointEditing()) return "Exit point editing to combine whole objects.";

    const auto operands = booleanOperands();
    // Fewer operands than selected ids means that some id has no object in the list. Past this
    // check there is a first operand to compare the others with.
    if (operands.empty() || operands.size() < selectedIDs().size())
        return "Select artwork to combine.";
    if (!selectedLinkedObjectIDs().empty())
        return "Unlink concentric rectangles before combining paths.";
    if (operands.size() > maximumOperands) return "Combine at most 32 objects at a time.";
    const DrawingObject& first = operands.front();
    if (!std::ranges::all_of(operands, [&](const auto& object) {
            return object.artboardID == first.artboardID && object.layerID == first.layerID &&
                   isEditable(object);
        }))
        return "Use objects on the same artboard and the same visible, unlocked layer.";
    if (!std::ranges::all_of(operands, isBooleanOperand))
        return "Use closed filled objects or stroke-only artwork. Live text, preserved pages and "
               "unpainted objects are unsupported.";
    // A single object passes only for Merge and only without a fill.
    if (operands.size() == 1 && !(merges && first.appearance.fill.isNone()))
        return "Select at least two objects, or use Merge on a stroke-only object.";
    return std::nullopt;
}

bool DocumentSession::combineSelection(BooleanOperation operation) {
    if (operation == BooleanOperation::minusFront)
        return commitCombined(operation, "Minus", subtractFromBackmost);
    // Merging vertices goes first, and whole objects are united only when there is nothing to
    // merge. During a gesture this is skipped, so that commitCombined() reports the reason for
    // refusing.
    if (!isInteracting())
        if (const auto merged = mergeCandidate()) return commitMerge(*merged);
    return commitCombined(operation, "Merge", uniteShapes);
}

bool DocumentSession::subtractFromEach() {
    return commitCombined({}, "Subtract from Each", subtractFrontmostFromEach);
}

bool DocumentSession::divideSelection() {
    return commitCombined({}, "Divide", divideShapes);
}

// Works on local values until commitSettled(), so an operation that is refused or throws leaves
// the objects as they were and only reports. The function passed in decides on the shapes; the
// checks, the snapshot and the messages are the same for all operations.
bool DocumentSession::commitCombined(std::optional<BooleanOperation> operation,
                                     std::string actionName,
                                     CombinedShapes (*combine)(const DrawingObjects&)) {
    const Command command(*this);
    if (const auto reason = booleanUnavailableReason(operation)) return report(*reason, false);
    const Snapshot before = captureSnapshot();
    CombinedShapes combined;
    DrawingObjects edited;
    IDSet selection;
    try {
        combined = combine(booleanOperands());
        // A result without replacements is a refusal, and its outcome tells why.
        if (combined.replacements.empty()) return report(combined.outcome, false);
        // The new selection has to be known first, as settled() takes it along with the new
        // objects.
        selection = combined.replacing(selectedIDs());
        edited = settled(before, combined.replacing(objects()), selection);
    } catch (const NativeDocumentError& error) {
        return report(error.what(), false);
    } catch (const std::exception&) {
        // The text of other exceptions isn't shown to the user; a general reason takes its place.
        return report(refusalReason(), false);
    }
    commitSettled(before, std::move(edited), selection, std::move(actionName), {});
    gradientChannel = std::nullopt;
    return report(combined.outcome, true);
}

// Keeps the outcome in booleanMessage in both cases. Failure then goes through refuse(), whose
// answer is passed on, so callers can return the result of this call directly.
bool DocumentSession::report(const std::string& outcome, bool hasChanged) {
    const Command command(*this);
    booleanMessage = outcome;
    if (!hasChanged) return refuse(outcome);
    message = outcome;
    return true;
}

// ---- Merging the vertices of one object

std::optional<DrawingObject> DocumentSession::mergeCandidate() const {
    if (selectedIDs().size() != 1) return std::nullopt;
    const auto* object = committedObjectIndex().find(selectedIDs().front());
    if (!object || !isEditable(*object) || object->padding ||
        !linkedObjectIDs(object->id).empty() ||
        (pointEditing() && pointEditing()->objectID != object->id))
        return std::nullopt;
    // Outside point editing, a fresh state for the object stands in, so the same reading of the
    // outline serves both cases.
    const auto outline =
        editableCurveNodes(*object, pointEditing().value_or(PointEditingState(object->id)));
    // Stays empty when the object has no editable outline or no vertices to merge, and so there is
    // no candidate.
    auto merged = outline ? mergingOverlappingVertices(*outline) : std::nullopt;
    return merged ? std::optional(withOutline(*object, std::move(*merged))) : std::nullopt;
}

bool DocumentSession::commitMerge(const DrawingObject& merged) {
    const Command command(*this);
    // Captured before the vertex selection is rewritten below, so that the edit gets the state
    // from before the whole command.
    const Snapshot before = captureSnapshot();
    if (pointEditing()) {
        // Merging changes which vertices there are, so the selected ids are matched with the welds
        // of the new outline. During point editing, merged has to hold a CompoundPath.
        IDSet& selected = pointEditing.edit()->selectedVertexIDs;
        selected = leadingWelds(selected, merged.geometry.as<CompoundPath>()->welds);
    }
    // Success is reported only if the commit went through.
    return commitEdit(replacing(objects(), merged), selectedIDs(), "Merge", {.before = before}) &&
           report("Merge · cleaned overlapping vertices", true);
}

}  // namespace zerafin
