#include "core/session/drags/CornerDrag.h"

#include <cmath>

#include "core/model/ReplacedObjects.h"
#include "platform/base/NumberText.h"

namespace zerafin {

DocumentSession::CornerDrag::CornerDrag(DocumentSession& session, Point view, DrawingObject object)
    : Drag(session, roundingCorners, view, session.captureSnapshot()),
      object(std::move(object)),
      isLinked(session.selectedLinkedObjectIDs().contains(this->object.id)) {}

bool DocumentSession::CornerDrag::update(const Pointer& pointer) {
    const auto old = object.geometry.cornerRadius();
    if (!old) return false;
    // The handle lies at the top right: the radius grows to the left and down. The handle keeps as
    // near to the pointer as it can on that way, however the artwork is stretched.
    const Point step = object.transform.affine().applyLinear({-1, 1});
    double radius = *old + dot(session.worldPoint(pointer.view) - start, step) / dot(step, step);
    if (isLinked) {
        radius = std::round(radius);
        if (radius < 0 || radius > object.geometry.maximumCornerRadius().value_or(0)) {
            session.cancelGesture();
            return session.refuse(
                "The linked radius must fit without clamping. Unlink to edit independently.");
        }
    }
    DrawingObject rounded = object;
    rounded.geometry = object.geometry.withCornerRadius(radius);
    if (!rounded.isValid()) return false;
    session.message =
        "Corner radius " + shortNumberText(rounded.geometry.cornerRadius().value_or(0)) + " px";
    session.transformPreview = replacing(before.objects, std::move(rounded));
    return true;
}

void DocumentSession::CornerDrag::end(const Pointer&) {
    if (!commitPreview("Set Corner Radius") || session.objects() == before.objects) return;
    if (const auto edited = session.selectedObject())
        if (const auto radius = edited->geometry.cornerRadius())
            session.rememberRectangleRadius(*radius);
}

}  // namespace zerafin
