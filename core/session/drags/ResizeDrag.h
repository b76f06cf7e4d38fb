#pragma once

#include "core/session/drags/Drag.h"
#include "core/session/placing/ResizableSelection.h"

namespace zerafin {

// Resizes the selection by one of its handles: a single object in its own directions, several ones
// by their common box.
class DocumentSession::ResizeDrag : public Drag {
  public:
    ResizeDrag(DocumentSession&, Point view, ResizeHandle);

    const ResizeHandle handle;

    std::string description() const override { return "Resizing selection"; }
    IDSet objectsNotToSnapTo() const override;
    bool update(const Pointer&) override;
    void end(const Pointer&) override;

  private:
    Rect snappedBox(const BoxResize&, Point exact, GestureModifiers);

    const ResizableSelection selection;  // at the press
    const AffineTransform frame;         // from its directions to the document
    std::optional<Resize> resize;
};

}  // namespace zerafin
