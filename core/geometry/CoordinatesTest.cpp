/*
 * Runs tables of boxes through the rounding, validity and mapping functions and compares the
 * results exactly. The rows concentrate on the borders: noise just inside the tolerance, edges at
 * the limit, negative sizes, null boxes and axes without extent.
 */
#include "core/geometry/Coordinates.h"

#include <gtest/gtest.h>

namespace zerafin {

TEST(OutwardIntegralRect, growsToWholeEdgesButForgivesNoise) {
    // At 1e9 an excess of 1e-6 still counts as noise, though it is far above the 1e-12 that
    // applies to small numbers. A negative size is read by its edges: y = 3.5 with height -3
    // covers 0.5 to 3.5 and grows to 0 to 4.
    const struct {
        const char* name;
        Rect in, out;
    } cases[] = {
        {"grows outward", {0.2, 0.7, 10.1, 3.2}, {0, 0, 11, 4}},
        {"snaps noise", {0.9999999999999, 0, 2, 2}, {1, 0, 2, 2}},
        {"allows more noise for large numbers", {1e9 + 1e-6, 0, 10, 1}, {1e9, 0, 10, 1}},
        {"keeps an empty box", {5, 5, 0, 0}, {5, 5, 0, 0}},
        {"never collapses", {4.9999999999999, 0, 1e-13, 1}, {4, 0, 1, 1}},
        {"reads a negative size", {10, 3.5, -4, -3}, {6, 0, 4, 4}},
        {"leaves nothing alone", Rect::null(), Rect::null()},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(outwardIntegralRect(c.in), c.out);
    }
}

TEST(RectIsValid, limitsEdgesAndSize) {
    const double nan = std::nan("");
    // The limit applies to the edges too: a width of 1e12 passes from x = 0 but not from x = 1.
    // The negative size covers 1 to 2 and counts as 1 × 1.
    const struct {
        Rect rect;
        bool valid, validWhenWhole;
    } cases[] = {
        {{0, 0, 1, 1}, true, true},     {{0.5, 0, 2, 2}, true, false},
        {{0, 0, 0.5, 1}, false, false}, {{2, 2, -1, -1}, true, true},
        {{0, 0, 1e12, 1}, true, true},  {{1, 0, 1e12, 1}, false, false},
        {{nan, 0, 1, 1}, false, false}, {Rect::null(), false, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.rect.x << " " << c.rect.width);
        EXPECT_EQ(rectIsValid(c.rect, false), c.valid);
        EXPECT_EQ(rectIsValid(c.rect, true), c.validWhenWhole);
    }
}

TEST(RemapRect, keepsThePlaceWithinTheFrame) {
    const Rect hundred{0, 0, 100, 100}, fifty{0, 0, 50, 50};
    // In "stays inside", x runs from 45 to 60 and is cut at 50, and y from -5 to 10 is cut at 0.
    // In the last row the width doubles, while the height of 0 stays and y moves from 7 to 9.
    const struct {
        const char* name;
        bool whole;
        Rect in, from, to, out;
    } cases[] = {
        {"scales", false, {10, 10, 20, 20}, hundred, fifty, {5, 5, 10, 10}},
        {"scales to fractions", false, {1, 1, 1, 1}, hundred, fifty, {0.5, 0.5, 0.5, 0.5}},
        {"stays a pixel wide", true, {1, 1, 1, 1}, hundred, fifty, {1, 1, 1, 1}},
        {"stays inside", true, {90, -10, 30, 30}, hundred, fifty, {45, 0, 5, 10}},
        {"moves what can't be scaled",
         false,
         {3, 7, 10, 0},
         {3, 7, 10, 0},
         {13, 9, 20, 5},
         {13, 9, 20, 0}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(remapRect(c.whole, c.in, c.from, c.to), c.out);
    }
}

}  // namespace zerafin
