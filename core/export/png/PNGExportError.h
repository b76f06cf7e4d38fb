#pragma once

#include <stdexcept>

namespace zerafin {

// Why a PNG was not made. `what()` is the sentence for the user.
class PNGExportError : public std::runtime_error {
  public:
    enum Reason {
        invalidDimensions,
        invalidBackground,
        invalidArtwork,
        allocation,
        encoding,
        tooLarge,
    };

    PNGExportError(Reason);

    const Reason reason;
    bool operator==(const PNGExportError& other) const { return reason == other.reason; }
};

}  // namespace zerafin
