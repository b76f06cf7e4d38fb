#pragma once

#include "core/session/drags/Drag.h"
#include "core/session/placing/FrameMapping.h"
#include "core/session/placing/ResizeBox.h"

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
    std::optional<DrawingObjects> resizedTo(const Rect&) const;

    const std::optional<DrawingObject> framed;  // the single object with directions of its own
    const Rect box;                             // at the press, in these directions
    const AffineTransform frame;                // from there to the document
    const ResizeRules rules;
    std::optional<Resize> resize;
};

}  // namespace zerafin
