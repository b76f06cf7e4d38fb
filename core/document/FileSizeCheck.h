#pragma once

#include <cstddef>

#include "core/document/NativeDocumentContent.h"

namespace zerafin {

// No file of the content is larger, whatever its numbers are. Found without writing it.
std::size_t fileSizeBound(const NativeDocumentContent&);

// Makes sure after every edit that a document still fits into its file, and writes it only when it
// can't be known otherwise.
class FileSizeCheck {
  public:
    // Throws NativeDocumentError::tooLarge.
    void check(const NativeDocumentContent&);

  private:
    // What had to be written last. As long as its objects are there, they take no more room.
    DrawingObjects writtenObjects;
    std::size_t writtenBytes = 0;
};

}  // namespace zerafin
