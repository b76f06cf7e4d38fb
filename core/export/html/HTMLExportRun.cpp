/*
 * Drives an export from the first check to the finished files. export_() refuses input that is
 * wrong as a whole, then makes one run, calls add() for each artboard in page order and finish()
 * once at the end. Meanwhile the page, the style sheet and the report grow side by side as
 * strings, while addFile() stores finished bytes. Size is watched in two places: addFile() limits
 * what is stored, checkSize() also counts the strings that aren't files yet.
 */
#include "core/export/html/HTMLExportRun.h"

#include <algorithm>
#include <cmath>

#include "core/export/html/HTMLValues.h"
#include "core/export/svg/SVGValues.h"

namespace zerafin {

using SVGExporter::number;

namespace {

// The origin 0 0 matters: CSS would otherwise turn and scale about the middle of a box, and
// objects would land elsewhere. `isolation:isolate` keeps blend modes from reaching what lies
// behind the artboard.
constexpr const char* stylePrelude =
    "html,body{margin:0;padding:0;background:transparent}\n"
    ".artboard{position:relative;overflow:hidden;isolation:isolate;box-sizing:border-box;margin:0}"
    "\n"
    ".object{position:absolute;left:0;top:0;box-sizing:border-box;transform-origin:0 0}\n"
    "img.object{display:block;max-width:none}\n"
    ".text-layout{position:absolute;left:0;top:0;transform-origin:0 0}\n"
    ".cluster{position:absolute;white-space:pre;font-kerning:none;font-variant-ligatures:normal}\n";

// The page may load what lies beside it, and run nothing.
constexpr const char* pageHead =
    "<!doctype html>\n"
    "<html lang=\"en\"><head><meta charset=\"utf-8\">\n"
    "<meta http-equiv=\"Content-Security-Policy\" content=\"default-src 'none'; style-src 'self'; "
    "img-src 'self'; font-src data:; script-src 'none'; object-src 'none'; base-uri 'none'; "
    "form-action 'none'\">\n"
    "<meta name=\"viewport\" content=\"width=device-width, initial-scale=1\">\n"
    "<title>Zerafin artwork</title><link rel=\"stylesheet\" href=\"styles.css\"></head>\n"
    "<body>\n";

// Only the sentence about fonts depends on the policy; live text and outlines get the same one.
std::string reportHead(HTMLExportOptions::TextPolicy text) {
    return std::string(
               "Zerafin static HTML/CSS export\n"
               "1 document pixel = 1 CSS pixel. Artboards clip overflow.\n"
               "Only visible artwork is included, in native layer/stack order; locked artwork "
               "remains visible.\n"
               "Padding uses border-box sizing. Concentric radii are materialized; objects remain "
               "flat siblings.\n"
               "No responsive layout or semantic nesting is inferred. Preview backgrounds and "
               "editing overlays are excluded.\n"
               "Colors are converted to managed sRGB. Native source data is unchanged.\n") +
           (text == HTMLExportOptions::TextPolicy::embedded
                ? "Fonts are embedded in CSS and SVG assets."
                : "Fonts are not embedded.") +
           "\nOpen index.html in a browser. Keep styles.css and assets beside it.\n";
}

// Browsers lose precision beyond, and cut off very long pages.
bool fitsBrowser(const DrawingObject& object, HTMLExportOptions::TextPolicy policy) {
    // The limit itself fits. NaN doesn't, because it compares false.
    const auto fits = [](double value) {
        return std::abs(value) <= HTMLExporter::maximumCoordinate;
    };
    const auto boxFits = [&](const Rect& box) {
        return fits(box.minX()) && fits(box.minY()) && fits(box.maxX()) && fits(box.maxY());
    };
    const auto* text = object.geometry.as<NativeText>();
    // The size as laid out can differ from the bounds that the text is stretched to, so it needs a
    // check of its own where letters may stay text.
    if (text && policy != HTMLExportOptions::TextPolicy::outlines) {
        const Size layout = text->layoutSize();
        if (!fits(layout.width) || !fits(layout.height)) return false;
    }
    const ObjectTransform& t = object.transform;
    // Size and matrix are written as separate numbers, so each must fit, not just the result: a
    // box from 0 to 50 with tx = -1,000,001 fails on tx.
    return boxFits(object.geometry.bounds()) && boxFits(object.bounds()) && fits(t.a) &&
           fits(t.b) && fits(t.c) && fits(t.d) && fits(t.tx) && fits(t.ty);
}

}  // namespace

HTMLExportRun::HTMLExportRun(const HTMLExportOptions& options, const Task& task)
    : options(options), task(task), styleRules(stylePrelude), report(reportHead(options.text)) {}

// Runs before anything of the artboard is written. Validity comes first, so invalid artwork is
// reported as such even when its numbers are out of range too.
void HTMLExportRun::checkArtboard(const HTMLExportArtboard& artboard) const {
    // Counted in bytes, so a name with letters beyond ASCII reaches it with fewer characters.
    constexpr std::size_t maximumNameBytes = 4096;
    const auto& [size, objects, profile] = artboard.artwork;
    if (artboard.name.size() > maximumNameBytes || !artboard.artwork.isValid())
        throw HTMLExportError(HTMLExportError::invalidArtwork);
    // pageHeight holds the artboards before this one. With two of 600,000 the first passes and the
    // second fails at 1,200,000.
    if (pageHeight + size.height > HTMLExporter::maximumCoordinate ||
        size.width > HTMLExporter::maximumCoordinate ||
        !std::ranges::all_of(objects, [&](const DrawingObject& object) {
            return fitsBrowser(object, options.text);
        }))
        throw HTMLExportError(HTMLExportError::browserRange);
}

void HTMLExportRun::add(const HTMLExportArtboard& artboard) {
    task.check();
    checkArtboard(artboard);
    const auto& [size, objects, profile] = artboard.artwork;
    // Counted up before use, so numbers start at 1 and the objects below get the same one in their
    // ids.
    const std::string id = "artboard-" + std::to_string(++artboardCount);
    addRule("#" + id,
            "width:" + number(size.width) + "px;height:" + number(size.height) + "px;" +
                (options.background
                     ? "background:" + HTMLExporter::cssColor(*options.background, warnings) + ";"
                     : ""));
    // The name is escaped for the attribute. The report is plain text and takes it unchanged.
    body += "<section class=\"artboard\" id=\"" + id + "\" aria-label=\"" +
            HTMLExporter::htmlText(artboard.name) + "\">\n";
    report += "\nArtboard " + std::to_string(artboardCount) + ": " + artboard.name + " (" +
              number(size.width) + " × " + number(size.height) + " CSS px)";
    // Numbers follow the place in the list, so an object that is left out still uses up its own.
    for (std::size_t i = 0; i < objects.size(); i++) {
        task.check();
        add(Element{objects[i], artboard.artwork, artboardCount, i + 1});
        // Checked after each object, so that strings that grow too long stop the export early and
        // not just in finish().
        checkSize();
        // True for i = 0 as well: 20 objects yield after the 1st, 9th and 17th. The check at the
        // top of the loop then notices a cancelled task.
        if (i % 8 == 0) task.yield();
    }
    body += "</section>\n";
    pageHeight += size.height;
}

// Call it once, after the last add(), as it moves the files out.
HTMLExportResult HTMLExportRun::finish() {
    addFile("index.html", Data(pageHead + body + "</body></html>"));
    // The font rules are complete only now, since they are collected while objects are written.
    // They go to the top of the sheet.
    addFile("styles.css", Data(fonts.rules + styleRules));
    report += "\n\nConversion notes:\n";
    // The set has already sorted the sentences and dropped repeated ones.
    const std::vector<std::string> notes(warnings.begin(), warnings.end());
    // Comparing addresses finds the first note, which gets no line break before it. Without notes
    // the loop doesn't run, so notes[0] isn't touched.
    for (const std::string& note : notes) report += (&note == &notes[0] ? "" : "\n") + note;
    addFile("export-report.txt", Data(report));
    task.check();
    return {std::move(files), notes};
}

// Both texts go in as they are, so callers have to pass valid CSS with document text already
// escaped.
void HTMLExportRun::addRule(const std::string& selector, const std::string& declarations) {
    styleRules += selector + "{" + declarations + "}\n";
}

// Each path must be new, because fileBytes grows by the full size even if a file is replaced. The
// page, the sheet and the report count too, which leaves 4,096 - 3 = 4,093 files for assets.
void HTMLExportRun::addFile(const std::string& path, const Data& bytes) {
    if (files.size() >= HTMLExporter::maximumFiles ||
        fileBytes + bytes.size() > HTMLExporter::maximumBytes)
        throw HTMLExportError(HTMLExportError::tooLarge);
    files[path] = bytes;
    fileBytes += bytes.size();
}

// The texts become files at the end only.
void HTMLExportRun::checkSize() const {
    if (fileBytes + styleRules.size() + fonts.rules.size() + body.size() + report.size() >
        HTMLExporter::maximumBytes)
        throw HTMLExportError(HTMLExportError::tooLarge);
}

HTMLExportResult HTMLExporter::export_(const std::vector<HTMLExportArtboard>& artboards,
                                       const HTMLExportOptions& options, const Task& task) {
    constexpr std::size_t maximumArtboards = 128, maximumObjects = 100'000;
    task.check();
    if (artboards.empty() || (options.background && !options.background->platformColor()))
        throw HTMLExportError(HTMLExportError::invalidArtwork);
    // Summed over the whole export and compared before the first artboard is written, so too large
    // an input fails without costly work.
    std::size_t objectCount = 0;
    for (const auto& artboard : artboards) objectCount += artboard.artwork.objects.size();
    if (artboards.size() > maximumArtboards || objectCount > maximumObjects)
        throw HTMLExportError(HTMLExportError::tooLarge);

    HTMLExportRun run(options, task);
    for (const auto& artboard : artboards) run.add(artboard);
    return run.finish();
}

}  // namespace zerafin
