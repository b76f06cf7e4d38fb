/*
 * Turns each reason for refusing a GLB export into the sentence shown to the user. The constructor
 * passes that sentence to the base class and keeps the reason beside it, so that code can compare
 * reasons while people read the text.
 */
#include "core/export/glb/GLBExportError.h"

namespace zerafin {

namespace {

const char* description(GLBExportError::Reason reason) {
    // Without a default, compilers can warn when a new reason has no sentence. The empty string at
    // the end serves values outside the enumeration.
    switch (reason) {
        case GLBExportError::invalidArtwork:
            return "The artwork contains invalid geometry or appearance. GLB export was refused.";
        // The limits are written out in this sentence, so it has to be changed together with the
        // range the export accepts.
        case GLBExportError::invalidPrecision:
            return "Choose a GLB precision from 0.01 to 0.25 px.";
        case GLBExportError::tooComplex:
            return "GLB export exceeds its geometry or 64 MiB output limit. Choose fewer objects "
                   "or a coarser precision.";
        case GLBExportError::geometry:
            return "An outline could not be converted to a reliable mesh. GLB export was refused; "
                   "no artwork was omitted.";
        case GLBExportError::colorConversion:
            return "An artwork color could not be converted to sRGB. GLB export was refused.";
        case GLBExportError::preservedPDF:
            return "GLB needs editable outlines. This artboard contains a preserved PDF page. Use "
                   "editable path import or exclude that artboard.";
        case GLBExportError::unsupportedText:
            return "Some text has bitmap or color glyphs without vector outlines. Change the font "
                   "before exporting GLB.";
        case GLBExportError::gradient:
            return "GLB currently supports solid fill and stroke colors. Replace gradients with "
                   "solid colors before exporting.";
        case GLBExportError::blendMode:
            return "GLB materials cannot represent live two-dimensional blend modes.";
        case GLBExportError::precisionLoss:
            return "The artwork is too large to retain the chosen precision in GLB coordinates. "
                   "Use a smaller artboard or coarser precision.";
    }
    return "";
}

}  // namespace

// The base class is initialized before the member, so `description` gets the parameter of the same
// name, not the field. The base keeps its own copy of the sentence.
GLBExportError::GLBExportError(Reason reason)
    : std::runtime_error(description(reason)), reason(reason) {}

}  // namespace zerafin
