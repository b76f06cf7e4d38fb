#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/fonts/Font.h"

namespace zerafin {

struct TextAttributes {
    Font font;
    double tracking = 0;  // points added after every cluster; other than 0 it also ends ligatures
    bool usesKerning = true;  // the font's own pairs

    bool operator==(const TextAttributes&) const = default;
};

struct AttributedSpan {
    std::size_t length;  // UTF-16 units
    TextAttributes attributes;
};

struct ShapedGlyph {
    GlyphID glyph;
    std::uint32_t index;  // first UTF-16 unit of the cluster that it belongs to
    Point position;       // from the start of the line's baseline, y up
    double advance;       // with kerning and tracking
    // Whether its cluster and the one before in the text depend on each other: parted, they would
    // look or stand otherwise.
    bool isJoined;
};

// Glyphs of one font and one direction, from left to right.
struct GlyphRun {
    Font font;  // the one really used, which for missing characters is another than asked for
    bool isRightToLeft;
    std::size_t span;          // which of the given spans it comes from
    std::uint32_t start, end;  // UTF-16 units that it covers
    double tracking;           // that ends each cluster, on its right
    std::vector<ShapedGlyph> glyphs;
};

struct ShapedLine {
    std::vector<GlyphRun> runs;  // from left to right
    double width = 0;
};

// A text whose lines are laid out one by one and take their directions from the whole. Everything
// that shows or checks text comes through here, so all agree on every glyph.
class Paragraph {
  public:
    explicit Paragraph(std::u16string_view text);

    // Never fails, whatever breaks the line contains. Spans must cover it, and indices count in it.
    ShapedLine line(std::size_t start, std::size_t length, std::span<const AttributedSpan>) const;

  private:
    std::u16string text;
    std::vector<std::uint8_t> levels;  // of bidirectional text; empty when all runs left to right
    std::uint8_t baseLevel = 0;
};

// The glyphs of a run with these characters, as programs set them that are asked to leave out
// kerning and tracking. Positions count from the run's left end.
std::vector<ShapedGlyph> withoutSpacing(const GlyphRun&, std::u16string_view characters);

// A paragraph of one line.
ShapedLine shapeLine(std::u16string_view text, std::span<const AttributedSpan>);
ShapedLine shapeLine(std::u16string_view text, const TextAttributes&);

}  // namespace zerafin
