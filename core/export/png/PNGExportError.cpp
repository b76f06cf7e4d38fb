/*
 * Pairs the reason for a failed PNG export with its sentence for the user: the constructor looks
 * the text up and hands it to std::runtime_error, so what() and the reason field agree.
 */
#include "core/export/png/PNGExportError.h"

namespace zerafin {

namespace {

const char* description(PNGExportError::Reason reason) {
    switch (reason) {
        case PNGExportError::invalidDimensions:
            return "Use positive whole pixel dimensions up to 16,384 per side and 16,777,216 "
                   "pixels total. Scale must produce at least one pixel per side.";
        case PNGExportError::invalidBackground:
            return "The output background must be a valid opaque color. Choose Transparent to "
                   "preserve artwork alpha.";
        case PNGExportError::invalidArtwork:
            return "This artboard contains invalid or unsupported artwork. PNG export was refused.";
        case PNGExportError::allocation:
            return "There is not enough memory to render this PNG. Choose smaller dimensions.";
        case PNGExportError::encoding:
            return "The PNG could not be encoded. No source files were changed.";
        case PNGExportError::tooLarge:
            return "The encoded PNG exceeds the 128 MiB output limit. Choose smaller dimensions.";
    }
    // Reached only with a value outside the enumerators, since all six return above. Without a
    // default case, compilers can warn when a new reason has no sentence.
    return "";
}

}  // namespace

PNGExportError::PNGExportError(Reason reason)
    : std::runtime_error(description(reason)), reason(reason) {}

}  // namespace zerafin
