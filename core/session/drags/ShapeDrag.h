#pragma once

#include "core/session/drags/Drag.h"

namespace zerafin {

// Draws a rectangle, an ellipse or a line.
class DocumentSession::ShapeDrag : public Drag {
  public:
    ShapeDrag(DocumentSession&, Point view);

    std::string description() const override;
    void prepareSnapping(SnapScene&, GestureModifiers) override;
    bool update(const Pointer&) override;
    void end(const Pointer&) override;

  private:
    bool meetsTargets(GestureModifiers) const;
    bool isClick(const Pointer&) const;
    Point dragged(Point from, Point exact, const Pointer&);
    bool keepsSize(Point way, Point correction, const Pointer&) const;
    void show(const DrawingGeometry&, const Rect&);

    const EditorTool tool;
    const Point pressed;  // on whole pixels, when the document asks for them
    Point snappedStart;
    const PathVertex lineStart{UUID::random(), {}}, lineEnd{UUID::random(), {}};
};

}  // namespace zerafin
