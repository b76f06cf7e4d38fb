/*
 * Tests alignedObjects with two rectangles against a selection, an artboard and a fixed object,
 * and then with a group. Each case gives the offsets of both rectangles and the part that whole
 * points leave over.
 */
#include "core/model/ArtworkAlignment.h"

#include <gmock/gmock.h>

#include "core/model/TestObjects.h"

namespace zerafin {

namespace {

using namespace test;
using testing::ElementsAre;

}  // namespace

// The first two cases differ only in their target: from 5.7 the second object moves 5 points
// within the selection, whose edge it may not pass, but 6 points towards the artboard's edge.
TEST(ArtworkAlignment, movesWholePointsAndStaysInsideTheSelection) {
    const Rect board{0, 0, 200, 100};
    const AlignmentTarget selection{AlignmentTarget::selection}, artboard{},
        fixed{AlignmentTarget::object, id(9)};
    using enum ArtworkAlignment;
    const struct {
        const char* name;
        double secondX;
        ArtworkAlignment alignment;
        AlignmentTarget target;
        std::vector<Point> offsets;
        double rest;
    } cases[] = {
        {"to the selection's edge", 5.7, left, selection, {{0, 0}, {-5, 0}}, 0.7},
        {"to the artboard's edge", 5.7, left, artboard, {{0, 0}, {-6, 0}}, 0.3},
        {"halves towards zero", 5.5, left, artboard, {{0, 0}, {-5, 0}}, 0.5},
        {"to the right", 50, right, selection, {{60, 0}, {0, 0}}, 0},  // 10 and 20 wide
        {"around the larger one", 50, center, selection, {{30, 0}, {-25, 0}}, 0},
        {"top of another object", 50, top, fixed, {{0, 30}, {0, 30}}, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const DrawingObjects objects{rectangle(1, {0, 0, 10, 10}),
                                     rectangle(2, {c.secondX, 0, 20, 10})};
        // Only the fixed target has a box of its own; its top at 30 moves both by 30.
        const auto reference =
            c.target == fixed ? std::optional(Rect{100, 30, 10, 10}) : std::nullopt;
        const auto result = alignedObjects(objects, c.alignment, c.target, reference, board);
        ASSERT_TRUE(result);
        EXPECT_EQ(result->offsets, c.offsets);
        // In binary, 5.7 - 5 is not exactly 0.7.
        EXPECT_NEAR(result->maximumVisualOffset, c.rest, 1e-9);
    }
}

TEST(ArtworkAlignment, groupsMoveAsOne) {
    DrawingObjects objects{rectangle(1, {50, 0, 10, 10}), rectangle(2, {20, 40, 10, 10}),
                           rectangle(3, {5, 0, 5, 5})};
    // Both paths end in the same id, so the two form one unit from x = 20 to 60 that moves by -20
    // as a whole.
    objects.edit(0).groupPath = {id(51), id(50)};
    objects.edit(1).groupPath = {id(50)};
    const auto result = alignedObjects(objects, ArtworkAlignment::left, {}, {}, {0, 0, 100, 100});
    ASSERT_TRUE(result);
    EXPECT_THAT(result->offsets, ElementsAre(Point{-20, 0}, Point{-20, 0}, Point{-5, 0}));
    // A reference without width is no usable box, so there is no result.
    EXPECT_FALSE(
        alignedObjects(objects, ArtworkAlignment::left, {}, Rect{0, 0, 0, 5}, {0, 0, 100, 100}));
}

}  // namespace zerafin
