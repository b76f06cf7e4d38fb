#pragma once

#include "core/session/drags/Drag.h"

namespace zerafin {

// Moves edges of an artboard. What lies on it stays where it is on the canvas.
class DocumentSession::ArtboardResizeDrag : public Drag {
  public:
    ArtboardResizeDrag(DocumentSession&, Point view, Snapshot before, const ArtboardResizeTarget&);

    std::string description() const override { return session.status(); }
    void prepareSnapping(SnapScene&, GestureModifiers) override;
    bool update(const Pointer&) override;
    void end(const Pointer&) override;

    const ResizeHandle handle;

  private:
    Rect draggedBox(Point way, GestureModifiers);

    const Point pressed;
    const Artboard original;
};

}  // namespace zerafin
