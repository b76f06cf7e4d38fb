/*
 * Checks paints from their stored form to their place in a document: JSON, links to swatches,
 * gradients moved between boxes, the rule that limits artwork to palette colours, and older forms
 * of an appearance. The helpers supply a small palette and gradients that differ in kind and
 * points. Most cases are tables of a paint with the result expected for it.
 */
#include "core/model/Paint.h"

#include <gtest/gtest.h>

#include "core/model/ArtworkColorPolicy.h"
#include "core/model/ObjectAppearance.h"
#include "core/model/TestObjects.h"

namespace zerafin {

namespace {

const SourceColor red = SourceColor::rgb(1, 0, 0), blue = SourceColor::rgb(0, 0, 1, 0.5);

GradientPaint gradient(GradientPaint::Kind kind, Point start, Point end) {
    auto paint = GradientPaint::initial(kind, red);
    paint.start = start;
    paint.end = end;
    return paint;
}

// Has one swatch, red under ID 1, so a link to ID 2 leads nowhere.
DocumentPalette palette() {
    return {.name = "P", .swatches = {{test::id(1), "Red", red}}};
}

}  // namespace

TEST(Paint, hasOneFormForEachCase) {
    const struct {
        Paint paint;
        std::string start;
    } cases[] = {
        {{}, R"({"none":{}})"},
        {red, R"({"solid":{"_0":{)"},
        {SolidPaint{red, test::id(1)}, R"({"solid":{"_0":{)"},
        {gradient(GradientPaint::Kind::linear, {0, 0}, {1, 1}),
         R"({"gradient":{"_0":{"kind":"linear",)"},
    };
    for (const auto& c : cases) {
        const std::string text = json::write(c.paint);
        // Compares the beginning alone, which fixes the case's name and its first key; reading the
        // text back covers the rest. A linked colour begins like a plain one, as its swatch comes
        // second.
        EXPECT_EQ(text.substr(0, c.start.size()), c.start);
        EXPECT_EQ(json::read<Paint>(text), c.paint);
    }
}

TEST(Paint, swatchLinksHoldWhileTheColourIsTheSame) {
    const struct {
        Paint paint;
        bool valid;
        Paint resolved;
    } cases[] = {
        {red, true, red},
        {SolidPaint{red, test::id(1)}, true, SolidPaint{red, test::id(1)}},
        {SolidPaint{blue, test::id(1)}, false, SolidPaint{red, test::id(1)}},
        {SolidPaint{blue, test::id(2)}, false, blue},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.paint.hasValidSwatchLink(palette().swatches), c.valid);
        // Blue linked to swatch 1 takes the swatch's red and keeps the link. Blue linked to the
        // absent swatch 2 stays blue and loses it.
        EXPECT_EQ(c.paint.resolvingSwatch(palette()), c.resolved);
    }
}

TEST(Paint, remappedGradientsKeepEveryColourInPlace) {
    const Rect from{10, 20, 100, 40}, to{-30, 25, 250, 10};
    const auto linear = gradient(GradientPaint::Kind::linear, {0.1, 0.2}, {0.8, 0.5});
    auto radial = gradient(GradientPaint::Kind::radial, {0.4, 0.6}, {0.9, 0.8}), circle = radial;
    radial.radialAspect = 1.5;
    // The box is 100 by 40, so an aspect of 100 / 40 = 2.5 in the unit box makes a true circle.
    // That one can be turned to any angle.
    circle.radialAspect = 2.5;  // as seen
    // The numbers 0.6 and 0.8 make a turn without stretching, since 0.36 + 0.64 = 1. It isn't a
    // quarter turn, so it would leave an ellipse aslant, while `quarter` just swaps the axes.
    const AffineTransform quarter{0, 1, -1, 0, 5, 7}, turn{0.6, 0.8, -0.8, 0.6, 5, 7},
        skew{1, 0.5, 0.2, 2, 5, 7};
    const struct {
        GradientPaint paint;
        AffineTransform placement;
    } cases[] = {{linear, {}},   {radial, {}},   {linear, turn},
                 {linear, skew}, {circle, turn}, {radial, quarter}};
    for (const auto& [paint, placement] : cases) {
        const auto mapped = remappedPaint(paint, from, to, placement);
        ASSERT_TRUE(mapped);
        // The last point lies outside the old box: the gradient has to agree over the whole plane,
        // not just within the area.
        for (const Point p : {Point{10, 20}, Point{60, 30}, Point{110, 25}, Point{-20, 80}}) {
            const auto unit = [](Point point, const Rect& box) {
                return Point{(point.x - box.x) / box.width, (point.y - box.y) / box.height};
            };
            // The same spot is measured twice, in the unit box of `from` and, once placed, in that
            // of `to`. Equal parameters mean equal colours, as the stops are carried over
            // unchanged.
            EXPECT_NEAR(paint.parameter(unit(p, from)),
                        mapped->parameter(unit(placement.apply(p), to)), 1e-9);
        }
    }
    EXPECT_EQ(remappedPaint(linear, from, from), linear);
    // A box without height has no unit box to map into.
    EXPECT_FALSE(remappedPaint(linear, from, {0, 0, 10, 0}));
    EXPECT_FALSE(remappedPaint(linear, from, {0, 0, 1e-9, 10}));  // beyond a gradient's limits
    EXPECT_FALSE(remappedPaint(radial, from, to, turn));          // an ellipse aslant
}

