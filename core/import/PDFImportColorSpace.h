#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "core/color/SourceColor.h"
#include "platform/base/ClosedRange.h"
#include "platform/base/Data.h"
#include "platform/pdf/ContentScanner.h"
#include "platform/pdf/PDFDocument.h"
#include "platform/pdf/PDFObject.h"

namespace zerafin {

// What the colours of one document rest on.
struct DocumentColors {
    std::optional<Data> cmykProfile;  // what DeviceCMYK means
    std::string cmykNote;             // where that comes from, or why there is none

    // By the streams of their profiles, nothing for a bad one: artwork names the same ones again
    // and again, and decoding takes long.
    mutable std::unordered_map<PDFObject, std::optional<ColorSpace>> profiled;
};

// A colour space of a PDF file that can be kept as it is, without converting any colour.
struct PDFImportColorSpace {
    SourceColor::Space space = SourceColor::Space::sRGB;
    std::optional<Data> profile;
    std::vector<ClosedRange<double>> ranges = {{0, 1}, {0, 1}, {0, 1}};  // one for each component
    std::optional<std::string> note;  // for the page on which it is used

    // Nothing for spaces that cannot be kept. The depth is 0 for an object found in a dictionary.
    static std::optional<PDFImportColorSpace> parse(const PDFObject&, const ContentStream&,
                                                    const DocumentColors&, int depth = 0);
    // What a colour operator names. Resources may redefine even the device spaces.
    static std::optional<PDFImportColorSpace> lookUp(std::string_view name, const ContentStream&,
                                                     const DocumentColors&);
    static std::optional<PDFImportColorSpace> device(std::string_view name, const DocumentColors&);
    static std::optional<PDFImportColorSpace> iccBased(const PDFObject& stream, bool requireN,
                                                       const DocumentColors&);
    static DocumentColors outputIntentProfile(const PDFDocument&);

    std::optional<SourceColor> color(std::span<const double> components, double alpha) const;
    std::vector<double> clamped(std::span<const double> components) const;

    bool operator==(const PDFImportColorSpace&) const = default;
};

// The numbers under a key; nothing when one is missing, no number or beyond 1e7.
std::optional<std::vector<double>> pdfNumberArray(const PDFObject& dictionary, std::string_view key,
                                                  std::size_t maximumCount);

}  // namespace zerafin
