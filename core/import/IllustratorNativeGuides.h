#pragma once

#include <optional>
#include <span>
#include <stdexcept>
#include <string>
#include <vector>

#include "core/model/Artboard.h"
#include "platform/base/Decimal.h"
#include "platform/pdf/PDFDocument.h"

namespace zerafin {

// The guides and artboards of a document as Illustrator keeps them for itself beside the PDF pages.
// All coordinates are in points of its canvas, y up.
struct IllustratorNativeGuides {
    struct Point {
        Decimal x, y;
        bool operator==(const Point&) const = default;
    };
    // Upright or level.
    struct Segment {
        Point a, b;
        bool operator==(const Segment&) const = default;
    };
    struct Frame {
        Decimal left, bottom, right, top;
        bool operator==(const Frame&) const = default;
    };
    // The message is for the user.
    struct ReadError : std::runtime_error {
        using std::runtime_error::runtime_error;
    };

    std::vector<Segment> segments;
    std::optional<Frame> cropMarks;
    std::vector<Frame> artboards;
    bool hasUnsupportedGuides = false;  // slanted, curved or otherwise not a guide here

    // Illustrator's private dictionary of a page; null when there is none.
    static PDFObject privateDictionary(const PDFPage&);
    // Throw ReadError.
    static IllustratorNativeGuides read(const PDFObject& privateDictionary);
    static IllustratorNativeGuides parse(std::span<const std::uint8_t> privateText);

    // Gives the artboard of a page its guides. Returns what the user should know of those that it
    // doesn't get.
    std::optional<std::string> matchArtboard(Artboard&, const PDFPage&) const;

    bool operator==(const IllustratorNativeGuides&) const = default;
};

// Decodes all of the source, which is one zstd frame or one zlib stream. Returns the number of
// bytes written; 0 for anything else, also for what doesn't fit.
std::size_t decompressPrivateData(std::span<std::uint8_t> destination, bool zstd,
                                  std::span<const std::uint8_t> source);

}  // namespace zerafin
