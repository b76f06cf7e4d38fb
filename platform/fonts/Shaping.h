#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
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
};

// Glyphs of one font and one direction, from left to right.
struct GlyphRun {
    Font font;  // the one really used, which for missing characters is another than asked for
    bool isRightToLeft;
    std::size_t span;          // which of the given spans it comes from
    std::uint32_t start, end;  // UTF-16 units that it covers
    std::vector<ShapedGlyph> glyphs;
};

struct ShapedLine {
    std::vector<GlyphRun> runs;  // from left to right
    double width = 0;
};

// Lays a text out as one line, whatever breaks it contains. Everything that shows or checks text
// comes through here, so all agree on every glyph. Spans must cover the text. Never fails.
ShapedLine shapeLine(std::u16string_view text, std::span<const AttributedSpan>);
ShapedLine shapeLine(std::u16string_view text, const TextAttributes&);

}  // namespace zerafin
