/*
 * Keeps the appearance that each drawing tool gives to new objects, with a few further settings
 * such as thickness, radius and font. Tools reach their appearance through pointers to members,
 * and what concerns all appearances loops over one table of these pointers. The functions that
 * change paints work on a copy and return it, while takeChanges() and the writable operator[]
 * alter the settings in place.
 */
#include "core/model/DrawingToolSettings.h"

#include <algorithm>

#include "core/geometry/Coordinates.h"

namespace zerafin {

namespace {

// An appearance that is missing here is left out of validation, colour lists and swatch handling.
// takeChanges() has a list of its own that must be kept in step.
constexpr ObjectAppearance DrawingToolSettings::*appearances[] = {
    &DrawingToolSettings::rectangle, &DrawingToolSettings::ellipse, &DrawingToolSettings::line,
    &DrawingToolSettings::pen,       &DrawingToolSettings::text,
};

// Tools without an appearance of their own share the rectangle's.
auto appearance(EditorTool tool) {
    switch (tool) {
        case EditorTool::ellipse:
            return &DrawingToolSettings::ellipse;
        case EditorTool::line:
            return &DrawingToolSettings::line;
        case EditorTool::pen:
            return &DrawingToolSettings::pen;
        case EditorTool::text:
            return &DrawingToolSettings::text;
        default:
            return &DrawingToolSettings::rectangle;
    }
}

template <class Change>
DrawingToolSettings changingPaints(DrawingToolSettings settings, Change changed) {
    for (const auto tool : appearances)
        for (const auto channel : {&ObjectAppearance::fill, &ObjectAppearance::stroke}) {
            Paint& paint = settings.*tool.*channel;
            paint = changed(paint);
        }
    return settings;
}

}  // namespace

DrawingToolSettings DrawingToolSettings::initial(const DocumentPalette& palette) {
    const Paint color =
        palette.swatches.empty() ? SourceColor::legacyInk : palette.swatches.front().color;
    DrawingToolSettings settings;
    settings.rectangle.fill = settings.ellipse.fill = settings.pen.fill = settings.text.fill =
        color;
    // A line gets a stroke only, since isValid() demands that its fill is none.
    settings.line.stroke = settings.pen.stroke = color;
    return settings;
}

ObjectAppearance& DrawingToolSettings::operator[](EditorTool tool) {
    return this->*appearance(tool);
}

const ObjectAppearance& DrawingToolSettings::operator[](EditorTool tool) const {
    return this->*appearance(tool);
}

// Merges field by field. If the thickness was 2 in since and is 5 in changed, it becomes 5 here;
// if it is still 2 there, the value here stays, whatever it is. An appearance counts as one field,
// so a new fill brings its stroke along.
void DrawingToolSettings::takeChanges(const DrawingToolSettings& changed,
                                      const DrawingToolSettings& since) {
    const auto take = [&](auto field) {
        if (!(changed.*field == since.*field)) this->*field = changed.*field;
    };
    take(&DrawingToolSettings::rectangle);
    take(&DrawingToolSettings::ellipse);
    take(&DrawingToolSettings::line);
    take(&DrawingToolSettings::pen);
    take(&DrawingToolSettings::text);
    take(&DrawingToolSettings::lineThickness);
    take(&DrawingToolSettings::rectangleRadius);
    take(&DrawingToolSettings::font);
    take(&DrawingToolSettings::spacing);
}

bool DrawingToolSettings::isValid() const {
    return std::ranges::all_of(appearances,
                               [&](const auto tool) { return (this->*tool).isValid(); }) &&
           line.fill.isNone() && isWholeFrom(1, lineThickness) && isWholeFrom(0, rectangleRadius) &&
           font.isValid() && spacing.isValid();
}

// Goes through the tools in table order and keeps repeats, so a colour that two tools use is
// listed twice.
std::vector<SourceColor> DrawingToolSettings::colors() const {
    std::vector<SourceColor> colors;
    for (const auto tool : appearances)
        for (auto& color : (this->*tool).colors()) colors.push_back(std::move(color));
    return colors;
}

bool DrawingToolSettings::hasValidSwatchLinks(EditorTool tool,
                                              const DocumentPalette& palette) const {
    return (*this)[tool].hasValidSwatchLinks(palette);
}

bool DrawingToolSettings::hasValidSwatchLinks(const DocumentPalette& palette) const {
    return std::ranges::all_of(
        appearances, [&](const auto tool) { return (this->*tool).hasValidSwatchLinks(palette); });
}

DrawingToolSettings DrawingToolSettings::resolvingSwatches(const DocumentPalette& palette) const {
    return changingPaints(*this,
                          [&](const Paint& paint) { return paint.resolvingSwatch(palette); });
}

DrawingToolSettings DrawingToolSettings::withoutSwatchLinks() const {
    // Only solid paints are rebuilt from their plain colour; the others are returned as they are.
    return changingPaints(*this, [](const Paint& paint) {
        return paint.solid() ? Paint(paint.solid()->color) : paint;
    });
}

}  // namespace zerafin
