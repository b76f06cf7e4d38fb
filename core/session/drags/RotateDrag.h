#pragma once

#include "core/session/drags/Drag.h"

namespace zerafin {

// Turns the selection about its middle.
class DocumentSession::RotateDrag : public Drag {
  public:
    RotateDrag(DocumentSession&, Point view, Point center);

    std::string description() const override { return "Rotating selection"; }
    bool update(const Pointer&) override;
    void end(const Pointer&) override;

  private:
    const Point center;
    const double angle;  // of the selection at the press
    double turn = 0;     // in degrees
};

}  // namespace zerafin
