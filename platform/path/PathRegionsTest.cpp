/*
 * Checks region operations by area, node count and exact equality. Expected areas come from
 * hand-made tables, from identities between the results, or from ScannedAreas, which measures the
 * input without using region operations. RandomShapes supplies repeatable input, where a coarse
 * step provokes common points and edges and a tiny one gives nearly arbitrary coordinates. Other
 * tests cover limits: empty input, far or tiny coordinates, and work that exceeds a budget.
 */
#include <gtest/gtest.h>

#include <numbers>
#include <random>

#include "platform/path/PlacedPath.h"
#include "platform/path/TestPathMeasures.h"

namespace zerafin {
namespace {

constexpr FillRule nonZero = FillRule::nonZero, evenOdd = FillRule::evenOdd;

Path rectangle(double x, double y, double width, double height) {
    return Path::rectangle({x, y, width, height});
}
Path circle(double x, double y, double radius) {
    return Path::ellipse({x - radius, y - radius, 2 * radius, 2 * radius});
}
// Flips the sign of y, which also reverses the direction of turning. A circle centred on y = 0
// therefore keeps its place and merely runs the other way.
Path mirrored(const Path& path) {
    return *path.transformed(AffineTransform::scale(1, -1));
}
// Needs at least one point, because the first is read without a check.
Path polygon(std::initializer_list<Point> points) {
    PathBuilder builder;
    builder.move(*points.begin());
    for (const Point& p : std::span(points.begin() + 1, points.end())) builder.line(p);
    builder.close();
    return builder.build();
}
// The same elements, without what the path may remember of its making.
Path rebuilt(const Path& path) {
    return Path(std::vector<PathElement>(path.elements().begin(), path.elements().end()));
}

// Sums signed areas measured from the origin. For closed contours the choice of that point cancels
// out, so the sign of the sum gives the direction. With several contours the larger areas decide.
bool runsClockwise(const Path& path) {
    double doubled = 0;
    forEachSegment(path.elements(), true,
                   [&](const Segment& side) { doubled += side.doubledArea({}); });
    return doubled < 0;
}

// Closed shapes that cross themselves, from a seed that is the same on every system.
class RandomShapes {
  public:
    explicit RandomShapes(unsigned seed) : random(seed) {}

    // Steps of 1 make common points and edges the rule.
    Path shape(double step, bool curved) {
        const auto number = [&] {
            // The generator yields 32 bits, so the quotient lies in [0, 1) and the result is a
            // multiple of step from 0 to about 6. With step 1 these are the seven values 0 to 6.
            return step * std::floor(random() / 4294967296.0 * (6 / step + 1));
        };
        // Braces fix the order of evaluation from left to right, so x is drawn before y with every
        // compiler. Parentheses of a function call would leave the order open and make the shapes
        // differ.
        const auto point = [&] { return Point{number(), number()}; };
        PathBuilder builder;
        builder.move(point());
        for (unsigned i = 0, count = 2 + random() % 5; i < count; i++) {
            // Three points are drawn even for a line, which then uses just the last one.
            const Point a = point(), b = point(), end = point();
            // About two of three segments become curves. Without curved, the short circuit skips
            // this draw, so the same seed then gives other shapes and not the same ones with
            // straight sides.
            if (curved && random() % 3)
                builder.cubic(a, b, end);
            else
                builder.line(end);
        }
        builder.close();
        return builder.build();
    }

