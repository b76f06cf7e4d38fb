#include "core/import/PreservedPage.h"

#include <cstdlib>

#include "core/render/BoundedPreview.h"
#include "platform/draw/PDFContext.h"

namespace zerafin {

namespace {

constexpr int severeDifference = 17;          // of 255
constexpr double maximumSevereShare = 0.005;  // of all bytes
constexpr double maximumMeanDifference = 0.5;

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

std::optional<PreservedPDF> preservedPage(const PDFPage& page, Size artboardSize) {
    const Rect board{0, 0, artboardSize.width, artboardSize.height};
    PreservedPDF candidate{.bounds = board};
    try {
        const auto context = PDFContext::create();
        context->beginPage(board);
        drawShownPage(page, *context);
        context->endPage();
        candidate.data = context->finish();
    } catch (const std::runtime_error&) {
        return std::nullopt;
    }
    if (!candidate.isValid()) return std::nullopt;

    const auto copy = candidate.loadPage();
    for (const double gray : {0.0, 1.0}) {
        const auto expected = boundedPreview(
            artboardSize, gray, [&](DrawingContext& context) { drawShownPage(page, context); });
        const auto actual = boundedPreview(artboardSize, gray,
                                           [&](DrawingContext& context) { context.draw(*copy); });
        if (!expected || !actual || !lookAlike(*expected, *actual)) return std::nullopt;
    }
    return candidate;
}

}  // namespace zerafin
