/*
 * Tests the parser from outside, through parse. One test compares whole results for maps that use
 * each kind of section; the other runs a table of faulty maps and compares the message of each
 * failure, which shows that the expected check refused it and not another.
 */
#include "core/import/PDFTextCMap.h"

#include <gmock/gmock.h>

#include "core/import/PDFAppearanceFailure.h"

namespace zerafin {
namespace {

using testing::Pair;
using testing::UnorderedElementsAre;

PDFTextCMap parse(std::string_view text, int codeBytes = 2) {
    return PDFTextCMap::parse({reinterpret_cast<const std::uint8_t*>(text.data()), text.size()},
                              codeBytes);
}

// Gives "none" if the map is accepted, which matches no expected message and so fails the case.
// Exceptions of another type pass through and fail the test.
std::string failureOf(const std::string& text, int codeBytes = 2) {
    try {
        parse(text, codeBytes);
    } catch (const PDFAppearanceFailure& failure) {
        return failure.what();
    }
    return "none";
}

// Covers all codes of two bytes, so a case that starts with it can't fail for an uncovered code.
const std::string space = "1 begincodespacerange <0000><FFFF> endcodespacerange ";

TEST(PDFTextCMap, readsAllKindsOfEntries) {
    // The literal hides a "usecmap" behind nested and escaped parentheses, and the comment hides a
    // "beginbfchar". One value is split by a line break inside a surrogate pair, the range from
    // 00FF needs a carry to reach 0100, and the last section is empty.
    EXPECT_THAT(parse(R"(%!PS (no (token) \) usecmap) def
        /CIDSystemInfo << /Registry (Adobe) >> def
        +1 begincodespacerange <00 00><FFFF> endcodespacerange
        2 beginbfchar <0003><0041> <0004><D83D
        DE00> endbfchar % beginbfchar
        3 beginbfrange <0010><0012><0041> <0020><0021>[<00660069><0078>] <00FF><0100><00FF>
        endbfrange 0 beginbfchar endbfchar)")
                    .values,
                UnorderedElementsAre(Pair(3, "A"), Pair(4, "😀"), Pair(16, "A"), Pair(17, "B"),
                                     Pair(18, "C"), Pair(32, "fi"), Pair(33, "x"), Pair(255, "ÿ"),
                                     Pair(256, "Ā")));
    // With one byte a code, the two spaces meet at 7F and 80 without overlapping, and a range may
    // hold a single code.
    EXPECT_THAT(parse("2 begincodespacerange <00><7F><80><FF> endcodespacerange 1 beginbfrange "
                      "<FF><FF><FFFE> endbfrange",
                      1)
                    .values,
                UnorderedElementsAre(Pair(255, "\uFFFE")));
}

TEST(PDFTextCMap, refusesWhatItCannotTrust) {
    // Many of these maps have no code space and still give their own message, because coverage is
    // checked last. The case that ends properly with "endbfchar" gets that far and fails on it,
    // while the last one has a space but no mappings.
    const struct {
        std::string text, failure;
    } cases[] = {
        {space + "é", "The ToUnicode map exceeds the supported byte/syntax limits."},
        {space + std::string(512 << 10, ' '),
         "The ToUnicode map exceeds the supported byte/syntax limits."},
        {"/Other usecmap", "Inherited or excessive ToUnicode maps are unsupported."},
        {"<00", "Unterminated ToUnicode hex token."},
        {"{", "Unsupported ToUnicode procedure/literal syntax."},
        {"(\\)", "Unterminated ToUnicode literal string."},
        {std::string(33, '('), "ToUnicode literal nesting exceeds limits."},
        {"beginbfchar", "Invalid ToUnicode entry count."},
        {"2.0 beginbfchar", "Invalid ToUnicode entry count."},
        {"65537 beginbfchar", "Invalid ToUnicode entry count."},
        {"1 beginbfchar <0003>", "Truncated ToUnicode map."},
        {"1 beginbfrange <0003><0004>", "Missing ToUnicode range value."},
        {"1 beginbfrange <0004><0003><0041>", "Invalid ToUnicode range."},
        {"1 beginbfrange <0003><0004>[<0041>", "Truncated ToUnicode range."},
        {"1 beginbfrange <0003><0004>[<0041>]", "Malformed ToUnicode hex token."},
        {"1 beginbfrange <0003><0003>[<0041><0041>]", "Invalid ToUnicode range array."},
        {"2 begincodespacerange <0000><0080><0080><00FF>", "Overlapping ToUnicode code spaces."},
        {"2 beginbfchar <0003><0041><0003><0041>", "Overlapping or excessive ToUnicode mappings."},
        {"1 beginbfrange <0003><0004><FFFF>", "Overflowing ToUnicode range."},
        {"1 beginbfchar <0003><0041> endbfrange", "Unterminated ToUnicode section."},
        {"1 beginbfchar 3 <0041>", "Malformed ToUnicode hex token."},
        {"1 beginbfchar <003><0041>", "Invalid ToUnicode code/value length."},
        {"1 beginbfchar <00-3><0041>", "Invalid ToUnicode hex value."},
        {"1 beginbfchar <03><0041>",
         "ToUnicode code width does not match the supported font encoding."},
        {"1 beginbfchar <0003><000A>", "ToUnicode contains invalid/control Unicode values."},
        {"1 beginbfchar <0003><41>", "ToUnicode contains invalid/control Unicode values."},
        {"1 beginbfchar <0003><D83D>", "ToUnicode contains invalid/control Unicode values."},
        {"1 beginbfchar <0003><0041> endbfchar",
         "ToUnicode has no complete supported mapping/code space."},
        {space, "ToUnicode has no complete supported mapping/code space."},
    };
    for (const auto& c : cases) {
        // Names the case in a failure, cut short because one input is over 512 KiB long.
        SCOPED_TRACE(c.text.substr(0, 60));
        EXPECT_EQ(failureOf(c.text), c.failure);
    }
}

}  // namespace
}  // namespace zerafin
