/*
 * Checks how nodes are inserted, bent, moved by their handles, smoothed and thinned out on small
 * hand-made curves. A few helpers build the nodes, and the tests feed them to the editing
 * functions and compare anchors, handles and smoothness with values worked out by geometry.
 * Handles are offsets from their anchor throughout, so an expected handle is a direction times a
 * length. Where the shape itself matters, points along the segments are compared as well.
 */
#include "core/session/points/CurveNodeEditing.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "core/model/TestObjects.h"

namespace zerafin::test {
namespace {

// Smoothness is left unset, so whether such a node counts as smooth depends on its handles. Zero
// handles stand for straight sides.
CurveNode node(int number, Point position, Point incoming = {}, Point outgoing = {}) {
    return {vertex(number, position), incoming, outgoing, std::nullopt};
}

// Taken as closed, segment 3 leads from node 4 at {0, side} back to node 1.
std::vector<CurveNode> square(double side) {
    return {node(1, {0, 0}), node(2, {side, 0}), node(3, {side, side}), node(4, {0, side})};
}

// The tolerance holds for x and y separately, not for the distance.
void expectNear(Point a, Point b, double tolerance = 1e-9) {
    EXPECT_NEAR(a.x, b.x, tolerance);
    EXPECT_NEAR(a.y, b.y, tolerance);
}

TEST(InsertNode, leavesTheCurveAsItWas) {
    const struct {
        const char* name;
        CurveNode from, to;
        bool smooth;
    } cases[] = {
        {"straight", node(1, {0, 0}), node(2, {10, 0}), false},
        {"curved", node(1, {0, 0}, {}, {30, 40}), node(2, {100, 0}, {-10, 50}), true},
        {"one handle", node(1, {0, 0}, {}, {30, 40}), node(2, {100, 0}), true},
        {"handles along the chord", node(1, {0, 0}, {}, {3, 0}), node(2, {10, 0}, {-3, 0}), false},
        {"and beyond it", node(1, {0, 0}, {}, {30, 0}), node(2, {10, 0}, {-3, 0}), true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const Segment whole = segmentBetween(c.from, c.to);
        std::vector<CurveNode> nodes{c.from, c.to};
        // Splits the one segment at t = 0.3, so the new node has to come between the two old ones.
        const UUID added = insertNode(nodes, 0, 0.3);
        ASSERT_EQ(nodes.size(), 3u);
        EXPECT_EQ(nodes[1].anchor.id, added);
        EXPECT_EQ(nodes[1].isSmooth(), c.smooth);
        // Equal t must give equal points, not just the same shape: at t = 0.5 the first part is
        // compared with 0.15 of the whole and the second with 0.3 + 0.35 = 0.65.
        for (const double t : {0.0, 0.25, 0.5, 1.0}) {
            expectNear(segmentBetween(nodes[0], nodes[1]).at(t), whole.at(0.3 * t));
            expectNear(segmentBetween(nodes[1], nodes[2]).at(t), whole.at(0.3 + 0.7 * t));
        }
    }
    auto closed = square(10);
    // Segment 3 is the closing one from {0, 10} to {0, 0}. Its middle is {0, 5}, and the new node
    // goes to the end of the list, so the first node stays first.
    const UUID last = insertNode(closed, 3, 0.5);
    EXPECT_EQ(closed.back().anchor, (PathVertex{last, {0, 5}}));
}

TEST(BendPoints, turnsHandlesAndKeepsTheirLengths) {
    const auto corner = node(2, {30, 0});
    const struct {
        const char* name;
        CurveNode middle;
        // A smooth bend turns both handles to a common direction. {0, -5} and {7, 0} point along
        // {0, 1} and {1, 0} when followed through the node, so they end up on the diagonal between
        // these, still 5 and 7 long.
        PointBend bend;
        Point incoming, outgoing;
        bool smooth;
    } cases[] = {
        {"handles a third of the way", corner, PointBend::smooth, {-8, -6}, {4, 3}, true},
        {"handles at an angle", node(2, {30, 0}, {0, -5}, {7, 0}), PointBend::smooth,
         Point{1, 1} * (-5 / std::sqrt(2)), Point{1, 1} * (7 / std::sqrt(2)), true},
        {"handles in line",
         node(2, {30, 0}, {-5, 0}, {7, 0}),
         PointBend::smooth,
         {-5, 0},
         {7, 0},
         true},
        {"corner", node(2, {30, 0}, {-5, 0}, {7, 0}), PointBend::corner, {}, {}, false},
        {"separate",
         node(2, {30, 0}, {-5, 0}, {7, 0}),
         PointBend::separate,
         {-5, 0},
         {7, 0},
         false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // The middle node at {30, 0} lies in line with both neighbours, 30 from the first and 15
        // from the last, along {0.8, 0.6}. A corner without handles thus gets thirds of these
        // distances: 10 back is {-8, -6} and 5 ahead is {4, 3}.
        std::vector<CurveNode> nodes{node(1, {0, 0}), c.middle, node(3, {42, 9})};
        nodes.front().anchor.position = {6, -18};  // 30 from the middle one
        bendPoints(nodes, false, {id(2)}, c.bend);
        // Separate handles may still lie in line, so the node has to store that it isn't smooth.
        EXPECT_EQ(nodes[1].isSmooth(), c.smooth);
        expectNear(nodes[1].incoming, c.incoming);
        expectNear(nodes[1].outgoing, c.outgoing);
    }
    // An end has a handle on its inner side only.
    std::vector<CurveNode> ends{node(1, {0, 0}), node(2, {30, 0})};
    bendPoints(ends, false, {id(1)}, PointBend::smooth);
    EXPECT_EQ(ends[0].incoming, Point{});
    // A third of the 30 to its one neighbour.
    EXPECT_EQ(ends[0].outgoing, (Point{10, 0}));
}

TEST(MoveHandle, takesTheOppositeOneAlongWhereTheCurveIsSmooth) {
    // The handles of the first node lie on one line through the anchor, those of the second don't.
    // That alone makes them smooth and corner.
    const auto smooth = node(1, {0, 0}, {0, 3}, {0, -5}), corner = node(1, {0, 0}, {1, 3}, {0, -5});
    const struct {
        const char* name;
        CurveNode node;
        // Mirroring gives the opposite handle the same length, 10, even at a corner. Without it
        // the opposite handle of a smooth node turns but stays 5 long.
        bool mirrored;
        Point opposite;
    } cases[] = {
        {"smooth", smooth, false, {-5, 0}},
        {"corner", corner, false, {0, -5}},
        {"mirrored", smooth, true, {-10, 0}},
        {"mirrored corner", corner, true, {-10, 0}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        CurveNode moved = c.node;
        moveHandle(moved, true, {10, 0}, c.mirrored);
        EXPECT_EQ(moved.incoming, (Point{10, 0}));
        EXPECT_EQ(moved.outgoing, c.opposite);
    }
}

TEST(SmoothedNodes, roundsASquareALittle) {
    // 0.004 of the square's diagonal, about 0.57.
    const double tolerance = 0.004 * 100 * std::sqrt(2);
    const auto smoothed = smoothedNodes(square(100), true, {id(3)});
    ASSERT_EQ(smoothed.size(), 4u);
    // The tangent at the first corner runs parallel to the line from its previous neighbour {0,
    // 100} to its next {100, 0}.
    const Point diagonal = Point{1, -1} * (1 / std::sqrt(2));
    expectNear(smoothed[0].outgoing, diagonal * tolerance);
    expectNear(smoothed[0].incoming, diagonal * -tolerance);
    // The corner moves inwards by 0.35 of the tolerance, to about {0.14, 0.14}.
    expectNear(smoothed[0].anchor.position, Point{1, 1} * (0.35 * tolerance / std::sqrt(2)));
    EXPECT_EQ(smoothed[2].anchor.position, (Point{100, 100}));  // protected
    // Protection keeps a node in its place, but it still becomes smooth.
    EXPECT_TRUE(smoothed[2].isSmooth());
}

TEST(SmoothedNodes, takesOutNodesThatAddNothing) {
    const struct {
        const char* name;
        CurveNode middle;
        IDSet protectedIDs;
        std::size_t count;
    } cases[] = {
        {"on the line", node(2, {50, 0}, {-10, 0}, {10, 0}), {}, 4},
        {"beside it", node(2, {50, 9}, {-10, 0}, {10, 0}), {}, 5},
        {"protected", node(2, {50, 0}), {id(2)}, 5},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const std::vector<CurveNode> nodes{node(1, {0, 0}), c.middle, node(3, {100, 0}),
                                           node(4, {100, 60}), node(5, {0, 60})};
        const auto smoothed = smoothedNodes(nodes, false, c.protectedIDs);
        EXPECT_EQ(smoothed.size(), c.count);
        // The path is open here, and its ends must come out unchanged.
        EXPECT_EQ(smoothed.front(), nodes.front());
        EXPECT_EQ(smoothed.back(), nodes.back());
    }
    // Of a circle in sixteen arcs a quarter may go; the others take over.
    std::vector<CurveNode> circle;
    for (int i = 0; i < 16; ++i) {
        const double angle = i * std::numbers::pi / 8;
        const Point out{std::cos(angle), std::sin(angle)}, along{-out.y, out.x};
        // The usual handle length for an arc of angle a is 4/3 tan(a / 4) times the radius. With a
        // = pi / 8 and radius 100 that is about 13.1.
        const double handle = 100 * 4 / 3.0 * std::tan(std::numbers::pi / 32);
        circle.push_back(node(i + 1, out * 100, along * -handle, along * handle));
    }
    const auto fewer = smoothedNodes(circle, true, {});
    EXPECT_EQ(fewer.size(), 12u);
    // The remainder closes the circle from the last node to the first. Both the nodes and the
    // middles of the longer arcs must stay within 1.5 of the radius.
    for (std::size_t i = 0; i < fewer.size(); ++i)
        for (const double t : {0.0, 0.5})
            EXPECT_NEAR(length(segmentBetween(fewer[i], fewer[(i + 1) % fewer.size()]).at(t)), 100,
                        1.5);
}

}  // namespace
}  // namespace zerafin::test
