/*
 * Checks turns, angles, validity and the way back to local coordinates, mostly with exact
 * comparisons, since the transforms promise whole numbers where noise alone stands in the way.
 * Transforms are written as a, b, c, d, tx, ty.
 */
#include "core/model/ObjectTransform.h"

#include <gtest/gtest.h>

#include <cmath>

namespace zerafin {

TEST(ObjectTransform, turnsAreExactWhereTheyCanBe) {
    const struct {
        ObjectTransform from;
        double degrees;
        Point center;
        ObjectTransform to;
    } cases[] = {
        {{}, 90, {0, 0}, {0, 1, -1, 0, 0, 0}},
        {{}, 180, {0, 0}, {-1, 0, 0, -1, 0, 0}},
        {{}, -360, {7, 3}, {}},
        {{1, 0, 0, 1, 10, 0}, 90, {0, 0}, {0, 1, -1, 0, 0, 10}},
        {{}, 90, {50, 20}, {0, 1, -1, 0, 70, -30}},
        {{1, 0, 0, 1, 5.0000000000005, 5.000000000002}, 0, {0, 0}, {1, 0, 0, 1, 5, 5.000000000002}},
    };
    // For the centre (50, 20) the arm to the origin is (-50, -20); a quarter turn makes it (20,
    // -50), which puts the offset at (70, -30). In the last case an excess of 5e-13 is noise and
    // goes, while 2e-12 is kept.
    for (const auto& c : cases) EXPECT_EQ(c.from.rotated(c.degrees, c.center), c.to) << c.degrees;
    EXPECT_NEAR(ObjectTransform{}.rotated(45, {}).a, 0.7071067811865476, 1e-15);
    EXPECT_EQ((ObjectTransform{0, 1, -1, 0, 0, 0}.angle()), 90);
    EXPECT_EQ((ObjectTransform{1, -1, 1, 1, 0, 0}.angle()), -45);
    EXPECT_EQ((ObjectTransform{-1, -0.0, 0, -1, 0, 0}.angle()), 180);
    // -0 equals 0 in a comparison, so the sign has to be looked at by itself.
    EXPECT_FALSE(std::signbit(ObjectTransform{1, -0.0, 0, -1, 0, 0}.angle()));
}

TEST(ObjectTransform, validityAndAxes) {
    const struct {
        ObjectTransform transform;
        bool valid, preservesAxes;
    } cases[] = {
        {{}, true, true},
        {{0, 1, -1, 0, 0, 0}, true, true},
        {{-2, 0, 0, 3, 0, 0}, true, true},
        {{1, 0, 0.5, 1, 0, 0}, true, false},
        {{1, 0, 0, 1e-12, 0, 0}, true, true},
        {{1, 0, 0, 1e-13, 0, 0}, false, true},
        {{1, 0, 0, 1, 1e12, 0}, true, true},
        {{1, 0, 0, 1, 1.0000000001e12, 0}, false, true},
        {{1, 0, 0, 1, 0, NAN}, false, true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.transform.d << " " << c.transform.tx);
        // The smallest determinant accepted is 1e-12, and the largest offset 1e12. Whether axes
        // are preserved is told from a, b, c and d, so it holds for invalid transforms too.
        EXPECT_EQ(c.transform.isValid(), c.valid);
        EXPECT_EQ(c.transform.preservesAxes(), c.preservesAxes);
    }
}

TEST(ObjectTransform, goesBackToLocalCoordinates) {
    const ObjectTransform doubled{2, 0, 0, 2, 100, 100};
    EXPECT_EQ(doubled.unapplying({110, 100}), (Point{5, 0}));
    // A displacement ignores the offset: 10 / 2 is 5, where the point above first loses 100.
    EXPECT_EQ(doubled.localPoint({10, 0}), (Point{5, 0}));
}

}  // namespace zerafin
