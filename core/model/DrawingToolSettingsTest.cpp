/*
 * Checks the settings that new objects start with: what the first swatch of a palette gives them,
 * where validity ends, and how a paint linked to a swatch follows a changed palette. The tests
 * share one palette with a single green swatch, start from the initial settings and then edit
 * them, so what differs from the initial state comes from the edit under test.
 */
#include "core/model/DrawingToolSettings.h"

#include <gtest/gtest.h>

#include <functional>

namespace zerafin {

namespace {

const PaletteSwatch green{*UUID::parse("00000000-0000-4000-8000-000000000001"), "Green",
                          SourceColor::rgb(0, 1, 0)};
const DocumentPalette palette{.name = "Mine", .swatches = std::vector{green}};

}  // namespace

TEST(DrawingToolSettings, startInTheFirstColorOfThePalette) {
    const auto settings = DrawingToolSettings::initial(palette);
    EXPECT_TRUE(settings.isValid());
    // Duplicates stay in the list: one green used in six places gives six equal entries.
    EXPECT_EQ(settings.colors(), std::vector(6, green.color));
    EXPECT_EQ(settings.rectangle.fill, Paint(green.color));
    EXPECT_TRUE(settings.line.fill.isNone());
    // The addresses are compared because an equal copy would not do: an edit through the
    // eyedropper must reach the rectangle's own appearance.
    EXPECT_EQ(&settings[EditorTool::eyedropper], &settings.rectangle);
    // Without a swatch to start from, the colour falls back to legacyInk.
    EXPECT_EQ(DrawingToolSettings::initial({}).pen.stroke, Paint(SourceColor::legacyInk));
    EXPECT_EQ(json::read<DrawingToolSettings>(json::write(settings)), settings);
}

TEST(DrawingToolSettings, validityHasExactLimits) {
    // Each edit breaks or stretches one rule of otherwise valid settings. A gap of 0 fails once
    // the stroke is dashed but passes when isDashed is left alone, and -0.0 passes as a radius
    // because it equals 0.
    const struct {
        const char* name;
        bool isValid;
        std::function<void(DrawingToolSettings&)> edit;
    } cases[] = {
        {"filled line", false, [](auto& s) { s.line.fill = green.color; }},
        {"thin stroke", false, [](auto& s) { s.text.strokeStyle.weight = 0.5; }},
        {"broken dash", false, [](auto& s) { s.pen.strokeStyle.dash = 2.5; }},
        {"no gap", false,
         [](auto& s) { s.pen.strokeStyle.isDashed = true, s.pen.strokeStyle.gap = 0; }},
        {"no gap needed", true,
         [](auto& s) { s.pen.strokeStyle.dash = s.pen.strokeStyle.gap = 0; }},
        {"more than opaque", false, [](auto& s) { s.ellipse.opacity = 1.0001; }},
        {"no thickness", false, [](auto& s) { s.lineThickness = 0; }},
        {"half a radius", false, [](auto& s) { s.rectangleRadius = 0.5; }},
        {"negative zero", true, [](auto& s) { s.rectangleRadius = -0.0; }},
        {"no font size", false, [](auto& s) { s.font.size = 0; }},
    };
    for (const auto& c : cases) {
        // Fresh settings for each case keep one edit from deciding the next result.
        auto settings = DrawingToolSettings::initial(palette);
        c.edit(settings);
        EXPECT_EQ(settings.isValid(), c.isValid) << c.name;
    }
}

TEST(DrawingToolSettings, followSwatches) {
    auto settings = DrawingToolSettings::initial(palette);
    settings.pen.stroke = SolidPaint{green.color, green.id};
    EXPECT_TRUE(settings.hasValidSwatchLinks(EditorTool::pen, palette));
    EXPECT_EQ(settings.withoutSwatchLinks(), DrawingToolSettings::initial(palette));
    // A link to a swatch that the palette lacks is dropped, while the paint keeps its colour.
    EXPECT_EQ(settings.resolvingSwatches({}), DrawingToolSettings::initial(palette));

    auto changed = palette;
    changed.swatches.edit()[0].color = SourceColor::rgb(0, 0.5, 0);
    // A link is valid only while the stored colour matches the swatch: the pen still holds (0, 1,
    // 0), the swatch now has (0, 0.5, 0).
    EXPECT_FALSE(settings.hasValidSwatchLinks(EditorTool::pen, changed));
    // The text tool has no link that could be out of date.
    EXPECT_TRUE(settings.hasValidSwatchLinks(EditorTool::text, changed));
    EXPECT_EQ(settings.resolvingSwatches(changed).pen.stroke,
              Paint(SolidPaint{changed.swatches[0].color, green.id}));
}

}  // namespace zerafin
