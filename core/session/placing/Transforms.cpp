// Rotation, reflection, and doing the last transform again.

#include <algorithm>
#include <cmath>

#include "core/geometry/Coordinates.h"
#include "core/model/ConcentricCorners.h"
#include "core/model/MovedObject.h"
#include "core/model/ObjectGroups.h"
#include "core/model/ReplacedObjects.h"
#include "core/session/DocumentSession.h"
#include "core/session/placing/ResizableSelection.h"

namespace zerafin {

namespace {

// A selection box that is upright and not mirrored needs no reset.
bool isTilted(const ObjectTransform& frame) {
    // A half turn leaves b and c at about zero, so the signs of a and d have to tell it, as they
    // do a reflection. The tolerance lets the rounding of sines and cosines pass.
    return std::abs(frame.b) > 1e-10 || std::abs(frame.c) > 1e-10 || frame.a < 0 || frame.d < 0;
}

// Reflects after the transform: x becomes 2 * center.x - x, which negates a, c and tx. With the
// centre at 30, a tx of 10 becomes 50.
ObjectTransform mirrored(ObjectTransform t, ObjectFlipAxis axis, Point center) {
    if (axis == ObjectFlipAxis::horizontal)
        return {-t.a, t.b, -t.c, t.d, 2 * center.x - t.tx, t.ty};
    return {t.a, -t.b, t.c, -t.d, t.tx, 2 * center.y - t.ty};
}

}  // namespace

DocumentSession::Resize DocumentSession::Resize::between(const Rect& from, const Rect& to) {
    // Equal extents give 1 without a division, since a straight path can have an extent of zero
    // before and after, and 0 / 0 is not a number. From 50 to 75 gives 1.5.
    const auto factor = [](double before, double after) {
        return before == after ? 1 : after / before;
    };
    return {{factor(from.extentX(), to.extentX()), factor(from.extentY(), to.extentY())},
            fixedFraction(from, to)};
}

// Why no transform of the whole selection is possible. `needs` are the sentences of the command.
std::optional<std::string> DocumentSession::transformUnavailableReason(
    const TransformNeeds& needs) const {
    if (isInteracting() || pointEditing()) return "Finish the current edit first.";
    const auto selected = selectedIn(objects());
    // An id without an object makes the counts differ, which refuses the whole selection.
    if (selected.empty() || selected.size() != selectedIDs().size() ||
        !std::ranges::all_of(selected, [&](const auto& object) {
            return object.artboardID == activeArtboardID() && isVisible(object) &&
                   isEditable(object);
        }))
        return "Select visible, unlocked artwork on the active artboard.";
    // A need that isn't set skips its check, which is how repeatUnavailableReason lets images and
    // links through for moves and resizes.
    if (needs.noImages && std::ranges::any_of(selected, [&](const auto& object) {
            return object.geometry.template is<ReferenceImage>() &&
                   !(needs.allowsGroupedImages && !object.groupPath.empty());
        }))
        return needs.noImages;
    if (needs.noLinks && !selectedLinkedObjectIDs().empty()) return needs.noLinks;
    return std::nullopt;
}

std::optional<std::string> DocumentSession::rotationUnavailableReason() const {
    return transformUnavailableReason(
        {"Reference images cannot be rotated.", "Unlink objects before rotating."});
}

std::optional<std::string> DocumentSession::flipUnavailableReason() const {
    return transformUnavailableReason({"Group the reference image with artwork to flip it.",
                                       "Unlink objects before flipping.", true});
}

std::optional<std::string> DocumentSession::resetBoundingBoxUnavailableReason() const {
    if (const auto reason =
            transformUnavailableReason({"Reference images already use axis-aligned bounding boxes.",
                                        "Unlink objects before resetting their bounding boxes."}))
        return reason;
    if (std::ranges::none_of(objects(), [&](const auto& object) {
            return selectedIDs().contains(object.id) && isTilted(object.selectionFrameTransform());
        }))
        return "The selected bounding boxes already follow the document axes.";
    return std::nullopt;
}

bool DocumentSession::setRotation(double degrees) {
    const Command command(*this);
    cancelGesture();
    if (!isWithinLimit(degrees)) return false;
    if (const auto reason = rotationUnavailableReason()) return refuse(*reason);
    const auto current = selectionRotation();
    const auto pivot = selectionPivot();
    if (!current || !pivot) return false;
    // The shortest way from the current angle: from 350 to 10 degrees, 10 - 350 is -340, which the
    // remainder makes 20.
    const double turn = std::remainder(std::fmod(degrees, 360) - *current, 360);
    // Being there already counts as success, but makes no edit.
    if (std::abs(turn) <= 1e-10) return true;
    return commitTransform(Rotation{turn, *pivot, selectedIDs()}, "Set Rotation");
}

bool DocumentSession::flipSelection(ObjectFlipAxis axis) {
    const Command command(*this);
    cancelGesture();
    if (const auto reason = flipUnavailableReason()) return refuse(*reason);
    return commitTransform(
        axis, axis == ObjectFlipAxis::horizontal ? "Flip Horizontally" : "Flip Vertically");
}

// The operation goes along with the edit, for repeatTransform to do again. When applied has no
// result, nothing is committed.
bool DocumentSession::commitTransform(const RepeatOperation& operation, std::string actionName) {
    auto edited = applied(operation, objects(), selectedIDs());
    return edited && commitEdit(std::move(*edited), selectedIDs(), std::move(actionName),
                                {.repeatOperation = operation});
}

bool DocumentSession::resetBoundingBox() {
    if (const auto reason = resetBoundingBoxUnavailableReason()) return refuse(*reason);
    // Only the basis of the frame changes, not the transform of the artwork. The basis undoes the
    // linear part: a transform turned by 30 degrees gets one turned by -30.
    auto edited = changing(objects(), selectedIDs(), [](DrawingObject& object) {
        auto basis = object.transform.affine().inverted();
        basis.tx = basis.ty = 0;
        object.frameBasis = ObjectTransform::from(basis);
    });
    return edited && commitEdit(std::move(*edited), selectedIDs(), "Reset Bounding Box");
}

// Works on the list it is given, not on the document's objects, so that repeatTransform can feed
// the result of one round into the next. A selection whose outline is null has no result.
std::optional<DrawingObjects> DocumentSession::applied(const RepeatOperation& operation,
                                                       const DrawingObjects& list,
                                                       const IDSet& selected) const {
    const Rect outline = outlineBounds(list, selected);
    if (outline.isNull()) return std::nullopt;
    if (const auto* translation = std::get_if<Translation>(&operation))
        return changing(list, selected,
                        [&](auto& object) { object = moved(object, translation->offset); });
    if (const auto* rotation = std::get_if<Rotation>(&operation))
        return changing(list, selected, [&](auto& object) {
            object.transform = object.transform.rotated(rotation->degrees, rotation->center);
        });
    if (const auto* axis = std::get_if<ObjectFlipAxis>(&operation))
        return changing(list, selected, [&](auto& object) {
            // All objects share the middle of the whole selection's outline, so they change places
            // as well as sides: in an outline from 0 to 100, a point at 10 goes to 90.
            object.transform = mirrored(object.transform, *axis, {outline.midX(), outline.midY()});
        });
    return resizedAgain(std::get<Resize>(operation), list, selected);
}

// Scales the box as it is now, so repeats multiply: a factor of 1.5 takes a width of 100 to 150
// and then to 225, as far as the rules allow these sizes.
std::optional<DrawingObjects> DocumentSession::resizedAgain(const Resize& resize,
                                                            const DrawingObjects& list,
                                                            const IDSet& selected) const {
    const ResizableSelection selection(list, selected, snapping().pixel);
    const ResizeRules& rules = selection.rules();
    const Size old = selection.box().size(), scale = resize.scale;
    std::optional<BoxSide> leading;
    // A circular repeat stays round although the two factors may differ, so one side has to lead.
    // Otherwise none does, and both factors are asked for.
    if (rules.isRepeat)
        leading = rules.sides.width && rules.sides.height ? moreChangedSide(scale)
                  : rules.sides.width                     ? BoxSide::width
                                                          : BoxSide::height;
    const Rect target =
        rules.resized(selection.box(), {old.width * scale.width, old.height * scale.height},
                      resize.anchor, leading);
    return selection.resizedTo(target);
}

std::optional<std::string> DocumentSession::repeatUnavailableReason() const {
    if (!repeatOperation()) return "There is no transform to repeat.";
    if (hasCurrentColorPickerDraft()) return "Finish the current edit first.";
    if (std::holds_alternative<Rotation>(*repeatOperation())) return rotationUnavailableReason();
    if (std::holds_alternative<ObjectFlipAxis>(*repeatOperation())) return flipUnavailableReason();
    return transformUnavailableReason({});
}

bool DocumentSession::canRepeatTransform() const {
    return !repeatUnavailableReason();
}

bool DocumentSession::repeatLastTransform() {
    return repeatTransform(1, repeatCreatesCopies());
}

bool DocumentSession::repeatTransform(int count, bool copy) {
    const Attempt attempt(*this);
    if (const auto reason = repeatUnavailableReason()) return refuse(*reason);
    if (count < 1 || count > maximumRepeatCount)
        return refuse("Repeat a transform 1 to 1,000 times.");
    // Dividing the room avoids a product that could overflow, and the check above keeps zero out
    // of the divisor. With room for 100 more and 30 rounds, 100 / 30 gives 3, so a selection of 3
    // passes with 90 copies and one of 4 is refused.
    if (copy &&
        (NativeDocumentContent::maximumObjects - objects().size()) / count < selectedIDs().size())
        return refuse(tooComplex);

    RepeatOperation operation = *repeatOperation();
    auto* rotation = std::get_if<Rotation>(&operation);
    if (rotation) {
        const auto pivot = selectionPivot();
        if (!pivot) return false;
        // The centre is set once, before the loop, so all rounds turn about the same point: 11
        // copies at 30 degrees each complete a circle of 12. A flip instead takes its centre from
        // the outline in each round.
        rotation->center = *pivot;
    }
    // What the rounds can change. Copies are linked among themselves only, so each round of them
    // stands alone.
    IDSet selected = selectedIDs();
    const IDSet affected = selected.united(selectedLinkedObjectIDs());
    DrawingObjects changed =
        objects().filtered([&](const auto& object) { return affected.contains(object.id); });
    DrawingObjects copies;
    // Links are followed within this snapshot, whose objects are swapped for those of the round.
    // The edit is only committed after the last round, so a refusal on the way leaves nothing half
    // done.
    Snapshot round = captureSnapshot();
    for (int i = 0; i < count; ++i) {
        if (copy) {
            // Each round copies the result of the one before, not the originals, so a move by 10
            // puts three copies at 10, 20 and 30. The ids are then read from the new objects,
            // because applied finds what to change by them.
            changed = remapConcentricLinks(
                changed.filtered([&](const auto& o) { return selected.contains(o.id); }), {});
            selected = IDSet::of(changed);
        }
        round.objects = changed;
        const auto next = applied(operation, changed, selected);
        if (!next) return refuse(invalidEdit);
        try {
            changed = followingLinks(round, *next);
        } catch (const ConcentricFailure&) {
            return refuseFailure();
        }
        if (copy) copies.append(changed);
    }
    // Without copies, the changed objects replace those in the document. With copies, the
    // originals stay and all rounds are appended, but only the last one ends up selected.
    DrawingObjects edited = copy ? objects() : replacing(objects(), changed);
    edited.append(copies);
    if (rotation) rotation->selection = selected;
    return commitEdit(std::move(edited), selected, "Repeat",
                      {.repeatOperation = std::move(operation), .repeatCreatesCopies = copy});
}

}  // namespace zerafin
