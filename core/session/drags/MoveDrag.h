#pragma once

#include "core/session/drags/Drag.h"

namespace zerafin {

// Moves the selection, or copies of it.
class DocumentSession::MoveDrag : public Drag {
  public:
    // A click that ends without a move takes `clicked` out of the selection.
    MoveDrag(DocumentSession&, Point view, Snapshot before, IDSet moving, bool duplicate,
             std::optional<UUID> clicked = {});

    std::string description() const override;
    IDSet objectsNotToSnapTo() const override;
    void prepareSnapping(SnapScene&, GestureModifiers) override;
    bool update(const Pointer&) override;
    void end(const Pointer&) override;

  private:
    std::vector<Point> probes() const;

    const IDSet moving;
    const std::optional<UUID> clicked;
    const DrawingObjects moved;       // as they were; copies when duplicating
    const std::vector<Point> points;  // of these, that may snap
    const bool isLinked;
    std::optional<Translation> translation;
};

}  // namespace zerafin
