/*
 * Draws artboards into a PDF, one page each, and collects warnings about what will look different.
 * Objects are drawn as they are, except for text with a gradient: its outlines serve as a clip, or
 * it becomes a picture when some glyphs have none. The entry point checks the artboards first and
 * turns failures into PDFExportError. The task is asked regularly, so a long export can be
 * cancelled between objects.
 */
#include "core/export/pdf/PDFExporter.h"

#include <algorithm>
#include <new>
#include <set>

#include "core/export/png/PNGExportError.h"
#include "core/export/png/PNGExportOptions.h"
#include "core/model/stroke/PreparedStrokes.h"
#include "core/render/ArtworkRenderer.h"
#include "platform/draw/BitmapContext.h"
#include "platform/draw/PDFContext.h"

namespace zerafin {
namespace {

// One export while it runs.
class PDFExport {
  public:
    explicit PDFExport(const Task& task) : task(task) {}

    PDFExportResult run(const std::vector<ArtboardArtwork>& artboards) {
        for (const ArtboardArtwork& artboard : artboards) addPage(artboard);
        // Taken from a set, so the warnings come out sorted and without duplicates.
        return {context->finish(), {warnings.begin(), warnings.end()}};
    }

  private:
    void addPage(const ArtboardArtwork&);
    void addWarnings(const DrawingObject&, bool blendsInks);
    void draw(const DrawingObject&, const Rect& page);
    void drawAsPicture(const DrawingObject&, const Rect& page);

    const Task& task;
    const std::unique_ptr<PDFContext> context = PDFContext::create("Zerafin");
    std::set<std::string> warnings;
};

void PDFExport::addPage(const ArtboardArtwork& artboard) {
    task.check();
    prepareStrokes(artboard.objects);
    const Rect page{0, 0, artboard.size.width, artboard.size.height};
    context->beginPage(page);
    // PDF counts upwards from the bottom and artwork downwards from the top. On a page 100 high, y
    // = 10 lands at 90.
    context->translate(0, page.height);
    context->scale(1, -1);
    context->clip(Path::rectangle(page), FillRule::nonZero);
    for (std::size_t i = 0; i < artboard.objects.size(); i++) {
        addWarnings(artboard.objects[i], artboard.cmykBlendingProfile.has_value());
        draw(artboard.objects[i], page);
        // After objects 0, 8, 16 and so on. The check follows the yield because the task may be
        // cancelled during it.
        if (i % 8 == 0) {
            task.yield();
            task.check();
        }
    }
    task.yield();
    task.check();
    context->endPage();
}

void PDFExport::addWarnings(const DrawingObject& object, bool blendsInks) {
    const auto* text = object.geometry.as<NativeText>();
    if (text && !text->missingFonts().empty())
        warnings.insert("Missing fonts use this Mac’s fallback fonts in the PDF.");
    if (blendsInks && object.appearance.blendMode() != ArtworkBlendMode::normal)
        warnings.insert(
            "PDF export blends artwork in RGB. Profiled CMYK blends can look different.");
    if (std::ranges::any_of(object.appearance.colors(), &SourceColor::outsideSRGB))
        warnings.insert("Colors outside sRGB are mapped to the PDF output gamut.");
}

void PDFExport::draw(const DrawingObject& object, const Rect& page) {
    const auto* text = object.geometry.as<NativeText>();
    if (!text || !object.appearance.fill.gradient()) return ArtworkRenderer::draw(object, *context);
    if (text->hasGlyphsWithoutOutlines()) {
        drawAsPicture(object, page);
        warnings.insert(
            "Gradient text containing bitmap glyphs is rendered at one pixel per PDF point.");
        return;
    }
    // A transform that can't be applied to the outlines gives no path, and the export fails rather
    // than leave out the text.
    const auto letters = text->normalizedOutlinePath().transformed(object.transform.affine());
    if (!letters) throw PDFExportError(PDFExportError::encoding);
    ArtworkRenderer::draw(object, *context, {.gradientTextClip = &*letters});
}

// Borrows the size limits of PNG export, but reports them as a problem of this text.
PixelSize pictureSize(const Rect& area) {
    try {
        return PNGExportOptions{}.dimensions(area.size());
    } catch (const PNGExportError&) {
        throw PDFExportError(PDFExportError::maskTooLarge);
    }
}

void PDFExport::drawAsPicture(const DrawingObject& object, const Rect& page) {
    // Only the part on the page is rendered. Text wholly outside it needs no picture, though
    // draw() still adds its warning.
    const Rect area = object.visualBounds().intersected(page).integral();
    if (area.isEmpty()) return;
    const PixelSize size = pictureSize(area);
    const auto picture = BitmapContext::create(size.width, size.height, ColorSpace::sRGB());
    if (!picture) throw PDFExportError(PDFExportError::encoding);
    // Puts the area's corner at the picture's origin and flips it. For an area from y = 20 to 50,
    // 20 goes to 30, the top, and 50 to 0.
    picture->translate(-area.minX(), area.maxY());
    picture->scale(1, -1);
    DrawingObject plain = object;
    // Alone in the picture the object has nothing to blend with, so the mode is applied when the
    // picture is drawn on the page.
    plain.appearance.storedBlendMode.reset();
    ArtworkRenderer::draw(plain, *picture);

    const SavedState saved(*context);
    context->setBlendMode(platformBlendMode(object.appearance.blendMode()));
    // Turns the page's flip back for the picture, which would otherwise stand on its head. The
    // saved state ends this and the blend mode with the method.
    context->translate(area.minX(), area.maxY());
    context->scale(1, -1);
    context->draw(picture->image(), {0, 0, area.width, area.height});
}

}  // namespace

PDFExportResult PDFExporter::export_(const std::vector<ArtboardArtwork>& artboards,
                                     const Task& task) {
    task.check();
    // An empty list needs its own test, as all_of() is true for it.
    if (artboards.empty() || !std::ranges::all_of(artboards, &ArtboardArtwork::isValid))
        throw PDFExportError(PDFExportError::invalidArtwork);
    try {
        return PDFExport(task).run(artboards);
    } catch (const PDFExportError&) {
        // Has to come before the next handler: this error is a runtime_error too, and maskTooLarge
        // would turn into encoding.
        throw;
    } catch (const std::runtime_error&) {  // a page that can't be copied, or the writer's own
        throw PDFExportError(PDFExportError::encoding);
    } catch (const std::bad_alloc&) {
        throw PDFExportError(PDFExportError::encoding);
    }
}

}  // namespace zerafin
