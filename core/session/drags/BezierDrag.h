#pragma once

#include "core/session/drags/Drag.h"

namespace zerafin {

// Moves the end of a curve's handle.
class DocumentSession::BezierDrag : public Drag {
  public:
    BezierDrag(DocumentSession&, Point view, const BezierHandle&);

    std::string description() const override { return "Editing Bézier handle"; }
    bool update(const Pointer&) override;
    void end(const Pointer&) override;

  private:
    const BezierHandle handle;
};

}  // namespace zerafin
