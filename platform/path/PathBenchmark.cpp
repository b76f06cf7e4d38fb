/*
 * Times region operations, strokes and dashes on generated shapes, and reports node counts or
 * ratios of times as counters. The benchmarks that go through onPage share one page of shapes,
 * made before their timed loops. unitePairs compares one operation on everything with many on
 * pairs, while findHoles and combineWaves show how the time for each piece changes with the number
 * of pieces. These last two divide by a figure kept in a static variable, so their smallest
 * argument has to run first.
 */
#include <benchmark/benchmark.h>

#include <chrono>
#include <numbers>
#include <random>

#include "platform/path/TestPathMeasures.h"

// A page of 5,000 rectangles and turned ellipses, 20,000 segments, and what an import does with
// them.
namespace {

using namespace zerafin;

constexpr FillRule nonZero = FillRule::nonZero, evenOdd = FillRule::evenOdd;

// Every object starts from the same seed, so shapes are the same in each run, and two objects
// asked alike give the same numbers.
class Random {
  public:
    double between(double low, double high) {
        // The divisor is 2 to the 32nd, one more than the engine's largest number, so the share
        // stays below 1.
        return low + (high - low) * (engine() / 4294967296.0);
    }
    Rect rectangle(double x, double y, double largest) {
        // Braces evaluate from left to right, which fixes the number that each field gets.
        return {between(0, x), between(0, y), between(1, largest), between(1, largest)};
    }
    Path turnedEllipse(double x, double y, double largest) {
        const auto place =
            AffineTransform::rotation(between(0, 3))
                .concatenating(AffineTransform::translation(between(0, x), between(0, y)));
        const double width = between(2, largest), height = between(2, largest);
        // The ellipse lies around the origin, so the rotation turns it about its own middle before
        // it is moved. The result is there to dereference because all of these numbers are finite.
        return *Path::ellipse({-width / 2, -height / 2, width, height}).transformed(place);
    }

