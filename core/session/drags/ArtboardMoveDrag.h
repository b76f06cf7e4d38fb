#pragma once

#include "core/session/artboards/ArtboardCopy.h"
#include "core/session/drags/Drag.h"

namespace zerafin {

// Moves an artboard, or a copy of it with all that lies on it.
class DocumentSession::ArtboardMoveDrag : public Drag {
  public:
    ArtboardMoveDrag(DocumentSession&, Point view, Snapshot before, Artboard moved,
                     std::optional<ArtboardCopy>);

    std::string description() const override;
    bool update(const Pointer&) override;
    void end(const Pointer&) override;

    const std::optional<ArtboardCopy> copy;

  private:
    const Point pressed;
    const Artboard original;
};

}  // namespace zerafin
