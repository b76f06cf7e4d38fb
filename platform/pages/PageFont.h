#pragma once

#include <GfxFont.h>

#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "platform/fonts/FontFace.h"

namespace zerafin {

// The glyphs behind a font's character codes, at a size of 1.
class PageFont {
  public:
    // Null when neither the file nor this system has anything to show.
    static std::shared_ptr<const PageFont> load(GfxFont&, XRef&);

    // `room` is the width that the file has for it.
    std::optional<Path> outline(CharCode, std::span<const Unicode> text, double room,
                                const AffineTransform& placement) const;

    // Installed fonts are shared by all pages.
    std::size_t byteCount() const { return isSubstitute ? 0 : font.face()->byteCount(); }

  private:
    explicit PageFont(Font font) : font(std::move(font)) {}
    bool loadEmbedded(GfxFont&, GfxFontType, const std::vector<unsigned char>& file);
    void mapNames(Gfx8BitFont&);
    std::optional<Path> spelled(std::span<const Unicode> characters, double room,
                                const AffineTransform& placement) const;

    Font font;
    std::vector<GlyphID> glyphs;  // by code; codes beyond are glyphs themselves, if it is embedded
    bool isSubstitute = false;
    bool hasText = true;  // else what Poppler tells as text are mere codes
};

}  // namespace zerafin
