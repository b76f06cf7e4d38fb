#pragma once

#include <stdexcept>

namespace zerafin {

// Why a page was not made or written. `what()` is the sentence for the user.
class HTMLExportError : public std::runtime_error {
  public:
    enum Reason {
        needsRaster,
        invalidArtwork,
        tooLarge,
        unsafeDestination,
        destinationExists,
        browserRange,
    };

    HTMLExportError(Reason);
    // An object that could be written as a picture only. Both numbers count from 1.
    static HTMLExportError rasterNeeded(int artboard, int object);

    const Reason reason;
    const int artboard = 0, object = 0;  // of needsRaster alone

    bool operator==(const HTMLExportError& other) const {
        return reason == other.reason && artboard == other.artboard && object == other.object;
    }

  private:
    HTMLExportError(Reason, int artboard, int object);
};

}  // namespace zerafin
