/*
 * Tests the shape operations by what their results cover, not by comparing outlines. Random
 * operands go through the four operations, and at random points the number of results that cover a
 * point is compared with what the covering operands call for. A second test converts strokes whose
 * area, contours and bounds can be worked out by hand.
 */
#include "core/session/shapes/CombinedShapes.h"

#include <gmock/gmock.h>

#include <random>

#include "core/model/TestObjects.h"
#include "platform/path/TestPathMeasures.h"

namespace zerafin::test {

namespace {

// Follows the same rule as the code under test, whose own function of this name can't be reached
// from here.
Path areaOf(const DrawingObject& object) {
    return object.appearance.fill.isNone()
               ? object.strokePath()
               : object.geometry.fillPath().transformed(object.transform.affine()).value();
}

// Works on a copy, so one rectangle can serve several cases. Whoever wants a fill as well sets it
// afterwards.
DrawingObject strokeOnly(DrawingObject object, double weight,
                         StrokeAlignment alignment = StrokeAlignment::center) {
    object.appearance.stroke = SourceColor::rgb(1, 0, 0);
    object.appearance.fill = Paint();
    object.appearance.strokeStyle.weight = weight;
    object.appearance.strokeStyle.alignment = alignment;
    return object;
}

// Shapes of all kinds, turned anyhow, close enough to overlap.
DrawingObjects randomOperands(std::mt19937_64& random) {
    const auto between = [&](int least, int greatest) {
        return std::uniform_int_distribution(least, greatest)(random) * 1.0;
    };
    DrawingObjects operands;
    // Two to five operands, so there is at least one below the frontmost.
    const int count = 2 + static_cast<int>(random() % 4);
    for (int i = 0; i < count; ++i) {
        // Values in braces are evaluated from left to right, which fixes the order of the random
        // calls. Boxes end at 120 at most, the range the test points are taken from.
        const Rect box{between(0, 60), between(0, 60), between(20, 60), between(20, 60)};
        // The polygon visits its corners crosswise, so two edges intersect and it looks like a bow
        // tie.
        const DrawingGeometry kinds[] = {
            RectangleGeometry{box}, RoundedRectangleGeometry{box, 7}, EllipseGeometry{box},
            PolygonGeometry{
                {vertex(1, {box.minX(), box.minY()}), vertex(2, {box.maxX(), box.maxY()}),
                 vertex(3, {box.maxX(), box.minY()}), vertex(4, {box.minX(), box.maxY()})}}};
        DrawingObject operand = object(i + 1, kinds[random() % 4]);
        if (random() % 3 == 0) operand = strokeOnly(operand, between(2, 12));
        // Turning about its own centre keeps an operand near the others.
        operand.transform = ObjectTransform{}.rotated(between(0, 360), {box.midX(), box.midY()});
        operands.push_back(std::move(operand));
    }
    return operands;
}

}  // namespace

// Which operands cover a point says which results have to.
TEST(CombinedShapes, coverWhatTheirOperandsSay) {
    using Covered = std::vector<bool>;  // of the operands, back to front
    // With three operands, a point in the back two only should be covered by 1, 0, 2 and 1
    // results, in the order of the cases. A point in the first and the last should be covered by
    // 1, 0, 0 and 1.
    const struct {
        const char* name;
        CombinedShapes (*combine)(const DrawingObjects&);
        // How many results cover a point.
        int (*expected)(const Covered&);
    } cases[] = {
        {"unite", uniteShapes,
         [](const Covered& c) { return int(std::ranges::count(c, true) > 0); }},
        {"subtract from backmost", subtractFromBackmost,
         [](const Covered& c) { return int(c[0] && std::ranges::count(c, true) == 1); }},
        {"subtract from each", subtractFrontmostFromEach,
         [](const Covered& c) { return c.back() ? 0 : int(std::ranges::count(c, true)); }},
        {"divide", divideShapes,
         [](const Covered& c) { return int(std::ranges::count(c, true) > 0); }},
    };
    // The fixed seed gives the same operands and points on each run, so a failure can be repeated.
    std::mt19937_64 random(7);
    for (int round = 0; round < 40; ++round) {
        const auto operands = randomOperands(random);
        for (const auto& c : cases) {
            SCOPED_TRACE(std::string(c.name) + ", round " + std::to_string(round));
            const auto combined = c.combine(operands);
            // Only subtractFrontmostFromEach leaves the map empty. The frontmost operand then
            // stays, which the expected count of 0 beneath it doesn't allow for.
            if (combined.replacements.empty()) continue;  // nothing to cut
            const auto results = combined.replacing(operands);
            for (const auto& result : results) EXPECT_TRUE(result.isValid());
            for (int i = 0; i < 200; ++i) {
                // Hundredths from 0 to 119.99: a remainder of 4567 gives 45.67.
                const Point p{random() % 12'000 / 100.0, random() % 12'000 / 100.0};
                Covered covered;
                double nearest = 1;
                for (const auto& operand : operands) {
                    const Path area = areaOf(operand);
                    covered.push_back(area.contains(p, FillRule::evenOdd));
                    nearest = std::min(nearest, area.distance(p));
                }
                // This close to an edge, rounding may decide on which side a point lies.
                if (nearest < 1e-3) continue;
                // Counting, rather than asking for any, also finds results that overlap where they
                // should not.
                const auto found = std::ranges::count_if(results, [&](const auto& result) {
                    return areaOf(result).contains(p, FillRule::evenOdd);
                });
                ASSERT_EQ(found, c.expected(covered)) << p.x << ", " << p.y;
            }
        }
    }
}

TEST(CombinedShapes, makeShapesOfStrokes) {
    const auto box = rectangle(1, {0, 0, 100, 60});
    auto filled = strokeOnly(box, 10, StrokeAlignment::outside);
    filled.appearance.fill = SourceColor::rgb(0, 0, 1);
    auto turned = strokeOnly(box, 10);
    // A quarter turn takes (x, y) to (-y, x). The stroke reaches from -5 to 65 in y, which becomes
    // -65 to 5 in x.
    turned.transform = ObjectTransform{}.rotated(90, {0, 0});
    auto dashed = strokeOnly(box, 10);
    dashed.appearance.strokeStyle.isDashed = true;
    // The outline is 320 long and a dash with its gap 40, which makes 8 dashes of 20 by 10.
    // Counted from a corner, none of them bends around another.
    dashed.appearance.strokeStyle.dash = dashed.appearance.strokeStyle.gap = 20;
    auto curve = filled;  // as cut out of a filled shape
    // The outside alignment is inherited from the filled case, yet the table expects the stroke
    // centred on the line, from -5 to 5.
    curve.geometry =
        CompoundPath{.openContours = {OpenCurve{{{vertex(11, {0, 0})}, {vertex(12, {100, 0})}}}}};
    // A centred stroke of 10 reaches 5 to either side: 110 by 70 outside, 90 by 50 inside, with
    // two contours. A fill closes the hole and leaves one contour.
    const struct {
        const char* name;
        DrawingObject object;
        double area;
        std::size_t contours;
        Rect bounds;
    } cases[] = {
        {"centred", strokeOnly(box, 10), 110 * 70 - 90 * 50, 2, {-5, -5, 110, 70}},
        {"inside", strokeOnly(box, 10, StrokeAlignment::inside), 100 * 60 - 80 * 40, 2,
         box.bounds()},
        {"with a fill", filled, 120 * 80, 1, {-10, -10, 120, 80}},
        {"turned", turned, 110 * 70 - 90 * 50, 2, {-65, -5, 70, 110}},
        {"dashed", dashed, 8 * 20 * 10, 8, {-5, -5, 110, 70}},
        {"a curve with a fill", curve, 100 * 10, 1, {0, -5, 100, 10}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto shape = convertingStrokeToShape(c.object);
        EXPECT_EQ(shape.id, c.object.id);
        EXPECT_TRUE(shape.appearance.stroke.isNone());
        // A curve that encloses nothing keeps its stroke's colour, though a fill is set.
        const bool showsFill =
            !c.object.appearance.fill.isNone() && !c.object.geometry.fillPath().isEmpty();
        EXPECT_EQ(shape.appearance.fill,
                  showsFill ? c.object.appearance.fill : c.object.appearance.stroke);
        EXPECT_NEAR(area(shape.geometry.path()), c.area, 1e-9);
        EXPECT_EQ(shape.geometry.as<CompoundPath>()->contours.size(), c.contours);
        EXPECT_EQ(shape.bounds(), c.bounds);
    }
}

}  // namespace zerafin::test
