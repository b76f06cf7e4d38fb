#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/Data.h"
#include "platform/base/Geometry.h"
#include "platform/draw/Image.h"
#include "platform/path/Path.h"

namespace zerafin {

using GlyphID = std::uint32_t;  // 0 is the glyph for characters that the font lacks

// A typeface at a size, cheap to copy and safe on any thread. Measures are in points, never hinted;
// glyphs stand on the baseline at the origin, y grows upwards.
class Font {
  public:
    // The installed font of exactly this PostScript name. The standard names that everybody expects
    // ("Helvetica-Bold", "ArialMT") are served by metric-compatible fonts under their own names.
    static std::optional<Font> installed(std::string_view postScriptName, double size);

    struct Match;
    // The face by its PostScript name, else the family's nearest weight, else a substitute.
    static Match closest(std::string_view family, std::string_view face, double weight,
                         double size);

    // From the bytes of a font file: TrueType, OpenType, Type 1 or bare CFF, complete or a subset.
    // Nothing for what cannot be used.
    static std::optional<Font> fromData(const Data&, double size);

    double size() const { return pointSize; }
    Font withSize(double size) const { return {face, size}; }

    const std::string& postScriptName() const;
    const std::string& familyName() const;
    double weight() const;  // -1…1, 0 is regular

    double ascent() const;
    double descent() const;  // positive below the baseline
    double lineGap() const;
    double capHeight() const;  // 0 when the font has none
    double xHeight() const;    // likewise

    int glyphCount() const;
    std::optional<GlyphID> glyph(std::string_view name) const;
    double advance(GlyphID) const;
    // Nothing for blank glyphs and for those made of colours or pixels.
    std::optional<Path> outline(GlyphID) const;
    Rect boundingBox(GlyphID) const;  // of the ink, whatever it is made of; null for a blank glyph

    // A glyph with colours of its own, as pictures and flat areas to paint over one another.
    struct ColorLayer;
    std::vector<ColorLayer> colorLayers(GlyphID) const;

    struct Axis {
        std::string tag;
        double value;
    };
    std::vector<Axis> variations() const;  // of a variable font

    enum class Embedding { allowed, restricted };
    Embedding embedding() const;  // what the font's maker permits for editable documents
    struct File {
        Data data;
        bool isCFF;
    };
    // The whole font as a single OpenType file, also when it was installed in a collection. Nothing
    // for fonts of other formats.
    std::optional<File> file() const;

    // The same typeface at the same size.
    bool operator==(const Font&) const = default;

  private:
    friend class FontShaper;
    class Face;
    Font(std::shared_ptr<const Face> face, double size) : face(std::move(face)), pointSize(size) {}

    std::shared_ptr<const Face> face;
    double pointSize;
};

struct Font::Match {
    Font font;
    bool isSubstitute;  // neither the face nor the family is installed
};

}  // namespace zerafin
