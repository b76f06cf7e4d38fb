/*
 * Times the exporters on two loads. SVG and PDF export get a large artwork that is built anew,
 * outside the measured time, for each iteration. PNG export gets the small test sheet, and its two
 * stages, drawing into a bitmap and encoding that bitmap, are also timed separately at the same
 * scale, so the three results can be set against each other.
 */
#include <benchmark/benchmark.h>

#include "core/export/TestSheet.h"
#include "core/export/pdf/PDFExporter.h"
#include "core/export/png/PNGExporter.h"
#include "core/export/svg/SVGExporter.h"
#include "core/render/ArtworkRenderer.h"
#include "platform/draw/BitmapContext.h"

// Exports of 10,000 objects of all kinds, and of a picture whose drawing and encoding are measured
// on their own, too.
namespace zerafin {

namespace {

constexpr std::size_t objectCount = 10'000;

// No two shapes are alike, and none is known from an earlier drawing.
ArtboardArtwork largeArtwork() {
    // Lives across calls and grows by 1e-6 per object. The first call ends near 1.01 and the
    // second goes on from there, so sizes do not recur between iterations.
    static double growth = 1;
    const ArtboardArtwork sheet = test::Sheet::artwork();
    ArtboardArtwork artwork{{10'000, 10'000}, {}, {}};
    for (std::size_t i = 0; i < objectCount; i++) {
        DrawingObject object = sheet.objects[i % sheet.objects.size()];
        growth += 1e-6;
        Rect box = object.geometry.bounds();
        box.width *= growth, box.height *= growth;
        object.geometry = object.geometry.fitted(false, object.geometry.bounds(), box);
        object.id = test::id(static_cast<int>(i));
        // Spreads the copies over 97 columns 100 apart and rows 90 apart, on top of their place in
        // the sheet. Object 200 moves by 600 and 180; the last one, 9999, lands in row 103, moved
        // down by 9270.
        object.transform.tx += i % 97 * 100;
        object.transform.ty += i / 97 * 90;
        artwork.objects.push_back(std::move(object));
    }
    return artwork;
}

template <class Export>
void exportLargeArtwork(benchmark::State& state, Export export_) {
    for (auto _ : state) {
        // Building the artwork must stay out of the result, yet it has to happen in each iteration
        // to get fresh shapes.
        state.PauseTiming();
        const auto artwork = largeArtwork();
        state.ResumeTiming();
        benchmark::DoNotOptimize(export_(artwork));
    }
}

void ExportSVG(benchmark::State& state) {
    exportLargeArtwork(state,
                       [](const auto& artwork) { return SVGExporter::export_(artwork, {}); });
}

void ExportPDF(benchmark::State& state) {
    exportLargeArtwork(state,
                       [](const auto& artwork) { return PDFExporter::export_({artwork}, Task()); });
}

// Shared by the drawing and the PNG export. The sheet of 400 by 350 becomes 3200 by 2800 pixels in
// both.
constexpr int scale = 8;

Image drawnSheet(const ArtboardArtwork& artwork) {
    const auto context =
        BitmapContext::create(static_cast<int>(artwork.size.width) * scale,
                              static_cast<int>(artwork.size.height) * scale, ColorSpace::sRGB());
    context->scale(scale, scale);
    for (const auto& object : artwork.objects) ArtworkRenderer::draw(object, *context);
    return context->image();
}

void DrawPicture(benchmark::State& state) {
    const auto artwork = test::Sheet::artwork();
    for (auto _ : state) benchmark::DoNotOptimize(drawnSheet(artwork));
}

void EncodePicture(benchmark::State& state) {
    // Drawn once before the loop, so that only the encoding is timed.
    const Image image = drawnSheet(test::Sheet::artwork());
    for (auto _ : state) benchmark::DoNotOptimize(image.png());
}

void ExportPNG(benchmark::State& state) {
    const auto artwork = test::Sheet::artwork();
    const PNGExportOptions options{.size = PNGExportOptions::Scale{scale}};
    for (auto _ : state) benchmark::DoNotOptimize(PNGExporter::export_(artwork, options, Task()));
}

BENCHMARK(ExportSVG)->Unit(benchmark::kMillisecond);
BENCHMARK(ExportPDF)->Unit(benchmark::kMillisecond);
BENCHMARK(DrawPicture)->Unit(benchmark::kMillisecond);
BENCHMARK(EncodePicture)->Unit(benchmark::kMillisecond);
BENCHMARK(ExportPNG)->Unit(benchmark::kMillisecond);

}  // namespace

}  // namespace zerafin

BENCHMARK_MAIN();
