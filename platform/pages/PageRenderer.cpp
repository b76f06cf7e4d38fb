#include <Error.h>
#include <Gfx.h>
#include <GlobalParams.h>
#include <PDFDoc.h>
#include <Page.h>

#include <cstddef>
#include <mutex>
#include <new>
#include <optional>
#include <utility>

#include "platform/pages/DrawablePage.h"
#include "platform/pages/PageMemory.h"
#include "platform/pages/PageOutput.h"
#include "platform/pages/PopplerVersions.h"
#include "platform/pages/ResourceCheck.h"
#include "platform/pdf/DocumentTurn.h"

namespace zerafin {
namespace {

// Poppler's settings go with the last of its users, and a host that made them by itself is none. So
// we are one for as long as the process lives.
void usePoppler() {
    alignas(GlobalParamsIniter) static std::byte user[sizeof(GlobalParamsIniter)];
    static std::once_flag once;
    std::call_once(once, [] {
        const auto ignoreDamage = [](ErrorCategory, Goffset, const char*) {};
        new (user) GlobalParamsIniter(ignoreDamage);
        // The first of these makes colour profiles that all others share, without a lock.
        const PDFRectangle anyPage(0, 0, 1, 1);
        GfxState(72, 72, &anyPage, 0, false);
    });
}

}  // namespace

// A document opened a second time, by Poppler, with the fonts and pictures drawn so far.
class PageRenderer {
  public:
    static PageRenderer& of(const PDFDocument& document) {
        usePoppler();
        auto& renderer = document.renderer();
        if (!renderer) renderer = std::make_shared<PageRenderer>(document);
        return *renderer;
    }

    explicit PageRenderer(const PDFDocument& document)
        : data(document.data()),
          file(poppler::open<PDFDoc>(new MemStream(reinterpret_cast<const char*>(data.data()), 0,
                                                   data.size(), Object(objNull)),
                                     [this] { isRebuilt = true; })) {
        if (file.isOk()) output = std::make_unique<PageOutput>(document, *file.getXRef());
    }

    // Nothing for a page that can't be drawn.
    Page* source(const PDFPage& page) {
        Page* const source = output ? file.getPage(static_cast<int>(page.number())) : nullptr;
        if (!source) return nullptr;
        bool passes;
        do {
            if (std::exchange(isRebuilt, false)) check.emplace(*file.getXRef());
            passes = check->passes(*source);
        } while (isRebuilt);
        return passes ? source : nullptr;
    }

    void draw(const PDFPage& page, Bitmap& bitmap) {
        Page* const source = this->source(page);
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
    const Data data;
    // Poppler looks for all objects anew when it misses one. Then they may be others.
    bool isRebuilt = true;
    PDFDoc file;
    std::optional<ResourceCheck> check;
    std::unique_ptr<PageOutput> output;
};

std::size_t bytesForDrawing(const PDFDocument& document) {
    const DocumentTurn turn(document);
    return document.renderer() ? document.renderer()->byteCount() : 0;
}

bool canBeDrawn(const PDFPage& page) {
    const DocumentTurn turn(page.document());
    return PageRenderer::of(page.document()).source(page);
}

// Cut at the page's crop box. A page that can't be drawn leaves nothing.
void Bitmap::draw(const PDFPage& page) {
    const SavedState state(*this);
    PageRenderer::of(page.document()).draw(page, *this);
}

}  // namespace zerafin
