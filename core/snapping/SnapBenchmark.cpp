#include <benchmark/benchmark.h>

#include <random>

#include "core/model/TestObjects.h"
#include "core/snapping/SnapScene.h"

// What a pointer event of a drag pays for snapping in a large drawing. Nothing is held from one
// event to the next, which would spare most of the search.
namespace zerafin {

namespace {

using namespace test;

constexpr int objectCount = 10'000, verticesPerObject = 10;
constexpr double side = 10'000;

// Curves at random, or the same on a raster: then everything is in line with hundreds of others.
DrawingObjects drawing(bool isRaster) {
    std::mt19937 random(7);
    const auto anywhere = [&] { return std::uniform_real_distribution(0.0, side)(random); };
    DrawingObjects objects;
    for (int i = 0; i < objectCount; ++i) {
        const Point center = isRaster ? Point{i % 100 * 100.0 + 50, i / 100 * 100.0 + 50}
                                      : Point{anywhere(), anywhere()};
        std::vector<CurveNode> nodes;
        for (int corner = 0; corner < verticesPerObject; ++corner) {
            const double angle = corner * 2 * M_PI / verticesPerObject;
            const Point out{std::cos(angle), std::sin(angle)}, handle{-out.y * 12, out.x * 12};
            nodes.push_back({{UUID::random(), center + out * 40}, -handle, handle, {}});
        }
        objects.push_back(object(i, ClosedCurve{std::move(nodes)}));
    }
    return objects;
}

SnapScene scene(bool isRaster) {
    return {drawing(isRaster), {.bounds = {0, 0, side, side}}};
}

// The probes of a selection of curves like these.
SnapQuery movingQuery(int selected) {
    SnapQuery query{.zoom = 0.1};
    for (int i = 0; i < selected; ++i)
        for (int probe = 0; probe < 19; ++probe)
            query.points.push_back(
                {1013 + i % 30 * 100 + probe % 5 * 20.0, 2017 + i / 30 * 100 + probe / 5 * 20.0});
    return query;
}

void FirstQuery(benchmark::State& state) {
    const auto objects = drawing(state.range(0));
    const auto query = movingQuery(1);
    for (auto _ : state) {
        const SnapScene scene(objects, {.bounds = {0, 0, side, side}});
        benchmark::DoNotOptimize(scene.snapMovingBounds(query, {}));
    }
}

// The argument is the zoom in percent.
void DragPoint(benchmark::State& state) {
    const SnapScene drawn = scene(false);
    SnapQuery query{.points = {{5000, 5000}}, .zoom = state.range(0) / 100.0};
    for (auto _ : state) {
        query.points[0].x = query.points[0].x < 6000 ? query.points[0].x + 7 : 5000;
        benchmark::DoNotOptimize(drawn.snapPoint(query));
    }
}

// The arguments are the number of objects that move, and whether all stand on a raster.
void DragSelection(benchmark::State& state) {
    const SnapScene drawn = scene(state.range(1));
    SnapQuery query = movingQuery(static_cast<int>(state.range(0)));
    double shift = 0;
    for (auto _ : state) {
        const double step = shift < 100 ? 1 : -shift;
        shift += step;
        for (Point& point : query.points) point.x += step;
        benchmark::DoNotOptimize(drawn.snapMovingBounds(query, {}));
    }
}

BENCHMARK(FirstQuery)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(DragPoint)->Arg(1)->Arg(10)->Arg(100)->Arg(64000)->Unit(benchmark::kMicrosecond);
BENCHMARK(DragSelection)->ArgsProduct({{1, 1000}, {0, 1}})->Unit(benchmark::kMicrosecond);

}  // namespace

}  // namespace zerafin

BENCHMARK_MAIN();
