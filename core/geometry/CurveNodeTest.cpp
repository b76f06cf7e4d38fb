/*
 * Checks nodes and the curves built from them: smoothness, outlines of ellipses and rounded
 * rectangles, fitting and the limits of validity. Ids are random wherever only their being
 * distinct matters. Expected positions follow from the boxes given in each test.
 */
#include "core/geometry/CurveNode.h"

#include <gtest/gtest.h>

#include "core/geometry/RoundedRectangleGeometry.h"

namespace zerafin {

namespace {

std::vector<UUID> randomIDs(std::size_t count) {
    std::vector<UUID> ids(count);
    for (auto& id : ids) id = UUID::random();
    return ids;
}

}  // namespace

TEST(CurveNode, isSmoothWhenItsHandlesPointApart) {
    // An empty stored value leaves the answer to the handles. The last two rows store one that
    // contradicts them: smooth without handles, and not smooth with opposite ones.
    const struct {
        Point incoming, outgoing;
        std::optional<bool> stored;
        bool smooth;
    } cases[] = {
        {{-3, -3}, {1, 1}, {}, true},     {{-3, -3}, {1, 1.1}, {}, false},
        {{3, 3}, {1, 1}, {}, false},  // a cusp
        {{}, {1, 1}, {}, false},          {{}, {}, true, true},
        {{-3, -3}, {1, 1}, false, false},
    };
    for (const auto& c : cases) {
        const CurveNode node{{}, c.incoming, c.outgoing, c.stored};
        EXPECT_EQ(node.isSmooth(), c.smooth) << c.outgoing.y;
    }
}

TEST(ClosedCurve, ellipsesAndRoundedRectanglesHaveTheirOutline) {
    const Rect box{10, 20, 60, 30};
    const auto ellipse = ClosedCurve::ellipse(box, randomIDs(4));
    // The second node is the right one, at x = 10 + 60 and half way down, 20 + 15.
    EXPECT_EQ(ellipse.nodes[1].anchor.position, (Point{70, 35}));
    EXPECT_TRUE(std::all_of(ellipse.nodes.begin(), ellipse.nodes.end(),
                            [](auto& n) { return n.isSmooth(); }));

    const auto rounded = RoundedRectangleGeometry{box, 10}.closedCurve(randomIDs(8));
    // The outline starts where the top side meets the top right arc, one radius before x = 70.
    EXPECT_EQ(rounded.nodes[0].anchor.position, (Point{60, 20}));
    for (const auto& curve : {ellipse, rounded}) {
        EXPECT_TRUE(curve.isValid());
        EXPECT_EQ(curve.path().boundingBox(), box);
    }
    // 10 * (1 - √½) inside the corner runs the arc.
    EXPECT_NEAR(rounded.path().distance({70 - 2.9289, 20 + 2.9289}), 0, 0.01);
    // The same distance from the opposite corner, bottom left at (10, 50).
    EXPECT_NEAR(rounded.path().distance({10 + 2.9289, 50 - 2.9289}), 0, 0.01);
}

TEST(ClosedCurve, fittingMapsAnchorsAndHandles) {
    const auto ids = randomIDs(4);
    const Rect target{-5, 7, 80, 10};
    // x is scaled by 4 and y by 0.5. Ids are passed on unchanged, so the fitted ellipse must equal
    // one built directly in the target.
    EXPECT_EQ(ClosedCurve::ellipse({0, 0, 20, 20}, ids).fitted({0, 0, 20, 20}, target),
              ClosedCurve::ellipse(target, ids));
}

TEST(ClosedCurve, validityCountsNodesIdsAndExtent) {
    // One id more than a contour may have nodes, so the longest zigzag fails by its count and not
    // by a repeated id.
    const auto ids = randomIDs(CurveNode::maximumPerContour + 1);
    // Nodes one apart in x, alternating between y = 0 and the height, joined by straight sides.
    const auto zigzag = [&](std::size_t count, double height) {
        std::vector<CurveNode> nodes;
        for (std::size_t i = 0; i < count; ++i)
            nodes.push_back({{ids[i], {double(i), i % 2 * height}}, {}, {}, {}});
        return ClosedCurve{nodes};
    };
    EXPECT_FALSE(zigzag(2, 5).isValid());
    EXPECT_TRUE(zigzag(3, 5).isValid());
    // A height of 0.1 is enough, because the box is widened to whole edges before it is measured;
    // a height of 0 on y = 0 stays flat.
    EXPECT_TRUE(zigzag(3, 0.1).isValid());
    EXPECT_FALSE(zigzag(3, 0).isValid());
    EXPECT_TRUE(zigzag(10'000, 5).isValid());
    EXPECT_FALSE(zigzag(10'001, 5).isValid());

    auto curve = zigzag(3, 5);
    // The anchors are still fine here: a handle beyond 1e12 is enough to fail.
    curve.nodes.edit()[2].outgoing = {1.1e12, 0};
    EXPECT_FALSE(curve.isValid());
    curve = zigzag(3, 5);
    // Repeats the id of the first node in the last one.
    curve.nodes.edit()[2].anchor.id = ids[0];
    EXPECT_FALSE(curve.isValid());
}

TEST(RoundedRectangle, takesWholeRadiiUpToHalfTheShorterSide) {
    // Half of the shorter side is 12.5, so 12 is the largest whole radius that fits and 13 is too
    // much. Zero and fractions are refused as well.
    const struct {
        Rect bounds;
        double radius;
        bool valid;
    } cases[] = {
        {{0, 0, 40, 25}, 12, true},   {{0, 0, 40, 25}, 13, false}, {{0, 0, 40, 25}, 0, false},
        {{0, 0, 40, 25}, 2.5, false}, {{0, 0, 40, 0.5}, 0, false},
    };
    for (const auto& c : cases)
        EXPECT_EQ((RoundedRectangleGeometry{c.bounds, c.radius}.isValid()), c.valid) << c.radius;
}

}  // namespace zerafin
