/*
 * Cuts small outlines at numbered vertices and checks what each side gets. Shapes are judged by
 * area and by putting the two parts together again, curves by the positions and ids at their cuts.
 * The last test covers open curves and lines that are welded together, where selecting one vertex
 * brings its partners along. Refused separations are part of the tables too.
 */
#include "core/session/points/PathSeparation.h"

#include <gtest/gtest.h>

#include <cmath>

#include "core/model/TestObjects.h"
#include "platform/path/TestPathMeasures.h"

namespace zerafin::test {
namespace {

constexpr auto curve = PathSeparationMode::curve, shape = PathSeparationMode::shape;

// A square of 10 with its corners 1, 2, 3, 4 clockwise from the top left.
ClosedCurve square(int firstNumber, Point at, double side) {
    // The given number goes to the top left corner, and the next three follow clockwise.
    return {{{vertex(firstNumber, at)},
             {vertex(firstNumber + 1, at + Point{side, 0})},
             {vertex(firstNumber + 2, at + Point{side, side})},
             {vertex(firstNumber + 3, at + Point{0, side})}}};
}
IDSet ids(const std::vector<int>& numbers) {
    std::vector<UUID> all;
    for (const int number : numbers) all.push_back(id(number));
    return all;
}

TEST(PathSeparation, cutsShapesApart) {
    // The ellipse needs four ids, one for each quarter point.
    const std::vector<UUID> ellipseIDs{id(1), id(2), id(3), id(4)};
    const CompoundPath box{.contours = {square(1, {0, 0}, 10)}},
        circle{.contours = {ClosedCurve::ellipse({0, 0, 20, 20}, ellipseIDs)}},
        withHole{.contours = {square(1, {0, 0}, 30), square(11, {18, 4}, 5)}},
        withHoleAcross{.contours = {square(1, {0, 0}, 30), square(11, {10, 10}, 10)}};
    // The radius is 10. A chord between neighbouring quarter points cuts off a quarter of the disc
    // less a triangle of 10 × 10 / 2 = 50, about 28.5.
    const double disc = 100 * std::numbers::pi;
    // The big square has 900, so each half along a diagonal has 450. The hole of 25 lies above the
    // diagonal from 1 to 3 and goes with the corners 1, 2 and 3, leaving 450 - 25 = 425. The hole
    // at (10, 10) is crossed by that diagonal, so the cut is refused.
    const struct {
        const char* name;
        const CompoundPath& path;
        std::vector<int> selected;
        double separated, remaining;  // areas; 0 when refused
    } cases[] = {
        {"nothing selected", box, {}, 0, 0},
        {"one corner", box, {1}, 0, 0},
        {"one side", box, {1, 2}, 0, 0},
        {"two sides", box, {1, 2, 3}, 50, 50},
        {"past the beginning", box, {4, 1, 2}, 50, 50},
        {"everything", box, {1, 2, 3, 4}, 0, 0},
        {"a quarter of a circle", circle, {1, 2}, disc / 4 - 50, disc * 3 / 4 + 50},
        {"half of it", circle, {1, 2, 3}, disc / 2, disc / 2},
        {"with a hole", withHole, {1, 2, 3}, 425, 450},
        {"away from the hole", withHole, {3, 4, 1}, 450, 425},
        {"through a hole", withHoleAcross, {1, 2, 3}, 0, 0},
        {"the hole alone", withHole, {11, 12, 13, 14}, 25, 900},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto parts = separating(c.path, ids(c.selected), shape);
        // An expected area of 0 stands for a refusal.
        ASSERT_EQ(parts.has_value(), c.separated > 0);
        if (!parts) continue;
        const Path separated = parts->separated.cachedPaths().fill,
                   remaining = parts->remaining.cachedPaths().fill;
        EXPECT_NEAR(area(separated.normalized(FillRule::evenOdd)), c.separated, 0.1);
        EXPECT_NEAR(area(remaining.normalized(FillRule::evenOdd)), c.remaining, 0.1);
        EXPECT_TRUE(parts->separated.isValid());
        EXPECT_TRUE(parts->remaining.isValid());
        // With four vertices selected, only the hole gets this far. It lies on top of the filled
        // square then, not beside it, so the two don't add up to the original.
        if (c.selected.size() == 4) continue;
        // Put together again they are what they were, without a seam.
        const Path whole = c.path.cachedPaths().fill.normalized(FillRule::evenOdd);
        EXPECT_TRUE(whole.subtracting(separated, FillRule::evenOdd)
                        .subtracting(remaining, FillRule::evenOdd)
                        .isEmpty());
        // A gap along the cut would leave two components.
        EXPECT_EQ(separated.united(remaining, FillRule::evenOdd).components().size(), 1u);
    }
}

TEST(PathSeparation, cutsCurvesAtTheSamePoint) {
    // One side is enough for a curve, though it is too flat for a shape.
    const CompoundPath box{.contours = {square(1, {0, 0}, 10)}, .welds = {}};
    const auto parts = separating(box, ids({1, 2}), curve);
    ASSERT_TRUE(parts);
    ASSERT_EQ(parts->separated.openContours.size(), 1u);
    ASSERT_EQ(parts->remaining.openContours.size(), 1u);
    EXPECT_TRUE(parts->remaining.contours.empty());
    const auto separated = parts->separated.vertices(), remaining = parts->remaining.vertices();
    EXPECT_EQ(separated, (std::vector<PathVertex>{vertex(1, {0, 0}), vertex(2, {10, 0})}));
    ASSERT_EQ(remaining.size(), 4u);
    // The remaining curve runs on from the end of the cut one: the twin of 2, then 3, 4 and the
    // twin of 1. Its ends share positions with the separated curve but not ids.
    EXPECT_EQ(remaining.front().position, (Point{10, 0}));
    EXPECT_EQ(remaining.back().position, (Point{0, 0}));
    EXPECT_NE(remaining.front().id, id(2));
    EXPECT_NE(remaining.back().id, id(1));
    EXPECT_EQ(remaining[1].id, id(3));
}

TEST(PathSeparation, takesOpenCurvesAndLines) {
    // The line lies between the same points as the second segment of the curve and is welded to it
    // at both ends.
    const CompoundPath path{.openContours = {{{{vertex(1, {0, 0}), {-5, 0}, {0, 9}},
                                               {vertex(2, {10, 0}), {-3, 3}, {3, -3}},
                                               {vertex(3, {20, 0})}}}},
                            .lines = {{vertex(21, {10, 0}), vertex(22, {20, 0}), 3}},
                            .welds = {{id(2), id(21)}, {id(3), id(22)}}};
    // Selecting 21 and 22 brings 2 and 3 along, so the curve is cut at 2 and a curve comes out
    // with the line. Selecting 1 and 2 brings only 21, and the line stays. Selecting 2 and 3
    // brings the whole line, which alone rules out a shape.
    const struct {
        const char* name;
        std::vector<int> selected;
        PathSeparationMode mode;
        bool isPossible;
        std::size_t curves, shapes, lines;  // separated
    } cases[] = {
        {"a line", {21, 22}, curve, true, 1, 0, 1},  // with the welded end of the curve
        {"no shape of a line", {21, 22}, shape, false, 0, 0, 0},
        {"the beginning of a curve", {1, 2}, curve, true, 1, 0, 0},
        {"as a shape", {1, 2}, shape, true, 0, 1, 0},
        {"no shape of a straight one", {2, 3}, shape, false, 0, 0, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto parts = separating(path, ids(c.selected), c.mode);
        ASSERT_EQ(parts.has_value(), c.isPossible);
        if (!parts) continue;
        EXPECT_EQ(parts->separated.openContours.size(), c.curves);
        EXPECT_EQ(parts->separated.contours.size(), c.shapes);
        EXPECT_EQ(parts->separated.lines.size(), c.lines);
        EXPECT_TRUE(parts->separated.isValid());
        EXPECT_TRUE(parts->remaining.isValid());
    }
    // What was an end before keeps its handle.
    const auto parts = separating(path, ids({1, 2}), curve);
    const auto& nodes = parts->separated.openContours[0].nodes;
    EXPECT_EQ(nodes.front().incoming, (Point{-5, 0}));
    // Node 2 is a cut end, so its outgoing handle is gone. Its two handles were opposite before,
    // and in curve mode it is still marked as smooth.
    EXPECT_EQ(nodes.back().outgoing, Point{});
    EXPECT_TRUE(nodes.back().isSmooth());
}

}  // namespace
}  // namespace zerafin::test
