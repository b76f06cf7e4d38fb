/*
 * Embeds installed fonts, some with patched permission bits, and checks the names, the style sheet
 * and the refusals. ArialMT and NimbusSans-Regular must be installed, the one as TrueType and the
 * other as CFF, as the expected formats show.
 */
#include "core/text/FontEmbedding.h"

#include <gtest/gtest.h>

namespace zerafin {

namespace {

// An installed font under another licence.
Font withPermissions(std::string_view name, int permissions) {
    const Data font = Font::installed(name, 12)->file()->data;
    std::vector<std::uint8_t> bytes(font.begin(), font.end());
    // A record of the table directory holds tag, checksum, offset and length, four bytes each and
    // big-endian, so the offset begins 8 bytes after the start of the tag.
    const auto record = font.view().find("OS/2");
    const auto table = font[record + 8] << 24 | font[record + 9] << 16 | font[record + 10] << 8 |
                       font[record + 11];
    // The embedding permissions are the two bytes at 8 in the OS/2 table, high byte first. The
    // checksums keep their old values.
    bytes[table + 8] = static_cast<std::uint8_t>(permissions >> 8);
    bytes[table + 9] = static_cast<std::uint8_t>(permissions);
    return *Font::fromData(Data(std::move(bytes)), 12);
}

}  // namespace

TEST(FontEmbedding, oneRuleForEachFont) {
    FontEmbeddingState state;
    const Font nimbus = withPermissions("NimbusSans-Regular", 0),
               arial = *Font::installed("ArialMT", 12);
    EXPECT_EQ(embeddedFontFamily(nimbus, state), "ZerafinFont1");
    EXPECT_EQ(embeddedFontFamily(arial, state), "ZerafinFont2");
    EXPECT_EQ(embeddedFontFamily(nimbus.withSize(40), state), "ZerafinFont1");

    const std::string first = "@font-face{font-family:'ZerafinFont1';src:url(data:font/otf;base64,";
    const std::string between =
        ") "
        "format('opentype');}\n@font-face{font-family:'ZerafinFont2';src:url(data:font/ttf;base64,";
    EXPECT_TRUE(state.rules.starts_with(first));
    EXPECT_NE(state.rules.find(between), std::string::npos);
    EXPECT_TRUE(state.rules.ends_with(") format('truetype');}\n"));
    // Base64 has no parentheses, so the first closing one ends the data of the first rule.
    const auto data =
        decodeBase64(state.rules.substr(first.size(), state.rules.find(')') - first.size()));
    EXPECT_EQ(Font::fromData(*data, 12)->glyphCount(), nimbus.glyphCount());
    EXPECT_EQ(fontVariationCSS(nimbus), "font-optical-sizing:none;font-synthesis:none;");
}

TEST(FontEmbedding, refusesWithAReasonAndChangesNothing) {
    FontEmbeddingState full;
    // Leaves 1000 bytes, too few for ArialMT, so that a font whose permissions pass is still
    // refused.
    full.embeddedBytes = (48 << 20) - 1000;
    const auto message = [&](const Font& font) -> std::string {
        try {
            return embeddedFontFamily(font, full);
        } catch (const FontEmbeddingError& error) {
            return error.what();
        }
    };
    EXPECT_EQ(message(*Font::installed("ArialMT", 12)),
              "Embedding “ArialMT” exceeds the font size limit. Choose Outline Text, another font "
              "or PNG export.");

    // Only where the maker allows it does the size come to matter.
    const struct {
        // Bit 0x0008 allows editable embedding and wins over 0x0004, which allows only preview and
        // print. 0x0200 allows bitmaps only and refuses even beside 0x0008, while 0x0100 forbids
        // subsetting, which doesn't matter as the whole file is embedded.
        int permissions;
        const char* outcome;
    } cases[] = {
        {0x0000, "exceeds"}, {0x0002, "permit"}, {0x0004, "permit"}, {0x0008, "exceeds"},
        {0x000C, "exceeds"}, {0x0200, "permit"}, {0x0208, "permit"}, {0x0100, "exceeds"},
    };
    for (const auto& c : cases)
        EXPECT_NE(message(withPermissions("ArialMT", c.permissions)).find(c.outcome),
                  std::string::npos)
            << c.permissions;
    EXPECT_TRUE(full.rules.empty() && full.families.empty());
}

}  // namespace zerafin
