/*
 * Turns the selection about center by the angle between the pointer's direction at the press and
 * now. Each update applies the whole turn to the objects of the snapshot, so errors don't add up
 * from one preview to the next, and end commits the last one.
 */
#include "core/session/drags/RotateDrag.h"

#include <cmath>
#include <numbers>

#include "platform/base/LocalizedNumber.h"

namespace zerafin {

namespace {

constexpr double step = 10;  // with Shift, in degrees

double angleOf(Point way) {
    return std::atan2(way.y, way.x) * 180 / std::numbers::pi;
}

}  // namespace

DocumentSession::RotateDrag::RotateDrag(DocumentSession& session, Point view, Point center)
    : Drag(session, rotating, view, session.captureSnapshot()),
      center(center),
      angle(session.selectionRotation().value_or(0)) {}

bool DocumentSession::RotateDrag::update(const Pointer& pointer) {
    const Point arm = session.worldPoint(pointer.view) - center;
    if (length(arm) * session.zoom() < 2) return false;  // too near to point anywhere

    // Takes the short way round: from 170° to -170° is a turn of 20°, not -340°.
    turn = std::remainder(angleOf(arm) - angleOf(start - center), 360);
    hasMoved |= std::abs(turn) > 1e-10;
    // Shift rounds the resulting angle, not the turn: 7° turned by 16° becomes 20°, a turn of 13°.
    if (hasMoved && pointer.modifiers.contains(GestureModifiers::shift))
        turn = std::round((angle + turn) / step) * step - angle;

    auto preview =
        session.applied(Rotation{turn, center, before.selection}, before.objects, before.selection);
    if (!preview) {
        session.cancelGesture();
        return false;
    }
    session.transformPreview = std::abs(turn) > 1e-10 ? std::move(*preview) : before.objects;
    session.message = "Rotate " + localizedNumber(angle + turn, 1) + "° · Shift snaps 10°";
    return true;
}

void DocumentSession::RotateDrag::end(const Pointer&) {
    CommitOptions options{.repeatOperation = Rotation{turn, center, before.selection}};
    commitPreview("Rotate", std::move(options));
}

}  // namespace zerafin
