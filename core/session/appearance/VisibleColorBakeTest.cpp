/*
 * Checks how a translucent or blended colour is seen, how it becomes the object's own paint, and
 * which sentence explains a refusal. The first tests call sampleVisibleColor directly on hand-made
 * objects. The later ones go through a TestSession: select, prepare a bake, then commit it with
 * the backdrop and target given once more. The prepared bake is a plain value that outlives
 * changes of the document, so the tests can offer it again when it is stale.
 */
#include "core/session/appearance/VisibleColorBake.h"

#include <gtest/gtest.h>

#include "core/session/TestSession.h"
#include "core/session/appearance/VisibleColorSample.h"

namespace zerafin::test {
namespace {

using Space = SourceColor::Space;

const SourceColor white = SourceColor::rgb(1, 1, 1), black = SourceColor::rgb(0, 0, 0),
                  red = SourceColor::rgb(1, 0, 0), blue = SourceColor::rgb(0, 0, 1);

// The appearance is assigned as a whole, so nothing that rectangle() may have set in it remains.
// The blend mode has to come after that assignment or it would be overwritten.
DrawingObject filled(int number, const Rect& bounds, const SourceColor& color, double opacity = 1,
                     ArtworkBlendMode mode = ArtworkBlendMode::normal) {
    auto object = rectangle(number, bounds);
    object.appearance = {.fill = color, .opacity = opacity};
    object.appearance.setBlendMode(mode);
    return object;
}

// Yellow and black stay at zero. The profile is the same one that the sampling test hands over for
// blending.
SourceColor inks(double cyan, double magenta) {
    return {.space = Space::iccCMYK,
            .components = {cyan, magenta, 0, 0},
            .iccProfile = SourceColor::defaultCMYKProfile()};
}

TEST(VisibleColorSample, isWhatTheRulesOfBlendingGive) {
    // The two rectangles share the square from 60 to 100 in both directions, so a sample of both
    // must come from there.
    const Rect whole{0, 0, 100, 100}, part{60, 60, 100, 100};
    const SourceColor gray = SourceColor::rgb(0.5, 0.5, 0.5);
    // The expected values follow from source times opacity plus backdrop times the rest. Half red
    // over white gives (1, 0.5, 0.5), a quarter red over blue gives (0.25, 0, 0.75), and
    // multiplying (0.5, 0.8, 1) with 0.5 gives (0.25, 0.4, 0.5).
    const struct {
        const char* name;
        DrawingObjects objects;
        SourceColor backdrop;
        bool inInks;
        double red, green, blue;
    } cases[] = {
        {"opaque", {filled(1, whole, red)}, gray, false, 1, 0, 0},
        {"white stays white", {filled(1, whole, white)}, black, false, 1, 1, 1},
        {"half", {filled(1, whole, red, 0.5)}, white, false, 1, 0.5, 0.5},
        {"multiplied",
         {filled(1, whole, SourceColor::rgb(0.5, 0.8, 1), 1, ArtworkBlendMode::multiply)},
         gray,
         false,
         0.25,
         0.4,
         0.5},
        {"two", {filled(1, whole, blue), filled(2, part, red, 0.25)}, white, false, 0.25, 0, 0.75},
        // Half of magenta over cyan is half of both; the profile says what that looks like.
        {"inks",
         {filled(1, whole, inks(1, 0)), filled(2, part, inks(0, 1), 0.5)},
         white,
         true,
         144.7625 / 255,
         133.5845 / 255,
         190.3758 / 255},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // Only the ink case passes a profile. The others pass none and are blended without one.
        const auto seen = sampleVisibleColor(
            c.objects, c.backdrop, Space::sRGB,
            c.inInks ? std::optional(SourceColor::defaultCMYKProfile()) : std::nullopt);
        EXPECT_NEAR(seen.color.components[0], c.red, 1e-3);
        EXPECT_NEAR(seen.color.components[1], c.green, 1e-3);
        EXPECT_NEAR(seen.color.components[2], c.blue, 1e-3);
        // The sampler keeps more than two cell sides away from edges. For the smallest shared
        // area, 40 wide, that is 2 × 40 / 4096, about 0.0195, so an inset of 0.01 must still
        // contain the point.
        for (const auto& object : c.objects)
            EXPECT_TRUE(object.bounds().inset(0.01, 0.01).contains(seen.point));
    }
}

TEST(VisibleColorSample, needsAPlaceWellInsideAllShapes) {
    // The result is dropped, because only whether it throws matters here.
    const auto sample = [](const DrawingObjects& objects) {
        sampleVisibleColor(objects, white, Space::sRGB, {});
    };
    // A frame that is thinner than the distance of the places that are tried.
    const auto frame = [](double width) {
        PathBuilder outline;
        outline.rectangle({0, 0, 100, 100});
        // The second rectangle lies inside the first, and the even-odd rule of the sampler makes
        // it a hole.
        outline.rectangle(Rect{0, 0, 100, 100}.inset(width, width));
        auto object = filled(1, {}, red);
        object.geometry = CompoundPath::fromPath(outline.build()).value();
        return object;
    };
    // Places are tried at (n + 0.5) × 100 / 33, so the outermost is about 1.515 from the edge.
    // That is inside a frame 2 wide, with 0.485 left to the hole, but already in the hole of a
    // frame 1 wide.
    EXPECT_NO_THROW(sample({frame(2)}));
    EXPECT_THROW(sample({frame(1)}), VisibleColorBakeError);
    // These two share only the line at x = 10. The common region has no width, so the search ends
    // before a place is tried.
    EXPECT_THROW(sample({filled(1, {0, 0, 10, 10}, red), filled(2, {10, 0, 10, 10}, red)}),
                 VisibleColorBakeError);
}

TEST(VisibleColorBake, makesTheSeenColorTheObjectsOwn) {
    TestSession session({filled(1, {10, 10, 50, 50}, red, 0.5, ArtworkBlendMode::multiply)});
    session.select({id(1)});
    const auto bake = session.prepareVisibleColorBake(white, Space::sRGB, false);
    // Preparing only looks; it leaves no step to undo.
    EXPECT_EQ(session.canUndo(), false);
    // A bake counts only for the backdrop and target it was prepared with. Black instead of white,
    // or Display P3 instead of sRGB, is refused and leaves the bake usable for the matching commit
    // below.
    EXPECT_FALSE(session.commitVisibleColorBake(bake, black, Space::sRGB));
    EXPECT_FALSE(session.commitVisibleColorBake(bake, white, Space::displayP3));
    ASSERT_TRUE(session.commitVisibleColorBake(bake, white, Space::sRGB));
    const auto& appearance = session.objects()[0].appearance;
    // Comparing the whole appearance shows that opacity and blend mode went back to their
    // defaults. Otherwise the new colour would be blended a second time.
    EXPECT_EQ(appearance, (ObjectAppearance{.fill = bake.sampledColor}));
    EXPECT_EQ(session.undoManager().undoActionName(), "Make Color Opaque");
    // The first commit changed the document, so the same bake is now out of date.
    EXPECT_FALSE(session.commitVisibleColorBake(bake, white, Space::sRGB));
    session.undo();  // back to the same object, but the document has been changed
    EXPECT_FALSE(session.commitVisibleColorBake(bake, white, Space::sRGB));
}

TEST(VisibleColorBake, takesASwatchOfAPaletteOnlyBoard) {
    TestSession session({filled(1, {10, 10, 50, 50}, red, 0.5)});
    session.replacePalette({.name = "Two", .swatches = {{id(71), "Blue", blue}}});
    session.addSwatch("Pink", SourceColor::rgb(1, 0.6, 0.6));
    session.setPaletteOnly(true, session.activeArtboardID());
    session.select({id(1)});
    // Half red over white is seen as (1, 0.5, 0.5). Pink at (1, 0.6, 0.6) is much nearer to that
    // than blue at (0, 0, 1).
    const auto bake = session.prepareVisibleColorBake(white, Space::sRGB, false);
    ASSERT_TRUE(bake.paletteMatch);
    EXPECT_EQ(bake.paletteMatch->swatch.name, "Pink");
    ASSERT_TRUE(session.commitVisibleColorBake(bake, white, Space::sRGB));
    // The fill is the swatch's exact colour, not the sampled one.
    EXPECT_EQ(session.objects()[0].appearance.fill, Paint(SourceColor::rgb(1, 0.6, 0.6)));
}

TEST(VisibleColorBake, saysWhyItCannotBeDone) {
    auto stroked = filled(1, {10, 10, 50, 50}, red);
    stroked.appearance.stroke = blue;
    auto dashed = object(1, line({10, 10}, {60, 60}, 5));
    dashed.appearance.strokeStyle.isDashed = true;
    auto gradient = filled(1, {10, 10, 50, 50}, red);
    gradient.appearance.fill = GradientPaint::initial(GradientPaint::Kind::linear, red);
    // It comes second in its list and so lies in front of the selected square. The lock that
    // stands in the way is therefore that of the unselected object.
    auto locked = filled(2, {20, 20, 90, 90}, blue);
    locked.isLocked = true;
    const auto square = filled(1, {10, 10, 50, 50}, red);

    const struct {
        // Bottom first. In the case with three objects the two small ones don't overlap each
        // other, yet two neighbours over the square are already too many. The rectangle that
        // starts at x = -1 sticks out of its artboard by one unit.
        std::vector<DrawingObject> objects;
        IDSet selection;
        const char* reason;  // empty when there is none
    } cases[] = {
        {{square}, {id(1)}, ""},
        {{object(1, line({10, 10}, {60, 60}, 5))}, {id(1)}, ""},
        {{square, filled(2, {60, 10, 50, 50}, blue)}, {id(1)}, ""},  // they only touch
        {{square}, {}, "Select one solid object or two overlapping solid objects to bake."},
        {{square, filled(2, {200, 10, 50, 50}, blue)},
         {id(1), id(2)},
         "Select two overlapping solid objects to bake."},
        {{square, filled(2, {20, 20, 9, 9}, blue), filled(3, {30, 30, 9, 9}, blue)},
         {id(1)},
         "Overlapping artwork is supported only for two solid objects."},
        {{square, blackText("Text")},
         {id(1)},
         "Text and preserved PDF artwork cannot be baked yet."},
        {{dashed}, {id(1)}, "Dashed lines cannot be baked yet."},
        {{stroked}, {id(1)}, "Baking requires a solid fill with no stroke."},
        {{gradient},
         {id(1)},
         "Baking requires one uniform solid paint; gradients and empty paint are unsupported."},
        {{filled(1, {-1, 0, 50, 50}, red)},
         {id(1)},
         "Keep the entire painted object inside its artboard before baking."},
        {{square, locked}, {id(1)}, "Unlock the foreground object before baking."},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.reason);
        auto objects = c.objects;
        // Gives the text an id other than that of the selected square, so the selection names one
        // object.
        if (objects.back().geometry.is<NativeText>()) objects.back().id = id(2);
        TestSession session(objects);
        session.select(c.selection);
        // No reason at all is read as the empty string, which is how the table marks the cases
        // that can be baked.
        EXPECT_EQ(session.bakeVisibleColorUnavailableReason().value_or(""), c.reason);
    }

