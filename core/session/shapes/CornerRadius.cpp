/*
 * Reads and sets the corner radius of the selected objects and places the handle for dragging it.
 * The queries look at the displayed objects, while setCornerRadius edits a copy of the object list
 * and commits it as a whole, so a refusal halfway leaves the document as it was.
 */
#include <algorithm>

#include "core/geometry/Coordinates.h"
#include "core/session/CanvasObjectIndex.h"
#include "core/session/DocumentSession.h"

namespace zerafin {

bool DocumentSession::canEditCornerRadius() const {
    if (pointEditing() || selectedIDs().empty() || linkedObjectEditUnavailableReason())
        return false;
    // An empty selection was turned away above, since all_of would accept it.
    return std::ranges::all_of(selectedIDs(), [&](const UUID& id) {
        const auto* object = displayedObjectIndex().find(id);
        return object && object->geometry.cornerRadius() && isEditable(*object);
    });
}

std::optional<double> DocumentSession::commonCornerRadius() const {
    if (!canEditCornerRadius()) return std::nullopt;
    std::optional<double> common;
    for (const auto& id : selectedIDs()) {
        // The check above has made sure that the object is found and has a radius.
        const auto radius = displayedObjectIndex().find(id)->geometry.cornerRadius();
        if (common && common != radius) return std::nullopt;
        common = radius;
    }
    return common;
}

bool DocumentSession::setCornerRadius(double radius) {
    const Command command(*this);
    cancelGesture();
    if (const auto reason = linkedObjectEditUnavailableReason()) return refuse(*reason);
    // What is left to fail here, such as an ellipse in the selection, is turned down without a
    // message.
    if (!canEditCornerRadius()) return false;
    if (!isWholeFrom(0, radius)) return refuse(notWholeFrom0);

    const IDSet linked = selectedLinkedObjectIDs();
    DrawingObjects edited = objects();
    for (std::size_t i = 0; i < edited.size(); ++i) {
        const DrawingObject& object = edited[i];
        if (!selectedIDs().contains(object.id) ||
            // It follows its parent.
            (object.concentricOuterID && selectedIDs().contains(*object.concentricOuterID)))
            continue;
        // An unlinked rectangle takes the largest radius that fits: 30 becomes 20 in one that is
        // 40 high. A linked one is refused instead, as its radius is tied to that of its partner.
        if (linked.contains(object.id) && object.geometry.maximumCornerRadius() < radius)
            return refuse("The linked radius must fit without clamping.");
        edited.edit(i).geometry = object.geometry.withCornerRadius(radius);
    }
    if (!commitEdit(std::move(edited), selectedIDs(), "Set Corner Radius")) return false;
    rememberRectangleRadius(radius);
    return true;
}

std::optional<Point> DocumentSession::cornerRadiusHandlePosition() const {
    if (tool() != EditorTool::selection || pointEditing() || !gradientHandles().empty() ||
        linkedObjectEditUnavailableReason())
        return std::nullopt;
    const auto object = selectedObject();
    return object && isEditable(*object) ? cornerRadiusHandlePosition(*object) : std::nullopt;
}

std::optional<Point> DocumentSession::cornerRadiusHandlePosition(
    const DrawingObject& object) const {
    constexpr double leastSize = 60, inset = 12;  // in view points
    const auto radius = object.geometry.cornerRadius();
    if (!radius || object.geometry.maximumCornerRadius() < 1) return std::nullopt;
    const Rect box = object.geometry.bounds();
    const Size stretch = object.transform.stretch();
    const double scaleX = stretch.width * zoom(), scaleY = stretch.height * zoom();
    if (box.extentX() * scaleX < leastSize || box.extentY() * scaleY < leastSize)
        return std::nullopt;
    // Dividing by the scale keeps the inset at 12 view points at any zoom. For a 200 by 100 box at
    // the origin with radius 10 and no stretch, zoom 1 gives (200 - 10 - 12, 10 + 12) = (178, 22).
    return object.transform.applying(
        {box.maxX() - *radius - inset / scaleX, box.minY() + *radius + inset / scaleY});
}

}  // namespace zerafin
