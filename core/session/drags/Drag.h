#pragma once

#include "core/session/DocumentSession.h"

namespace zerafin {

// What happens between a press and the release. A drag keeps what it needs to know of the press,
// and shows each position anew from there: never from what it has shown before.
class DocumentSession::Drag {
  public:
    struct Pointer {
        Point view;
        GestureModifiers modifiers;
    };

    virtual ~Drag() = default;

    // Shows what would come of a release here.
    virtual void update(DocumentSession&, const Pointer&) = 0;
    // Makes it so. The pointer's last update is done.
    virtual void end(DocumentSession&, const Pointer&) = 0;
    // For what the previews and the snapshot of the press don't bring back.
    virtual void cancel(DocumentSession&) {}
};

}  // namespace zerafin
