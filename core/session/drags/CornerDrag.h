#pragma once

#include "core/session/drags/Drag.h"

namespace zerafin {

// Rounds the corners of a rectangle by the handle inside it.
class DocumentSession::CornerDrag : public Drag {
  public:
    CornerDrag(DocumentSession&, Point view, DrawingObject);

    std::string description() const override { return "Rounding corners"; }
    bool update(const Pointer&) override;
    void end(const Pointer&) override;

  private:
    const DrawingObject object;  // at the press
    const bool isLinked;
};

}  // namespace zerafin
