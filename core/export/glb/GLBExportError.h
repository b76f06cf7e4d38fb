#pragma once

#include <stdexcept>

namespace zerafin {

// Why a GLB was not made. `what()` is the sentence for the user.
class GLBExportError : public std::runtime_error {
  public:
    enum Reason {
        invalidArtwork,
        invalidPrecision,
        tooComplex,
        geometry,
        colorConversion,
        preservedPDF,
        unsupportedText,
        gradient,
        blendMode,
        precisionLoss,
    };

    GLBExportError(Reason);

    const Reason reason;
    bool operator==(const GLBExportError& other) const { return reason == other.reason; }
};

}  // namespace zerafin
