#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <variant>
#include <vector>

#include "core/import/PDFAppearanceFailure.h"
#include "core/import/PDFImportFont.h"
#include "core/text/NativeText.h"
#include "platform/base/Geometry.h"
#include "platform/path/Path.h"
#include "platform/pdf/ContentScanner.h"

namespace zerafin {

// The text settings that belong to the graphics state.
struct PDFTextStyle {
    std::shared_ptr<PDFImportFont> font;
    std::string failure = "No text font was selected.";  // why there is no font
    double size = 0;
    double characterSpacing = 0, wordSpacing = 0;
    double horizontalScale = 1;
    double leading = 0, rise = 0;
    int mode = 0;  // 0…7 as PDF numbers them
};

// Where the next text stands. It is no part of the graphics state.
struct PDFTextPosition {
    bool active = false;  // between BT and ET
    AffineTransform matrix, line;
    bool reliable = true;  // false after text of unknown width
    bool clips = false;    // some text since BT was to become a clip

    void moveLine(double x, double y);
};

// One show of text, in the user space of the content that shows it.
struct PDFTextPaint {
    std::optional<NativeText> text;
    AffineTransform transform;                 // from the native text's local space
    Path outline;                              // from the source's own glyphs
    std::optional<std::string> reason;         // why there is no native text
    std::optional<std::string> approximation;  // what differs in the native text
};

// Follows the text operators of one page.
class PDFTextInterpreter {
  public:
    // The paint of a show operator that drew glyphs. Throws PDFAppearanceFailure.
    std::optional<PDFTextPaint> handle(std::string_view operatorName, ContentScanner&,
                                       PDFTextStyle&, PDFTextPosition&);

    std::int64_t decodedBytes() const { return readBytes; }

  private:
    using Chunk = std::variant<std::string, double>;  // shown bytes, or an adjustment
    using FontOrFailure = std::variant<std::shared_ptr<PDFImportFont>, PDFAppearanceFailure>;

    struct Line;

    void selectFont(ContentScanner&, PDFTextStyle&);
    std::vector<Chunk> popChunks(std::string_view operatorName, ContentScanner&, PDFTextStyle&,
                                 PDFTextPosition&);
    std::optional<PDFTextPaint> show(const std::vector<Chunk>&, const PDFTextStyle&,
                                     PDFTextPosition&);
    static Line placeGlyphs(const std::vector<Chunk>&, const PDFTextStyle&);
    Path outline(const Line&, const PDFImportFont&, double size,
                 const AffineTransform& toUser) const;
    void addNativeText(PDFTextPaint&, const Line&, const PDFTextStyle&, double size) const;

    std::unordered_map<PDFObject, FontOrFailure> fonts;
    std::int64_t readBytes = 0;
    std::int64_t glyphCount = 0;
};

}  // namespace zerafin
