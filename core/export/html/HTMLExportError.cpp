/*
 * Turns the reason for a failed export into the sentence that what() returns. Both ways to make an
 * error end in the private constructor: the public one passes 0 for the artboard and the object,
 * rasterNeeded() the real numbers. Only the text for needsRaster uses them.
 */
#include "core/export/html/HTMLExportError.h"

#include <string>

namespace zerafin {

namespace {

std::string description(HTMLExportError::Reason reason, int artboard, int object) {
    switch (reason) {
        case HTMLExportError::needsRaster:
            return "Artboard " + std::to_string(artboard) + ", object " + std::to_string(object) +
                   " needs raster output (preserved PDF or glyphs without outlines). Turn on “Use "
                   "images for PDFs and emoji when needed”, or choose Embed Fonts where "
                   "applicable. "
                   "Nothing was omitted.";
        case HTMLExportError::invalidArtwork:
            return "HTML export contains invalid or unsupported artwork. No content was omitted.";
        case HTMLExportError::tooLarge:
            // The limits are repeated here as words. Change them together with maximumFiles,
            // maximumBytes and the two constants in HTMLExporter::export_().
            return "HTML export exceeds 128 artboards, 100,000 objects, 4,096 files or 128 MiB. "
                   "Export fewer artboards.";
        case HTMLExportError::unsafeDestination:
            return "Choose a new local export folder separate from source documents.";
        case HTMLExportError::destinationExists:
            return "This export folder already exists. Choose a new folder name; no files were "
                   "changed.";
        case HTMLExportError::browserRange:
            return "HTML export supports artwork/live-text coordinates and total page dimensions "
                   "within ±1,000,000 CSS pixels. Export a smaller artboard or simplify extreme "
                   "transforms. No artwork was omitted.";
    }
    // Reached only by a value outside the enum. Without a default case, a compiler can warn when a
    // new reason has no text.
    return {};
}

}  // namespace

HTMLExportError::HTMLExportError(Reason reason) : HTMLExportError(reason, 0, 0) {}

// The base is initialised before the members; description() gets the parameters, which hide the
// members of the same names.
HTMLExportError::HTMLExportError(Reason reason, int artboard, int object)
    : std::runtime_error(description(reason, artboard, object)),
      reason(reason),
      artboard(artboard),
      object(object) {}

HTMLExportError HTMLExportError::rasterNeeded(int artboard, int object) {
    return {needsRaster, artboard, object};
}

}  // namespace zerafin
