/*
 * Checks the byte limits of both kinds of names at their edges, and what is stored for blank ones.
 * Lengths are in bytes, while cuts must fall between characters as a reader sees them.
 */
#include "core/document/DocumentNameInput.h"

#include <gtest/gtest.h>

namespace zerafin {
namespace {

constexpr auto layer = DocumentNameInput::artboardOrLayer;
constexpr auto swatch = DocumentNameInput::paletteOrSwatch;

TEST(DocumentNameInput, cutsBetweenCharacters) {
    // The flag is one character of eight bytes: after 4088 letters it just fits, after 4089 it
    // must go entirely. The family is three figures held together by joiners, which a swatch name
    // loses.
    const std::string full(4096, 'a'), flag = "🇨🇭", family = "👨‍👩‍👧";
    const struct {
        const char* name;
        DocumentNameInput input;
        std::string text;
        std::ptrdiff_t reserved;
        std::string expected;
    } cases[] = {
        {"at the limit", layer, full, 0, full},
        {"one past it", layer, full + "a", 0, full},
        {"a character across it", layer, full.substr(1) + "éa", 0, full.substr(1)},
        {"a whole flag fits", layer, full.substr(8) + flag, 0, full.substr(8) + flag},
        {"no half flag", layer, full.substr(7) + flag, 0, full.substr(7)},
        {"reserved bytes", layer, full, 96, full.substr(96)},
        {"everything reserved", swatch, "Red", 256, ""},
        {"more than everything reserved", swatch, "Red", 300, ""},
        {"less than nothing reserved", swatch, full, -5, full.substr(0, 256)},
        {"a layer keeps controls", layer, "a\tb", 0, "a\tb"},
        {"a swatch loses them before the count", swatch, "\t" + full, 0, full.substr(0, 256)},
        {"and joiners", swatch, family, 0, "👨👩👧"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(limited(c.input, c.text, c.reserved), c.expected);
    }
}

TEST(DocumentNameInput, neverCommitsABlankName) {
    for (const char* blank : {"", "  ", "\t", "\n", "\u2003"})
        EXPECT_EQ(committed(layer, blank), "Untitled");
    // Not blank as typed, but both characters are removed from a swatch name, which leaves
    // nothing.
    EXPECT_EQ(committed(swatch, "\x01\u200D"), "Untitled");
    EXPECT_EQ(committed(layer, " Sky "), " Sky ");
}

}  // namespace
}  // namespace zerafin
