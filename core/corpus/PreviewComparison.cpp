#include "core/corpus/PreviewComparison.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "core/render/ArtworkRenderer.h"
#include "platform/draw/BitmapContext.h"

namespace zerafin {

namespace {

constexpr double maximumSide = 512;
constexpr int inkDifference = 5;      // from the background
constexpr int severeDifference = 16;  // more than that can be seen
constexpr double maximumMeanError = 0.5;
constexpr double maximumSevereFraction = 0.005;

struct Frame {
    int width, height;
    double scale;
};

Frame frame(Size artboard) {
    const double longer = std::max(artboard.width, artboard.height);
    if (!(std::min(artboard.width, artboard.height) > 0) || !std::isfinite(longer))
        throw PreviewFailure();
    const double scale = std::min(maximumSide / longer, 1.0);
    const auto pixels = [&](double side) {
        return std::max(1, static_cast<int>(std::ceil(side * scale)));
    };
    return {pixels(artboard.width), pixels(artboard.height), scale};
}

Image render(const Frame& frame, double background,
             const std::function<void(DrawingContext&)>& draw) {
    const auto context = BitmapContext::create(frame.width, frame.height, ColorSpace::sRGB());
    if (!context) throw PreviewFailure();
    context->setFillColor({ColorSpace::sRGB(), {background, background, background}});
    context->fill(Rect{0, 0, static_cast<double>(frame.width), static_cast<double>(frame.height)});
    context->scale(frame.scale, frame.scale);
    draw(*context);
    return context->image();
}

void drawSource(const PDFPage& page, DrawingContext& context) {
    const Rect crop = page.cropBox();
    const bool isTurned = page.rotation() % 180 != 0;
    const Rect target{0, 0, isTurned ? crop.extentY() : crop.extentX(),
                      isTurned ? crop.extentX() : crop.extentY()};
    context.clip(Path::rectangle(target), FillRule::nonZero);
    context.concatenate(page.drawingTransform(crop, target));
    context.draw(page);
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
    const Frame size = frame(artboard);
    CorpusPreview preview{
        .page = pageNumber, .mode = mode, .width = size.width, .height = size.height};
    for (const double background : {0.0, 1.0}) {
        const Image source =
            render(size, background, [&](DrawingContext& context) { drawSource(page, context); });
        const Image native = render(size, background, [&](DrawingContext& context) {
            context.translate(0, artboard.height);
            context.scale(1, -1);
            context.clip(Path::rectangle({0, 0, artboard.width, artboard.height}),
                         FillRule::nonZero);
            if (!ArtworkRenderer::draw(objects, context, cmykBlendingProfile))
                throw PreviewFailure();
        });
        measure(source, native, static_cast<int>(background * 255), preview);
    }
    preview.passesScreen = preview.meanChannelError <= maximumMeanError &&
                           preview.severeChannelFraction <= maximumSevereFraction;
    return preview;
}

}  // namespace zerafin