  private:
    std::mt19937 random;
};

}  // namespace

TEST(PathRegions, haveTheRightAreaAndNoNeedlessNodes) {
    const Path square = rectangle(0, 0, 10, 10), disc = circle(0, 0, 10);
    const double discArea = area(disc);
    const auto quarters = disc.elements();
    // The move and the first two quarter curves, closed by a straight line: half of the disc, with
    // three nodes.
    const Path half({quarters[0], quarters[1], quarters[2], {PathElement::close}});
    struct Expected {
        double area;
        int nodes;
    };
    // Nodes show whether needless points were dropped. For "part of a side" the areas add up to
    // 100 + 40, and the four corners of both shapes remain, which makes 8. A square without its
    // circle falls into four corner pieces of three nodes, 12 together. The thin ring has the area
    // 2 * 500 * 1e-4 * pi, about a thousandth of the disc with radius 10, while a ring a hundred
    // times thinner must vanish as a rounding error.
    const struct {
        const char* name;
        Path a, b;
        Expected united, common, rest;
    } cases[] = {
        {"crossing circles", disc, circle(5, 0, 10), {413.2071, 8}, {215.2876, 4}, {98.9595, 6}},
        {"equal circles", disc, disc, {discArea, 4}, {discArea, 4}, {0, 0}},
        {"equal but reversed", disc, mirrored(disc), {discArea, 4}, {discArea, 4}, {0, 0}},
        {"common side", square, rectangle(10, 0, 10, 10), {200, 4}, {0, 0}, {100, 4}},
        {"part of a side", square, rectangle(10, 3, 10, 4), {140, 8}, {0, 0}, {100, 4}},
        {"overlap along a side", square, rectangle(5, 0, 10, 10), {150, 4}, {50, 4}, {50, 4}},
        {"corner to corner", square, rectangle(10, 10, 10, 10), {200, 8}, {0, 0}, {100, 4}},
        {"inside, on a side", square, rectangle(2, 0, 4, 4), {100, 4}, {16, 4}, {84, 8}},
        {"outside, on two sides", rectangle(2, 0, 4, 10), square, {100, 4}, {40, 4}, {0, 0}},
        {"circle in its square",
         rectangle(-10, -10, 20, 20),
         disc,
         {400, 4},
         {discArea, 4},
         {400 - discArea, 12}},
        {"circles side by side", disc, circle(20, 0, 10), {2 * discArea, 8}, {0, 0}, {discArea, 4}},
        {"circle touching inside",
         disc,
         circle(5, 0, 5),
         {discArea, 4},
         {discArea / 4, 4},
         {discArea * 0.75, 8}},
        {"half of the circle", disc, half, {discArea, 4}, {discArea / 2, 3}, {discArea / 2, 3}},
        {"thin strip across",
         square,
         rectangle(-5, 5, 20, 1e-6),
         {100.00001, 12},
         {1e-5, 4},
         {99.99999, 8}},
        {"thin ring",
         circle(0, 0, 500),
         circle(0, 0, 500 - 1e-4),
         {discArea * 2500, 4},
         {discArea * 2500, 4},
         {discArea * 1e-3, 8}},
        {"ring of rounding errors",
         circle(0, 0, 500),
         circle(0, 0, 500 - 1e-6),
         {discArea * 2500, 4},
         {discArea * 2500, 4},
         {0, 0}},
    };
    for (const auto& c : cases) {
        // No single operand here overlaps itself, so both rules must give the same results.
        for (const FillRule rule : {nonZero, evenOdd}) {
            SCOPED_TRACE(c.name);
            const std::pair<Path, Expected> results[] = {{c.a.united(c.b, rule), c.united},
                                                         {c.a.intersection(c.b, rule), c.common},
                                                         {c.a.subtracting(c.b, rule), c.rest}};
            for (const auto& [result, expected] : results) {
                // The tolerance is relative, so where 0 is expected the area must be exactly 0.
                EXPECT_NEAR(area(result), expected.area, 1e-6 * expected.area);
                EXPECT_EQ(nodeCount(result), expected.nodes);
                EXPECT_EQ(result.isEmpty(), expected.nodes == 0);
            }
            EXPECT_EQ(c.a.intersects(c.b, rule), c.common.nodes > 0);
        }
    }
}

// Areas of both paths together, of what they share and of the first one without the second,
// measured along many level lines.
struct ScannedAreas {
    double united = 0, common = 0, rest = 0;

