#include <benchmark/benchmark.h>

#include <chrono>
#include <numbers>
#include <random>

#include "platform/path/PathMeasures.h"

// A page of 5,000 rectangles and turned ellipses, 20,000 segments, and what an import does with
// them.
namespace {

using namespace zerafin;

constexpr FillRule nonZero = FillRule::nonZero, evenOdd = FillRule::evenOdd;

class Random {
  public:
    double between(double low, double high) {
        return low + (high - low) * (engine() / 4294967296.0);
    }
    Rect rectangle(double x, double y, double largest) {
        return {between(0, x), between(0, y), between(1, largest), between(1, largest)};
    }
    Path turnedEllipse(double x, double y, double largest) {
        const auto place =
            AffineTransform::rotation(between(0, 3))
                .concatenating(AffineTransform::translation(between(0, x), between(0, y)));
        const double width = between(2, largest), height = between(2, largest);
        return *Path::ellipse({-width / 2, -height / 2, width, height}).transformed(place);
    }

  private:
    std::mt19937 engine{5};
};

const std::vector<Path>& page() {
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
    return builder.build().normalized(nonZero);
}

template <class Work>
void onPage(benchmark::State& state, Work work) {
    const auto& shapes = page();
    long nodes = 0;
    for (auto _ : state) {
        nodes = 0;
        for (const Path& shape : shapes) nodes += nodeCount(work(shape));
    }
    state.counters["nodes"] = double(nodes);
    state.SetItemsProcessed(state.iterations() * 20000);
}

void normalize(benchmark::State& state) {
    onPage(state, [](const Path& shape) { return shape.normalized(nonZero); });
}
void clipToRectangle(benchmark::State& state) {
    const Path clip = Path::rectangle({0, 0, 600, 800});
    onPage(state, [&](const Path& shape) {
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
        return shape.stroked({.width = 2}).intersection(clip, evenOdd);
    });
}
BENCHMARK(normalize)->Unit(benchmark::kMillisecond);
BENCHMARK(clipToRectangle)->Unit(benchmark::kMillisecond);
BENCHMARK(clipToEllipse)->Unit(benchmark::kMillisecond);
BENCHMARK(clipToCircles)->Unit(benchmark::kMillisecond);
BENCHMARK(strokeAndClip)->Unit(benchmark::kMillisecond);

void dashRectangle(benchmark::State& state) {
    const double pattern[] = {1, 1};
    for (auto _ : state)
        benchmark::DoNotOptimize(
            Path::rectangle({0, 0, 5000, 5000}).dashed(0, pattern).stroked({.width = 1}));
}
BENCHMARK(dashRectangle)->Unit(benchmark::kMillisecond);

// One shape with many sides, a wave round a circle, cut by another one. "per segment" is the time
// for each against that of the shape with 100.
Path wave(int count, double turn) {
    PathBuilder builder;
    const auto at = [&](double i, double radius) {
        const double angle = 2 * std::numbers::pi * i / count + turn;
        return Point{radius * std::cos(angle), radius * std::sin(angle)};
    };
    builder.move(at(0, 100));
    for (int i = 0; i < count; i++) {
        const double radius = 100 + (i % 2 ? 500.0 : -500.0) / count;
        builder.cubic(at(i + 0.3, radius), at(i + 0.7, radius), at(i + 1, 100));
    }
    builder.close();
    return builder.build();
}

void combineWaves(benchmark::State& state) {
    static double first = 0;
    const int count = int(state.range(0));
    const Path a = wave(count, 0), b = wave(count, std::numbers::pi / count);
    const auto start = std::chrono::steady_clock::now();
    for (auto _ : state) benchmark::DoNotOptimize(a.united(b, nonZero));
    const double seconds =
        std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    const double each = seconds / double(state.iterations()) / count;
    if (count == 100) first = each;
    state.counters["per segment"] = each / first;
}
BENCHMARK(combineWaves)->RangeMultiplier(10)->Range(100, 100'000)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
