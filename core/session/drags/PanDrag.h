/*
 * Shifts the view by the pointer's way since the press; the release keeps the new pan and
 * cancelling puts the old one back.
 */
#pragma once

#include "core/session/drags/Drag.h"

namespace zerafin {

// Moves the view. It changes nothing of the document.
class DocumentSession::PanDrag : public Drag {
  public:
    PanDrag(DocumentSession& session, Point view)
        : Drag(session, panning, view, session.captureSnapshot()),
          pressed(view),
          startingPan(session.pan()) {
        session.isPanning = true;
    }

    std::string description() const override { return "Panning"; }
    bool update(const Pointer& pointer) override {
        // Reckoned in the view, because points on the canvas depend on the pan that is changed
        // here.
        session.pan = startingPan + pointer.view - pressed;
        return true;
    }
    void end(const Pointer&) override {
        if (session.isTemporarilySelecting()) session.pruneSelection();
        session.resetGestureState();
    }
    void cancel() override { session.pan = startingPan; }

  private:
    const Point pressed, startingPan;
};

}  // namespace zerafin
