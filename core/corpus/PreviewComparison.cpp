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
constexpr double maximumSevereFraction = 0.005;

Image preview(Size artboard, double gray, const std::function<void(DrawingContext&)>& draw) {
    // On a layer, so that what has a blend mode mixes with the artwork alone on either side.
    auto image = boundedPreview(artboard, gray, [&](DrawingContext& context) {
        context.beginLayer();
        draw(context);
        context.endLayer();
    });
    if (!image) throw PreviewFailure();
    return std::move(*image);
}

// Alpha is no matter of either picture.
void measure(const Image& source, const Image& native, int background, CorpusPreview& worst) {
    const auto a = source.pixels(), b = native.pixels();
    std::int64_t total = 0, severe = 0, inkTotal = 0, inkChannels = 0;
    for (std::size_t i = 0; i < a.size(); i += 4) {
        bool isInk = false;
        std::int64_t differences = 0;
        for (std::size_t k = i; k < i + 3; ++k) {
            const int difference = std::abs(a[k] - b[k]);
            differences += difference;
            severe += difference > severeDifference;
            isInk |= std::abs(a[k] - background) >= inkDifference ||
                     std::abs(b[k] - background) >= inkDifference;
        }
        total += differences;
        if (isInk) inkTotal += differences, inkChannels += 3;
    }
    const double channels = static_cast<double>(a.size()) / 4 * 3;
    worst.meanChannelError = std::max(worst.meanChannelError, total / channels);
    worst.severeChannelFraction = std::max(worst.severeChannelFraction, severe / channels);
    worst.inkMeanChannelError =
        std::max(worst.inkMeanChannelError,
                 static_cast<double>(inkTotal) / std::max<std::int64_t>(inkChannels, 1));
}

}  // namespace

CorpusPreview compareBoundedPreview(const PDFPage& page, const DrawingObjects& objects,
                                    const std::optional<Data>& cmykBlendingProfile,
                                    const std::string& mode, Size artboard, int pageNumber) {
    CorpusPreview result{.page = pageNumber, .mode = mode};
    for (const double gray : {0.0, 1.0}) {
        const Image source =
            preview(artboard, gray, [&](DrawingContext& context) { drawShownPage(page, context); });
        const Image native = preview(artboard, gray, [&](DrawingContext& context) {
            context.translate(0, artboard.height);
            context.scale(1, -1);
            context.clip(Path::rectangle({0, 0, artboard.width, artboard.height}),
                         FillRule::nonZero);
            if (!ArtworkRenderer::draw(objects, context, cmykBlendingProfile))
                throw PreviewFailure();
        });
        measure(source, native, static_cast<int>(gray * 255), result);
        result.width = source.width();
        result.height = source.height();
    }
    result.passesScreen = result.meanChannelError <= maximumMeanError &&
                          result.severeChannelFraction <= maximumSevereFraction;
    return result;
}

}  // namespace zerafin
