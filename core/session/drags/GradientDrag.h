#pragma once

#include "core/session/drags/Drag.h"

namespace zerafin {

// Moves a handle of the gradient that is edited on the canvas.
class DocumentSession::GradientDrag : public Drag {
  public:
    GradientDrag(DocumentSession&, Point view, const GradientHandle&, DrawingObject);

    std::string description() const override;
    bool update(const Pointer&) override;
    void end(const Pointer&) override;

  private:
    std::optional<GradientPaint> moved(Point place) const;
    Point endFollowing(Point place, bool isStart) const;

    const GradientHandle handle;
    const PaintChannel channel;
    const DrawingObject object;  // at the press
    const GradientPaint gradient;
    const Point pressed;  // in the view
};

}  // namespace zerafin
