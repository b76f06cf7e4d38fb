// Answers of parts of the session that are being built. Whoever builds one takes its lines out.
#include "core/session/DocumentSession.h"
#include "core/session/drags/Drag.h"

namespace zerafin {

// Points
void DocumentSession::beginPointEditing(const UUID&) {}
bool DocumentSession::doubleClick(Point) {
    return false;
}
std::optional<DrawingObjects> DocumentSession::movingSelectedVertices(const DrawingObjects&,
                                                                      const IDSet&, bool,
                                                                      Point) const {
    return {};
}
std::optional<PathVertex> DocumentSession::vertex(Point) const {
    return {};
}

}  // namespace zerafin
