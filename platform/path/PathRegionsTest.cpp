#include <gtest/gtest.h>

#include <functional>
#include <random>

#include "platform/path/PathMeasures.h"

namespace zerafin {
namespace {

constexpr FillRule nonZero = FillRule::nonZero, evenOdd = FillRule::evenOdd;

Path rectangle(double x, double y, double width, double height) {
    return Path::rectangle({x, y, width, height});
}
Path circle(double x, double y, double radius) {
    return Path::ellipse({x - radius, y - radius, 2 * radius, 2 * radius});
}
Path mirrored(const Path& path) {
    return *path.transformed(AffineTransform::scale(1, -1));
}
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

// Closed shapes that cross themselves, from a seed that is the same on every system.
class RandomShapes {
  public:
    explicit RandomShapes(unsigned seed) : random(seed) {}

    // Steps of 1 make common points and edges the rule.
    Path shape(double step, bool curved) {
        const auto number = [&] {
            return step * std::floor(random() / 4294967296.0 * (6 / step + 1));
        };
        const auto point = [&] { return Point{number(), number()}; };
        PathBuilder builder;
        builder.move(point());
        for (unsigned i = 0, count = 2 + random() % 5; i < count; i++) {
            const Point a = point(), b = point(), end = point();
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
    const Path half({quarters[0], quarters[1], quarters[2], {PathElement::close}});
    struct Expected {
        double area;
        int nodes;
    };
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
         circle(0, 0, 500 - 1e-6),
         {discArea * 2500, 4},
         {discArea * 2500, 4},
         {3.142472e-3, 8}},
    };
    for (const auto& c : cases) {
        for (const FillRule rule : {nonZero, evenOdd}) {
            SCOPED_TRACE(c.name);
            const std::pair<Path, Expected> results[] = {{c.a.united(c.b, rule), c.united},
                                                         {c.a.intersection(c.b, rule), c.common},
                                                         {c.a.subtracting(c.b, rule), c.rest}};
            for (const auto& [result, expected] : results) {
                EXPECT_NEAR(area(result), expected.area, 1e-6 * expected.area);
                EXPECT_EQ(nodeCount(result), expected.nodes);
                EXPECT_EQ(result.isEmpty(), expected.nodes == 0);
            }
            EXPECT_EQ(c.a.intersects(c.b, rule), c.common.nodes > 0);
        }
    }
}

TEST(PathRegions, returnWhatIsInsideAClipUnchanged) {
    const Path arrow = polygon({{3, 1}, {5, 7.1}, {3, 5}, {1, 7}});
    const Path shapes[] = {arrow, mirrored(arrow), circle(3, 4, 2.7),
                           rectangle(0.1, 0.2, 0.3, 0.4)};
    for (const Path& shape : shapes) {
        for (const Path& clip : {rectangle(-1e12, -1e12, 2e12, 2e12), circle(0, 0, 50),
                                 polygon({{-40, -30}, {50, -30}, {0, 90}})}) {
            EXPECT_EQ(shape.intersection(clip, evenOdd), shape);
            EXPECT_TRUE(shape.subtracting(clip, evenOdd).isEmpty());
        }
        EXPECT_EQ(shape.intersection(Path::rectangle(shape.boundingBox()), evenOdd), shape);
    }
}

TEST(PathRegions, keepTheEdgesOfAClipExact) {
    const Rect clip{0.1, 0.7, 1e3 / 3, 1e2 / 7};
    const Path shapes[] = {circle(0, 0, 200), polygon({{-7, 3}, {900, -44}, {31, 800}}),
                           circle(330, 15, 0.9)};
    for (const Path& shape : shapes) {
        const Rect box = shape.intersection(Path::rectangle(clip), nonZero).boundingBox();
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
        RandomShapes random(7);
        const double scale = std::sqrt(std::abs(c.transform.determinant()));
        for (int i = 0; i < 200; i++) {
            SCOPED_TRACE(std::string(c.name) + " " + std::to_string(i));
            const FillRule rule = i % 2 ? evenOdd : nonZero;
            const Path a = *random.shape(c.step, c.curved).transformed(c.transform);
            const Path b = *random.shape(c.step, c.curved).transformed(c.transform);
            const Path united = a.united(b, rule), common = a.intersection(b, rule);
            const Path onlyA = a.subtracting(b, rule), onlyB = b.subtracting(a, rule);
            const double tolerance = c.tolerance * 36 * scale * scale;
            EXPECT_NEAR(area(united) + area(common),
                        area(a.normalized(rule)) + area(b.normalized(rule)), tolerance);
            EXPECT_NEAR(area(onlyA) + area(common), area(a.normalized(rule)), tolerance);
            EXPECT_NEAR(area(onlyA) + area(onlyB) + area(common), area(united), tolerance);
            EXPECT_LE(area(onlyA.intersection(onlyB, rule)), tolerance);
            EXPECT_EQ(rebuilt(united).normalized(nonZero), united);
            EXPECT_EQ(rebuilt(united).normalized(evenOdd), united);
        }
    }
}

TEST(PathRegions, areEmptyWithoutArea) {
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
    for (int i = 0; i < 1000; i++) builder.append(random.shape(1e-9, true));
    EXPECT_THROW(builder.build().normalized(nonZero), PathTooComplex);
}

TEST(PathRegions, separateIntoComponentsWithTheirHoles) {
    PathBuilder builder;
    builder.rectangle({0, 0, 100, 100});
    builder.rectangle({10, 10, 30, 80});  // a hole
    builder.rectangle({20, 20, 10, 10});  // an island in it
    builder.rectangle({60, 10, 30, 80});  // another hole
    builder.rectangle({100, 100, 5, 5});  // touches a corner
    const Path path = builder.build();
    for (const Path& regions : {path, mirrored(path)}) {
        const std::vector<Path> components = regions.normalized(evenOdd).components();
        ASSERT_EQ(components.size(), 3u);
        const std::pair<double, int> expected[] = {{5200, 12}, {100, 4}, {25, 4}};
        for (int i = 0; i < 3; i++) {
            EXPECT_EQ(area(components[i]), expected[i].first);
            EXPECT_EQ(nodeCount(components[i]), expected[i].second);
        }
    }
}

}  // namespace zerafin
