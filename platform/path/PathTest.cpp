/*
 * Checks what PathBuilder and Path promise their callers: element order, boxes, contours, filling,
 * distance, reversal and transforms. Most tests draw with a builder, take the path from build()
 * and compare it with values worked out by hand. Equality is exact except for some distances to a
 * large circle.
 */
#include "platform/path/Path.h"

#include <gmock/gmock.h>

#include <array>
#include <numbers>

#include "platform/base/Parallel.h"

namespace zerafin {

TEST(PathBuilder, keepsTheOrderAndBeginsEveryContourWithAMove) {
    PathBuilder builder;
    builder.line({9, 9});  // nowhere to start from
    builder.move({1, 2});
    builder.line({3, 4});
    // Closing takes the current point back to (1, 2), so the curve drawn next gets a move to there
    // from the builder.
    builder.close();
    EXPECT_EQ(builder.currentPoint(), (Point{1, 2}));
    builder.quadratic({5, 5}, {6, 6});

    const Path path = builder.build();
    const std::vector<PathElement> expected = {
        {PathElement::move, {{1, 2}}},
        {PathElement::line, {{3, 4}}},
        {PathElement::close},
        {PathElement::move, {{1, 2}}},
        {PathElement::quadratic, {{5, 5}, {6, 6}}},
    };
    EXPECT_TRUE(std::ranges::equal(path.elements(), expected));
    EXPECT_TRUE(builder.isEmpty());
    EXPECT_EQ(path, Path(expected));
}

TEST(Path, boxesHoldTheCurveAndNotItsControlPoints) {
    EXPECT_TRUE(Path().boundingBox().isNull());

    PathBuilder builder;
    builder.move({0, 0});
    // At t = 0.5 the curve turns at y = 3/8 * 4 + 3/8 * 4 = 3, while its control points stand at
    // 4.
    builder.cubic({0, 4}, {3, 4}, {3, 0});
    const Path arch = builder.build();
    EXPECT_EQ(arch.boundingBox(), (Rect{0, 0, 3, 3}));
    EXPECT_EQ(arch.controlPointBox(), (Rect{0, 0, 3, 4}));

    const Rect large{-1e12, 7, 2e12, 1e12};
    EXPECT_EQ(Path::ellipse(large).boundingBox(), large);
}

TEST(Path, hasTheSameContoursOnEveryThread) {
    PathBuilder builder;
    for (int i = 0; i < 3'000; i++) builder.rectangle({double(i), 0, 1, 1});
    const Path path = builder.build();
    std::array<const PathContour*, 8> found;
    // Addresses are compared, not contents: threads that ask at the same time must get the one
    // array.
    inParallel(found.size(), 1, [&](std::size_t i) { found[i] = path.contours().data(); });
    EXPECT_THAT(found, testing::Each(path.contours().data()));
    EXPECT_EQ(path.contours().size(), 3'000u);
    EXPECT_EQ(path.contours().back().box, (Rect{2999, 0, 1, 1}));
}

TEST(Path, containsFollowsTheFillRule) {
    // Two squares, one in the other, and an open contour that encloses (25, 5).
    PathBuilder builder;
    builder.rectangle({0, 0, 10, 10});
    // Both squares run the same way, so the winding number in the inner one is 2: filled by
    // nonZero, a gap by evenOdd.
    builder.rectangle({2, 2, 6, 6});
    builder.move({20, 0});
    // The arch tops out at 0.75 * 13 = 9.75. At height 9 its left flank is near x = 22.97, so
    // (20.1, 9) is outside the curve though within its control point box.
    builder.cubic({20, 13}, {30, 13}, {30, 0});
    const Path path = builder.build();
    const struct {
        const char* name;
        Point point;
        bool nonZero, evenOdd;
    } cases[] = {
        {"outside", {-1, 5}, false, false},      {"left of a vertex", {-1, 0}, false, false},
        {"in one", {1, 5}, true, true},          {"in both", {5, 5}, true, false},
        {"under the arch", {25, 5}, true, true}, {"beside the arch", {20.1, 9}, false, false},
        {"not finite", {NAN, 5}, false, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(path.contains(c.point, FillRule::nonZero), c.nonZero);
        EXPECT_EQ(path.contains(c.point, FillRule::evenOdd), c.evenOdd);
    }
}

TEST(Path, distanceIsThatToTheOutline) {
    const Path circle = Path::ellipse({-1e6, -1e6, 2e6, 2e6});
    EXPECT_NEAR(circle.distance({0, 0}), 1e6, 1);
    EXPECT_EQ(circle.distance({1e6 + 5, 0}), 5);
    // No path element is a true arc, so the 300 lets the outline stray by 0.03 percent of the
    // radius.
    EXPECT_NEAR(circle.distance({0.25e6, 0.25e6}), 1e6 - 0.25e6 * std::numbers::sqrt2, 300);
    EXPECT_EQ(Path().distance({0, 0}), std::numeric_limits<double>::infinity());

    PathBuilder builder;
    builder.move({0, 0});
    builder.line({10, 0});
    builder.line({10, 10});
    // The right side is 8 away and the bottom 9; a line back from (10, 10) would pass at about
    // 4.95.
    EXPECT_EQ(builder.build().distance({2, 9}), 8);  // the way back is not part of an open contour
}

TEST(Path, isReversedInPlace) {
    PathBuilder builder;
    // The closed contour keeps its start, so the line that its close implied, from (4, 3) to (0,
    // 0), is drawn first when reversed. The open contour begins at its old end.
    const auto build = [&](bool isReversed) {
        if (!isReversed) {
            builder.move({0, 0}), builder.line({4, 0}), builder.cubic({5, 1}, {5, 2}, {4, 3});
            builder.close();
            builder.move({7, 7}), builder.quadratic({8, 9}, {9, 7}), builder.line({9, 0});
        } else {
            builder.move({0, 0}), builder.line({4, 3}), builder.cubic({5, 2}, {5, 1}, {4, 0});
            builder.close();
            builder.move({9, 0}), builder.line({9, 7}), builder.quadratic({8, 9}, {7, 7});
        }
        return builder.build();
    };
    EXPECT_EQ(build(false).reversed(), build(true));
    EXPECT_EQ(build(false).reversed().reversed(), build(false));
    EXPECT_TRUE(Path().reversed().isEmpty());
}

TEST(Path, staysNormalizedWhenPlaced) {
    PathBuilder builder;
    builder.rectangle({0, 0, 10, 10});
    builder.rectangle({5, 5, 10, 10});
    const Path region = builder.build().normalized(FillRule::nonZero);
    const auto knows = [&](const AffineTransform& place) {
        const Path placed = *region.transformed(place);
        // A path known to be normalised comes back with the same storage, so sharing shows that
        // the knowledge outlived the transform.
        return placed.normalized(FillRule::nonZero).sharesStorage(placed);
    };
    EXPECT_TRUE(knows(AffineTransform::rotation(1).translated(70, 900)));
    EXPECT_TRUE(knows(AffineTransform::scale(-0.01, 3)));
    EXPECT_FALSE(knows(AffineTransform::scale(1, 0)));
    EXPECT_FALSE(knows(AffineTransform::translation(1e15, 0)));
}

TEST(Path, transformedRefusesWhatIsNotFinite) {
    const Path square = Path::rectangle({1, 2, 3, 4});
    EXPECT_EQ(square.transformed(AffineTransform::scale(2, 3)), Path::rectangle({2, 6, 6, 12}));
    // The right edge at x = 4 would land on 4e308, beyond the largest double, and that refuses the
    // whole path.
    EXPECT_EQ(square.transformed(AffineTransform::scale(1e308, 1)), std::nullopt);
    EXPECT_EQ(Path().transformed(AffineTransform::translation(NAN, 0)), std::nullopt);
}

}  // namespace zerafin
