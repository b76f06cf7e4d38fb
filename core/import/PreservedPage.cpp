#include "core/import/PreservedPage.h"

#include <algorithm>
#include <cstdlib>

#include "core/render/BoundedPreview.h"
#include "platform/draw/PDFContext.h"
#include "platform/pdf/DocumentTurn.h"

namespace zerafin {

namespace {

constexpr int severeDifference = 17;          // of 255
constexpr double maximumSevereShare = 0.005;  // of all bytes
constexpr double maximumMeanDifference = 0.5;

bool areEqual(const Image& a, const Image& b) {
    return std::ranges::equal(a.pixels(), b.pixels());
}

bool areSimilar(const Image& a, const Image& b) {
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

std::optional<PreservedPDF> preservedPage(const PDFPage& page, Size artboardSize) try {
    const Rect board{0, 0, artboardSize.width, artboardSize.height};
    // A padded artboard is larger at the right and at the bottom.
    const auto drawSource = [&](DrawingContext& context) {
        context.translate(0, artboardSize.height - shownSize(page).height);
        drawShownPage(page, context);
    };
    const auto context = PDFContext::create();
    context->beginPage(board);
    drawSource(*context);
    context->endPage();
    PreservedPDF candidate{board, context->finish()};
    if (!candidate.isValid()) return std::nullopt;

    const auto copy = candidate.loadPage();
    const auto looksAlikeOn = [&](std::optional<double> gray, auto areAlike) {
        const auto expected = boundedPreview(artboardSize, gray, drawSource);
        const auto actual = boundedPreview(artboardSize, gray,
                                           [&](DrawingContext& context) { context.draw(*copy); });
        return expected && actual && areAlike(*expected, *actual);
    };
    // Nearly always colours and opacity are the same to the last bit, which settles it for every
    // background.
    if (!looksAlikeOn(std::nullopt, areEqual) &&
        !(looksAlikeOn(0, areSimilar) && looksAlikeOn(1, areSimilar)))
        return std::nullopt;
    return candidate;
} catch (const std::exception&) {
    return std::nullopt;  // too large or too tangled to be drawn
}

}  // namespace zerafin
