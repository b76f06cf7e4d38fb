#pragma once

#include <cstddef>
#include <map>
#include <stdexcept>
#include <string>

#include "platform/fonts/Font.h"

namespace zerafin {

// The fonts embedded so far in one exported document. Starts empty.
struct FontEmbeddingState {
    std::string rules;                            // "@font-face" rules of a style sheet
    std::map<std::string, std::string> families;  // PostScript name to name in the style sheet
    std::size_t embeddedBytes = 0;
};

class FontEmbeddingError : public std::runtime_error {
  public:
    enum Reason { restricted, unsupported, tooLarge };
    FontEmbeddingError(Reason reason, const std::string& font);

    const Reason reason;
    const std::string font;  // PostScript name
};

// The name by which the document's style sheet knows the font, which is embedded on first use.
// Throws FontEmbeddingError and leaves the state as it was.
std::string embeddedFontFamily(const Font&, FontEmbeddingState&);

// Declarations that make a browser show an embedded font as it was laid out.
std::string fontVariationCSS(const Font&);

}  // namespace zerafin
