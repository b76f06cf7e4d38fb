/*
 * Finds the text for character codes and glyph names of simple PDF fonts. A code passes through a
 * table chosen by its encoding and becomes one UTF-16 unit, where 0 means that it has no text;
 * that unit is then turned into UTF-8. Glyph names take a separate path through a small list.
 * Codes and names without an entry give nothing, so the caller has to decide what that means.
 */
#include "core/import/PDFGlyphText.h"

#include <algorithm>
#include <utility>

#include "platform/base/Text.h"

namespace zerafin {

namespace {

// From code 128 on; 0 where a code has no text.
constexpr std::u16string_view windowsLatin(u"€\0‚ƒ„…†‡ˆ‰Š‹Œ\0Ž\0\0‘’“”•–—˜™š›œ\0žŸ", 32);
constexpr std::u16string_view macRoman(
    u"ÄÅÇÉÑÖÜáàâäãåçéèêëíìîïñóòôöõúùûü†°¢£§•¶ß®©™´¨≠ÆØ∞±≤≥¥µ∂∑∏π∫ªºΩæø¿¡¬√ƒ≈∆«»…\u00A0ÀÃÕŒœ–—“”‘’÷◊"
    u"ÿŸ⁄€‹›ﬁﬂ"
    u"‡·‚„‰ÂÊÁËÈÍÎÏÌÓÔ\uF8FFÒÚÛÙıˆ˜¯˘˙˚¸˝˛ˇ");
// Codes 128 to 255 index this table directly, so each entry must be a single UTF-16 unit.
static_assert(macRoman.size() == 128);

// The names "fi" and "fl" give two plain letters, whereas macRoman has the single ligature
// characters.
constexpr std::pair<std::string_view, std::string_view> names[] = {
    {"space", " "},        {"zero", "0"},        {"one", "1"},        {"two", "2"},
    {"three", "3"},        {"four", "4"},        {"five", "5"},       {"six", "6"},
    {"seven", "7"},        {"eight", "8"},       {"nine", "9"},       {"period", "."},
    {"comma", ","},        {"hyphen", "-"},      {"colon", ":"},      {"semicolon", ";"},
    {"parenleft", "("},    {"parenright", ")"},  {"slash", "/"},      {"backslash", "\\"},
    {"quotedbl", "\""},    {"quotesingle", "'"}, {"exclam", "!"},     {"question", "?"},
    {"ampersand", "&"},    {"at", "@"},          {"percent", "%"},    {"plus", "+"},
    {"equal", "="},        {"underscore", "_"},  {"asterisk", "*"},   {"numbersign", "#"},
    {"dollar", "$"},       {"less", "<"},        {"greater", ">"},    {"bracketleft", "["},
    {"bracketright", "]"}, {"braceleft", "{"},   {"braceright", "}"}, {"fi", "fi"},
    {"fl", "fl"},          {"eacute", "é"},      {"Eacute", "É"},     {"adieresis", "ä"},
    {"odieresis", "ö"},    {"udieresis", "ü"},   {"Aring", "Å"},      {"aring", "å"},
    {"germandbls", "ß"},   {"Euro", "€"},        {"endash", "–"},     {"emdash", "—"},
};
static_assert(std::size(names) == 52);

// Expects a code up to 255. Any encoding name other than the two compared here is read as
// WinAnsiEncoding, so names need isBaseEncoding first.
char16_t character(int code, std::string_view encoding) {
    if (code < 32 || code == 127) return 0;
    // Only the ASCII half is covered, with curly quotes at 39 and 96.
    if (encoding == "StandardEncoding")
        return code > 127 ? 0 : code == 39 ? u'’' : code == 96 ? u'‘' : code;
    if (code < 128) return code;
    if (encoding == "MacRomanEncoding") return macRoman[code - 128];
    if (code == 0xAD) return u'-';  // a soft hyphen elsewhere, but PDF always shows it
    // From 160 on the code equals its Unicode value, as 0xE9 is é; 0x80 takes entry 0, the euro
    // sign.
    return code < 160 ? windowsLatin[code - 128] : code;
}

}  // namespace

bool isBaseEncoding(std::string_view name) {
    return name == "StandardEncoding" || name == "WinAnsiEncoding" || name == "MacRomanEncoding";
}

std::optional<std::string> baseEncodingText(int code, std::string_view encoding) {
    const char16_t unit = character(code, encoding);
    if (unit == 0) return std::nullopt;
    return utf8({&unit, 1});
}

std::optional<std::string> glyphNameText(std::string_view name) {
    // A single printable ASCII character stands for itself, so "A" needs no entry in the list.
    if (name.size() == 1 && name[0] > 32 && name[0] < 127) return std::string(name);
    const auto known =
        std::ranges::find(names, name, &std::pair<std::string_view, std::string_view>::first);
    return known == std::end(names) ? std::nullopt : std::optional(std::string(known->second));
}

}  // namespace zerafin
