#pragma once

#include "core/session/drags/Drag.h"

namespace zerafin {

// Selects the objects that a rectangle meets, or in point editing the vertices in it. An additive
// one keeps what was selected.
class DocumentSession::MarqueeDrag : public Drag {
  public:
    MarqueeDrag(DocumentSession&, Point view, bool additive);

    std::string description() const override;
    bool update(const Pointer&) override;
    void end(const Pointer&) override;

  private:
    struct Candidate {
        UUID id;
        Rect box;
    };
    std::vector<Candidate> selectableObjects() const;
    IDSet objectsIn(const Rect&) const;

    const bool additive;
    const std::vector<Candidate> selectable;
};

}  // namespace zerafin
