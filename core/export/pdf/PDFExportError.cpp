/*
 * Gives each reason for a failed PDF its sentence for the user, which the constructor hands to
 * std::runtime_error as the message and keeps beside the reason itself.
 */
#include "core/export/pdf/PDFExportError.h"

namespace zerafin {

namespace {

const char* description(PDFExportError::Reason reason) {
    switch (reason) {
        case PDFExportError::invalidArtwork:
            return "Select at least one valid artboard to export.";
        case PDFExportError::encoding:
            return "The PDF could not be created.";
        case PDFExportError::maskTooLarge:
            return "The visible gradient text containing bitmap glyphs is too large to render on "
                   "this page.";
    }
    // Reached only by a value outside the enumeration.
    return "";
}

}  // namespace

PDFExportError::PDFExportError(Reason reason)
    : std::runtime_error(description(reason)), reason(reason) {}

}  // namespace zerafin
