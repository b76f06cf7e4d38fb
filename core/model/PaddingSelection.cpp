/*
 * Decides whether the padding of the selection can be edited and which number a field shows for
 * it. Both questions go through the same checks of the selection; a running gesture blocks editing
 * alone, so the fields keep their values meanwhile. The checks run in a fixed order and the first
 * that fails gives the sentence, so their order decides what the user reads when several apply.
 */
#include "core/model/PaddingSelection.h"

#include <algorithm>

namespace zerafin {

namespace {

DrawingObjects selectedBoxes(const EditingContext& context) {
    return context.objects.filtered(
        [&](const DrawingObject& object) { return context.isSelected(object); });
}

}  // namespace

std::optional<std::string_view> paddingUnavailableReason(const EditingContext& context) {
    if (context.isInteracting) return "Finish the current gesture before editing padding.";
    return paddingSelectionUnavailableReason(context);
}

std::optional<std::string_view> paddingSelectionUnavailableReason(const EditingContext& context) {
    if (context.isPointEditing) return "Exit point editing to edit rectangle padding.";
    const auto boxes = selectedBoxes(context);
    const auto any = [&](auto test) { return std::any_of(boxes.begin(), boxes.end(), test); };
    // Fewer objects than selected IDs means that some ID has no object here, and the selection is
    // refused as a whole. Past this check there is at least one box.
    if (boxes.empty() || boxes.size() < context.selectedIDs.size())
        return "Select rectangle layout boxes to edit padding.";
    if (any([](const DrawingObject& box) { return box.concentricOuterID.has_value(); }))
        return "Select the parent to edit linked object padding, or unlink objects.";
    if (any([](const DrawingObject& box) { return !box.geometry.cornerRadius(); }))
        return "Padding is available for rectangles and rounded rectangles.";
    if (any([&](const DrawingObject& box) { return !context.isUsable(box); }))
        return "Use visible, unlocked boxes on the active artboard.";
    return std::nullopt;
}

std::optional<double> commonPaddingValue(const EditingContext& context, PaddingField field) {
    if (paddingSelectionUnavailableReason(context)) return std::nullopt;
    const auto valueOf = [&](const DrawingObject& box) {
        // A box without padding counts as having zero insets, so it agrees with one whose insets
        // are set to 0.
        return box.padding.value_or(ObjectPadding{}).value(field);
    };
    const auto boxes = selectedBoxes(context);
    // The first box exists, because an empty selection has already returned above.
    const auto first = valueOf(boxes[0]);
    // A box whose own insets differ gives nothing for the field. Beside a box that gives 4 it
    // makes the values unequal, and if all give nothing, the result is nothing as well.
    const bool isCommon = std::all_of(boxes.begin(), boxes.end(),
                                      [&](const auto& box) { return valueOf(box) == first; });
    return isCommon ? first : std::nullopt;
}

}  // namespace zerafin
