#include "core/import/PreservedPage.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <functional>

#include "platform/draw/BitmapContext.h"
#include "platform/draw/PDFContext.h"

namespace zerafin {

namespace {

constexpr double longestPreviewSide = 512;
constexpr int severeDifference = 17;          // of 255
constexpr double maximumSevereShare = 0.005;  // of all bytes
constexpr double maximumMeanDifference = 0.5;

// Draws the source page where it lies on the artboard.
void drawPage(const PDFPage& page, Size size, DrawingContext& context) {
    const Rect target{0, 0, size.width, size.height};
    context.clip(Path::rectangle(target), FillRule::nonZero);
    context.concatenate(page.drawingTransform(page.cropBox(), target));
    context.draw(page);
}

std::optional<Image> preview(Size artboard, double gray,
                             const std::function<void(DrawingContext&)>& draw) {
    const double scale =
        std::min(1.0, longestPreviewSide / std::max(artboard.width, artboard.height));
    const auto pixels = [&](double side) {
        return std::max(1, static_cast<int>(std::ceil(side * scale)));
    };
    const int width = pixels(artboard.width), height = pixels(artboard.height);
    const auto context = BitmapContext::create(width, height, ColorSpace::sRGB());
    if (!context) return std::nullopt;
    context->setFillColor({ColorSpace::sRGB(), {gray, gray, gray}, 1});
    context->fill(Rect{0, 0, static_cast<double>(width), static_cast<double>(height)});
    context->scale(scale, scale);
    draw(*context);
    return context->image();
}

bool lookAlike(const Image& a, const Image& b) {
    const auto p = a.pixels(), q = b.pixels();
    std::int64_t sum = 0, severe = 0;
    for (std::size_t i = 0; i < p.size(); ++i) {
        const int difference = std::abs(p[i] - q[i]);
        sum += difference;
        severe += difference >= severeDifference;
    }
    const double count = static_cast<double>(p.size());
    return sum / count <= maximumMeanDifference && severe / count <= maximumSevereShare;
}

}  // namespace

std::optional<PreservedPDF> preservedPage(const PDFPage& page, Size pageSize, Size artboardSize) {
    const Rect board{0, 0, artboardSize.width, artboardSize.height};
    PreservedPDF candidate{.bounds = board};
    try {
        const auto context = PDFContext::create();
        context->beginPage(board);
        drawPage(page, pageSize, *context);
        context->endPage();
        candidate.data = context->finish();
    } catch (const std::runtime_error&) {
        return std::nullopt;
    }
    if (!candidate.isValid()) return std::nullopt;

    const auto copy = candidate.loadPage();
    for (const double gray : {0.0, 1.0}) {
        const auto expected = preview(artboardSize, gray, [&](DrawingContext& context) {
            drawPage(page, pageSize, context);
        });
        const auto actual =
            preview(artboardSize, gray, [&](DrawingContext& context) { context.draw(*copy); });
        if (!expected || !actual || !lookAlike(*expected, *actual)) return std::nullopt;
    }
    return candidate;
}

}  // namespace zerafin
