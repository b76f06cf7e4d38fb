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
    struct Glyph {
        int code = 0;
        std::string text;
        GlyphID glyph = 0;  // in the source font
        double width = 0;   // thousandths of an em
    };

    // Throws PDFAppearanceFailure, also for the next function.
    static std::shared_ptr<PDFImportFont> analyse(const PDFObject& dictionary);
    std::vector<Glyph> decode(std::string_view shownBytes);

    // The PostScript name that native text must use.
    const std::string& face() const { return faceName; }
    const std::optional<Font>& local() const {
        return localFont;
    }                                                   // installed under exactly that name
    const Font& source() const { return *sourceFont; }  // embedded, else the local one
    std::int64_t decodedBytes() const { return readBytes; }
    bool isComposite() const { return codeBytes == 2; }

  private:
    std::string faceName;
    std::optional<Font> localFont, sourceFont;
    int codeBytes = 1;
    std::optional<PDFTextCMap> unicode;
    std::string encoding;
    std::unordered_map<int, std::string> differences;
    std::unordered_map<int, double> widths;
    std::optional<double> defaultWidth;
    std::optional<Data> cidToGID;
    std::int64_t readBytes = 0;
    std::unordered_map<int, Glyph> glyphCache;
};

}  // namespace zerafin
