#pragma once

#include <cstddef>
#include <unordered_map>

#include "core/color/ColorProfileTable.h"
#include "core/document/NativeDocumentContent.h"

namespace zerafin {

// No file of the content is larger, whatever its numbers are. Found without writing it.
std::size_t fileSizeBound(const NativeDocumentContent&);

// Makes sure after every edit that a document still fits into its file. What each object takes is
// remembered, so that only changed ones are ever written to find out.
class FileSizeCheck {
  public:
    // Throws NativeDocumentError::tooLarge.
    void check(const NativeDocumentContent&);
    // Of the file as NativeDocumentFormat::encode() writes it, to the byte.
    std::size_t fileSize(const NativeDocumentContent&);

  private:
    bool isKnownToFit(const NativeDocumentContent&) const;
    void measureObjects(const DrawingObjects&);
    void measureRest(NativeDocumentContent);

    // What an object takes, by its place in memory. The list holds them all there, unchanged.
    DrawingObjects objects;
    std::unordered_map<const DrawingObject*, std::size_t> objectSizes;
    std::size_t objectsSize = 0;  // all together

    NativeDocumentContent rest;  // without objects
    ColorProfileTable profiles;  // of all colours
    std::size_t restSize = 0;
};

}  // namespace zerafin
