/*
 * Checks font lookup, opening and shaping against real fonts, so the URW, Liberation and Noto
 * Color Emoji files have to be installed where it runs. Small helpers repackage or patch the bytes
 * of a known font, and the tests open the result with Font::fromData and compare it with the same
 * font looked up by name. Most comparisons use size 1000, where an advance reads as thousandths of
 * the em.
 */
#include "platform/fonts/Font.h"

#include <gmock/gmock.h>

#include <fstream>
#include <iterator>

#include "platform/fonts/Shaping.h"

namespace zerafin {

namespace {

using testing::ElementsAre;

// A file that cannot be opened gives empty data instead of an error.
Data contents(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return Data(std::vector<std::uint8_t>(std::istreambuf_iterator<char>(file), {}));
}

const std::string urw = "/usr/share/fonts/opentype/urw-base35/",
                  type1 = "/usr/share/fonts/type1/urw-base35/";
const std::string liberation = "/usr/share/fonts/truetype/liberation/";

// Big-endian, as OpenType stores its numbers: the bytes 00 01 02 03 give 66051. Four bytes must
// follow from `at`; nothing checks that here.
std::uint32_t number(std::span<const std::uint8_t> bytes, std::size_t at) {
    return bytes[at] << 24 | bytes[at + 1] << 16 | bytes[at + 2] << 8 | bytes[at + 3];
}
void setNumber(std::vector<std::uint8_t>& bytes, std::size_t at, std::uint32_t value) {
    for (int i = 0; i < 4; ++i) bytes[at + i] = static_cast<std::uint8_t>(value >> (24 - 8 * i));
}

// One table of an OpenType file, as PDF files embed outlines.
Data table(const Data& font, std::string_view tag) {
    // The table directory starts at byte 12 and has 16 bytes per table, with the number of tables
    // in bytes 4 and 5. For 10 tables the records end at 172. Each record holds the tag, a
    // checksum, the offset and the length, hence the 8 and the 12 below.
    for (std::size_t at = 12; at < 12 + 16u * (font[4] << 8 | font[5]); at += 16)
        if (font.view().substr(at, 4) == tag)
            return Data(
                font.view().substr(number(font.span(), at + 8), number(font.span(), at + 12)));
    return {};
}

// Two copies of a font in one collection.
Data collection(const Data& font) {
    // Twelve fixed bytes and one offset of four bytes for each of the two fonts.
    constexpr std::uint32_t headerLength = 20;
    std::vector<std::uint8_t> file(headerLength);
    // The length is given because the literal contains zero bytes, at which a plain string would
    // end.
    std::copy_n("ttcf\0\1\0\0\0\0\0\2", 12, file.begin());
    for (std::size_t copy = 0; copy < 2; ++copy) {
        const auto start = static_cast<std::uint32_t>(file.size());
        setNumber(file, 12 + 4 * copy, start);
        file.insert(file.end(), font.begin(), font.end());
        // Table offsets count from the start of the whole file, so each copy's have to move along
        // with it: in the first copy, which begins at 20, a table at 300 becomes 320.
        for (std::size_t at = start + 12; at < start + 12 + 16u * (font[4] << 8 | font[5]);
             at += 16)
            setNumber(file, at + 8, number(file, at + 8) + start);
    }
    return Data(std::move(file));
}

// Gives 0 when shaping went to another font or needed several runs, so a glyph of a fallback font
// is never mistaken for one of `font`.
GlyphID glyphOf(const Font& font, std::u16string_view character) {
    const auto line = shapeLine(character, {font});
    return line.runs.size() == 1 && line.runs[0].font == font ? line.runs[0].glyphs[0].glyph : 0;
}

}  // namespace

TEST(Font, standardNamesAreServedUnderTheirOwnNames) {
    const struct {
        const char *family, *face;
        double weight;
        const char* found;
        bool isSubstitute;
    } cases[] = {
        {"Helvetica", "Helvetica", 0, "Helvetica", false},
        {"Helvetica", "", 0.4, "Helvetica-Bold", false},
        {"Times", "Times-BoldItalic", 0, "Times-BoldItalic", false},
        {"Arial", "Arial-Black", 0.62, "Arial-BoldMT", false},
        {"courier new", "", -0.8, "CourierNewPSMT", false},
        {"Symbol", "Symbol", 0, "Symbol", false},
        {"ZapfDingbats", "ZapfDingbats", 0, "ZapfDingbats", false},
        {"Nowhere", "NimbusSans-Bold", 0, "NimbusSans-Bold", false},
    };
    for (const auto& c : cases) {
        const auto match = Font::closest(c.family, c.face, c.weight, 10);
        EXPECT_EQ(match.font.postScriptName(), c.found);
        EXPECT_EQ(match.isSubstitute, c.isSubstitute) << c.found;
    }
    // Neither the face nor the family exists, so the choice falls to similarity and must be
    // reported as a substitute.
    EXPECT_TRUE(Font::closest("Nowhere Sans", "Nowhere-Bold", 0, 10).isSubstitute);
    EXPECT_FALSE(Font::installed("Nowhere-Bold", 10));
    EXPECT_FALSE(Font::installed("helvetica", 10)) << "PostScript names are exact";

    // What makes the fonts fit for their names.
    const Font helvetica = *Font::installed("Helvetica", 1000);
    EXPECT_NEAR(helvetica.advance(*helvetica.glyph("A")), 667, 0.5);
    EXPECT_EQ(helvetica.familyName(), "Helvetica");
}

TEST(Font, everyFormatGivesTheSameGlyphs) {
    const Font installed = *Font::installed("NimbusSans-Regular", 1000);
    const Data openType = contents(urw + "NimbusSans-Regular.otf");
    const struct {
        const char* name;
        Data data;
        bool isOpenType;
    } cases[] = {
        {"OpenType", openType, true},
        {"collection", collection(openType), true},
        {"bare CFF", table(openType, "CFF "), false},
        {"Type 1", contents(type1 + "NimbusSans-Regular.t1"), false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto font = Font::fromData(c.data, 1000);
        ASSERT_TRUE(font);
        for (const auto& [character, name] :
             {std::pair{u"A", "A"}, {u"é", "eacute"}, {u" ", "space"}}) {
            // Glyph numbers may differ from one format to another, so the installed font is asked
            // by glyph name below.
            const GlyphID glyph = glyphOf(*font, character);
            EXPECT_NE(glyph, 0u) << name;
            EXPECT_EQ(font->glyph(name), glyph);
            EXPECT_NEAR(font->advance(glyph), installed.advance(*installed.glyph(name)), 1);
            EXPECT_EQ(font->hasOutline(glyph), name != std::string_view("space"));
        }
        EXPECT_NEAR(font->xHeight(), installed.xHeight(), 12);
        const auto file = font->file();
        // The bare CFF table and the Type 1 font have no OpenType file to hand out, so their
        // checks end here.
        ASSERT_EQ(file.has_value(), c.isOpenType);
        if (!file) continue;
        EXPECT_TRUE(file->isCFF);
        const auto reopened = Font::fromData(file->data, 1000);
        EXPECT_EQ(*reopened->outline(*reopened->glyph("A")),
                  *installed.outline(*installed.glyph("A")));
    }
}

// Many documents embed TrueType subsets without names and with the Macintosh's character map only.
TEST(Font, findsCharactersThroughAnOldMap) {
    const Data sound = contents(liberation + "LiberationSans-Regular.ttf");
    std::vector<std::uint8_t> bytes(sound.begin(), sound.end());
    const auto offsetOf = [&](std::string_view tag) {
        // The tag's first occurrence is taken to be its record in the table directory, where the
        // offset stands 8 bytes after the tag.
        return number(sound.span(), sound.view().find(tag) + 8);
    };
    // Version 3 of this table says that the font carries no glyph names.
    setNumber(bytes, offsetOf("post"), 0x00030000);
    const auto map = offsetOf("cmap");
    // The map's records of 8 bytes follow a header of 4 bytes and begin with a platform number of
    // two bytes, whose low one is changed here. Platform 1 is the Macintosh; 9 is not defined,
    // which takes the other maps out of use.
    for (int i = 0; i < bytes[map + 3]; ++i)
        if (auto& platform = bytes[map + 4 + 8 * i + 1]; platform != 1) platform = 9;

    const Font font = *Font::fromData(Data(std::move(bytes)), 1000);
    const Font installed = *Font::installed("LiberationSans", 1000);
    // é and € tell whether character codes are converted: é is 0x8E in Mac Roman but 0xE9 in
    // Unicode, while A is the same in both.
    for (const auto character : {u"A", u"é", u"€"})
        EXPECT_EQ(glyphOf(font, character), glyphOf(installed, character));
}

// Fonts come out of foreign documents: cut short, overwritten, or not fonts at all.
TEST(Font, damagedFilesAreRefusedOrUsable) {
    // The fixed seed makes each run damage the same bytes, so a failure can be repeated.
    std::uint32_t random = 1;
    // The comma makes the shifted value the result. The low bits of such a generator repeat after
    // a few steps, so they are dropped.
    const auto next = [&] { return random = random * 1664525 + 1013904223, random >> 8; };
    int usable = 0;
    for (const auto& path :
         {urw + "D050000L.otf", type1 + "D050000L.t1", liberation + "LiberationSans-Bold.ttf"}) {
        const Data sound = contents(path);
        // An empty file would also make the remainder below a division by zero.
        ASSERT_FALSE(sound.empty());
        for (int attempt = 0; attempt < 60; ++attempt) {
            std::vector<std::uint8_t> bytes(sound.begin(), sound.end());
            // Every third attempt is cut short, perhaps to nothing, which is why the loop below
            // checks the range. Odd attempts damage just the first 600 bytes, where headers and
            // directories lie. The attempt's number is also the number of bytes overwritten.
            if (attempt % 3 == 0) bytes.resize(next() % bytes.size());
            const auto range =
                attempt % 2 ? std::min<std::size_t>(bytes.size(), 600) : bytes.size();
            for (int i = 0; range > 0 && i < attempt; ++i)
                bytes[next() % range] = static_cast<std::uint8_t>(next());
            const auto font = Font::fromData(Data(std::move(bytes)), 1000);
            if (!font) continue;
            ++usable;
            shapeLine(u"Hamburg fi \u0633", {*font});
            for (GlyphID glyph = 0; glyph < 50; ++glyph) font->outline(glyph);
            // A number far beyond the font's glyphs has to be survived too.
            font->outline(0xFFFFFFFF);
            font->file();
        }
    }
    // Of 180 attempts some must still open, or the test would pass by refusing everything.
    EXPECT_GT(usable, 20);
    EXPECT_FALSE(Font::fromData({}, 10));
    EXPECT_FALSE(Font::fromData(Data(std::string_view("%!PS-AdobeFont-1.0")), 10));
}

TEST(Font, colouredGlyphsHavePicturesInsteadOfOutlines) {
    const Font emoji = *Font::installed("NotoColorEmoji", 100);
    const GlyphID smile = glyphOf(emoji, u"😀");
    ASSERT_NE(smile, 0u);
    EXPECT_FALSE(emoji.outline(smile));
    const auto layers = emoji.colorLayers(smile);
    ASSERT_EQ(layers.size(), 1u);
    const auto& picture = std::get<Font::Picture>(layers[0]);
    EXPECT_EQ(picture.box, emoji.boundingBox(smile));
    EXPECT_NEAR(picture.box.width, emoji.advance(smile), 3);
    EXPECT_TRUE(Font::installed("Helvetica", 10)->colorLayers(5).empty());
}

}  // namespace zerafin
