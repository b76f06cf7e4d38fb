/*
 * Checks the boolean operations by the areas, curve counts, indices and contributors of their
 * results rather than by exact outlines, which could start at another point or run the other way.
 * The last test drives each kind of input just past a limit and compares the reason that is
 * thrown.
 */
#include "core/geometry/BooleanPaths.h"

#include <gmock/gmock.h>

#include "platform/path/Segment.h"

namespace zerafin {

namespace {

using testing::ElementsAre;

// Adds up the signed areas of the sides as seen from the origin. The absolute value makes the
// direction of the outline irrelevant.
double area(const Path& path) {
    double doubled = 0;
    forEachSegment(path.elements(), true,
                   [&](const Segment& side) { doubled += side.doubledArea({}); });
    return std::abs(doubled) / 2;
}

int curveCount(const Path& path) {
    int count = 0;
    for (const auto& element : path.elements()) count += element.kind == PathElement::cubic;
    return count;
}

const Path square = Path::rectangle({0, 0, 10, 10});
// Measured with the same function instead of taken from π, because the four cubics only come near
// a circle and the comparison allows just 1e-9.
const double circleArea = area(Path::ellipse({0, 0, 10, 10}));  // as drawn with four curves

}  // namespace

TEST(BooleanPaths, combinesShapesThatOverlapCoincideAndTouch) {
    // For the first case the overlap is 5 × 5, so the union is 100 + 100 - 25 = 175 and 75
    // remains. In the last case the four curves that remain are the edge of the hole.
    const struct {
        const char* name;
        Path second;
        double united, remaining;
        int curves;
    } cases[] = {
        {"overlapping", Path::rectangle({5, 5, 10, 10}), 175, 75, 0},
        {"equal", square, 100, 0, 0},
        {"sharing an edge", Path::rectangle({10, 0, 10, 10}), 200, 100, 0},
        {"apart", Path::rectangle({20, 0, 10, 10}), 200, 100, 0},
        {"a circle inside", Path::ellipse({0, 0, 10, 10}), 100, 100 - circleArea, 4},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const Path paths[] = {square, c.second};
        EXPECT_NEAR(area(BooleanPaths::combine(paths, BooleanOperation::unite)), c.united, 1e-9);
        const Path remaining = BooleanPaths::combine(paths, BooleanOperation::minusFront);
        EXPECT_NEAR(area(remaining), c.remaining, 1e-9);
        EXPECT_EQ(remaining.isEmpty(), c.remaining == 0);
        EXPECT_EQ(curveCount(remaining), c.curves);
    }
}

TEST(BooleanPaths, subtractsTheFrontmostFromThoseItOverlaps) {
    const Path paths[] = {square, Path::rectangle({40, 0, 10, 10}), Path::rectangle({2, 2, 4, 4}),
                          Path::rectangle({1, 1, 6, 6})};
    // The cutter covers 1 to 7 both ways, so the square keeps 100 - 36 = 64. Path 1 lies apart and
    // is missing from the results, while path 2 is swallowed whole and stays with an empty path.
    const auto results = BooleanPaths::subtractFromEach(paths);
    ASSERT_EQ(results.size(), 2u);
    EXPECT_EQ(results[0].targetIndex, 0u);
    EXPECT_NEAR(area(results[0].path), 64, 1e-9);
    EXPECT_EQ(results[1].targetIndex, 2u);
    EXPECT_TRUE(results[1].path.isEmpty());
}

TEST(BooleanPaths, dividesIntoConnectedRegionsByWhatCoversThem) {
    // The bar splits the square in two, and sticks out on both sides.
    const Path paths[] = {square, Path::rectangle({-5, 4, 20, 2})};
    // The square leaves two parts of 10 × 4, and the bar gives ends of 5 × 2 around a middle of 10
    // × 2. Parts with only the square come first; the other three share their top edge and go from
    // left to right, which puts the overlap between the ends.
    const auto regions = BooleanPaths::divide(paths);
    std::vector<std::vector<std::size_t>> contributors;
    std::vector<double> areas;
    for (const auto& region : regions) {
        contributors.push_back(region.contributors);
        // Rounded to six decimals so that the list can be compared exactly.
        areas.push_back(std::round(area(region.path) * 1e6) / 1e6);
    }
    EXPECT_THAT(areas, ElementsAre(40, 40, 10, 20, 10));
    EXPECT_THAT(contributors, ElementsAre(ElementsAre(0), ElementsAre(0), ElementsAre(1),
                                          ElementsAre(0, 1), ElementsAre(1)));
}

TEST(BooleanPaths, refusesTooMuch) {
    // Gives nothing when the work succeeds. Another type of exception passes through and fails the
    // test.
    const auto reasonOf = [](auto work) -> std::optional<BooleanPathError::Reason> {
        try {
            work();
        } catch (const BooleanPathError& error) {
            return error.reason();
        }
        return std::nullopt;
    };
    const auto unite = [&](std::size_t count) {
        return reasonOf([&] {
            BooleanPaths::combine(std::vector<Path>(count, square), BooleanOperation::unite);
        });
    };
    EXPECT_EQ(unite(0), BooleanPathError::tooComplex);
    EXPECT_EQ(unite(1), std::nullopt);
    EXPECT_EQ(unite(32), std::nullopt);
    EXPECT_EQ(unite(33), BooleanPathError::tooComplex);

    // Sixteen bars each way make 256 crossings and many more pieces.
    std::vector<Path> bars;
    // These are 32 simple paths, which the check of the operands still accepts, so the refusal
    // comes from the number of pieces.
    for (int i = 0; i < 16; ++i) {
        bars.push_back(Path::rectangle({i * 10.0, 0, 5, 200}));
        bars.push_back(Path::rectangle({0, i * 10.0, 200, 5}));
    }
    EXPECT_EQ(reasonOf([&] { BooleanPaths::divide(bars); }), BooleanPathError::divisionTooComplex);

    PathBuilder long_;
    long_.move({0, 0});
    // One line more than the 2,048 segments allowed, in a single path, so the number of paths
    // can't be the cause.
    for (int i = 0; i < 2049; ++i) long_.line({i + 1.0, i % 2 * 5.0});
    const Path paths[] = {long_.build()};
    EXPECT_EQ(reasonOf([&] { BooleanPaths::combine(paths, BooleanOperation::unite); }),
              BooleanPathError::tooComplex);
}

}  // namespace zerafin
