/*
 * Draws a freehand stroke and previews its path and bounds; the release commits it, or adds a
 * point if it was only a click.
 */
#include "core/session/drags/PenDrag.h"

namespace zerafin {

DocumentSession::PenDrag::PenDrag(DocumentSession& session, Point view)
    : Drag(session, drawing, view, session.captureSnapshot()), stroke(start, session.zoom()) {
    session.drawingObjectID = UUID::random();
}

bool DocumentSession::PenDrag::update(const Pointer& pointer) {
    stroke.moveTo(session.worldPoint(pointer.view));
    session.previewGeometry = stroke.path();
    // Cleared first, so that no old bounds remain when the stroke has no path yet.
    session.preview = std::nullopt;
    if (session.previewGeometry()) session.preview = session.previewGeometry()->bounds();
    return true;
}

void DocumentSession::PenDrag::end(const Pointer& pointer) {
    if (!stroke.isClick()) return session.commitDrawing(before);
    session.resetGestureState();
    session.addPoint(pointer.view);
}

}  // namespace zerafin
