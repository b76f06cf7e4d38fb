/*
 * Shapes short texts with shapeLine and compares the runs, glyph indices or widths that come out.
 * Runs are listed as they stand from left to right, while their ranges count units of the text, so
 * ranges descend where the text runs right to left. The tests need installed fonts, since glyphs
 * and widths come from them.
 */
#include "platform/fonts/Shaping.h"

#include <gmock/gmock.h>

#include "platform/base/Text.h"

namespace zerafin {

namespace {

const Font& helvetica() {
    static const Font font = *Font::installed("Helvetica", 100);
    return font;
}

// "[Helvetica 0-6][<other 6-9]": fonts and UTF-16 units from left to right, "<" for right to left.
// Which font helps out with a script differs from machine to machine.
std::string description(const ShapedLine& line) {
    std::string text;
    for (const auto& run : line.runs) {
        const std::string& name = run.font.postScriptName();
        const bool isKnown = name == "Helvetica" || name == "NotoColorEmoji";
        text += std::string("[") + (run.isRightToLeft ? "<" : "") + (isKnown ? name : "other") +
                " " + std::to_string(run.start) + "-" + std::to_string(run.end) + "]";
    }
    return text;
}

// One entry per glyph, so a ligature shows as a gap: the units after its first have none.
std::vector<std::uint32_t> indices(const ShapedLine& line) {
    std::vector<std::uint32_t> result;
    for (const auto& run : line.runs)
        for (const auto& glyph : run.glyphs) result.push_back(glyph.index);
    return result;
}

}  // namespace

TEST(Shaping, choosesFontsAndDirectionsClusterByCluster) {
    // In the third text the digits at 8-10 follow the Arabic word but stand to its left, as the
    // right-to-left text goes on around them. The space at 7 is a run of its own because Helvetica
    // has it, while the letters need another font.
    const struct {
        const char16_t* text;
        const char* runs;
    } cases[] = {
        {u"plain, 12", "[Helvetica 0-9]"},
        {u"a\u0301 e\u0301", "[Helvetica 0-5]"},
        {u"go سلام 12 on",
         "[Helvetica 0-3][Helvetica 8-10][<Helvetica 7-8][<other 3-7][Helvetica 10-13]"},
        {u"x😀👨‍👩‍👧1️⃣1",
         "[Helvetica 0-1][NotoColorEmoji 1-14][Helvetica 14-15]"},
        {u"❤\uFE0E❤\uFE0F", "[other 0-2][NotoColorEmoji 2-4]"},
        {u"\U0010FFFD", "[Helvetica 0-2]"},
        {u"\u06DD", "[other 0-1]"},  // a format character that shows
    };
    for (const auto& c : cases)
        EXPECT_EQ(description(shapeLine(c.text, {helvetica()})), c.runs) << utf8(c.text);
}

TEST(Shaping, spacingFollowsTheAttributes) {
    const Font font = *Font::installed("NimbusSans-Regular", 100);  // kerns and has ligatures
    const auto kerned = shapeLine(u"AV fi", {font});
    const auto plain = shapeLine(u"AV fi", {font, 0, false});
    const auto tracked = shapeLine(u"AV fi", {font, 7, false});
    EXPECT_LT(kerned.width, plain.width - 3);
    // The ligature fi is one glyph at index 3, so 4 is missing here.
    EXPECT_EQ(indices(plain), (std::vector<std::uint32_t>{0, 1, 2, 3}));
    EXPECT_EQ(indices(tracked), (std::vector<std::uint32_t>{0, 1, 2, 3, 4}));  // no ligature
    const auto& glyphs = tracked.runs[0].glyphs;
    EXPECT_NEAR(glyphs[1].position.x, font.advance(glyphs[0].glyph) + 7, 1e-9);
    // Tracking follows the last cluster too, so the width includes a final 7.
    EXPECT_NEAR(tracked.width, glyphs[4].position.x + font.advance(glyphs[4].glyph) + 7, 1e-9);
}

TEST(Shaping, spansKeepTheirAttributesInMixedText) {
    const std::u16string text = u"abشكرcd";
    // The border at 4 cuts the Arabic word at 2-5, which must therefore come out as two runs, its
    // later part on the left.
    const AttributedSpan spans[] = {{4, {helvetica()}}, {4, {helvetica().withSize(10)}}};
    const auto line = shapeLine(text, spans);
    ASSERT_EQ(description(line), "[Helvetica 0-2][<other 4-5][<other 2-4][Helvetica 5-7]");
    EXPECT_EQ(line.runs[1].font.size(), 10);
    EXPECT_EQ(line.runs[2].font.size(), 100);
    EXPECT_EQ(line.runs[3].span, 1u);
}

TEST(Shaping, takesAnyText) {
    const auto tabbed = shapeLine(u"a\tb\r\n\u2028\x01", {helvetica()});
    // The tab measures like a space, and the breaks and the control character after b add nothing.
    EXPECT_EQ(tabbed.width, shapeLine(u"a b", {helvetica()}).width);
    EXPECT_EQ(shapeLine(u"", {helvetica()}).width, 0);
    const char16_t halves[] = {0xDC00, 'a', 0xD800, 0xD83D, 0x200D, 0xFE0F, 0x202E, 'b', 0xD800};
    EXPECT_GT(shapeLine({halves, std::size(halves)}, {helvetica()}).width, 0);
    std::u16string marks(100'000, u'\u0301');
    EXPECT_FALSE(shapeLine(marks, {helvetica()}).runs.empty());
    std::u16string mixed;
    // The direction changes at every unit, so each one needs its own run.
    for (int i = 0; i < 50'000; ++i) mixed += u"aש";
    EXPECT_EQ(shapeLine(mixed, {helvetica()}).runs.size(), 100'000u);
}

}  // namespace zerafin
