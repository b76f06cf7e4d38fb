#pragma once

#include <optional>

#include "core/model/DrawingObject.h"
#include "core/model/DrawingToolSettings.h"

namespace zerafin {

// What an inspector shows: the appearance that some objects have in common, or that the next object
// of a tool will get. Nothing where they differ.
class AppearanceTargets {
  public:
    explicit AppearanceTargets(DrawingObjects objects) : objects(std::move(objects)) {}
    AppearanceTargets(const DrawingToolSettings& settings, EditorTool tool)
        : remembered(&settings), tool(tool) {}

    // Whether a fill would have anything to go to.
    bool supportsFill() const;

    std::optional<Paint> paint(PaintChannel) const;
    std::optional<double> opacity() const;
    std::optional<ArtworkBlendMode> blendMode() const;
    std::optional<double> strokeValue(StrokeField) const;  // the weight of a line is its thickness
    std::optional<double> strokePatternValue(StrokeField) const;
    std::optional<StrokeAlignment> strokeAlignment() const;
    std::optional<bool> strokeDashed() const;

  private:
    template <class Read>
    auto common(Read) const;

    DrawingObjects objects;
    const DrawingToolSettings* remembered = nullptr;  // instead of objects
    EditorTool tool = EditorTool::rectangle;
};

}  // namespace zerafin
