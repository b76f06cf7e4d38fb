/*
 * Builds a fixed artboard of 50-unit cells, eight to a row, with one trial object per cell, so
 * that a difference in a cell points to a feature. One helper styles each object, moves it into
 * the next cell and advances the counter. The first five groups add eight objects each and fill
 * rows 0 to 4. The last group lays its background over rows 5 and 6 and relies on the counter
 * standing at 40 by then, so an object added to or removed from an earlier group shifts what
 * follows.
 */
#pragma once

#include <string>

#include "core/model/ArtboardArtwork.h"
#include "core/model/TestObjects.h"

// An artboard with every kind of object, paint and stroke that all export formats take, for
// comparing what their readers show.
namespace zerafin::test {

inline GradientStop stop(double location, const SourceColor& color, double midpoint = 0.5) {
    return {UUID::random(), location, color, midpoint};
}

class Sheet {
  public:
    // 400 by 350, or 56 cells. Readers' pictures are compared cell by cell, so the size has to
    // remain a whole number of cells.
    static constexpr double cell = 50, width = 8 * cell, height = 7 * cell;

    static ArtboardArtwork artwork() {
        Sheet sheet;
        sheet.addShapes();
        sheet.addStrokes();
        sheet.addGradients();
        sheet.addColors();
        sheet.addTexts();
        sheet.addBlends();
        return {{width, height}, sheet.objects, {}};
    }

  private:
    // In the next cell; a bit off the pixels.
    void add(DrawingGeometry geometry, const Paint& fill, const Paint& stroke = {},
             const std::function<void(DrawingObject&)>& change = {}) {
        // Ids follow the number of objects, not the cell. The two part after the background of the
        // blends: the first ellipse there is in cell 40 but has id 42.
        DrawingObject object =
            test::object(static_cast<int>(objects.size()) + 1, std::move(geometry));
        object.appearance.fill = fill;
        object.appearance.stroke = stroke;
        // Runs after the paints are set and before the move. It may therefore replace the whole
        // transform, as the rotated objects do, and the object still ends up in its cell.
        if (change) change(object);
        // Cell 14 is column 6 of row 1, so the object moves by 300.3 and 50.2. The fractions make
        // edges fall between pixels, where readers have to smooth them.
        object.transform.tx += cell * (next % 8) + 0.3;
        object.transform.ty += cell * (next / 8) + 0.2;
        objects.push_back(object);
        next++;
    }

    static SourceColor red() { return SourceColor::rgb(0.9, 0.2, 0.1); }
    static SourceColor blue() { return SourceColor::rgb(0.1, 0.3, 0.8); }
    static ClosedCurve leaf() {
        return {{{vertex(2001, {5, 25}), {0, 15}, {0, -25}},
                 {vertex(2002, {45, 25}), {-5, -25}, {0, 15}},
                 {vertex(2003, {25, 38}), {}, {}}}};
    }
    static CompoundPath ring() {
        // The corners of the square hole are about 14 from the center and the circle's radius is
        // 20, so the hole stays clear of the outer edge.
        return *CompoundPath::fromPath(
            Path::ellipse({5, 5, 40, 40})
                .subtracting(Path::rectangle({15, 15, 20, 20}), FillRule::nonZero));
    }

    void addShapes() {
        add(RectangleGeometry{{5, 5, 40, 30}}, red());
        add(DrawingGeometry(RectangleGeometry{{5, 5, 40, 30}}).withCornerRadius(8), red());
        add(EllipseGeometry{{5, 5, 40, 30}}, red());
        add(leaf(), red());
        add(ring(), red());
        // The points are visited in the order of a five-pointed star drawn in one stroke. Its
        // edges cross, so the middle is filled or empty depending on the fill rule.
        add(PolygonGeometry{{vertex(2003, {5, 40}), vertex(2004, {25, 5}), vertex(2005, {45, 40}),
                             vertex(2006, {5, 15}), vertex(2007, {45, 15})}},
            red());
        // Centered on the origin, because the transform slants it and moves that origin to the
        // middle of the cell, 25 and 25, about which it is then turned.
        add(RectangleGeometry{{-15, -10, 30, 20}}, red(), blue(), [](DrawingObject& object) {
            object.transform = ObjectTransform{1, 0, 0.3, 1, 25, 25}.rotated(30, {25, 25});
            // Half of the wide stroke lies over the fill. A reader that fades the two separately,
            // instead of the object as a whole, shows the fill through the stroke.
            object.appearance.opacity = 0.5;
            object.appearance.strokeStyle.weight = 6;
        });
        add(line({5, 40}, {45, 10}, 3), Paint(), blue());
    }

    void addStrokes() {
        for (const auto alignment :
             {StrokeAlignment::inside, StrokeAlignment::center, StrokeAlignment::outside})
            for (const bool isDashed : {false, true})
                add(leaf(), Paint(), blue(), [&](DrawingObject& object) {
                    object.appearance.strokeStyle = {
                        .weight = 5, .alignment = alignment, .isDashed = isDashed};
                });
        add(line({5, 5}, {45, 45}, 4), Paint(), blue(),
            [](DrawingObject& object) { object.appearance.strokeStyle.isDashed = true; });
        add(ring(), red(), blue(),
            [](DrawingObject& object) { object.appearance.strokeStyle.weight = 3; });
    }

