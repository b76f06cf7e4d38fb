#pragma once

#include <unordered_map>

#include "core/session/drags/Drag.h"

namespace zerafin {

// Moves the selected vertices of the object in point editing, or copies of them.
class DocumentSession::VertexDrag : public Drag {
  public:
    // A click that ends without a move takes `clicked` out of the selection.
    VertexDrag(DocumentSession&, Point view, Snapshot before, bool duplicate,
               std::optional<UUID> clicked);

    std::string description() const override { return "Selecting vertices"; }
    IDSet objectsNotToSnapTo() const override {
        return session.withFollowers(session.selectedIDs());
    }
    bool update(const Pointer&) override;
    void end(const Pointer&) override;

  private:
    struct Offset {
        Point way;
        bool isExact = false;  // it meets a target or an angle; whole pixels don't matter then
    };
    Point constrained(Point way) const;
    std::vector<PathVertex> pointsToMeet(Point place) const;
    Offset snappedOffset(Point exact, Point whole, GestureModifiers);
    std::optional<DrawingObject> edited(const Offset&) const;

    const DrawingObject object;     // as it was
    const PointEditingState state;  // after the press
    const IDSet moving;
    const std::optional<UUID> clicked;
    // Where the vertices were on the artboard.
    std::vector<PathVertex> staying;
    PathVertex dragged;                     // of the moving ones, the nearest to the press
    std::optional<PathVertex> fixedEnd;     // of a line whose other end is dragged
    CompoundPath source;                    // of the copies
    std::unordered_map<UUID, UUID> copies;  // from the ids of the vertices to those of their copies
    IDSet copiedIDs;
};

}  // namespace zerafin
