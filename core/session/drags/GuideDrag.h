#pragma once

#include "core/session/drags/Drag.h"

namespace zerafin {

// Moves a guide of the active artboard, or pulls a new one out of a ruler.
class DocumentSession::GuideDrag : public Drag {
  public:
    GuideDrag(DocumentSession&, Point view, const LayoutGuide&, bool isNew);

    std::string description() const override { return session.status(); }
    Artboard boardToSnapTo() const override;
    bool update(const Pointer&) override;
    void end(const Pointer&) override;
    void cancel() override;

  private:
    double position(const Pointer&);

    const LayoutGuide guide;  // as it was at the press
    const Point pressed;      // in the view
};

}  // namespace zerafin