    void addGradients() {
        // Two stops share the place 0.4, which makes a hard edge from yellow to blue. The first
        // stop's midpoint of 0.3 also makes the blend after it uneven.
        const SharedList<GradientStop> stops{
            stop(0, red(), 0.3), stop(0.4, SourceColor::rgb(1, 1, 0)), stop(0.4, blue()),
            stop(1, SourceColor::rgb(0, 1, 0.5))};
        // Starts at 0.2 and ends at 0.9, so the ranges outside the stops are tested as well. The
        // last color is fully transparent.
        const SharedList<GradientStop> fading{stop(0.2, red()),
                                              stop(0.9, SourceColor::rgb(0, 0, 1, 0))};
        // The same kind of two-color gradient as elsewhere, but mixed by source components instead
        // of the default.
        auto sourceMix = GradientPaint::linear({1, 1}, {stop(0, red()), stop(1, blue())}, {0, 0});
        sourceMix.interpolation = GradientPaint::Interpolation::sourceComponents;
        auto oval = GradientPaint::radial({0.9, 0.5}, stops);
        oval.radialAspect = 0.5;
        const RectangleGeometry box{{5, 5, 40, 30}};
        add(box, GradientPaint::linear({1, 0.5}, stops));
        add(box, sourceMix);
        add(box, GradientPaint::linear({0.8, 0.9}, fading, {0.2, 0.1}));
        add(box, GradientPaint::radial({1, 0.5}, stops));
        add(box, oval);
        add(EllipseGeometry{{5, 5, 40, 30}}, GradientPaint::radial({1, 0.5}, fading));
        add(leaf(), Paint(), GradientPaint::linear({1, 0.5}, stops),
            [](DrawingObject& object) { object.appearance.strokeStyle.weight = 6; });
        // Combines what the others test singly: a hole, gradients on both fill and stroke,
        // rotation and opacity.
        add(ring(), GradientPaint::linear({1, 0.5}, stops), GradientPaint::linear({0.5, 1}, fading),
            [](DrawingObject& object) {
                object.transform = ObjectTransform().rotated(20, {25, 25});
                object.appearance.opacity = 0.7;
            });
    }

    void addColors() {
        using Space = SourceColor::Space;
        // One color in each of seven spaces, then a translucent one. The extended color has
        // components of 1.2 and -0.1, beyond the usual range of 0 to 1, and the CMYK color brings
        // the profile that gives its numbers a meaning.
        const SourceColor colors[] = {
            {.space = Space::displayP3, .components = {0.1, 0.8, 0.2}},
            {.space = Space::extendedSRGB, .components = {1.2, 0.5, -0.1}},
            {.space = Space::linearSRGB, .components = {0.2, 0.5, 0.1}},
            {.space = Space::gray, .components = {0.5}},
            {.space = Space::iccCMYK,
             .components = {0.8, 0.2, 0.1, 0.1},
             .iccProfile = SourceColor::defaultCMYKProfile()},
            {.space = Space::lab, .components = {60, 60, 20}},
            {.space = Space::oklch, .components = {0.7, 0.3, 150}},
            SourceColor::rgb(0.9, 0.2, 0.1, 0.4),
        };
        for (const SourceColor& color : colors) add(EllipseGeometry{{5, 5, 40, 30}}, color);
    }

    void addTexts() {
        const auto text = [](const std::string& characters,
                             const std::string& family = "Liberation Serif") {
            return NativeText::placed(
                {3, 3}, {{.text = characters, .font = {.family = family, .size = 20}}}, false);
        };
        // The strings are chosen for layout: "AV" is a common kerning pair, "fi" often becomes a
        // ligature, Hebrew and Arabic run from right to left, and Arabic letters join.
        add(text("AVa"), red());
        add(text("fig"), GradientPaint::linear({1, 0.5}, {stop(0, red()), stop(1, blue())}));
        add(text("שלו"), blue());
        add(text("Ag", "Liberation Sans"), SourceColor::rgb(1, 1, 0.5), blue());
        add(text("a\nb"), red(), {}, [](DrawingObject& object) {
            object.transform = ObjectTransform().rotated(-20, {25, 25});
        });
        // The characters "<" and "&" need escaping in SVG and HTML. The bounds are then changed to
        // 1.2 times the width and half the height, so the text no longer has its natural
        // proportions.
        auto wide = text("w<&");
        wide.bounds.width *= 1.2, wide.bounds.height *= 0.5;
        add(wide, red());
        // Two accents are stacked on one letter, and the opacity applies to the text as a whole.
        add(text("é̂ß"), red(), {}, [](DrawingObject& object) { object.appearance.opacity = 0.4; });
        add(text("سلام", "Noto Naskh Arabic"), blue());
    }

    // Over one wide gradient.
    void addBlends() {
        // Covers y from 250 to 350, the last two rows. It is added directly, without advancing the
        // counter, so the first ellipse still goes into cell 40. Its own id of 900 keeps clear of
        // the numbered ones.
        DrawingObject below = test::rectangle(900, {0, 5 * cell, width, 2 * cell});
        below.appearance.fill = GradientPaint::linear(
            {1, 0.5},
            {stop(0, SourceColor::rgb(1, 0.8, 0)), stop(1, SourceColor::rgb(0, 0.3, 0.6))});
        below.appearance.stroke = Paint();
        objects.push_back(below);
        // One ellipse for each listed mode, over a different part of the gradient. The two rows
        // hold 16; more would fall below the sheet.
        for (const auto& [mode, text] : artworkBlendModeTexts)
            add(EllipseGeometry{{5, 5, 40, 40}}, SourceColor::rgb(0.3, 0.7, 0.4), {},
                [mode = mode](DrawingObject& object) { object.appearance.setBlendMode(mode); });
    }

    DrawingObjects objects;
    // Kept apart from the number of objects, since the background takes no cell.
    int next = 0;  // cell
};

}  // namespace zerafin::test
