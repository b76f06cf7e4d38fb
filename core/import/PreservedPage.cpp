/*
 * Redraws a PDF page into a one-page document of its own and accepts the result only if it looks
 * like the source. The same drawing closure serves the new document and the expected preview, so
 * both have the same placement. The finished copy is then loaded, drawn into a second preview and
 * compared with the first. Each failure, thrown or not, ends in an empty result.
 */
#include "core/import/PreservedPage.h"

#include <algorithm>
#include <cstdlib>

#include "core/render/BoundedPreview.h"
#include "platform/draw/PDFContext.h"
#include "platform/pages/DrawablePage.h"
#include "platform/pdf/DocumentTurn.h"

namespace zerafin {

namespace {

constexpr int severeDifference = 17;          // of 255
constexpr double maximumSevereShare = 0.005;  // of all bytes
constexpr double maximumMeanDifference = 0.5;

// Both images must have the same size. Alpha bytes are skipped but still counted in the divisor:
// for 80,000 bytes the differences may add up to 40,000, and 400 bytes may differ severely.
bool areSimilar(const Image& a, const Image& b, bool onWhite) {
    std::int64_t sum = 0, severe = 0;
    for (std::size_t i = 0; i < a.byteCount(); ++i) {
        if (i % 4 == 3) continue;  // alpha
        const int difference =
            std::abs(shownComponent(a, i, onWhite) - shownComponent(b, i, onWhite));
        sum += difference;
        severe += difference >= severeDifference;
    }
    const double count = static_cast<double>(a.byteCount());
    return sum / count <= maximumMeanDifference && severe / count <= maximumSevereShare;
}

}  // namespace

std::optional<PreservedPDF> preservedPage(const PDFPage& page, Size artboardSize) try {
    const Rect board{0, 0, artboardSize.width, artboardSize.height};
    // A padded artboard is larger at the right and at the bottom.
    const auto drawSource = [&](DrawingContext& context) {
        // PDF coordinates grow upwards, so a page 100 high on an artboard 120 high moves up by 20
        // to keep its top edge at the artboard's.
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
    if (!copy || !canBeDrawn(*copy)) return std::nullopt;
    const DocumentTurn turn(copy->document());
    const auto expected = boundedPreview(artboardSize, drawSource);
    const auto actual =
        boundedPreview(artboardSize, [&](DrawingContext& context) { context.draw(*copy); });
    if (!expected || !actual || !areSimilar(*expected, *actual, false) ||
        !areSimilar(*expected, *actual, true))
        return std::nullopt;
    return candidate;
} catch (const std::exception&) {
    return std::nullopt;  // too large or too tangled to be drawn
}

}  // namespace zerafin
