/*
 * Checks how a box is resized by one of its handles. Both tests walk a table of named cases: the
 * first gives a drag offset to resized, the second a proposed box to snapped, and the returned box
 * has to equal the expected one.
 */
#include "core/session/placing/ResizeBox.h"

#include <gtest/gtest.h>

namespace zerafin {
namespace {

using enum ResizeHandle;

// With kept proportions, the side with the greater factor leads: 50 and 5 on 100 × 50 are factors
// of 1.5 and 1.1, so the height becomes 75. A divider goes by its length instead, as 30 more on a
// width of 1 would make it 31 times as large.
TEST(BoxResize, followsItsHandle) {
    const Rect wide{0, 0, 100, 50};
    // About the centre, a drag counts twice: 11 grows by 2 × 1.6 to 14.2 and becomes 15, the
    // nearest odd number. A side that follows is rounded first: 50 × 34 / 30 is 56.7, then 57,
    // then 58, though 56 is the even number nearest to 56.7.
    const struct {
        const char* name;
        BoxResize resize;
        Point offset;
        Rect result;
    } cases[] = {
        {"right", {.handle = right, .start = wide}, {30, 9}, {0, 0, 130, 50}},
        {"the origin on its own side gives way",
         {.handle = right, .origin = TransformOrigin::right, .start = wide},
         {30, 0},
         {0, 0, 130, 50}},
        {"from the centre",
         {.handle = right, .fromCenter = true, .start = wide},
         {30, 0},
         {-30, 0, 160, 50}},
        {"never through the other side",
         {.handle = left, .origin = TransformOrigin::right, .start = wide},
         {150, 0},
         {99, 0, 1, 50}},
        {"in proportion, after the greater change",
         {.handle = bottomRight, .keepsAspect = true, .start = wide},
         {50, 5},
         {0, 0, 150, 75}},
        {"a divider by its length",
         {.handle = bottomRight,
          .keepsAspect = true,
          .rules = {.wholePixels = true},
          .start = {0, 0, 1, 136}},
         {30, 10},
         {0, 0, 1, 146}},
        {"the other side follows an edge",
         {.handle = bottom, .keepsAspect = true, .start = wide},
         {0, 50},
         {0, 0, 200, 100}},
        {"the side that follows is whole before it stays even",
         {.handle = right,
          .fromCenter = true,
          .keepsAspect = true,
          .rules = {.wholePixels = true},
          .start = {0, 0, 30, 50}},
         {2, 0},
         {-2, -4, 34, 58}},
        {"thin artwork stays in proportion",
         {.handle = bottomRight,
          .keepsAspect = true,
          .rules = {.anySize = true},
          .start = {0, 0, 100, 0.5}},
         {-50, 0},
         {0, 0, 50, 0.25}},
        {"an odd width stays odd about its middle",
         {.handle = right,
          .fromCenter = true,
          .rules = {.wholePixels = true},
          .start = {0, 0, 11, 10}},
         {1.6, 0},
         {-2, 0, 15, 10}},
        {"an even one stays even",
         {.handle = right,
          .fromCenter = true,
          .rules = {.wholePixels = true},
          .start = {0, 0, 10, 10}},
         {0.3, 0},
         {0, 0, 10, 10}},
        {"and has two at least",
         {.handle = right,
          .fromCenter = true,
          .rules = {.wholePixels = true},
          .start = {0, 0, 10, 10}},
         {-90, 0},
         {4, 0, 2, 10}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(c.resize.resized(c.offset), c.result);
    }
}

// With the levels 1, 2, 4, 8, 16, …
TEST(BoxResize, snapsToTheLevelsOfAScale) {
    // 30 goes to the level 32 and 9 to 8. A side that the handle doesn't move keeps its size even
    // when that is no level, like the height of 10.
    const ScaleSnapSettings doubling{.base = 16, .ratio = 2};
    const Rect start{0, 0, 20, 10};
    const struct {
        const char* name;
        BoxResize resize;
        // The left handle keeps the right edge at 20, so a width of 32 starts at -12.
        Rect proposed, result;
    } cases[] = {
        {"both sides", {.handle = bottomRight, .start = start}, {0, 0, 30, 9}, {0, 0, 32, 8}},
        {"only the one that moves",
         {.handle = right, .start = start},
         {0, 0, 30, 10},
         {0, 0, 32, 10}},
        {"in proportion",
         {.handle = right, .keepsAspect = true, .start = start},
         {0, 0, 30, 15},
         {0, 0, 32, 16}},
        {"to the left of what stays",
         {.handle = left, .start = start},
         {-10, 0, 30, 10},
         {-12, 0, 32, 10}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(c.resize.snapped(c.proposed, doubling), c.result);
    }
}

}  // namespace
}  // namespace zerafin
