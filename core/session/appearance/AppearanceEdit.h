#pragma once

#include <functional>

#include "core/model/DrawingObject.h"
#include "core/model/DrawingToolSettings.h"

namespace zerafin {

// One change of how artwork looks. It is made to objects, and to what the tools remember of them.
struct AppearanceEdit {
    std::function<void(DrawingObject&)> changeObject;
    std::function<void(DrawingToolSettings&, EditorTool)> changeRemembered;

    // The same for both. A line has no fill, so some changes have to know of it.
    AppearanceEdit(std::function<void(ObjectAppearance&, bool isLine)> change);
    AppearanceEdit(std::function<void(DrawingObject&)>,
                   std::function<void(DrawingToolSettings&, EditorTool)>);

    static AppearanceEdit paint(PaintChannel, const Paint&);
    static AppearanceEdit opacity(double percent);
    static AppearanceEdit strokeWeight(double);  // of a line, its thickness
    static AppearanceEdit strokeAlignment(StrokeAlignment);
    static AppearanceEdit strokeDashed(bool);
    // The dash or the gap, whether the stroke is dashed or not.
    static AppearanceEdit strokeValue(StrokeField, double);
    // The same as a field shows it: a stroke is dashed exactly when neither is zero, and a solid
    // one has a dash of zero.
    static AppearanceEdit strokePatternValue(StrokeField, double);
};

inline const Paint& paintOn(const ObjectAppearance& appearance, PaintChannel channel) {
    return channel == PaintChannel::fill ? appearance.fill : appearance.stroke;
}
inline Paint& paintOn(ObjectAppearance& appearance, PaintChannel channel) {
    return channel == PaintChannel::fill ? appearance.fill : appearance.stroke;
}

// As a field shows it.
double patternValue(const StrokeStyle&, StrokeField);

// Which tool draws such objects. Nothing for pictures and pages.
std::optional<EditorTool> toolFor(const DrawingGeometry&);

}  // namespace zerafin
