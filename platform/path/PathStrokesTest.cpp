/*
 * Checks the outlines of strokes and the cutting of paths into dashes. Strokes are compared with
 * areas and node counts worked out by hand, and point by point with the distance from the line.
 * Dashes are compared with paths built by the same helpers, by measuring their lengths, or through
 * the area of the dots they leave when stroked.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "platform/path/TestPathMeasures.h"

namespace zerafin {
namespace {

constexpr double pi = std::numbers::pi;

// Needs at least one point. Closing a single point matters: it makes a dot, while a lone move
// draws nothing.
Path lines(std::initializer_list<Point> points, bool closed = false) {
    PathBuilder builder;
    builder.move(*points.begin());
    for (const Point& p : std::span(points.begin() + 1, points.end())) builder.line(p);
    if (closed) builder.close();
    return builder.build();
}
Path curve(Point start, Point control1, Point control2, Point end) {
    PathBuilder builder;
    builder.move(start);
    builder.cubic(control1, control2, end);
    return builder.build();
}

}  // namespace

TEST(PathStrokes, haveTheRightArea) {
    const Path line = lines({{0, 0}, {100, 0}}), corner = lines({{0, 0}, {100, 0}, {100, 100}});
    const Path back = lines({{0, 0}, {100, 0}, {50, 0}});
    const Path square = Path::rectangle({0, 0, 100, 100});
    // Two bands of 1000 meet at the corner: they overlap by 25, and a miter adds 25 outside, which
    // gives 2000 again. A bevel fills half of that outer square, a round join a quarter circle of
    // radius 5. The miter of a right angle is sqrt(2), about 1.41421, times the width, so limits
    // of 1.4143 and 1.4142 fall on either side. The closed square gives 110 * 110 - 90 * 90 =
    // 4000.
    const struct {
        const char* name;
        Path path;
        StrokeOptions options;
        double area;
        int nodes;
    } cases[] = {
        {"butt", line, {.width = 10}, 1000, 4},
        {"square", line, {.width = 10, .cap = LineCap::square}, 1100, 4},
        {"round", line, {.width = 10, .cap = LineCap::round}, 1000 + 25 * pi, 6},
        {"miter", corner, {.width = 10}, 2000, 6},
        {"bevel", corner, {.width = 10, .join = LineJoin::bevel}, 2000 - 12.5, 7},
        {"round join", corner, {.width = 10, .join = LineJoin::round}, 2000 - 25 + 25 * pi / 4, 7},
        {"right angle at the limit", corner, {.width = 10, .miterLimit = 1.4143}, 2000, 6},
        {"right angle beyond the limit",
         corner,
         {.width = 10, .miterLimit = 1.4142},
         2000 - 12.5,
         7},
        {"turning back", back, {.width = 10}, 1000, 4},
        {"turning back, round", back, {.width = 10, .join = LineJoin::round}, 1000 + 12.5 * pi, 5},
        {"square", square, {.width = 10}, 4000, 8},
        {"filled up", square, {.width = 100}, 40000, 4},
        {"circle", Path::ellipse({-100, -100, 200, 200}), {.width = 10}, 2000 * pi, 8},
        {"dot", lines({{5, 5}}, true), {.width = 10, .cap = LineCap::round}, 25 * pi, 4},
        {"square dot", lines({{5, 5}, {5, 5}}), {.width = 10, .cap = LineCap::square}, 100, 4},
        {"no dot", lines({{5, 5}}, true), {.width = 10}, 0, 0},
        {"lone move", lines({{5, 5}}), {.width = 10, .cap = LineCap::round}, 0, 0},
        {"no width", square, {.width = 0}, 0, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const Path stroke = c.path.stroked(c.options);
        // Relative, so the cases without a stroke must have an area of exactly 0.
        EXPECT_NEAR(area(stroke), c.area, 1e-3 * c.area);
        EXPECT_EQ(nodeCount(stroke), c.nodes);
    }
}

// A point belongs to a stroke with round caps and joins when it is no farther from the line than
// half the width: true for every curve, however tightly it turns.
TEST(PathStrokes, coverWhatIsNearerThanHalfTheWidth) {
    const struct {
        const char* name;
        Path path;
    } cases[] = {
        {"arch", curve({0, 0}, {0, 40}, {60, 40}, {60, 0})},
        {"hairpin", curve({0, 0}, {90, 4}, {90, -4}, {0, 1})},
        {"cusp", curve({0, 0}, {60, 60}, {0, 60}, {60, 0})},
        {"loop", curve({0, 0}, {90, 60}, {-30, 60}, {60, 0})},
        {"back at its start", curve({0, 0}, {90, 60}, {-30, 60}, {0, 0})},
        {"straight there and back", curve({0, 0}, {120, 0}, {-60, 0}, {60, 0})},
        {"polyline", lines({{0, 0}, {30, 10}, {31, 11}, {32, 9}, {10, 50}, {60, 0}}, true)},
    };
    for (const auto& c : cases) {
        for (const double width : {1.0, 8.0, 40.0}) {
            SCOPED_TRACE(std::string(c.name) + " " + std::to_string(width));
            const StrokeOptions pen{width, LineCap::round, LineJoin::round};
            const Path stroke = c.path.stroked(pen), pieces = c.path.strokePieces(pen);
            int wrong = 0;
            for (double x = -30; x < 100; x += 1.7) {
                for (double y = -30; y < 100; y += 1.7) {
                    // Negative inside the stroke, positive outside.
                    const double excess = c.path.distance({x, y}) - width / 2;
                    // Points very close to the border are skipped, as small deviations of the
                    // outline may put them on either side.
                    if (std::abs(excess) <= 2e-3 * width) continue;
                    // The separate pieces may overlap, so they need the nonzero rule to cover the
                    // same points as the united outline.
                    for (const Path& area : {stroke, pieces})
                        wrong += area.contains({x, y}, FillRule::nonZero) != (excess < 0);
                }
            }
            EXPECT_EQ(wrong, 0);
        }
    }
}

// Doubles near 1e9 are about 1e-7 apart, so the smaller widths vanish when added to a coordinate.
// The stroke may then be empty, but it must end and contain no infinite coordinates.
TEST(PathStrokes, endWhereWidthIsLostInTheCoordinates) {
    const Path far = curve({1e9, 1e9}, {1e9 + 90, 1e9}, {1e9, 1e9 + 90}, {1e9 + 7, 1e9 + 7});
    for (const double width : {1e-3, 1e-6, 1e-9, 1e-300}) {
        const Rect box = far.stroked({width, LineCap::round, LineJoin::round}).boundingBox();
        EXPECT_TRUE(box.isNull() || box.isFinite());
    }
}

TEST(PathStrokes, ofManyPointsAreOneBand) {
    PathBuilder builder;
    builder.move({0, 0});
    for (int i = 1; i <= 20000; i++) builder.line({i * 0.05, 100 * std::sin(i * 0.001)});
    const Path stroke = builder.build().stroked({.width = 20});
    EXPECT_EQ(stroke.components().size(), 1u);
    // At x = 500 the line is at 100 * sin(10). A point 9 above it is nearer than half the width,
    // 10.
    EXPECT_TRUE(stroke.contains({500, 100 * std::sin(10) + 9}, FillRule::nonZero));
}

TEST(PathDashes, followThePattern) {
    const Path line = lines({{0, 0}, {100, 0}}), square = Path::rectangle({0, 0, 10, 10});
    // An odd pattern is run through twice: 30, 20, 10 becomes 30 on, 20 off, 10 on, 30 off, 20 on,
    // 10 off. Phase 70 starts 10 into the second gap, so 20 of it remain, then dashes cover 20 to
    // 40 and 50 to 80. On a closed outline the last dash joins the first over the start. Patterns
    // that are empty, negative, or without length or gaps leave the path as it was.
    const struct {
        const char* name;
        Path path;
        double phase;
        std::vector<double> pattern;
        std::vector<Path> dashes;
    } cases[] = {
        {"even", line, 0, {30, 20}, {lines({{0, 0}, {30, 0}}), lines({{50, 0}, {80, 0}})}},
        {"odd counts twice", line, 0, {40}, {lines({{0, 0}, {40, 0}}), lines({{80, 0}, {100, 0}})}},
        {"phase", line, 70, {30, 20, 10}, {lines({{20, 0}, {40, 0}}), lines({{50, 0}, {80, 0}})}},
        {"negative phase", line, -10, {30, 60}, {lines({{10, 0}, {40, 0}})}},
        {"round a corner", square, 5, {10, 30}, {lines({{0, 5}, {0, 0}, {5, 0}})}},
        {"joined over the start",
         square,
         5,
         {10, 10},
         {lines({{0, 5}, {0, 0}, {5, 0}}), lines({{10, 5}, {10, 10}, {5, 10}})}},
        {"longer than the outline", square, 0, {50, 10}, {square}},
        {"no pattern", line, 0, {}, {line}},
        {"no length", line, 0, {0, 0}, {line}},
        {"no gaps", line, 0, {1, 0, 2, 0}, {line}},
        {"negative", line, 0, {5, -1}, {line}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        PathBuilder expected;
        // Appended in order, so the sequence of the dashes is tested as well.
        for (const Path& dash : c.dashes) expected.append(dash);
        const Path dashed = c.path.dashed(c.phase, c.pattern);
        EXPECT_EQ(dashed, expected.build());
    }
}

TEST(PathDashes, measureAlongCurves) {
    // Fast at one end, nearly standing still at the other.
    const Path path = curve({0, 0}, {300, 0}, {100, 1}, {100, 0});
    // The gaps are negligible, so the dashes together are nearly as long as the curve.
    const double dash[] = {7, 1e-9};
    double total = 0;
    int count = 0;
    forEachSegment(path.dashed(0, dash).elements(), false, [&](const Segment& part) {
        Point previous = part.start();
        double length_ = 0;
        for (int i = 1; i <= 2000; i++)
            length_ += length(part.at(i / 2000.0) - std::exchange(previous, part.at(i / 2000.0)));
        total += length_;
        count++;
    });
    // The last dash may be shorter than 7, hence a difference of up to one.
    EXPECT_NEAR(total / 7, count, 1);
}

TEST(PathDashes, withoutLengthAreDots) {
    const double pattern[] = {0, 20};
    const Path dots = lines({{0, 0}, {70, 70}}).dashed(10, pattern);
    // The line is about 99 long. Starting 10 into the pattern puts dots at 10, 30, 50, 70 and 90,
    // five in all, and square caps make 4 by 4 squares of them.
    EXPECT_NEAR(area(dots.stroked({.width = 4, .cap = LineCap::square})), 5 * 16, 1e-6);
    EXPECT_NEAR(area(dots.stroked({.width = 4, .cap = LineCap::round})), 5 * 4 * pi, 0.05);
    // Butt caps add nothing to a dash without length.
    EXPECT_TRUE(dots.stroked({.width = 4}).isEmpty());

    const double tooShort[] = {1e-9};
    // Would take tens of billions of dashes, so it must be refused.
    EXPECT_THROW(lines({{0, 0}, {70, 70}}).dashed(0, tooShort), PathTooComplex);
}

}  // namespace zerafin