    TestSession session({square});
    session.select({id(1)});
    EXPECT_EQ(session.colorPickerBakeVisibleColorUnavailableReason(),
              "Open the color popover before editing its draft.");
    session.beginColorPicker();
    EXPECT_FALSE(session.colorPickerBakeVisibleColorUnavailableReason());
    // An empty paint in the draft blocks the bake from the colour popover. The committed fill is
    // still solid red, so the check of the selection itself finds nothing wrong.
    session.previewColorPickerPaint(Paint(), PaintChannel::fill);
    EXPECT_TRUE(session.colorPickerBakeVisibleColorUnavailableReason());
    EXPECT_FALSE(session.bakeVisibleColorUnavailableReason());
    // The square spans 10 to 60, so a board placed at 50, 50 reaches into it.
    session.addArtboard(Point{50, 50});
    session.select({id(1)});
    EXPECT_EQ(session.bakeVisibleColorUnavailableReason(),
              "Another artboard overlaps this object. Separate the artboards before baking.");
    // The artboards still overlap here, so this also shows that the view is checked before them.
    session.toggleArtworkView();
    EXPECT_EQ(session.bakeVisibleColorUnavailableReason(),
              "Switch to Preview view before baking a visible color.");
}

}  // namespace
}  // namespace zerafin::test
