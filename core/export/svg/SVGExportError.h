#pragma once

#include <stdexcept>

namespace zerafin {

// Why an SVG was not made or written. `what()` is the sentence for the user.
class SVGExportError : public std::runtime_error {
  public:
    enum Reason {
        invalidArtwork,
        tooLarge,
        colorConversion,
        unsupportedText,
        unsafeDestination,
        destinationExists,
        preservedPDF,
    };

    SVGExportError(Reason);

    const Reason reason;
    bool operator==(const SVGExportError& other) const { return reason == other.reason; }
};

}  // namespace zerafin
