/*
 * Checks the whole-number box of a line's strip, with the ends in either order, and which ends,
 * thicknesses and ids make a line invalid.
 */
#include "core/geometry/LineGeometry.h"

#include <gtest/gtest.h>

namespace zerafin {

namespace {

// Random ids keep the two ends distinct, so a line from here fails isValid() only for its numbers.
LineGeometry line(Point start, Point end, double thickness) {
    return {{UUID::random(), start}, {UUID::random(), end}, thickness};
}

}  // namespace

TEST(LineGeometry, stripLiesOnWholePixelsWhicheverEndComesFirst) {
    const struct {
        Point start, end;
        double thickness;
        Rect box;
    } cases[] = {
        {{0, 10}, {10, 10}, 1, {0, 10, 10, 1}},   {{0, 10}, {10, 10}, 2, {0, 9, 10, 2}},
        {{0, 10}, {10, 10}, 3, {0, 9, 10, 3}},    {{10, 0}, {10, 10}, 3, {9, 0, 3, 10}},
        {{0, 0}, {30, 40}, 10, {-4, -3, 38, 46}},
    };
    // In the slanted case the normal is (-0.8, 0.6) and 5 goes to each side, so the corners are
    // (4, -3), (34, 37), (26, 43) and (-4, 3): a box from (-4, -3), 38 by 46.
    for (const auto& c : cases) {
        SCOPED_TRACE(c.thickness);
        EXPECT_EQ(line(c.start, c.end, c.thickness).bounds(), c.box);
        EXPECT_EQ(line(c.end, c.start, c.thickness).bounds(), c.box);
    }
}

TEST(LineGeometry, validityAndWhatAnInvalidLineCovers) {
    const struct {
        Point end;
        double thickness;
        bool valid;
    } cases[] = {
        {{0, 5}, 1, true},         {{0, 5}, 0.5, false},    {{0, 5}, 0, false},
        {{0, 5}, 1e12, true},      {{0, 5}, 1e13, false},   {{0, 0}, 1, false},
        {{1e12, 0}, 1, true},      {{1.1e12, 0}, 1, false}, {{NAN, 0}, 1, false},
        {{0, INFINITY}, 1, false},
    };
    for (const auto& c : cases) {
        const auto tested = line({0, 0}, c.end, c.thickness);
        EXPECT_EQ(tested.isValid(), c.valid) << c.end.x << " " << c.end.y << " " << c.thickness;
        EXPECT_EQ(tested.bounds() == Rect{}, !c.valid);
    }
    // Positions and thickness are fine here, so the shared id alone makes it invalid.
    auto closed = line({0, 0}, {5, 5}, 1);
    closed.end.id = closed.start.id;
    EXPECT_FALSE(closed.isValid());
}

}  // namespace zerafin
