#pragma once

#include <stdexcept>

namespace zerafin {

// Why a PDF was not made. `what()` is the sentence for the user.
class PDFExportError : public std::runtime_error {
  public:
    enum Reason { invalidArtwork, encoding, maskTooLarge };

    PDFExportError(Reason);

    const Reason reason;
    bool operator==(const PDFExportError& other) const { return reason == other.reason; }
};

}  // namespace zerafin