  private:
    std::mt19937 engine{5};
};

const std::vector<Path>& page() {
    // Made on the first call only and then shared by the benchmarks.
    static const std::vector<Path> shapes = [] {
        Random random;
        std::vector<Path> result;
        for (int i = 0; i < 5000; i++) {
            const Path shape = i % 2 ? random.turnedEllipse(600, 800, 80)
                                     : Path::rectangle(random.rectangle(600, 800, 60));
            // Forget that it is a plain shape.
            result.emplace_back(
                std::vector<PathElement>(shape.elements().begin(), shape.elements().end()));
        }
        return result;
    }();
    return shapes;
}

Path circles(int count) {
    Random random;
    PathBuilder builder;
    for (int i = 0; i < count; i++)
        builder.append(Path::ellipse({random.between(0, 600), random.between(0, 800), 10, 10}));
    // Overlapping circles are merged here, so that the clip is a normalised shape before any
    // timing begins.
    return builder.build().normalized(nonZero);
}

template <class Work>
void onPage(benchmark::State& state, Work work) {
    const auto& shapes = page();
    long nodes = 0;
    for (auto _ : state) {
        // Starts again in each iteration, so the counter tells the nodes of one pass, however many
        // there are.
        nodes = 0;
        for (const Path& shape : shapes) nodes += nodeCount(work(shape));
    }
    state.counters["nodes"] = double(nodes);
    // 5000 shapes of four sides each: a rectangle has four lines, an ellipse four cubics.
    state.SetItemsProcessed(state.iterations() * 20000);
}

void normalize(benchmark::State& state) {
    onPage(state, [](const Path& shape) { return shape.normalized(nonZero); });
}
void clipToRectangle(benchmark::State& state) {
    // Shapes start anywhere on the page and may reach beyond its right and upper edges, where this
    // clip cuts them.
    const Path clip = Path::rectangle({0, 0, 600, 800});
    onPage(state, [&](const Path& shape) {
        // After normalized() the shape fills alike under either rule, so the even-odd rule changes
        // nothing about it.
        return shape.normalized(nonZero).intersection(clip, evenOdd);
    });
}
void clipToEllipse(benchmark::State& state) {
    const Path clip = Path::ellipse({10, 20, 580, 760});
    onPage(state, [&](const Path& shape) {
        return shape.normalized(nonZero).intersection(clip, evenOdd);
    });
}
void clipToCircles(benchmark::State& state) {
    const Path clip = circles(1000);
    onPage(state, [&](const Path& shape) {
        return shape.normalized(nonZero).intersection(clip, evenOdd);
    });
}
void strokeAndClip(benchmark::State& state) {
    const Path clip = Path::rectangle({0, 0, 600, 800});
    onPage(state, [&](const Path& shape) {
        // A stroke comes back normalised, so it needs no call of normalized() before the
        // intersection.
        return shape.stroked({.width = 2}).intersection(clip, evenOdd);
    });
}
BENCHMARK(normalize)->Unit(benchmark::kMillisecond);
BENCHMARK(clipToRectangle)->Unit(benchmark::kMillisecond);
BENCHMARK(clipToEllipse)->Unit(benchmark::kMillisecond);
BENCHMARK(clipToCircles)->Unit(benchmark::kMillisecond);
BENCHMARK(strokeAndClip)->Unit(benchmark::kMillisecond);

void dashRectangle(benchmark::State& state) {
    // A dash and a gap take 2 together, so the outline of 20,000 gives about 10,000 dashes, well
    // below the 200,000 at which dashed() throws.
    const double pattern[] = {1, 1};
    for (auto _ : state)
        benchmark::DoNotOptimize(
            Path::rectangle({0, 0, 5000, 5000}).dashed(0, pattern).stroked({.width = 1}));
}
BENCHMARK(dashRectangle)->Unit(benchmark::kMillisecond);

double secondsOf(const auto& work) {
    const auto start = std::chrono::steady_clock::now();
    // The result is a temporary that dies at the end of this statement, so the time to free it is
    // measured too.
    benchmark::DoNotOptimize(work());
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// Shapes that hide each other, at once and two by two. "against pairs" compares the times.
void unitePairs(benchmark::State& state, const auto& makeParts, const auto& atOnce) {
    double together = 0, inPairs = 0;
    for (auto _ : state) {
        together += secondsOf(atOnce);
        inPairs += secondsOf([&] {
            // Within the measured time, so whatever makeParts does counts for the pairs. For
            // wideStroke that is the stroking of all parts.
            std::vector<Path> left = makeParts();
            // Each round halves the list and passes on an odd last part as it is: 5 parts become
            // 3, then 2, then 1. Writing to i / 2 replaces only entries that the round has already
            // read.
            for (std::size_t count = left.size(); count > 1; count = (count + 1) / 2)
                for (std::size_t i = 0; i < count; i += 2)
                    left[i / 2] = i + 1 < count ? left[i].united(left[i + 1], nonZero) : left[i];
            return left[0];
        });
    }
    // Below 1 when the single operation is faster than the pairs.
    state.counters["against pairs"] = together / inPairs;
}

void manyLayers(benchmark::State& state) {
    Random random;
    std::vector<Path> parts;
    PathBuilder all;
    for (int i = 0; i < 1000; i++) {
        parts.push_back(
            Path::ellipse({random.between(0, 1000), random.between(0, 1000), 300, 300}));
        all.append(parts.back());
    }
    const Path path = all.build();
    unitePairs(
        state, [&] { return parts; }, [&] { return path.normalized(nonZero); });
}
BENCHMARK(manyLayers)->Unit(benchmark::kMillisecond);

// A shape with many sides: a wave round a circle.
Path wave(int count, double turn) {
    PathBuilder builder;
    const auto at = [&](double i, double radius) {
        const double angle = 2 * std::numbers::pi * i / count + turn;
        return Point{radius * std::cos(angle), radius * std::sin(angle)};
    };
    builder.move(at(0, 100));
    for (int i = 0; i < count; i++) {
        // Handles lie outside and inside of the circle in turn: at 105 and 95 for a count of 100.
        // The swing shrinks as the sides do, so waves of any count have about the same
        // proportions.
        const double radius = 100 + (i % 2 ? 500.0 : -500.0) / count;
        builder.cubic(at(i + 0.3, radius), at(i + 0.7, radius), at(i + 1, 100));
    }
    builder.close();
    return builder.build();
}

// Outlines that run side by side all along.
void nearlyEqualOutlines(benchmark::State& state) {
    std::vector<Path> parts;
    PathBuilder all;
    for (int i = 0; i < 8; i++) {
        // The last of the eight is only 0.007 away from the first, on a circle of radius 100.
        parts.push_back(*wave(300, 0).transformed(AffineTransform::translation(i * 1e-3, 0)));
        all.append(parts.back());
    }
    const Path path = all.build();
    unitePairs(
        state, [&] { return parts; }, [&] { return path.normalized(nonZero); });
}
BENCHMARK(nearlyEqualOutlines)->Unit(benchmark::kMillisecond);

// A coastline, 300 wide, under a pen of 10. Each part has eight of its curves.
void wideStroke(benchmark::State& state) {
    constexpr int count = 4096;
    const StrokeOptions pen{.width = 10, .join = LineJoin::round};
    Random random;
    // One more point than there are curves, since each curve runs from a point to the next.
    std::vector<Point> coast(count + 1);
    coast[count] = {300, 0};
    // Each round sets the points halfway between known ones: 2048 first, then 1024 and 3072, down
    // to the odd ones. The shift is bound to the distance of the two neighbours, so bumps get
    // smaller as the gaps do. The count must be a power of two for the halving to come out even.
    for (int step = count; step > 1; step /= 2) {
        for (int i = 0; i < count; i += step) {
            const double reach = 0.35 * length(coast[i + step] - coast[i]);
            coast[i + step / 2] =
                (coast[i] + coast[i + step]) * 0.5 +
                Point{random.between(-reach, reach), random.between(-reach, reach)};
        }
    }
    PathBuilder all, part;
    std::vector<Path> parts;
    all.move(coast[0]);
    for (int i = 0; i < count; i++) {
        if (i % 8 == 0) part.move(coast[i]);
        // At either end of the coast a neighbour is lacking, and the end point itself stands in
        // for it.
        const Point before = coast[std::max(i - 1, 0)], after = coast[std::min(i + 2, count)];
        // Handles take a sixth of the way between the points on both sides. Two curves that meet
        // use the same pair of points, so they share a direction there and the coast has no
        // corners inside.
        const Point control1 = coast[i] + (coast[i + 1] - before) * (1.0 / 6),
                    control2 = coast[i + 1] - (after - coast[i]) * (1.0 / 6);
        for (PathBuilder* builder : {&all, &part}) builder->cubic(control1, control2, coast[i + 1]);
        // build() empties the builder, and the move at the next multiple of 8 begins a new part.
        // This makes 4096 / 8 = 512 parts.
        if (i % 8 == 7) parts.push_back(part.build());
    }
    const Path path = all.build();
    const auto strokeParts = [&] {
        std::vector<Path> strokes;
        for (const Path& curves : parts) strokes.push_back(curves.stroked(pen));
        return strokes;
    };
    unitePairs(state, strokeParts, [&] { return path.stroked(pen); });
}
BENCHMARK(wideStroke)->Unit(benchmark::kMillisecond);

// Dots against the same dots with rounded numbers.
void nearlyEqualDots(benchmark::State& state) {
    PathBuilder exact, rounded;
    for (int i = 0; i < 20; i++) {
        // Five columns and four rows. In the second column x is 50.12345678, rounded below to
        // 50.1235, so those outlines are some 0.00004 apart; the very first dot is the same in
        // both.
        const double x = 50.12345678 * (i % 5), y = 50.87654321 * (i / 5);
        exact.append(Path::ellipse({x, y, 40, 40}));
        rounded.append(
            Path::ellipse({std::round(x * 1e4) / 1e4, std::round(y * 1e4) / 1e4, 40, 40}));
    }
    const Path a = exact.build(), b = rounded.build();
    for (auto _ : state) benchmark::DoNotOptimize(a.intersection(b, nonZero));
}
BENCHMARK(nearlyEqualDots)->Unit(benchmark::kMillisecond);

// A wall full of windows, taken apart. "per window" is the time for each against that of the wall
// with 900.
void findHoles(benchmark::State& state) {
    static double first = 0;
    const int side = int(state.range(0));
    PathBuilder builder;
    builder.rectangle({0, 0, 2.0 * side, 2.0 * side});
    // Windows of 1 by 1 stand in cells of 2 by 2, half a unit from the cell's edges, so they touch
    // neither each other nor the outline of the wall.
    for (int i = 0; i < side * side; i++)
        builder.rectangle({2.0 * (i % side) + 0.5, 2.0 * (i / side) + 0.5, 1, 1});
    // All rectangles run the same way round, so a window has winding number 2. The even-odd rule
    // makes it a hole, where the non-zero rule would fill it.
    const Path wall = builder.build().normalized(evenOdd);
    double seconds = 0;
    for (auto _ : state) seconds += secondsOf([&] { return wall.components(); });
    const double each = seconds / double(state.iterations()) / (side * side);
    // Set by the run with 30, which is registered first, and read by the one with 300.
    if (side == 30) first = each;
    state.counters["per window"] = each / first;
}
BENCHMARK(findHoles)->Arg(30)->Arg(300)->Unit(benchmark::kMillisecond);

// One wave cut by another one. "per segment" is the time
// for each against that of the shape with 100.
void combineWaves(benchmark::State& state) {
    static double first = 0;
    const int count = int(state.range(0));
    // Turned by half the angle of one side, so that the outlines cross all the way round.
    const Path a = wave(count, 0), b = wave(count, std::numbers::pi / count);
    const auto start = std::chrono::steady_clock::now();
    for (auto _ : state) benchmark::DoNotOptimize(a.united(b, nonZero));
    const double seconds =
        std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    const double each = seconds / double(state.iterations()) / count;
    if (count == 100) first = each;
    state.counters["per segment"] = each / first;
}
// Runs 100, 1000, 10,000 and 100,000 in this order; the first sets the figure that the others are
// divided by.
BENCHMARK(combineWaves)->RangeMultiplier(10)->Range(100, 100'000)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
