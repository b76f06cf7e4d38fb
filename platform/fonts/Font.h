#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "platform/base/Data.h"
#include "platform/base/Geometry.h"
#include "platform/color/Color.h"
#include "platform/draw/Image.h"
#include "platform/path/Path.h"

namespace zerafin {

class FontFace;

using GlyphID = std::uint32_t;
inline constexpr GlyphID missingGlyph = 0;  // stands for characters that the font lacks

// A typeface at a size, cheap to copy and safe on any thread. Measures are in points, never hinted;
// glyphs stand on the baseline at the origin, y grows upwards.
class Font {
  public:
    // The installed font of exactly this PostScript name. The standard names that everybody expects
    // ("Helvetica-Bold", "ArialMT") are served by metric-compatible fonts under their own names.
    static std::optional<Font> installed(std::string_view postScriptName, double size);

    struct Match;
    // The face by its PostScript name, else the family's nearest weight, else a substitute.
    static Match closest(const std::string& family, const std::string& face, double weight,
                         double size);

    // From the bytes of a font file: TrueType, OpenType, Type 1 or bare CFF, complete or a subset.
    // Nothing for what cannot be used.
    static std::optional<Font> fromData(const Data&, double size);

    Font(std::shared_ptr<const FontFace> face, double size)
        : typeface(std::move(face)), pointSize(size) {}

    double size() const { return pointSize; }
    Font withSize(double size) const { return {typeface, size}; }

    const std::string& postScriptName() const;
    const std::string& familyName() const;
    double weight() const;  // -1…1, 0 is regular

    double ascent() const;
    double descent() const;  // positive below the baseline
    double lineGap() const;
    double capHeight() const;  // 0 when the font has none
    double xHeight() const;    // likewise

    int glyphCount() const;
    std::optional<GlyphID> glyph(const std::string& name) const;
    double advance(GlyphID) const;
    // Nothing for blank glyphs and for those made of colours or pixels.
    std::optional<Path> outline(GlyphID, const AffineTransform& placement = {}) const;
    bool hasOutline(GlyphID) const;
    Rect boundingBox(GlyphID) const;  // of the ink, whatever it is made of; null for a blank glyph

    // What a glyph with colours of its own consists of, from back to front.
    struct PaintedOutline {
        Path path;
        std::optional<Color> color;  // the colour of the text when absent
    };
    struct Picture {
        Image image;
        Rect box;  // the top row at its greatest y
    };
    using ColorLayer = std::variant<PaintedOutline, Picture>;
    std::vector<ColorLayer> colorLayers(GlyphID) const;

    struct Axis {
        std::string tag;
        double value;
    };
    std::vector<Axis> variations() const;  // of a variable font

    // Whether the font's maker lets it be embedded in documents that stay editable.
    bool permitsEditableEmbedding() const;
    struct File {
        Data data;
        bool isCFF;
    };
    // The whole font as a single OpenType file, also when it was installed in a collection. Nothing
    // for fonts of other formats.
    std::optional<File> file() const;

    // For the shaping beside it.
    const std::shared_ptr<const FontFace>& face() const { return typeface; }
    // The same typeface at the same size.
    bool operator==(const Font&) const = default;

  private:
    double scale() const;
    Rect scaled(const Rect&) const;

    std::shared_ptr<const FontFace> typeface;
    double pointSize;
};

struct Font::Match {
    Font font;
    bool isSubstitute;  // neither the face nor the family is installed
};

}  // namespace zerafin
