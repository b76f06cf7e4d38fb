/*
 * Pairs the reason for a failed SVG export with its sentence for the user, passed to
 * std::runtime_error so that what() and the reason field agree. The reasons cover both halves of
 * an export: making the document, and putting it at its destination.
 */
#include "core/export/svg/SVGExportError.h"

namespace zerafin {

namespace {

const char* description(SVGExportError::Reason reason) {
    switch (reason) {
        case SVGExportError::invalidArtwork:
            return "The artwork contains invalid or unsupported geometry or appearance. SVG export "
                   "was refused.";
        case SVGExportError::tooLarge:
            return "SVG export exceeds the 64 MiB output limit. Export a smaller artboard.";
        case SVGExportError::colorConversion:
            return "An artwork color could not be converted to sRGB. SVG export was refused.";
        case SVGExportError::unsupportedText:
            return "Some text has color or bitmap glyphs without vector outlines, or cannot be "
                   "represented as XML. Choose Embed Fonts or change the font. No artwork was "
                   "omitted.";
        case SVGExportError::unsafeDestination:
            return "Choose an SVG destination separate from every open native document and source "
                   "file.";
        case SVGExportError::destinationExists:
            return "An SVG with a matching name already exists. Choose another folder. No files "
                   "were changed.";
        // The texts can promise that nothing was omitted because the exporter throws on such
        // artwork instead of leaving it out.
        case SVGExportError::preservedPDF:
            return "This artboard contains a preserved PDF page. SVG export cannot preserve its "
                   "appearance yet. Export PNG or use editable path import; no artwork was "
                   "omitted.";
    }
    // Reached only with a value outside the enumerators, since the seven cases above all return.
    return "";
}

}  // namespace

// In the initializer list the name in parentheses is the parameter, which hides the field.
SVGExportError::SVGExportError(Reason reason)
    : std::runtime_error(description(reason)), reason(reason) {}

}  // namespace zerafin