TEST(ArtworkColorPolicy, acceptsThePaletteAlone) {
    auto known = gradient(GradientPaint::Kind::linear, {0, 0}, {1, 1});
    DocumentPalette colors = palette();
    colors.gradientSwatches = {{test::id(5), "G", known}};
    auto other = known;
    // The ID of one stop is enough to make it a different gradient from the swatch, though it
    // looks the same.
    other.stops.edit()[0].id = test::id(6);
    auto reds = other;
    // With its second stop red too, the gradient consists of swatch colours and is permitted
    // without being a swatch itself.
    reds.stops.edit()[1].color = red;

    const struct {
        const char* name;
        Paint paint;
        bool permitted;
    } cases[] = {
        {"none", {}, true},
        {"swatch", red, true},
        {"other colour", blue, false},
        {"gradient swatch", known, true},
        {"like it, with another stop", other, false},
        {"of swatches", reds, true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(
            ArtworkColorPolicy::permits(c.paint, colors.swatches, colors.gradientSwatches, true),
            c.permitted);
        // The last argument turns the restriction on; without it the same paints all pass, blue
        // included.
        EXPECT_TRUE(
            ArtworkColorPolicy::permits(c.paint, colors.swatches, colors.gradientSwatches, false));
    }
    // Colours that the edited gradient already had may stay.
    auto moved = other;
    // Moving a midpoint brings in no new colour, so the edit passes although the gradient matches
    // no swatch. Blue below is neither in the palette nor in the gradient before the edit.
    moved.stops.edit()[0].midpoint = 0.3;
    EXPECT_TRUE(ArtworkColorPolicy::permitsGradientEdit(moved, other, colors, true));
    moved.stops.edit()[1].color = blue;
    EXPECT_FALSE(ArtworkColorPolicy::permitsGradientEdit(moved, other, colors, true));
}

// Goes from the present form back to older ones. What is written now reads back equal and says
// that it places lines; a stroke style without that entry is marked as using the legacy placement.
TEST(ObjectAppearance, storedFormKnowsWhetherItPlacesLines) {
    ObjectAppearance appearance = ObjectAppearance::line();
    appearance.setBlendMode(ArtworkBlendMode::colorBurn);
    const std::string text = json::write(appearance);
    EXPECT_EQ(json::read<ObjectAppearance>(text), appearance);
    EXPECT_TRUE(json::read<StoredAppearance>(text).hasLinePlacement);

    const char* older =
        R"({"fill":{"none":{}},"stroke":{"none":{}},"opacity":1,"blendMode":"normal","strokeStyle":
        {"weight":2,"alignment":"Center","isDashed":false,"dash":8,"gap":4}})";
    const auto stored = json::read<StoredAppearance>(std::string_view(older));
    EXPECT_FALSE(stored.hasLinePlacement);
    EXPECT_TRUE(stored.strokeStyle->usesLegacyLinePlacement);
    // The text does name a blend mode, "normal", yet the appearance made from it holds no stored
    // one.
    EXPECT_EQ(ObjectAppearance::from(stored).storedBlendMode, std::nullopt);

    const char* oldest = R"({"fill":{"none":{}},"stroke":{"none":{}},"opacity":1})";
    // Without any stroke style in the text, the default one is used.
    EXPECT_EQ(json::read<ObjectAppearance>(std::string_view(oldest)).strokeStyle, StrokeStyle{});
}

}  // namespace zerafin
