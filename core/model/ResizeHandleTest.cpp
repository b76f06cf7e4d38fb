/*
 * Checks with worked numbers how a box is resized around an origin and which point stays for a
 * dragged handle, including boxes with negative width.
 */
#include "core/model/ResizeHandle.h"

#include <gtest/gtest.h>

namespace zerafin {

TEST(TransformOrigin, staysInPlaceWhileTheSizeChanges) {
    const Rect box{110, 20, -100, 50};  // stored backwards
    // The box covers x from 10 to 110 and y from 20 to 70, so right means 110 although the width
    // is negative.
    EXPECT_EQ(position(TransformOrigin::bottomRight, box), (Point{110, 70}));
    EXPECT_EQ(position(TransformOrigin::top, box), (Point{60, 20}));

    const Rect small{0, 0, 100, 20};
    // Half of what is lost goes to each side: (100 - 51) / 2 = 24.5. Rounded, the offset becomes
    // 25 and the centre moves by half a point.
    EXPECT_EQ(resized(small, {51, 10}, fraction(TransformOrigin::center), false),
              (Rect{24.5, 5, 51, 10}));
    EXPECT_EQ(resized(small, {51, 10}, fraction(TransformOrigin::center), true),
              (Rect{25, 5, 51, 10}));
    // Growing with the bottom right fixed pushes the other corner out by 50 and 10.
    EXPECT_EQ(resized(small, {150, 30}, fraction(TransformOrigin::bottomRight), false),
              (Rect{-50, -10, 150, 30}));
    EXPECT_EQ(fromRawValue<TransformOrigin>("bottomLeft"), TransformOrigin::bottomLeft);
    EXPECT_EQ(label(TransformOrigin::bottomLeft), "Bottom Left");
}

TEST(ResizeHandle, findsThePointThatStays) {
    using enum ResizeHandle;
    // For the right handle with the origin top right, x lies on the dragged side and turns to 0,
    // while y stays at the top. fromCenter wins over an origin.
    const struct {
        ResizeHandle handle;
        std::optional<TransformOrigin> origin;
        bool fromCenter;
        ResizeAnchor anchor;
    } cases[] = {
        {bottomRight, {}, false, {{0, 0}, {1, 1}}},
        {left, {}, false, {{1, 0.5}, {-1, 0}}},
        {bottomRight, TransformOrigin::center, false, {{0.5, 0.5}, {0.5, 0.5}}},
        {bottomRight, TransformOrigin::bottomRight, false, {{0, 0}, {1, 1}}},
        {right, TransformOrigin::topRight, false, {{0, 0}, {1, 0}}},
        {topLeft, TransformOrigin::topLeft, true, {{0.5, 0.5}, {-0.5, -0.5}}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(resizeAnchorFraction(c.handle, c.origin, c.fromCenter), c.anchor)
            << static_cast<int>(c.handle);
    EXPECT_EQ(position(topRight, {10, 20, 30, 40}), (Point{40, 20}));
}

}  // namespace zerafin
