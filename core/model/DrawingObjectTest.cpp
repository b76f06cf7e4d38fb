/*
 * Checks which objects count as valid, how their boxes follow transforms and frames, and what
 * resizing and moving do to geometry, transform and gradient. The larger tests run through tables
 * of named cases, each applied to a newly made object so that no case affects the next.
 * SCOPED_TRACE adds the case's name to a failure. Boxes and corners that went through a transform
 * are compared with a tolerance, results of moves exactly.
 */
#include "core/model/DrawingObject.h"

#include <gtest/gtest.h>

#include <functional>

#include "core/model/MovedObject.h"
#include "core/model/TestBoxes.h"
#include "core/model/TestObjects.h"

namespace zerafin {

namespace {

using namespace test;

// Takes (x, y) to (-y, x), so (10, 20) lands on (-20, 10).
const ObjectTransform quarterTurn = ObjectTransform{}.rotated(90, {});

}  // namespace

TEST(DrawingObject, validity) {
    // Most cases sit beside a limit. A padding of 50 on both sides just uses up the 100 of the
    // tested rectangle, and 51 no longer fits.
    const struct {
        const char* name;
        bool valid;
        std::function<void(DrawingObject&)> change;
    } cases[] = {
        {"as it is", true, [](DrawingObject&) {}},
        {"too narrow", false,
         [](auto& object) {
             object.geometry = RectangleGeometry{{0, 0, 0.5, 5}};
         }},
        {"stored backwards", false,
         [](auto& object) {
             object.geometry = RectangleGeometry{{0, 0, -5, 5}};
         }},
        {"singular transform", false, [](auto& object) { object.transform.a = 0; }},
        {"moved beyond the limit", false, [](auto& object) { object.transform.tx = 1e12; }},
        {"turned frame", true, [](auto& object) { object.frameBasis = quarterTurn; }},
        {"moved frame", false, [](auto& object) { object.frameBasis = {.tx = 1}; }},
        {"opacity", false, [](auto& object) { object.appearance.opacity = 1.1; }},
        {"padding", true, [](auto& object) { object.padding = ObjectPadding::uniform(50); }},
        {"too much padding", false,
         [](auto& object) { object.padding = ObjectPadding::uniform(51); }},
        {"padded ellipse", false,
         [](auto& object) {
             // The padding is set explicitly because its mere presence on an ellipse is what makes
             // the object invalid, whatever its size.
             object.padding = ObjectPadding{};
             object.geometry = EllipseGeometry{{0, 0, 5, 5}};
         }},
        {"10,000 dashes", true,
         [](auto& object) {
             object.geometry = RectangleGeometry{{0, 0, 5000, 5000}};
             object.appearance.strokeStyle = {.isDashed = true, .dash = 1, .gap = 1};
         }},
        {"more dashes", false,
         [](auto& object) {
             // The perimeter is 20,002, which makes 10,001 cycles of dash and gap, one more than
             // hasValidStrokeStyle() allows.
             object.geometry = RectangleGeometry{{0, 0, 5001, 5000}};
             object.appearance.strokeStyle = {.isDashed = true, .dash = 1, .gap = 1};
             object.appearance.stroke = SourceColor::rgb(0, 0, 0);
         }},
        {"more dashes, but not painted", true,
         [](auto& object) {
             // The outline and dashes are the same as before, but without a stroke paint the count
             // doesn't matter.
             object.geometry = RectangleGeometry{{0, 0, 5001, 5000}};
             object.appearance.strokeStyle = {.isDashed = true, .dash = 1, .gap = 1};
         }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        DrawingObject tested = rectangle(1, {0, 0, 100, 100});
        c.change(tested);
        EXPECT_EQ(tested.isValid(), c.valid);
    }
}

// Compares the box in whole units, the exact one and the local one. The turned rectangle spans 10
// to 40.5 downwards, so its exact height is 30.5 and its whole one 31. The stretched ellipse spans
// 0.5 to 20.5 across, which widens to 0 to 21. Under the identity, 30.5 stays as it is.
TEST(DrawingObject, boxesFollowTheTransform) {
    // All its nodes are at the same height, so the local box has a height of 0, yet a width of 1
    // is expected once it is turned.
    const CompoundPath flat{.openContours = {OpenCurve{{{vertex(4, {0, 7}), {}, {}, {}},
                                                        {vertex(5, {30, 7}), {}, {}, {}}}}}};
    const struct {
        const char* name;
        DrawingGeometry geometry;
        ObjectTransform transform;
        Rect bounds, selection, local;
    } cases[] = {
        {"rectangle",
         RectangleGeometry{{10, 20, 30.5, 40}},
         {},
         {10, 20, 30.5, 40},
         {10, 20, 30.5, 40},
         {10, 20, 30.5, 40}},
        {"turned rectangle",
         RectangleGeometry{{10, 20, 30.5, 40}},
         quarterTurn,
         {-60, 10, 40, 31},
         {-60, 10, 40, 30.5},
         {10, 20, 30.5, 40}},
        {"line", line({0, 10}, {10, 10}, 3), {}, {0, 9, 10, 3}, {0, 10, 10, 3}, {0, 10, 10, 3}},
        {"turned flat path", flat, quarterTurn, {-7, 0, 1, 30}, {-7, 0, 1, 30}, {0, 7, 30, 0}},
        {"ellipse",
         EllipseGeometry{{0, 0, 10, 20}},
         {2, 0, 0, 1, 0.5, 0},
         {0, 0, 21, 20},
         {0.5, 0, 20, 20},
         {0, 0, 10, 20}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        DrawingObject tested = object(1, c.geometry);
        tested.transform = c.transform;
        expectNear(tested.bounds(), c.bounds);
        expectNear(tested.selectionBounds(), c.selection);
        expectNear(tested.localSelectionBounds(), c.local);
    }
}

TEST(DrawingObject, aFrameBasisTurnsTheSelectionBoxBack) {
    // Turned by 30°, then made upright by its frame.
    DrawingObject tested = object(1, PolygonGeometry{{vertex(1, {0, 0}), vertex(2, {20, 0}),
                                                      vertex(3, {20, 10}), vertex(4, {0, 10})}});
    const auto turned = ObjectTransform{}.rotated(30, {});
    // The turn goes into the vertices themselves and the object's transform stays the identity, so
    // only the frame can tell that the shape is tilted.
    for (auto& corner : tested.geometry.as<PolygonGeometry>()->vertices.edit())
        corner.position = turned.applying(corner.position);
    // Upright, the box around the tilted 20 by 10 shape is about 18.7 high: 20 times sin 30° plus
    // 10 times cos 30°.
    EXPECT_GT(tested.localSelectionBounds().height, 15);
    tested.frameBasis = turned;
    expectNear(tested.localSelectionBounds(), {0, 0, 20, 10});
    const Point corner = tested.selectionFrameTransform().applying({20, 10});
    EXPECT_NEAR(length(corner - turned.applying({20, 10})), 0, 1e-9);
}

TEST(DrawingObject, takesTheSizeThatIsTypedAndKeepsItsCorner) {
    const ObjectTransform turned = ObjectTransform{1.5, 0, 0, 1, 3.25, 4}.rotated(30, {5, 5});
    // A frame holds directions only, so this one has no translation; a moved frame would be
    // invalid.
    const ObjectTransform sheared{1, 0, 0.5, 2, 0, 0};
    const struct {
        const char* name;
        ObjectTransform transform;
        std::optional<ObjectTransform> frame;
    } cases[] = {
        {"plain", {}, {}},
        {"turned", turned, {}},
        {"with a frame", {}, sheared},
        {"both", turned, sheared},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        DrawingObject tested = rectangle(1, {10, 20, 30, 40});
        tested.transform = c.transform;
        tested.frameBasis = c.frame;
        const Rect old = tested.localFrameBounds();
        const DrawingObject resized =
            tested.settingSelectionBounds(true, {old.x, old.y, 55, old.height});

        const Rect now = resized.localFrameBounds();
        EXPECT_NEAR(now.width, 55, 1e-9);
        EXPECT_NEAR(now.height, old.height, 1e-9);
        // The corner is compared in document coordinates, because resizing may change the local
        // box and the transform together while the corner must stay in place.
        const auto corner = [](const DrawingObject& object) {
            return object.selectionFrameTransform().applying(
                object.localSelectionBounds().origin());
        };
        EXPECT_NEAR(length(corner(resized) - corner(tested)), 0, 1e-9);
    }
}

// The whole box that its gradient lies in grows from 1 to 2, the shape from 0.25 to 2.
TEST(DrawingObject, takesItsGradientAlongWhenItIsFreeform) {
    const auto corner = [](int number, Point place) {
        return CurveNode{vertex(number, place), {}, {}, {}};
    };
    DrawingObject rule = object(1, ClosedCurve{{corner(1, {0, 0}), corner(2, {100, 0}),
                                                corner(3, {100, 0.25}), corner(4, {0, 0.25})}});
    const auto black = SourceColor::rgb(0, 0, 0), white = SourceColor::rgb(1, 1, 1);
    rule.appearance.fill =
        GradientPaint::linear({0, 0.25}, {{id(5), 0, black}, {id(6), 1, white}}, {0, 0});
    const auto thick = rule.settingSelectionBounds(false, {0, 0, 100, 2});
    const auto* gradient = thick.appearance.fill.gradient();
    ASSERT_TRUE(gradient);
    // Gradient points are fractions of the whole box. The shape's far edge was at 0.25 of a box 1
    // high. With shape and box both 2 high, the same edge is at 1, so the gradient still spans the
    // shape.
    EXPECT_NEAR(gradient->start.y, 0, 1e-9);
    EXPECT_NEAR(gradient->end.y, 1, 1e-9);
}

TEST(DrawingObject, movesItsGeometryOrItsTransform) {
    EXPECT_EQ(object(1, line({0, 0}, {5, 5})).translated(2, 3).geometry,
              DrawingGeometry(line({2, 3}, {7, 8})));
    DrawingObject turned = rectangle(1, {0, 0, 5, 5});
    turned.transform = quarterTurn;
    const auto moved = turned.translated(2, 3);
    EXPECT_EQ(moved.geometry, turned.geometry);
    // The shift of (2, 3) is added in document coordinates and isn't turned along with the object.
    EXPECT_EQ(moved.transform, (ObjectTransform{0, 1, -1, 0, 2, 3}));
    EXPECT_FALSE(moved.placedRectangle());
}

TEST(DrawingObject, losesItsFractionOnTheWayBackToWholePoints) {
    const auto shape = rectangle(1, {0, 0, 5, 5});
    // A fractional move goes into the transform. The second move brings the total to 11, a whole
    // number, so the shift passes into the geometry and the transform is the identity again.
    const auto between = moved(shape, {10.5, 2});
    EXPECT_EQ(between.transform, (ObjectTransform{1, 0, 0, 1, 10.5, 2}));
    EXPECT_EQ(moved(between, {0.5, 0}), rectangle(1, {11, 2, 5, 5}));
}

}  // namespace zerafin
