/*
 * Checks where the strokes of drawing objects lie, by asking an object for its stroke path, its
 * painted parts and its visual bounds and comparing them with boxes and points worked out by hand.
 * Where no simple number will do, two ways to the same answer are compared: letters against their
 * whole outline, or the visual bounds against the box of the stroke path. Later tests change, copy
 * or move an object between two questions, so that a remembered stroke which no longer fits, or is
 * made again without need, shows up.
 */
#include <gtest/gtest.h>

#include "core/model/TestBoxes.h"
#include "core/model/TestObjects.h"

namespace zerafin {

namespace {

using namespace test;

// Goes through a whole object, so that the style reaches the stroke by way of the appearance, and
// gives the path in the object's own coordinates.
Path strokeOf(DrawingGeometry geometry, StrokeStyle style) {
    DrawingObject stroked = object(1, std::move(geometry));
    stroked.appearance.strokeStyle = style;
    return stroked.localStrokePath();
}

}  // namespace

TEST(DrawingObjectStroke, strokesLieOnTheirSide) {
    const Rect box{0, 0, 100, 100};
    using enum StrokeAlignment;
    // The points lie on either side of the band's edge near x = 0. With a weight of 10 the left
    // band covers 0 to 10 inside, -5 to 5 centered and -10 to 0 outside, so 9, 4 and -9 are on it
    // and 11, 6 and 1 are off.
    const struct {
        StrokeAlignment alignment;
        Rect bounds;
        Point on, off;
    } cases[] = {
        {inside, {0, 0, 100, 100}, {9, 50}, {11, 50}},
        {center, {-5, -5, 110, 110}, {4, 50}, {6, 50}},
        {outside, {-10, -10, 120, 120}, {-9, 50}, {1, 50}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(rawValue(c.alignment));
        const Path stroke =
            strokeOf(RectangleGeometry{box}, {.weight = 10, .alignment = c.alignment});
        expectNear(stroke.boundingBox(), c.bounds);
        EXPECT_TRUE(stroke.contains(c.on, FillRule::evenOdd));
        EXPECT_FALSE(stroke.contains(c.off, FillRule::evenOdd));
    }
    // Without a weight there must be no stroke at all, not an outline without width.
    EXPECT_TRUE(strokeOf(RectangleGeometry{box}, {.weight = 0}).isEmpty());

    // The first dash runs from the corner, then there is a gap.
    const Path dashed =
        strokeOf(RectangleGeometry{box}, {.weight = 4, .isDashed = true, .dash = 10, .gap = 10});
    // Along the top edge the dash covers x from 0 to 10 and the gap 10 to 20, so 5 is painted and
    // 15 is not.
    EXPECT_TRUE(dashed.contains({5, 2}, FillRule::evenOdd));
    EXPECT_FALSE(dashed.contains({15, 2}, FillRule::evenOdd));
}

TEST(DrawingObjectStroke, linesLieOnTheSideOfTheirNormal) {
    using enum StrokeAlignment;
    // The styles set no weight, since a line's width is its own thickness. At y = 0 an inside line
    // of 4 covers 0 to 4 and an outside one -4 to 0. The legacy placement splits 3 unevenly, into
    // 1 above and 2 below.
    const struct {
        const char* name;
        StrokeStyle style;
        double thickness, top, bottom;
    } cases[] = {
        {"inside", {.alignment = inside}, 4, 0, 4},
        {"center", {.alignment = center}, 4, -2, 2},
        {"outside", {.alignment = outside}, 4, -4, 0},
        {"legacy", {.usesLegacyLinePlacement = true}, 3, -1, 2},
        {"legacy, dashed", {.usesLegacyLinePlacement = true, .isDashed = true}, 3, -1, 2},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // The side mustn't depend on which end the line was drawn from, so both directions share
        // the same expected box.
        for (const bool backwards : {false, true}) {
            const Point left{0, 0}, right{100, 0};
            DrawingObject tested = object(
                1, backwards ? line(right, left, c.thickness) : line(left, right, c.thickness));
            tested.appearance.strokeStyle = c.style;
            expectNear(tested.localStrokePath().boundingBox(), {0, c.top, 100, c.bottom - c.top});
            expectNear(tested.localSelectionPath()->boundingBox(),
                       {0, c.top, 100, c.bottom - c.top});
            expectNear(tested.visualBounds(), {0, c.top, 100, c.bottom - c.top});
        }
    }
}

// Sharp corners of the side that is cut off would reach through the shape.
TEST(DrawingObjectStroke, strokesOnOneSideGrowCornersOnThatSide) {
    // An M of 50 by 60 with a sharp notch at the top, whose tip is at (25, 45), and two at the
    // bottom. A stroke of 3 outside may add just 3 on each side, which gives -3, -3 and 56 by 66.
    // A corner that reached through the shape would make the box larger.
    const std::vector<PathVertex> m{
        vertex(1, {0, 60}),  vertex(2, {0, 0}),    vertex(3, {10, 0}),   vertex(4, {25, 45}),
        vertex(5, {40, 0}),  vertex(6, {50, 0}),   vertex(7, {50, 60}),  vertex(8, {42, 60}),
        vertex(9, {42, 12}), vertex(10, {28, 60}), vertex(11, {22, 60}), vertex(12, {8, 12}),
        vertex(13, {8, 60}),
    };
    DrawingObject letter = object(1, PolygonGeometry{m});
    letter.appearance = ObjectAppearance::line();
    letter.appearance.strokeStyle = {.weight = 3, .alignment = StrokeAlignment::outside};
    expectNear(letter.strokePath().boundingBox(), {-3, -3, 56, 66});
    expectNear(letter.visualBounds(), {-3, -3, 56, 66});

    // A narrow notch that all but meets a wide one.
    letter.geometry =
        PolygonGeometry{{vertex(1, {0, 0}), vertex(2, {45, 0}), vertex(3, {50, 40}),
                         vertex(4, {55, 0}), vertex(5, {100, 0}), vertex(6, {100, 60}),
                         vertex(7, {50, 40 + 1e-7}), vertex(8, {0, 60})}};
    // The tips of the two notches are only 1e-7 apart, at y = 40. The point at 42 is about 1.9
    // from the wide notch's edges, within the weight of 3, and the one at 50 is about 9.3 away,
    // where only a corner of the narrow notch reaching through could paint.
    EXPECT_TRUE(letter.strokePath().contains({50, 42}, FillRule::evenOdd));
    EXPECT_FALSE(letter.strokePath().contains({50, 50}, FillRule::evenOdd));

    // An arrow that points at a bar.
    PathBuilder arrowAndBar;
    arrowAndBar.move({0, 0});
    arrowAndBar.line({30, 5});
    arrowAndBar.line({0, 10});
    arrowAndBar.close();
    arrowAndBar.rectangle({34, -20, 10, 50});
    letter.geometry = *CompoundPath::fromPath(arrowAndBar.build());
    letter.appearance.strokeStyle.alignment = StrokeAlignment::inside;
    // The bar spans x from 34 to 44, so its inside stroke of 3 covers 34 to 37 on the left: 35 is
    // on it and 39 is not. The arrow's tip is at x = 30, and a sharp corner offset by 3 there
    // would reach about 18 further, right across the bar.
    EXPECT_TRUE(letter.strokePath().contains({35, 5}, FillRule::evenOdd));
    EXPECT_FALSE(letter.strokePath().contains({39, 5}, FillRule::evenOdd));
}

TEST(DrawingObjectStroke, everyLetterHasItsStrokeInside) {
    DrawingObject text = blackText("oil oil, oil");  // no notches, where miters would grow
    const Path letters = text.geometry.path(), stroke = text.localStrokePath();
    // Grown by 1 on each side, so that paint outside the letters is noticed too.
    const Rect box = letters.boundingBox().inset(-1, -1);
    int wrong = 0;
    for (double x = box.minX(); x < box.maxX(); x += 0.37) {
        for (double y = box.minY(); y < box.maxY(); y += 0.37) {
            const double distance = letters.distance({x, y});
            // Points within 0.01 of the outline or of the stroke's inner edge, which lies 1
            // further in, are left out, since rounding may put them on either side.
            if (std::min(distance, std::abs(distance - 1)) < 0.01) continue;
            // An inside stroke of weight 1 is just the points in a letter that are less than 1
            // from its outline.
            const bool expected = distance < 1 && letters.contains({x, y}, FillRule::evenOdd);
            wrong += stroke.contains({x, y}, FillRule::evenOdd) != expected;
        }
    }
    EXPECT_EQ(wrong, 0);
}

TEST(DrawingObjectStroke, lettersAreStrokedLikeTheirWholeOutline) {
    DrawingObject text = blackText("");
    // Fonts of two formats, whose outlines run different ways, and letters that overlap.
    const TextRun first{.text = "AVA, o", .font = {.family = "Liberation Sans"}};
    TextRun second{.text = "il\nfjord", .font = {.family = "Nimbus Sans"}};
    // The negative tracking pulls the letters together until some overlap.
    second.spacing = TextSpacing{.tracking = -150};
    text.geometry = NativeText::placed({10, 10}, {first, second}, false);
    // The same outlines as a compound path are stroked as one shape instead of letter by letter,
    // which gives the result to compare with.
    DrawingObject shape = text;
    shape.geometry = *CompoundPath::fromPath(text.geometry.path());
    // Grown by 9, more than the greatest weight of 8, so that the strokes outside the letters are
    // sampled as well.
    const Rect box = text.geometry.path().boundingBox().inset(-9, -9);
    for (const auto& [alignment, name] : strokeAlignmentTexts) {
        for (const double weight : {1, 3, 8}) {  // letters, words and rows come together
            SCOPED_TRACE(std::string(name) + " " + std::to_string(weight));
            text.appearance.strokeStyle = {.weight = weight, .alignment = alignment};
            shape.appearance.strokeStyle = text.appearance.strokeStyle;
            const Path stroke = text.localStrokePath(), expected = shape.localStrokePath();
            const std::vector<StrokePart> painted = text.strokeParts();
            // The samples below read only the first part, so a second one must stop the test here.
            ASSERT_EQ(painted.size(), 1u);
            int wrong = 0, wronglyPainted = 0;
            for (double x = box.minX(); x < box.maxX(); x += 3.7)
                for (double y = box.minY(); y < box.maxY(); y += 3.7) {
                    const bool isCovered = expected.contains({x, y}, FillRule::evenOdd);
                    wrong += stroke.contains({x, y}, FillRule::evenOdd) != isCovered;
                    // What is painted and the cleaned outline are made in different ways and
                    // filled by different rules, so each is compared on its own.
                    wronglyPainted += painted[0].contains({x, y}) != isCovered;
                }
            EXPECT_EQ(wrong, 0);
            EXPECT_EQ(wronglyPainted, 0);
        }
    }
}

// The style asks for an inside stroke of 10, and only the ellipse can follow it fully: 5 is in its
// band and the middle is not. The open contour at x = 100 is centered and covers 95 to 105. The
// line keeps its own thickness of 6 and covers y from 100 to 106. Together they give the box of
// 105 by 106.
TEST(DrawingObjectStroke, openContoursAreStrokedInTheMiddle) {
    const CompoundPath path{
        .contours = {ClosedCurve::ellipse({0, 0, 50, 50}, std::vector{id(1), id(2), id(3), id(4)})},
        .openContours = {OpenCurve{
            {{vertex(5, {100, 0}), {}, {}, {}}, {vertex(6, {100, 50}), {}, {}, {}}}}},
        .lines = {LineGeometry{vertex(7, {0, 100}), vertex(8, {50, 100}), 6}}};
    const Path stroke = strokeOf(path, {.weight = 10, .alignment = StrokeAlignment::inside});
    expectNear(stroke.boundingBox(), {0, 0, 105, 106});
    EXPECT_TRUE(stroke.contains({5, 25}, FillRule::evenOdd));
    EXPECT_FALSE(stroke.contains({25, 25}, FillRule::evenOdd));
    EXPECT_TRUE(stroke.contains({96, 25}, FillRule::evenOdd));
    EXPECT_TRUE(stroke.contains({25, 105}, FillRule::evenOdd));
}

TEST(DrawingObjectStroke, paintsWithinItsVisualBounds) {
    DrawingObject tested = rectangle(1, {0, 0, 10, 10});
    // Doubles the size and moves by 5 in x, so the box of 10 becomes 20 wide and starts at 5.
    tested.transform = {2, 0, 0, 2, 5, 0};
    expectNear(tested.visualBounds(), {5, 0, 20, 20});
    tested.appearance.stroke = SourceColor::rgb(1, 0, 0);
    tested.appearance.strokeStyle = {.weight = 3, .alignment = StrokeAlignment::outside};
    // The stroke is scaled with the object: 3 becomes 6 on each side, so 5 - 6 = -1 and 20 + 12 =
    // 32.
    expectNear(tested.visualBounds(), {-1, -6, 32, 32});
    // With neither fill nor stroke nothing is painted, and the visual bounds fall back on the
    // plain ones.
    tested.appearance.fill = tested.appearance.stroke = {};
    expectNear(tested.visualBounds(), tested.bounds());

    // Whatever the shape and the stroke.
    const PolygonGeometry bow{
        {vertex(1, {0, 0}), vertex(2, {40, 30}), vertex(3, {40, 0}), vertex(4, {0, 25})}};
    const CompoundPath mixed{
        .contours = {ClosedCurve::ellipse({0, 0, 50, 50}, std::vector{id(1), id(2), id(3), id(4)})},
        .openContours = {OpenCurve{
            {{vertex(5, {100, 0}), {}, {}, {}}, {vertex(6, {100, 50}), {}, {}, {}}}}},
        .lines = {LineGeometry{vertex(7, {0, 100}), vertex(8, {50, 100}), 6}}};
    for (const DrawingGeometry& shape :
         {DrawingGeometry(EllipseGeometry{{0, 0, 30, 10}}),
          DrawingGeometry(RoundedRectangleGeometry{{0, 0, 30, 10}, 4}), DrawingGeometry(bow),
          DrawingGeometry(mixed)}) {
        for (const auto& [alignment, name] : strokeAlignmentTexts) {
            for (const bool isDashed : {false, true}) {
                SCOPED_TRACE(std::string(shape.is<CompoundPath>() ? "mixed " : "") +
                             std::string(name) + (isDashed ? " dashed" : ""));
                DrawingObject stroked = object(1, shape);
                stroked.appearance = ObjectAppearance::line();
                // Short dashes with long gaps leave much of the outline bare, so a box taken from
                // the undashed stroke could be too large.
                stroked.appearance.strokeStyle = {.weight = 4,
                                                  .alignment = alignment,
                                                  .isDashed = isDashed,
                                                  .dash = 9,
                                                  .gap = 40};
                // Turned, since the box of a turned stroke is in general smaller than the turned
                // box of the stroke.
                stroked.transform = ObjectTransform{}.rotated(30, {});
                expectNear(stroked.visualBounds(), stroked.strokePath().boundingBox());
            }
        }
    }
}

TEST(DrawingObjectStroke, measuresItsStrokeAgainAfterEveryChange) {
    DrawingObject tested = rectangle(1, {0, 0, 10, 10});
    tested.appearance.stroke = SourceColor::rgb(1, 0, 0);
    expectNear(tested.visualBounds(), {0, 0, 10, 10});
    tested.appearance.strokeStyle.alignment = StrokeAlignment::outside;
    expectNear(tested.visualBounds(), {-1, -1, 12, 12});
    // A copy may share what was remembered, so its answer is asked for again at the end, after the
    // original has changed.
    const DrawingObject before = tested;
    tested.geometry = RectangleGeometry{{5, 5, 10, 10}};
    expectNear(tested.visualBounds(), {4, 4, 12, 12});
    // Only the transform changes here, which moves the box by 100 although the stroke itself stays
    // as it is.
    tested.transform.tx = 100;
    expectNear(tested.visualBounds(), {104, 4, 12, 12});
    expectNear(before.visualBounds(), {-1, -1, 12, 12});
}

TEST(DrawingObjectStroke, keepsItsStrokeUntilSomethingChanges) {
    const CompoundPath open{.openContours = {OpenCurve{{{vertex(1, {0, 0}), {}, {}, {}},
                                                        {vertex(2, {9, 9}), {}, {}, {}}}}}};
    DrawingObject stroked = object(1, open);
    const Path outline = stroked.localStrokePath();
    EXPECT_FALSE(outline.isEmpty());
    // Equal points wouldn't be enough: the copy has to hand out the same storage, which shows that
    // nothing was worked out twice.
    EXPECT_TRUE(DrawingObject(stroked).localStrokePath().sharesStorage(outline));
    // The move goes into the geometry, not the transform, so the local stroke has to move with it.
    expectNear(stroked.translated(7, -3).localStrokePath().boundingBox(),
               outline.boundingBox().translated(7, -3));
    stroked.appearance.strokeStyle.weight = 5;
    EXPECT_NE(stroked.localStrokePath(), outline);
}

// So tangled that its stroke can't be worked out; it must not take as long again either.
TEST(DrawingObjectStroke, survivesAStrokeThatIsTooComplex) {
    std::vector<PathVertex> vertices;
    // The remainders scatter the points over a square of 1000 in the same way on every run: 1
    // gives (754.877, 569.84) and 2 gives (509.754, 139.68). Long sides between them cross each
    // other again and again.
    for (int i = 0; i < 3000; ++i)
        vertices.push_back(vertex(i, {std::fmod(i * 754.877, 1000), std::fmod(i * 569.84, 1000)}));
    DrawingObject tangle = object(1, PolygonGeometry{std::move(vertices)});
    tangle.appearance = ObjectAppearance::line();
    EXPECT_THROW(tangle.localStrokePath(), PathTooComplex);
    // The bounds must still be found, without the outline and without an exception.
    EXPECT_FALSE(tangle.visualBounds().isNull());
}

}  // namespace zerafin
