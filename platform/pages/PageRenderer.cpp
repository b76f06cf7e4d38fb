#include <Error.h>
#include <Gfx.h>
#include <GlobalParams.h>
#include <PDFDoc.h>
#include <Page.h>

#include <mutex>

#include "platform/pages/PageMemory.h"
#include "platform/pages/PageOutput.h"
#include "platform/pdf/DocumentTurn.h"

namespace zerafin {

// A document opened a second time, by Poppler, with the fonts and pictures drawn so far. Poppler's
// settings last as long as any of its users; a host may have documents of its own.
class PageRenderer {
  public:
    explicit PageRenderer(const PDFDocument& document)
        : data(document.data()),
          file(new MemStream(reinterpret_cast<const char*>(data.data()), 0, data.size(),
                             Object(objNull))) {
        // The first of these makes colour profiles that all others share, without a lock.
        static std::once_flag once;
        std::call_once(once, [] {
            const PDFRectangle anyPage(0, 0, 1, 1);
            GfxState(72, 72, &anyPage, 0, false);
        });
        if (file.isOk()) output = std::make_unique<PageOutput>(document, *file.getXRef());
    }

    void draw(const PDFPage& page, Bitmap& bitmap) {
        Page* source = output ? file.getPage(static_cast<int>(page.number())) : nullptr;
        if (!source) return;
        const Rect crop = page.cropBox();
        const PDFRectangle box(crop.minX(), crop.minY(), crop.maxX(), crop.maxY());
        bitmap.translate(crop.minX(), crop.minY());
        const auto space = output->blendingSpace(page);
        const bool knocksOut = page.dictionary()["Group"]["K"].boolean() == true;
        // On an empty sheet a page is by itself anyway.
        const bool isGroup = space || knocksOut || !bitmap.isEmpty() || !bitmap.paintsPlainly();
        output->draw(bitmap, isGroup, knocksOut, space, [&] {
            Gfx interpreter(&file, output.get(), static_cast<int>(page.number()),
                            source->getResourceDict(), 72, 72, &box, &box, 0);
            Object content = source->getContents();
            if (content.isNull()) return;
            interpreter.saveState();
            interpreter.display(&content);
            interpreter.restoreState();
        });
    }

    std::size_t byteCount() const { return output ? output->byteCount() : 0; }

  private:
    // Damage is no news here.
    const GlobalParamsIniter popplerUser{[](ErrorCategory, Goffset, const char*) {}};
    const Data data;
    PDFDoc file;
    std::unique_ptr<PageOutput> output;
};

std::size_t bytesForDrawing(const PDFDocument& document) {
    const DocumentTurn turn(document);
    return document.renderer() ? document.renderer()->byteCount() : 0;
}

// Cut at the page's crop box. A page that can't be drawn leaves nothing.
void Bitmap::draw(const PDFPage& page) {
    auto& renderer = page.document().renderer();
    if (!renderer) renderer = std::make_shared<PageRenderer>(page.document());

    const SavedState state(*this);
    renderer->draw(page, *this);
}

}  // namespace zerafin