    // Cuts both paths with 700 horizontal lines through the middle of equally high strips. Along a
    // line, the crossings sorted by x give the winding numbers of both operands, and the width of
    // a span times the strip height adds to the areas. The common bounding box must have a height,
    // because positions are divided by the step.
    ScannedAreas(const Path& a, const Path& b, FillRule rule) {
        struct Crossing {
            double x;
            int operand, turn;
        };
        constexpr int lineCount = 700;
        const Rect box = a.boundingBox().united(b.boundingBox());
        const double step = box.height / lineCount;
        std::vector<std::vector<Crossing>> lines(lineCount);
        // Index of the first level line at or above y. Line i lies i + 0.5 steps above the bottom,
        // so a point 1.2 steps up gives ceil(0.7) = 1, the line at 1.5 steps. The clamp keeps
        // rounding at the borders from leading outside the array.
        const auto lineAbove = [&](double y) {
            return std::clamp(int(std::ceil((y - box.minY()) / step - 0.5)), 0, lineCount);
        };
        const auto add = [&](const Path& path, int operand) {
            forEachSegment(path.elements(), true, [&](const Segment& segment) {
                // Curves are measured as 64 chords, one reason why comparisons with these areas
                // need a tolerance.
                const int chordCount = segment.isLine ? 1 : 64;
                for (int k = 0; k < chordCount; k++) {
                    const Point from = segment.at(double(k) / chordCount),
                                to = segment.at((k + 1.0) / chordCount);
                    // The inner braces select the overload of minmax that returns values. With two
                    // plain arguments it would return references to temporaries that are gone
                    // after this statement.
                    const auto [low, high] = std::minmax({lineAbove(from.y), lineAbove(to.y)});
                    // The range excludes high, so a point shared by two chords isn't counted
                    // twice. A horizontal chord has low equal to high and is skipped, which also
                    // keeps the division below from meeting a zero height.
                    for (int i = low; i < high; i++) {
                        const double y = box.minY() + (i + 0.5) * step;
                        lines[i].push_back(
                            {from.x + (to.x - from.x) * (y - from.y) / (to.y - from.y), operand,
                             from.y < to.y ? 1 : -1});
                    }
                }
            });
        };
        add(a, 0);
        add(b, 1);
        for (auto& line : lines) {
            std::ranges::sort(line, {}, &Crossing::x);
            int winding[2] = {};
            // Any start will do: both windings are 0 before the first crossing, so the first part
            // is added to nothing.
            double before = 0;
            for (const Crossing& crossing : line) {
                const auto isInside = [&](int i) {
                    // Testing against 0 rather than 1 matters, since -1 % 2 is -1 in C++.
                    return rule == nonZero ? winding[i] != 0 : winding[i] % 2 != 0;
                };
                // The part lies to the left of this crossing, so it must be added before the
                // winding changes. Crossings at the same x give parts of width 0, so their order
                // doesn't matter.
                const double part = (crossing.x - before) * step;
                if (isInside(0) || isInside(1)) united += part;
                if (isInside(0) && isInside(1)) common += part;
                if (isInside(0) && !isInside(1)) rest += part;
                winding[crossing.operand] += crossing.turn;
                before = crossing.x;
            }
        }
    }
};

// What documents are made of: nothing here may meet the work limit.
TEST(PathRegions, keepUpWithDetailedDrawings) {
    const auto repeated = [](int count, auto shape) {
        PathBuilder builder;
        for (int i = 0; i < count; i++) builder.append(shape(i));
        return builder.build();
    };
    // Moves points by at most half a unit in x and y, which gives outlines that nearly coincide
    // with the original and differ from it by slivers.
    const auto roundedTo = [](double unit, const Path& path) {
        std::vector<PathElement> elements(path.elements().begin(), path.elements().end());
        for (PathElement& element : elements)
            for (Point& p : element.points)
                p = {std::round(p.x / unit) * unit, std::round(p.y / unit) * unit};
        return Path(std::move(elements));
    };
    const auto anywhere = [](int i) {  // evenly in a square of 1000
        return Point{std::fmod(i * 754.8776662466927, 1000),
                     std::fmod(i * 569.8402909980532, 1000)};
    };
    // The hole is placed at -y because mirroring brings it back to y, concentric with the outer
    // circle but running the other way. Under the nonzero rule 1 - 1 = 0 leaves it open.
    const auto ring = [&](int i, double hole) {
        PathBuilder builder;
        builder.append(circle(anywhere(i).x, anywhere(i).y, 100));
        builder.append(mirrored(circle(anywhere(i).x, -anywhere(i).y, hole)));
        return builder.build();
    };
    // Five columns and four rows. The distance of about 50 exceeds the diameter of 40, so the dots
    // stay apart.
    const Path dots =
        repeated(20, [](int i) { return circle(50.123 * (i % 5), 50.321 * (i / 5), 20); });
    const Path turnedDots = *dots.transformed(AffineTransform::rotation(1));
    // Strips 0.1 high at every 0.25 fill a height of 1000; turning them makes their long edges
    // slanted.
    const Path hatch = *repeated(4000, [](int i) {
                            return rectangle(0, i * 0.25, 1000, 0.1);
                        }).transformed(AffineTransform::rotation(0.5));
    const auto scribble = [&](int i) {  // with a slightly different place for each
        const Point shift{i * 1e-3, i * 1e-3};
        PathBuilder builder;
        builder.move(anywhere(0) + shift);
        // Twelve curves, with k from 1 to 34. The last one ends at (34 + 2) % 36 = 0, back at the
        // start.
        for (int k = 1; k < 36; k += 3)
            builder.cubic(anywhere(k) + shift, anywhere(k + 1) + shift,
                          anywhere((k + 2) % 36) + shift);
        builder.close();
        return builder.build();
    };
    const auto wave = [&](int i) {
        const auto at = [&](double k, double radius) {
            // 300 steps of pi / 150 make one full turn. The control points lie alternately outside
            // and inside the radius of 300, so the outline ripples, and copies shifted by 1e-3
            // cross or nearly touch along its whole length.
            const double angle = k * std::numbers::pi / 150;
            return Point{500 + radius * std::cos(angle) + i * 1e-3, 500 + radius * std::sin(angle)};
        };
        PathBuilder builder;
        builder.move(at(0, 300));
        for (int k = 0; k < 300; k++)
            builder.cubic(at(k + 0.3, k % 2 ? 310 : 290), at(k + 0.7, k % 2 ? 310 : 290),
                          at(k + 1, 300));
        builder.close();
        return builder.build();
    };
    const Path window = circle(400, 600, 300);
    const struct {
        const char* name;
        Path a, b;
        double restTolerance = 5e-4;  // level lines can't measure slivers as well
    } cases[] = {
        {"nearly equal circles", dots, roundedTo(1e-4, dots), 0.1},
        {"the same, turned", turnedDots, roundedTo(1e-3, turnedDots), 0.1},
        {"many layers",
         repeated(1000, [&](int i) { return circle(anywhere(i).x, anywhere(i).y, 150); }), window},
        {"many layers with holes", repeated(300, [&](int i) { return ring(i, 95); }), window},
        {"many layers that cancel",
         repeated(150, [&](int i) { return i % 2 ? ring(i, 50) : mirrored(ring(i, 50)); }), window},
        {"slanted hatch", hatch, window},
        {"nearly equal outlines", repeated(8, wave), window},
        {"nearly equal outlines that cross themselves", repeated(40, scribble), window},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // Measured from the unprocessed input, so a fault in the region operations can't hide in
        // the expected values.
        const ScannedAreas expected(c.a, c.b, nonZero);
        EXPECT_NEAR(area(c.a.united(c.b, nonZero)), expected.united, 5e-4 * expected.united);
        EXPECT_NEAR(area(c.a.intersection(c.b, nonZero)), expected.common, 5e-4 * expected.common);
        EXPECT_NEAR(area(c.a.subtracting(c.b, nonZero)), expected.rest,
                    c.restTolerance * expected.rest);
    }
}

// One curve begins on another and crosses it again soon.
TEST(PathRegions, keepCurvesInOrderWhereOneBeginsOnAnother) {
    using enum PathElement::Kind;
    const Path cases[] = {
        Path({{move, {{0, 0}}},
              {cubic, {{3, 1}, {4, 0}, {5, 0}}},
              {line, {{3, 3}}},
              {cubic, {{4, 0}, {3, 1}, {0, 6}}},
              {cubic, {{1, 2}, {3, 2}, {3, 6}}},
              {line, {{4, 0}}},
              {close}}),
        Path({{move, {{5, 2}}},
              {cubic, {{2, 2}, {6, 5}, {1, 0}}},
              {line, {{2, 0}}},
              {cubic, {{2, 5}, {6, 3}, {1, 2}}},
              {cubic, {{5, 2}, {1, 0}, {5, 2}}},
              {cubic, {{6, 5}, {1, 3}, {1, 0}}},
              {close}}),
    };
    for (const Path& path : cases) {
        // With an empty second operand, united is simply the area of the path under the given
        // rule.
        const double expected = ScannedAreas(path, {}, nonZero).united;
        EXPECT_NEAR(area(path.normalized(nonZero)), expected, 1e-3 * expected);
    }
}

TEST(PathRegions, leaveNothingOfAShapeWithoutItself) {
    RandomShapes random(3);
    for (int i = 0; i < 300; i++) {
        SCOPED_TRACE(i);
        const Path a = random.shape(1e-9, true), b = random.shape(1e-9, true);
        const auto place =
            AffineTransform::rotation(i).concatenating(AffineTransform::translation(500, i));
        const Path part = a.intersection(b, nonZero);
        // Moving there and back changes coordinates by rounding errors, so the part may stick out
        // of the shape it was cut from. Subtracting that shape must still leave an empty path, not
        // slivers.
        const Path moved = *part.transformed(place)->transformed(place.inverted());
        EXPECT_TRUE(moved.subtracting(a, nonZero).isEmpty());
    }
}

TEST(PathRegions, returnWhatIsInsideAClipUnchanged) {
    // The arrow is tested in both directions of turning, and fractions such as 0.1 have no exact
    // binary form. Recomputed coordinates or a changed direction would therefore be likely to show
    // in the comparisons below.
    const Path arrow = polygon({{3, 1}, {5, 7.1}, {3, 5}, {1, 7}});
    const Path shapes[] = {arrow, mirrored(arrow), circle(3, 4, 2.7),
                           rectangle(0.1, 0.2, 0.3, 0.4)};
    for (const Path& shape : shapes) {
        for (const Path& clip : {rectangle(-1e12, -1e12, 2e12, 2e12), circle(0, 0, 50),
                                 polygon({{-40, -30}, {50, -30}, {0, 90}})}) {
            EXPECT_EQ(shape.intersection(clip, evenOdd), shape);
            EXPECT_TRUE(shape.subtracting(clip, evenOdd).isEmpty());
        }
        // The tightest clip: the shape touches its sides, yet must come back equal.
        EXPECT_EQ(shape.intersection(Path::rectangle(shape.boundingBox()), evenOdd), shape);
    }
}

TEST(PathRegions, keepTheEdgesOfAClipExact) {
    // Edges that binary fractions can't hold exactly. The upper one, near 14.99, cuts through all
    // three shapes; the small circle, for example, reaches from 14.1 to 15.9.
    const Rect clip{0.1, 0.7, 1e3 / 3, 1e2 / 7};
    const Path shapes[] = {circle(0, 0, 200), polygon({{-7, 3}, {900, -44}, {31, 800}}),
                           circle(330, 15, 0.9)};
    for (const Path& shape : shapes) {
        const Rect box = shape.intersection(Path::rectangle(clip), nonZero).boundingBox();
        // No tolerance: a box that exceeded the clip by a single rounding step would change when
        // intersected with it.
        EXPECT_EQ(box.intersected(clip), box);
        EXPECT_EQ(box.maxY(), clip.maxY());
    }
}

TEST(PathRegions, divideAreaWithoutLossOrOverlap) {
    const struct {
        const char* name;
        double step;
        bool curved;
        AffineTransform transform;
        // Relative to the area that shapes can occupy. The far lattice gets more than other
        // polygons because doubles near 1e9 are about 1.2e-7 apart.
        double tolerance;
    } cases[] = {
        {"any polygons", 1e-9, false, {}, 1e-12},
        {"any curves", 1e-9, true, {}, 2e-6},
        {"polygons on a lattice", 1, false, {}, 1e-12},
        {"curves on a lattice", 1, true, {}, 2e-6},
        {"turned lattice, far out", 1, false,
         AffineTransform::translation(1e9, -1e9).concatenating(AffineTransform::rotation(0.3)),
         1e-6},
        {"huge", 1, true, AffineTransform::scale(1e11, -1e11), 2e-6},
        {"tiny", 1, true, AffineTransform::scale(1e-11, 1e-11), 2e-6},
    };
    for (const auto& c : cases) {
        // Seeded anew for each case, so the curved lattice, "huge" and "tiny" test the same shapes
        // at different sizes.
        RandomShapes random(7);
        // Factor for lengths. A transform that mirrors has a negative determinant, hence the
        // absolute value before the root.
        const double scale = std::sqrt(std::abs(c.transform.determinant()));
        for (int i = 0; i < 200; i++) {
            SCOPED_TRACE(std::string(c.name) + " " + std::to_string(i));
            const FillRule rule = i % 2 ? evenOdd : nonZero;
            const Path a = *random.shape(c.step, c.curved).transformed(c.transform);
            const Path b = *random.shape(c.step, c.curved).transformed(c.transform);
            const Path united = a.united(b, rule), common = a.intersection(b, rule);
            const Path onlyA = a.subtracting(b, rule), onlyB = b.subtracting(a, rule);
            // Shapes lie in a square of 6 by 6, so 36 * scale * scale is its area after the
            // transform.
            const double tolerance = c.tolerance * 36 * scale * scale;
            // What both share is counted once in the union and once more in the common part. Two
            // squares of 100 that overlap by 50 give 150 + 50 = 100 + 100.
            EXPECT_NEAR(area(united) + area(common),
                        area(a.normalized(rule)) + area(b.normalized(rule)), tolerance);
            EXPECT_NEAR(area(onlyA) + area(common), area(a.normalized(rule)), tolerance);
            EXPECT_NEAR(area(onlyA) + area(onlyB) + area(common), area(united), tolerance);
            EXPECT_LE(area(onlyA.intersection(onlyB, rule)), tolerance);
            // A result must already be in its final form under both rules. It has to be rebuilt
            // first: a path marked as normalized would be returned at once, and the comparison
            // would prove nothing.
            EXPECT_EQ(rebuilt(united).normalized(nonZero), united);
            EXPECT_EQ(rebuilt(united).normalized(evenOdd), united);
        }
    }
}

// Some lie apart, some touch or overlap.
TEST(PathRegions, uniteManyAtTheirPlaces) {
    RandomShapes shapes(3);
    for (const double step : {1., 0.01}) {
        std::vector<PlacedPath> parts;
        for (int i = 0; i < 60; i++) {
            const Path shape = shapes.shape(step, true).normalized(nonZero);
            // Joined contours are filled by the nonzero rule below, where overlapping shapes of
            // opposite direction would cancel to 0. Places are 7 apart for shapes up to 6 wide,
            // less small shifts: the second starts at 7 - 1 = 6, where the first may end.
            parts.push_back({runsClockwise(shape) ? shape.reversed() : shape,
                             {i % 10 * 7. - i % 3, i / 10 * 7. - i % 4}});
        }
        const Path whole = united(parts), expected = rebuilt(joined(parts)).normalized(nonZero);
        EXPECT_NEAR(area(whole), area(expected), 1e-6);
        // Equal areas alone could belong to different regions. That nothing of the one lies
        // outside the other makes them the same.
        EXPECT_NEAR(area(whole.subtracting(expected, evenOdd)), 0, 1e-6);
    }
}

TEST(PathRegions, areEmptyWithoutArea) {
    // Too few points, points on one line, ways there and back, and coordinates that aren't finite.
    const Path cases[] = {
        Path(),
        polygon({{1, 1}}),
        polygon({{0, 0}, {5, 5}, {9, 9}}),
        polygon({{0, 0}, {1, 0}, {0, 0}, {0, 1}}),
        polygon({{0, 0}, {1, NAN}, {1, 1}}),
        polygon({{0, 0}, {1, 0}, {INFINITY, 1}}),
        Path({{PathElement::move, {{0, 0}}},
              {PathElement::cubic, {{1, 3}, {2, 3}, {3, 0}}},
              {PathElement::cubic, {{2, 3}, {1, 3}, {0, 0}}}}),
    };
    for (const Path& path : cases) {
        EXPECT_TRUE(path.normalized(nonZero).isEmpty());
        EXPECT_TRUE(path.intersection(rectangle(0, 0, 5, 5), evenOdd).isEmpty());
        EXPECT_TRUE(path.stroked({.width = NAN}).isEmpty());
    }
}

TEST(PathRegions, refuseATangleInsteadOfHanging) {
    RandomShapes random(1);
    PathBuilder builder;
    // A thousand shapes in the same small square, where the number of crossings grows roughly with
    // the square of the number of shapes.
    for (int i = 0; i < 1000; i++) builder.append(random.shape(1e-9, true));
    const Path tangle = builder.build(), disc = circle(0, 0, 1);
    EXPECT_THROW(tangle.normalized(nonZero), PathTooComplex);

    // Operations may share a budget.
    PathBudget budget(10'000);
    // The circles span -1 to 1 and 0 to 2, so the union is 3 wide.
    EXPECT_EQ(disc.united(circle(1, 0, 1), nonZero, &budget).boundingBox().width, 3);
    EXPECT_THROW(tangle.normalized(nonZero, &budget), PathTooComplex);
    // The same operation fitted into the budget before. It fails now because the tangle has used
    // up what they share.
    EXPECT_THROW(disc.united(circle(1, 0, 1), nonZero, &budget), PathTooComplex);
}

TEST(PathRegions, separateIntoComponentsWithTheirHoles) {
    PathBuilder builder;
    builder.rectangle({0, 0, 100, 100});
    // All contours may turn the same way, since the even-odd rule counts just the depth: 2 for a
    // hole, 3 for the island.
    builder.rectangle({10, 10, 30, 80});  // a hole
    builder.rectangle({20, 20, 10, 10});  // an island in it
    builder.rectangle({60, 10, 30, 80});  // another hole
    builder.rectangle({100, 100, 5, 5});  // touches a corner
    const Path path = builder.build();
    for (const Path& regions : {path, mirrored(path)}) {
        const std::vector<Path> components = regions.normalized(evenOdd).components();
        // Must stop the test on failure, because the loop below indexes three components.
        ASSERT_EQ(components.size(), 3u);
        // The large region has 10000 - 2 * 2400 = 5200 and keeps the corners of both holes, 4 + 4
        // + 4 = 12. The island and the square that touches a corner stay separate. The order of
        // the components is checked too.
        const std::pair<double, int> expected[] = {{5200, 12}, {100, 4}, {25, 4}};
        for (int i = 0; i < 3; i++) {
            EXPECT_EQ(area(components[i]), expected[i].first);
            EXPECT_EQ(nodeCount(components[i]), expected[i].second);
        }
    }
}

}  // namespace zerafin
