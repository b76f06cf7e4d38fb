/*
 * Pins the corner cases of rectangles, where null, empty, negative and touching ones differ, and
 * the order in which maps combine, with numbers that doubles hold exactly so that plain equality
 * will do.
 */
#include "platform/base/Geometry.h"

#include <gtest/gtest.h>

namespace zerafin {

TEST(Rect, unionAndIntersectionTreatNullAsNothing) {
    const Rect box{0, 0, 10, 10};
    EXPECT_EQ(Rect::null().united(box), box);
    EXPECT_EQ(box.united(Rect{20, 20, 0, 0}), (Rect{0, 0, 20, 20}));
    EXPECT_TRUE(box.intersected(Rect{11, 0, 5, 5}).isNull());
    EXPECT_EQ(box.intersected(Rect{5, 5, 10, 10}), (Rect{5, 5, 5, 5}));
}

// {12, 12, -4, -4} covers 8 to 12 both ways and so overlaps the box, though its given corner lies
// outside.
TEST(Rect, touchingIsNotIntersecting) {
    const Rect box{0, 0, 10, 10};
    const struct {
        const char* name;
        Rect other;
        bool intersects;
    } cases[] = {
        {"overlap", {9, 9, 5, 5}, true},           {"common edge", {10, 0, 5, 5}, false},
        {"line inside", {5, 2, 0, 4}, true},       {"line on the edge", {10, 2, 0, 4}, false},
        {"negative size", {12, 12, -4, -4}, true}, {"null", Rect::null(), false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(box.intersects(c.other), c.intersects);
        EXPECT_EQ(c.other.intersects(box), c.intersects);
    }
}

TEST(AffineTransform, concatenatesInOrderAndInverts) {
    const auto scaleThenMove =
        AffineTransform::scale(2, 4).concatenating(AffineTransform::translation(10, 20));
    // (1, 1) is scaled to (2, 4) first, then moved to (12, 24); the other order would give (22,
    // 84).
    EXPECT_EQ(scaleThenMove.apply(Point{1, 1}), (Point{12, 24}));
    EXPECT_EQ(scaleThenMove.inverted().apply(Point{12, 24}), (Point{1, 1}));
    EXPECT_EQ(AffineTransform::translation(10, 20).scaled(2, 4), scaleThenMove);

    // The determinant is 1·4 − 2·2 = 0.
    const AffineTransform singular{1, 2, 2, 4, 5, 6};
    EXPECT_EQ(singular.inverted(), singular);
}

}  // namespace zerafin
