/*
 * Checks pen strokes from the samples to the finished nodes. Strokes are fed in point by point, as
 * a hand would, and the resulting path is judged by whether it closes, how many nodes it has and
 * how far it strays. The last tests call penGeometry and simplifiedPoints directly with a few
 * points whose results can be worked out by hand.
 */
#include "core/session/points/PenStroke.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "platform/path/Segment.h"

namespace zerafin {
namespace {

// Once around, from the right.
PenStroke loop(double radius, double zoom) {
    // The pen starts where the last step, at a full turn, brings it back to.
    PenStroke stroke({radius, 0}, zoom);
    for (int i = 1; i <= 100; ++i) {
        const double angle = i * std::numbers::pi / 50;
        stroke.moveTo(Point{std::cos(angle), std::sin(angle)} * radius);
    }
    return stroke;
}

TEST(PenStroke, closesWhenItComesBack) {
    const auto circle = loop(50, 1).path();
    ASSERT_TRUE(circle);
    ASSERT_EQ(circle->contours.size(), 1u);
    // Far fewer than the hundred steps, so the simplification has worked.
    EXPECT_LT(circle->contours[0].nodes.size(), 20u);
    for (const double angle : {0.3, 1.0, 2.5, 4.0, 6.0})
        EXPECT_LT(circle->contours[0].path().distance(Point{std::cos(angle), std::sin(angle)} * 50),
                  2);

    const auto small = loop(5, 1).path();  // it never got away from its start
    ASSERT_TRUE(small);
    EXPECT_EQ(small->openContours.size(), 1u);
    // At this zoom the distance to leave is 12 / 10 = 1.2, so the same circle closes.
    EXPECT_EQ(loop(5, 10).path()->contours.size(), 1u);
}

// What a hand draws along straight lines, and the curve made of it.
TEST(PenStroke, staysNearTheHand) {
    const struct {
        const char* name;
        std::vector<Point> corners;
        std::size_t mostNodes;
    } cases[] = {
        {"straight", {{0, 0}, {300, 100}}, 2},
        {"L", {{0, 0}, {0, 200}, {200, 200}}, 12},
        {"house", {{0, 100}, {60, 40}, {120, 100}, {120, 200}, {0, 200}, {0, 100}}, 40},
        {"there and back", {{0, 0}, {200, 0}, {3, 0}, {3, 100}}, 24},
    };
    // The two zooms check that the error is bounded in units of the view and not of the document.
    for (const auto& c : cases)
        for (const double zoom : {0.5, 4.0}) {
            SCOPED_TRACE(c.name);
            PathBuilder line;
            line.move(c.corners[0]);
            for (const Point corner : c.corners) line.line(corner);
            const Path hand = line.build();
            PenStroke stroke(c.corners[0], zoom);
            for (std::size_t i = 1; i < c.corners.size(); ++i)
                for (int step = 1; step <= 100; ++step)
                    stroke.moveTo(c.corners[i - 1] +
                                  (c.corners[i] - c.corners[i - 1]) * (step / 100.0));
            const auto drawn = stroke.path();
            ASSERT_TRUE(drawn);
            EXPECT_LE(drawn->vertices().size(), c.mostNodes);
            double farthest = 0;
            const Path curve = drawn->cachedPaths().outline;
            forEachSegment(curve.elements(), false, [&](const Segment& side) {
                for (int i = 0; i <= 100; ++i)
                    farthest = std::max(farthest, hand.distance(side.at(i / 100.0)));
            });
            // penGeometry allows 1.5 * 5 / 3 = 2.5. The rest is room for places between those that
            // the fitting looks at.
            EXPECT_LT(farthest * zoom, 2.6);
        }
}

TEST(PenStroke, isAClickNearItsStart) {
    PenStroke stroke({0, 0}, 2);
    // At zoom 2 this is 2.8 units of the view, just under the 3 of a click. The next move makes 4,
    // and coming back doesn't undo that.
    stroke.moveTo({1.4, 0});
    EXPECT_TRUE(stroke.isClick());
    stroke.moveTo({2, 0});
    stroke.moveTo({0, 0});
    EXPECT_FALSE(stroke.isClick());
}

TEST(PenStroke, staysFastHoweverLongItIs) {
    PenStroke stroke({0, 0}, 1);
    // Steps are at least 1 apart, so none is skipped and the samples are halved again and again.
    for (int i = 1; i <= 100'000; ++i) stroke.moveTo({i * 1.0, 50 * std::sin(i / 500.0)});
    const auto path = stroke.path();
    ASSERT_TRUE(path);
    // The newest point is added after the thinning, so the end is exact.
    EXPECT_EQ(path->vertices().back().position.x, 100'000);
    EXPECT_LT(path->openContours[0].nodes.size(), 1025u);
}

TEST(PenGeometry, bendsTowardsTheNeighbours) {
    // Each end has one neighbour, 60 away, and a sixth of that is 10.
    const auto path = penGeometry({{0, 0}, {60, 0}}, false, 1);
    ASSERT_TRUE(path);
    const auto& nodes = path->openContours[0].nodes;
    EXPECT_EQ(nodes[0].outgoing, (Point{10, 0}));
    EXPECT_EQ(nodes[1].incoming, (Point{-10, 0}));
    EXPECT_EQ(nodes[0].incoming, Point{});
    EXPECT_EQ(nodes[1].outgoing, Point{});
    EXPECT_FALSE(penGeometry({{0, 0}}, false, 1));
    // The third point is 3 from the first, within 4 times the tolerance, and is dropped as the way
    // back. In the next line it is 30 away and stays.
    EXPECT_FALSE(penGeometry({{0, 0}, {60, 0}, {0, 3}}, true, 1));  // two points are no shape
    EXPECT_TRUE(penGeometry({{0, 0}, {60, 0}, {0, 30}}, true, 1));
}

TEST(SimplifiedPoints, keepsWhatIsFurtherOffThanTheTolerance) {
    const std::vector<Point> points{{0, 0}, {10, 0.9}, {20, 1.1}, {30, 0}, {40, 0}};
    // The point at 1.1 is kept first. From the new chord to it, the one at 0.9 is only about 0.35
    // away and goes.
    EXPECT_EQ(simplifiedPoints(points, 1), (std::vector<std::size_t>{0, 2, 4}));
    EXPECT_EQ(simplifiedPoints(points, 2), (std::vector<std::size_t>{0, 4}));
}

}  // namespace
}  // namespace zerafin
