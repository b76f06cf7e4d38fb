#pragma once

#include "core/session/drags/Drag.h"
#include "core/session/points/PenStroke.h"

namespace zerafin {

// Draws a path freehand. A click adds a point to the outline under it.
class DocumentSession::PenDrag : public Drag {
  public:
    PenDrag(DocumentSession&, Point view);

    std::string description() const override { return "Creating pen"; }
    bool update(const Pointer&) override;
    void end(const Pointer&) override;

  private:
    PenStroke stroke;
};

}  // namespace zerafin
