/*
 * Answers questions about the padding of the selection and sets or clears it. The questions go to
 * free functions that work on the editing context; the changes are made on a copy of the objects
 * and committed in one edit.
 */
#include <algorithm>

#include "core/model/PaddingSelection.h"
#include "core/session/DocumentSession.h"

namespace zerafin {

std::optional<std::string> DocumentSession::paddingUnavailableReason() const {
    // The namespace is needed, since the plain name would find this method itself.
    return std::optional<std::string>(zerafin::paddingUnavailableReason(editingContext()));
}

std::optional<std::string> DocumentSession::paddingSelectionUnavailableReason() const {
    return std::optional<std::string>(zerafin::paddingSelectionUnavailableReason(editingContext()));
}

std::optional<double> DocumentSession::commonPaddingValue(PaddingField field) const {
    return zerafin::commonPaddingValue(editingContext(), field);
}

bool DocumentSession::setPadding(PaddingField field, double value) {
    if (const auto reason = paddingUnavailableReason()) return refuse(*reason);
    // Gathers the objects that others are linked to as their outer one. These must keep a padding
    // even when it is zero.
    std::vector<UUID> parents;
    for (const auto& object : objects())
        if (object.concentricOuterID) parents.push_back(*object.concentricOuterID);

    // The list is turned into a set once, when the function is made, and not again for each
    // object.
    const auto edited = changing(
        objects(), selectedIDs(), [&, parents = IDSet(std::move(parents))](DrawingObject& object) {
            // An object without padding starts from zeros, so setting one field leaves the others
            // at 0. If horizontal was 4 and all fields are then set to 0, the padding is removed,
            // unless another object is linked to this one.
            object.padding = object.padding.value_or(ObjectPadding{}).setting(field, value);
            // Linked children need one, if only of zeros.
            if (object.padding == ObjectPadding{} && !parents.contains(object.id))
                object.padding.reset();
        });
    // The edit is taken whole or not at all, so a value that can't be applied leaves the document
    // unchanged.
    if (!edited)
        return refuse(
            "Padding must be whole nonnegative pixels; opposite insets cannot exceed the local box "
            "size.");
    return commitEdit(*edited, selectedIDs(), "Set Object Padding");
}

bool DocumentSession::clearPadding() {
    if (const auto reason = paddingUnavailableReason()) return refuse(*reason);
    const auto edited =
        changing(objects(), selectedIDs(), [](auto& object) { object.padding.reset(); });
    return edited && commitEdit(*edited, selectedIDs(), "Clear Object Padding");
}

}  // namespace zerafin
