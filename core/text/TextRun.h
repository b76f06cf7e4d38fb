#pragma once

#include <optional>
#include <string>
#include <tuple>

#include "core/text/FontIntent.h"
#include "core/text/TextSpacing.h"
#include "platform/json/Coding.h"

namespace zerafin {

struct TextAttributes;

// Characters with one font and one spacing.
struct TextRun {
    std::string text;  // may be empty
    FontIntent font;
    std::optional<TextSpacing> spacing;

    static constexpr auto fields() {
        return std::tuple{json::field("text", &TextRun::text), json::field("font", &TextRun::font),
                          json::field("spacing", &TextRun::spacing)};
    }

    TextSpacing spacingStyle() const { return spacing.value_or(TextSpacing{}); }
    // What the run is shaped with. Shaping its text with them gives the very glyphs that are drawn,
    // except that optical kerning is left to the layout.
    TextAttributes layoutAttributes() const;

    bool isValid() const;
    bool operator==(const TextRun&) const = default;
};

}  // namespace zerafin
