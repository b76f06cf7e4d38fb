/*
 * Renders an artboard into a bitmap, encodes it as PNG and passes finished data on to
 * ExportFileWriter. Sizes and options are checked before the bitmap is allocated; then the
 * background is painted in pixels, the artboard's coordinates are set up and the objects are drawn
 * in groups. Warnings gather in one set along the way, so a sentence appears once however many
 * objects cause it. The task is checked between the steps, and a cancelled export ends without a
 * result.
 */
#include "core/export/png/PNGExporter.h"

#include <algorithm>
#include <new>
#include <set>
#include <utility>

#include "core/color/OKLabColor.h"
#include "core/render/ArtworkRenderer.h"
#include "platform/draw/BitmapContext.h"

namespace zerafin {
namespace {

using Profile = PNGExportOptions::Profile;

bool isOutside(const SourceColor& color, Profile profile) {
    if (profile == Profile::sRGB) return color.outsideSRGB();
    // For Display P3 a color counts as outside when it can't be converted or when mapping it had
    // to reduce its chroma.
    const auto lab = color.okLab();
    const auto mapped =
        lab ? lab->gamutMapped(SourceColor::Space::displayP3, color.alpha) : std::nullopt;
    return !mapped || mapped->reducedChroma;
}

bool losesColors(const DrawingObjects& objects, const PNGExportOptions& options) {
    const auto isLost = [&](const SourceColor& color) { return isOutside(color, options.profile); };
    return (options.background && isLost(*options.background)) ||
           std::ranges::any_of(objects, [&](const DrawingObject& object) {
               return std::ranges::any_of(object.appearance.colors(), isLost);
           });
}

void addWarnings(const DrawingObject& object, std::set<std::string>& warnings) {
    if (object.geometry.is<PreservedPDF>())
        warnings.insert(
            "Preserved PDF pages are rendered as page appearance; their internal artwork is not "
            "editable and is converted to the PNG output profile.");
    const auto* text = object.geometry.as<NativeText>();
    if (text && !text->missingFonts().empty())
        warnings.insert("Missing fonts use this Mac's resolved fallback fonts in the PNG.");
}

// Over the whole picture.
void drawBackground(const SourceColor& background, PixelSize size, Profile profile,
                    DrawingContext& context) {
    // The options were checked before, but converting to the output profile can still fail, so the
    // result is tested again.
    const auto color = background.previewColor(sourceSpace(profile));
    if (!color) throw PNGExportError(PNGExportError::invalidBackground);
    context.setFillColor(*color);
    context.fill(Rect{0, 0, double(size.width), double(size.height)});
}

// Leaves references out, and lets the host run now and then.
void drawObjects(const ArtboardArtwork& artwork, DrawingContext& context, Profile profile,
                 const Task& task, std::set<std::string>& warnings) {
    // Inks blend on sheets that all objects share. Others are drawn together as far as the host
    // can wait.
    const std::size_t countAtOnce = artwork.cmykBlendingProfile ? SIZE_MAX : 128;
    // Holds copies of the objects not drawn yet. With a CMYK profile the limit is SIZE_MAX, so
    // everything goes into the single draw after the loop; otherwise 300 drawable objects are
    // drawn as 128, 128 and 44.
    DrawingObjects waiting;
    const auto drawWaiting = [&] {
        // The exchange empties the list as it is handed over, so the next group starts from
        // nothing.
        if (!ArtworkRenderer::draw(std::exchange(waiting, {}), context, artwork.cmykBlendingProfile,
                                   {.previewTarget = sourceSpace(profile)}))
            throw PNGExportError(PNGExportError::allocation);
    };
    for (std::size_t i = 0; i < artwork.objects.size(); i++) {
        task.check();
        const DrawingObject& object = artwork.objects[i];
        if (object.geometry.is<ReferenceImage>()) continue;
        addWarnings(object, warnings);
        waiting.push_back(object);
        if (waiting.size() == countAtOnce) drawWaiting();
        // Yields at indexes 0, 8, 16 and so on. A skipped reference gets past this line, so its
        // index causes no yield.
        if (i % 8 == 0) task.yield();
    }
    drawWaiting();
}

Data encoded(const Image& image) {
    try {
        return image.png();
    } catch (const std::runtime_error&) {
        throw PNGExportError(PNGExportError::encoding);
    }
}

PNGExportResult render(const ArtboardArtwork& artwork, const PNGExportOptions& options,
                       const Task& task) {
    task.check();
    const PixelSize size = options.dimensions(artwork.size);
    if (!artwork.isValid()) throw PNGExportError(PNGExportError::invalidArtwork);
    const auto context =
        BitmapContext::create(size.width, size.height, colorSpace(options.profile));
    if (!context) throw PNGExportError(PNGExportError::allocation);
    if (options.background) drawBackground(*options.background, size, options.profile, *context);

    // The context's y axis points up and the artboard's points down, so the origin moves to the
    // top edge and y is negated. For a 10 by 10 artboard on 20 by 10 pixels the scale is 2 and -1,
    // and the point (5, 2) lands at (10, 8), two pixels below the top. The background has to be
    // painted before this, as its rectangle is in pixels.
    context->translate(0, size.height);
    context->scale(size.width / artwork.size.width, -size.height / artwork.size.height);
    context->clip(Path::rectangle({0, 0, artwork.size.width, artwork.size.height}),
                  FillRule::nonZero);
    std::set<std::string> warnings;
    drawObjects(artwork, *context, options.profile, task, warnings);
    if (losesColors(artwork.objects, options))
        warnings.insert("Colors outside " + std::string(rawValue(options.profile)) +
                        " are gamut mapped or clipped; native source values stay intact.");
    task.yield();
    task.check();

    // Encoding isn't given the task, so cancelling takes effect just before or after it.
    const Data file = encoded(context->image());
    task.yield();
    task.check();
    // The length is known only once the picture is compressed, so this limit can't be tested
    // earlier.
    if (file.size() > PNGExporter::maximumBytes) throw PNGExportError(PNGExportError::tooLarge);
    return {file, size.width, size.height, {warnings.begin(), warnings.end()}};
}

}  // namespace

PNGExportResult PNGExporter::export_(const ArtboardArtwork& artwork,
                                     const PNGExportOptions& options, const Task& task) {
    try {
        return render(artwork, options, task);
    } catch (const std::bad_alloc&) {
        // Covers memory running out anywhere in render. It also catches a std::bad_alloc from
        // encoding, which encoded lets through because that isn't a std::runtime_error.
        throw PNGExportError(PNGExportError::allocation);
    }
}

void PNGExporter::write(const PNGExportResult& result, const std::filesystem::path& destination,
                        const ExportFileWriter::Paths& protecting) {
    // The last argument allows an existing file to be replaced, which writeBatch has no way to ask
    // for.
    ExportFileWriter::write(result.data, destination, "png", protecting, true);
}

void PNGExporter::writeBatch(const std::vector<ExportFileWriter::Output>& outputs,
                             const ExportFileWriter::Paths& protecting) {
    ExportFileWriter::writeBatch(outputs, "png", protecting);
}

}  // namespace zerafin
