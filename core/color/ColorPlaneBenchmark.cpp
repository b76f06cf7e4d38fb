/*
 * Measures the same colour planes twice, once drawn whole by ColorPlaneRaster and once by
 * converting a single colour per pixel. Both benchmarks take their plane from planeCase by index,
 * so results with the same label can be compared. The second makes no image and skips byte
 * encoding, so it times conversion alone.
 */
#include <benchmark/benchmark.h>

#include "core/color/ColorPickerDraft.h"
#include "core/color/ColorPlaneRaster.h"

// One plane of a million pixels, in bulk and through the conversion of single colours.
namespace zerafin {

namespace {

constexpr int side = 1000;

struct Case {
    const char* name;
    SourceColor color;
    int horizontal, vertical;
    ClosedRange<double> horizontalRange, verticalRange;
};

// The index has to be within the table. The table is built at the first call, which both
// benchmarks make before their timed loop.
const Case& planeCase(std::int64_t index) {
    static const Case cases[] = {
        {"OKLCH hue and chroma",
         {SourceColor::Space::oklch, {0.7, 0.1, 30}},
         2,
         1,
         {0, 360},
         {0, 0.4}},
        {"Lab a and b", {SourceColor::Space::lab, {60, 0, 0}}, 1, 2, {-100, 100}, {-100, 100}},
        {"sRGB red and blue", {SourceColor::Space::sRGB, {0, 0.5, 0}}, 0, 2, {0, 1}, {0, 1}},
        {"CMYK cyan and yellow",
         {SourceColor::Space::iccCMYK, {0, 0.2, 0, 0.1}, 1, {}, SourceColor::defaultCMYKProfile()},
         0,
         2,
         {0, 1},
         {0, 1}},
    };
    return cases[index];
}

void inBulk(benchmark::State& state) {
    const auto& c = planeCase(state.range(0));
    state.SetLabel(c.name);
    for (auto _ : state)
        benchmark::DoNotOptimize(
            ColorPlaneRaster::image(c.color, c.horizontal, c.vertical, c.horizontalRange,
                                    c.verticalRange, SourceColor::Space::displayP3, side, side));
}

void pixelByPixel(benchmark::State& state) {
    const auto& c = planeCase(state.range(0));
    state.SetLabel(c.name);
    // A copy to overwrite; the shared case stays as it is.
    auto color = c.color;
    const auto at = [](const ClosedRange<double>& range, int i) {
        // Dividing by side - 1 puts the last pixel on the upper end: for 0 to 360, pixel 999 gives
        // 360.
        return range.lower + (range.upper - range.lower) * i / (side - 1);
    };
    for (auto _ : state)
        for (int y = 0; y < side; ++y)
            for (int x = 0; x < side; ++x) {
                color.components[c.horizontal] = at(c.horizontalRange, x);
                color.components[c.vertical] = at(c.verticalRange, y);
                // Keeps the compiler from dropping a conversion whose result nobody reads.
                benchmark::DoNotOptimize(color.converted(SourceColor::Space::displayP3));
            }
}

// Both ends of the range are included, so 0 to 3 runs the four cases. A new case needs a higher
// end here and below.
BENCHMARK(inBulk)->DenseRange(0, 3)->Unit(benchmark::kMillisecond);
BENCHMARK(pixelByPixel)->DenseRange(0, 3)->Unit(benchmark::kMillisecond);

}  // namespace

}  // namespace zerafin

BENCHMARK_MAIN();
