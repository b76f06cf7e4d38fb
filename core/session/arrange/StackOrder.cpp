/*
 * Moves the selected objects up or down within their layers. The session method works out a new
 * order of positions for one layer after another, and reorderingLayer applies each to the whole
 * list, so objects of other layers stay where they are.
 */
#include "core/session/arrange/StackOrder.h"

#include <algorithm>
#include <numeric>

#include "core/session/DocumentSession.h"

namespace zerafin {

DrawingObjects reorderingLayer(const DrawingObjects& objects, const UUID& layerID,
                               const std::function<void(std::vector<std::size_t>&)>& reorder) {
    std::vector<std::size_t> places;
    for (std::size_t i = 0; i < objects.size(); ++i)
        if (objects[i].layerID == layerID) places.push_back(i);
    auto reordered = places;
    reorder(reordered);
    if (reordered == places) return objects;

    // Starts as the identity, then the layer's slots are filled anew. With places 1, 3, 4 and
    // reordered 3, 1, 4, the order of five objects becomes 0, 3, 2, 1, 4.
    std::vector<std::size_t> order(objects.size());
    std::iota(order.begin(), order.end(), 0);
    for (std::size_t i = 0; i < places.size(); ++i) order[places[i]] = reordered[i];
    return objects.picking(order);
}

bool DocumentSession::reorderSelection(StackDirection direction) {
    const Command command(*this);
    cancelGesture();
    if (pointEditing() || selectedIDs().empty()) return false;
    DrawingObjects edited = objects();
    const auto isSelected = [&](std::size_t i) { return selectedIDs().contains(edited[i].id); };
    const bool down = direction == StackDirection::backward || direction == StackDirection::back;
    const bool allTheWay = direction == StackDirection::front || direction == StackDirection::back;

    for (const auto& layer : layers())
        edited = reorderingLayer(edited, layer.id, [&](auto& stack) {
            // Reversing before and after lets the upward code below serve for downward moves too.
            if (down) std::ranges::reverse(stack);
            if (allTheWay)
                std::ranges::stable_partition(stack, std::not_fn(isSelected));
            else
                for (std::size_t i = stack.size(); i-- > 1;)
                    if (isSelected(stack[i - 1]) && !isSelected(stack[i]))
                        std::swap(stack[i - 1], stack[i]);
            if (down) std::ranges::reverse(stack);
        });
    return commitEdit(std::move(edited), selectedIDs(), "Reorder");
}

}  // namespace zerafin
