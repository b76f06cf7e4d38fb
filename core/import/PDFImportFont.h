#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "core/import/PDFTextCMap.h"
#include "platform/base/Data.h"
#include "platform/fonts/Font.h"
#include "platform/pdf/PDFObject.h"

namespace zerafin {

// A font of a PDF file whose codes, glyphs and widths are all understood.
class PDFImportFont {
  public:
    // At this size, widths and advances are thousandths of an em.
    static constexpr double unitSize = 1000;

    struct Glyph {
        int code = 0;
        std::string text;
        GlyphID glyph = 0;  // in the source font
        double width = 0;   // thousandths of an em
    };

    // Adds what was read to the count, also if it fails. Throws PDFAppearanceFailure, as does
    // decode().
    static std::shared_ptr<PDFImportFont> analyse(const PDFObject& dictionary,
                                                  std::int64_t& readBytes);
    std::vector<Glyph> decode(std::string_view shownBytes);

    // The PostScript name that native text must use.
    const std::string& face() const { return faceName; }
    const std::optional<Font>& local() const {
        return localFont;
    }                                                   // installed under exactly that name
    const Font& source() const { return *sourceFont; }  // embedded, else the local one
    bool isComposite() const { return codeBytes == 2; }

  private:
    PDFImportFont() = default;

    void readEncoding(const PDFObject& dictionary, std::string_view subtype);
    void readDifferences(const PDFObject& differences);
    bool readProgram(const PDFObject& descriptor, std::int64_t& readBytes);
    void readWidths(const PDFObject& dictionary, std::string_view subtype);
    void readCompositeMetrics(const PDFObject& descendant, std::int64_t& readBytes);

    Glyph makeGlyph(int code) const;

    std::string faceName;
    std::optional<Font> localFont, sourceFont;
    int codeBytes = 1;
    std::optional<PDFTextCMap> unicode;
    std::string encoding;
    std::unordered_map<int, std::string> differences;  // glyph names
    std::unordered_map<int, double> widths;
    std::optional<double> defaultWidth;     // without it the source font's own advance counts
    std::optional<Data> cidToGID;           // without it a code is a glyph
    std::unordered_map<int, Glyph> glyphs;  // those used so far
};

}  // namespace zerafin
