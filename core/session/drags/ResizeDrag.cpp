/*
 * Resizes the selection from the state it had at the press. Each update maps the pointer's
 * movement into the selection's own directions, lets snappedBox choose a target box and puts the
 * resized objects into session.transformPreview. The last accepted resize is kept for end, which
 * commits the preview or, if nothing has moved, finishes a click.
 */
#include "core/session/drags/ResizeDrag.h"

#include "platform/base/LocalizedNumber.h"

namespace zerafin {

// frame reads selection, so selection must stay declared before it in the class: members are
// initialized in the order of their declaration.
DocumentSession::ResizeDrag::ResizeDrag(DocumentSession& session, Point view, ResizeHandle handle)
    : Drag(session, resizing, view, session.captureSnapshot()),
      handle(handle),
      selection(session.objects(), session.selectedIDs(), session.snapping().pixel),
      frame(selection.directions()) {}

IDSet DocumentSession::ResizeDrag::objectsNotToSnapTo() const {
    return session.withFollowers(session.selectedIDs());
}

bool DocumentSession::ResizeDrag::update(const Pointer& pointer) {
    // A movement has no place of its own, so only the linear part of the frame applies to it.
    const Point exact = frame.inverted().applyLinear(session.worldPoint(pointer.view) - start);
    // Once set, hasMoved stays set. A drag that comes back to its start therefore still updates
    // the preview instead of leaving the last one standing.
    hasMoved |= wholePixels(exact) != Point{};
    if (!hasMoved) return true;

    const Rect target =
        snappedBox({.handle = handle,
                    .origin = session.transformOrigin(),
                    .fromCenter = pointer.modifiers.contains(GestureModifiers::option),
                    .keepsAspect = session.aspectLocked() ||
                                   pointer.modifiers.contains(GestureModifiers::shift),
                    .rules = selection.rules(),
                    .start = selection.box()},
                   exact, pointer.modifiers);
    auto preview = selection.resizedTo(target);
    if (!preview) {
        session.cancelGesture();
        return session.refuse(
            "Resize rejected: keep enough local room for rectangle padding and valid geometry.");
    }
    // Recorded only once the preview has succeeded, so end never offers a rejected resize for
    // repeating.
    resize = Resize::between(selection.box(), target);
    session.transformPreview = std::move(*preview);
    return true;
}

// First the size snaps to the scale, then the dragged edge to what is near; whichever is on.
Rect DocumentSession::ResizeDrag::snappedBox(const BoxResize& resize, Point exact,
                                             GestureModifiers modifiers) {
    const Point whole = wholePixels(exact), direction = fraction(handle);
    const bool followsScale =
        session.snapping().scale.enabled && !modifiers.contains(GestureModifiers::control);
    Rect proposed = resize.resized(whole);
    if (followsScale) proposed = resize.snapped(proposed, session.snapping().scale);

    const Point handlePoint = frame.apply(position(handle, proposed));
    // What rounding took from the pointer, such as 0.3 for an exact 10.3 and a whole 10. An axis
    // where the handle's direction is 0 contributes nothing.
    const Point rest{direction.x == 0 ? 0 : exact.x - whole.x,
                     direction.y == 0 ? 0 : exact.y - whole.y};
    // Corrections come in document coordinates.
    const auto local = [&](Point correction) {
        const Point offset = frame.inverted().applyLinear(correction);
        return selection.rules().wholePixels ? wholePixels(offset) : offset;
    };
    SnapQuery query{
        .points = {handlePoint},
        .offset = followsScale ? Point{} : frame.applyLinear(rest),
        .adjust = [&](Point correction) -> std::optional<Point> {
            // A size on the scale must not be pulled off it again, so any correction but zero is
            // refused.
            if (followsScale) return correction == Point{} ? std::optional(Point{}) : std::nullopt;
            // Keeping the aspect can move the handle elsewhere than the correction asked. The box
            // is worked out anew and the handle's real movement returned, in document coordinates.
            const Point change = local(correction);
            const Rect next = resize.resized(resize.followingAspect(whole + change, change));
            return frame.apply(position(handle, next)) - handlePoint;
        },
        .resize = ResizeSnapContext{handle, proposed, frame, [&](Point offset) {
                                        return followsScale ? proposed
                                                            : resize.resized(whole + offset);
                                    }}};
    const Point correction = snapped(std::move(query), modifiers);
    if (!followsScale) return resize.resized(whole + local(correction));

    const std::string levels = "Scale Snap: " + localizedNumber(proposed.extentX(), 0) + " × " +
                               localizedNumber(proposed.extentY(), 0) +
                               " px · whole-pixel levels take priority";
    // Read after snapped has run, so that its text can follow the scale's.
    const std::string edges = session.snapMessage();
    session.snapMessage = edges.empty() ? levels : levels + " · " + edges;
    return proposed;
}

void DocumentSession::ResizeDrag::end(const Pointer&) {
    if (!hasMoved) return finishClick(session.selectedIDs());
    CommitOptions options;
    if (resize) options.repeatOperation = *resize;
    commitPreview("Resize", std::move(options));
}

}  // namespace zerafin
