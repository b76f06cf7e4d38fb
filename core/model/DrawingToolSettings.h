#pragma once

#include <tuple>
#include <vector>

#include "core/color/DocumentPalette.h"
#include "core/model/EditorFields.h"
#include "core/model/ObjectAppearance.h"
#include "core/text/FontIntent.h"
#include "core/text/TextSpacing.h"
#include "platform/json/Coding.h"

namespace zerafin {

// What new objects look like. Each drawing tool remembers an appearance of its own.
struct DrawingToolSettings {
    ObjectAppearance rectangle, ellipse, line, pen, text;
    double lineThickness = 1;    // in whole points
    double rectangleRadius = 0;  // in whole points
    FontIntent font{.family = "Helvetica", .face = "Helvetica"};
    TextSpacing spacing;

    // The usual settings in the first colour of a palette.
    static DrawingToolSettings initial(const DocumentPalette&);

    // Tools that draw nothing share the rectangle's.
    ObjectAppearance& operator[](EditorTool);
    const ObjectAppearance& operator[](EditorTool) const;

    // Takes over what differs between two other settings.
    void takeChanges(const DrawingToolSettings& changed, const DrawingToolSettings& since);

    bool isValid() const;
    std::vector<SourceColor> colors() const;

    bool hasValidSwatchLinks(EditorTool, const DocumentPalette&) const;
    bool hasValidSwatchLinks(const DocumentPalette&) const;  // of all tools
    DrawingToolSettings resolvingSwatches(const DocumentPalette&) const;
    DrawingToolSettings withoutSwatchLinks() const;

    static constexpr auto fields() {
        return std::tuple{json::field("rectangle", &DrawingToolSettings::rectangle),
                          json::field("ellipse", &DrawingToolSettings::ellipse),
                          json::field("line", &DrawingToolSettings::line),
                          json::field("pen", &DrawingToolSettings::pen),
                          json::field("text", &DrawingToolSettings::text),
                          json::field("lineThickness", &DrawingToolSettings::lineThickness),
                          json::field("rectangleRadius", &DrawingToolSettings::rectangleRadius),
                          json::field("font", &DrawingToolSettings::font),
                          json::field("spacing", &DrawingToolSettings::spacing)};
    }
    bool operator==(const DrawingToolSettings&) const = default;
};

}  // namespace zerafin
