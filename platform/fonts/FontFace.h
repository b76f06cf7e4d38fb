#pragma once

#include <ft2build.h>
#include FT_FREETYPE_H
#include <harfbuzz/hb.h>

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "platform/base/Cache.h"
#include "platform/fonts/Font.h"

namespace zerafin {

template <auto release>
struct Releaser {
    template <class T>
    void operator()(T* object) const {
        release(object);
    }
};
using FontBlob = std::unique_ptr<hb_blob_t, Releaser<hb_blob_destroy>>;

// One opened font at no particular size, for the code beside it only. HarfBuzz shapes with it
// without locks; FreeType reads its glyphs under one. Lengths are in font units, of which
// `unitsPerEm` make an em.
class FontFace {
  public:
    struct Names {
        std::string postScript, family;
        double weight = 0;
    };

    // `index` as Fontconfig counts: the font in a collection, and the named instance of a variable
    // font in the upper half. The font's own names are used when none are given. Null for unusable
    // files.
    static std::shared_ptr<const FontFace> open(FontBlob, int index, std::optional<Names> = {});
    // An empty box for every character, for machines without fonts.
    static const std::shared_ptr<const FontFace>& lastResort();
    ~FontFace();
    FontFace(const FontFace&) = delete;

    struct Glyph {
        double advance = 0;  // of fonts that are no OpenType; ask advance() instead
        std::optional<Path> outline;
        Rect box = Rect::null();
    };
    Glyph glyph(GlyphID) const;
    std::vector<Font::ColorLayer> colorLayers(GlyphID) const;
    double advance(GlyphID) const;
    GlyphID glyphFor(char32_t) const;  // 0 when the font lacks the character
    std::optional<GlyphID> glyphNamed(const std::string&) const;

    std::vector<Font::Axis> variations() const;
    bool permitsEditableEmbedding() const;
    std::optional<Font::File> file() const;
    // Of the file and the outlines read so far.
    std::size_t byteCount() const;

    hb_font_t* shaper() const { return font.get(); }

    // HarfBuzz counts in 1/64 of a unit, so that variable fonts lose nothing by rounding.
    static constexpr int shaperUnits = 64;

    Names names;
    int unitsPerEm = 1000, glyphCount = 0;
    double ascent = 0, descent = 0, lineGap = 0, capHeight = 0, xHeight = 0;
    bool hasColors = false;
    const std::uint64_t serial;  // no two faces ever opened share it

  private:
    FontFace(FontBlob, FT_Face, int index);
    void openTables(int index);
    void makeShaper();
    void measure();

    Glyph loadGlyph(GlyphID) const;
    std::optional<Path> loadOutline(GlyphID) const;
    GlyphID findGlyph(char32_t) const;
    double selectLargestStrike() const;
    void selectUnscaled() const;

    const FontBlob blob;
    const FT_Face reader;
    std::unique_ptr<hb_face_t, Releaser<hb_face_destroy>> tables;
    std::unique_ptr<hb_font_t, Releaser<hb_font_destroy>> font;

    bool isOpenType = false;
    mutable std::mutex
        readerMutex;  // recursive use is avoided by the load… functions, which expect it held
    mutable Cache<GlyphID, Glyph> glyphs{4096};
    mutable std::atomic<std::size_t> outlineBytes = 0;
};

}  // namespace zerafin
