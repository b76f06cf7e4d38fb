/*
 * Draws a source page and its imported artwork as small images and measures how far their colours
 * differ. The source image is made once by sourcePreview and can serve several calls of
 * compareBoundedPreview, provided that the artboards have the same size. Each comparison is
 * measured on black and on white, and the worse value of each measure is kept.
 */
#include "core/corpus/PreviewComparison.h"

#include <algorithm>
#include <cstdlib>
#include <functional>

#include "core/render/ArtworkRenderer.h"
#include "core/render/BoundedPreview.h"

namespace zerafin {

namespace {

constexpr int inkDifference = 5;      // from the background
constexpr int severeDifference = 16;  // more than that can be seen
constexpr double maximumMeanError = 0.5;
// A 300×200 preview has 180000 channels, of which 900 may differ severely.
constexpr double maximumSevereFraction = 0.005;

Image preview(Size artboard, const std::function<void(DrawingContext&)>& draw) {
    auto image = boundedPreview(artboard, draw);
    if (!image) throw PreviewFailure();
    return std::move(*image);
}

// Both images must have the same size, as the source's byte count also indexes the other. If one
// of two pixels is off by 20 in one channel and the other is blank, the mean is 20/6, the severe
// fraction 1/6 and the ink mean 20/3.
void measure(const Image& source, const Image& native, bool onWhite, CorpusPreview& worst) {
    const int background = onWhite ? 255 : 0;
    std::int64_t total = 0, severe = 0, inkTotal = 0, inkChannels = 0;
    for (std::size_t i = 0; i < source.byteCount(); i += 4) {
        bool isInk = false;
        std::int64_t differences = 0;
        for (std::size_t k = i; k < i + 3; ++k) {
            const int a = shownComponent(source, k, onWhite),
                      b = shownComponent(native, k, onWhite);
            const int difference = std::abs(a - b);
            differences += difference;
            severe += difference > severeDifference;
            // Ink in either image counts, so both lost and added marks are included.
            isInk |= std::abs(a - background) >= inkDifference ||
                     std::abs(b - background) >= inkDifference;
        }
        total += differences;
        if (isInk) inkTotal += differences, inkChannels += 3;
    }
    const double channels = static_cast<double>(source.byteCount()) / 4 * 3;
    worst.meanChannelError = std::max(worst.meanChannelError, total / channels);
    worst.severeChannelFraction = std::max(worst.severeChannelFraction, severe / channels);
    worst.inkMeanChannelError =
        std::max(worst.inkMeanChannelError,
                 static_cast<double>(inkTotal) / std::max<std::int64_t>(inkChannels, 1));
}

}  // namespace

Image sourcePreview(const PDFPage& page, Size artboard) {
    return preview(artboard, [&](DrawingContext& context) { drawShownPage(page, context); });
}

CorpusPreview compareBoundedPreview(const Image& source, const DrawingObjects& objects,
                                    const std::optional<Data>& cmykBlendingProfile,
                                    const std::string& mode, Size artboard, int pageNumber) {
    const Image native = preview(artboard, [&](DrawingContext& context) {
        // Turns the y axis upwards for the artwork: at a height of 200, y = 20 is drawn at 180.
        context.translate(0, artboard.height);
        context.scale(1, -1);
        context.clip(Path::rectangle({0, 0, artboard.width, artboard.height}), FillRule::nonZero);
        if (!ArtworkRenderer::draw(objects, context, cmykBlendingProfile)) throw PreviewFailure();
    });
    CorpusPreview result{
        .page = pageNumber, .mode = mode, .width = source.width(), .height = source.height()};
    // A lost white shape can't be seen on white, nor a black one on black.
    for (const bool onWhite : {false, true}) measure(source, native, onWhite, result);
    // The ink mean is reported but doesn't decide.
    result.passesScreen = result.meanChannelError <= maximumMeanError &&
                          result.severeChannelFraction <= maximumSevereFraction;
    return result;
}

}  // namespace zerafin
