#include <ctime>

#include "platform/draw/BitmapContext.h"
#include "platform/draw/PDFContext.h"
#include "platform/pages/PageDrawingLimit.h"
#include "platform/pdf/PDFDocument.h"

// Pages of foreign documents: whatever opens is drawn and embedded, or refused cleanly. A page that
// is stopped loses memory, so run it with -detect_leaks=0.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size) {
    using namespace zerafin;
    const auto document = PDFDocument::open(Data(std::span(bytes, size)));
    const auto page = document ? document->page(1) : std::nullopt;
    if (!page) return 0;
    const std::clock_t latest = std::clock() + 2 * CLOCKS_PER_SEC;
    const PageDrawingLimit limit([=] { return std::clock() > latest; });
    const auto picture = BitmapContext::create(64, 64, ColorSpace::sRGB());
    const auto written = PDFContext::create();
    written->beginPage({0, 0, 64, 64});
    for (DrawingContext* context : {static_cast<DrawingContext*>(picture.get()),
                                    static_cast<DrawingContext*>(written.get())}) {
        context->concatenate(page->drawingTransform(page->cropBox(), {0, 0, 64, 64}));
        try {
            context->draw(*page);
        } catch (const std::runtime_error&) {  // stopped, or it can't be copied
        }
    }
    written->endPage();
    written->finish();
    return 0;
}
