/*
 * Finds the ends of words and strings, reads numbers, and translates between names as qpdf keeps
 * them and readable text. The functions share no state. nameSpellings() goes the opposite way of
 * nameText(): as several names can have the same text, it lists the candidates.
 */
#include "platform/pdf/Syntax.h"

#include <algorithm>
#include <charconv>

#include "platform/base/Text.h"

namespace zerafin::pdf {
namespace {

// What qpdf puts in place of a "#" that begins no code.
constexpr char strayHash = '\0';

}  // namespace

std::size_t wordEnd(std::string_view text, std::size_t position) {
    // On a space or delimiter the position comes back unchanged, so a caller's loop must move on
    // by itself.
    while (position < text.size() && !isSpace(text[position]) && !isDelimiter(text[position]))
        ++position;
    return position;
}

std::optional<std::size_t> stringEnd(std::string_view text, std::size_t position) {
    int depth = 0;
    for (; position < text.size(); ++position) {
        switch (text[position]) {
            // The escaped character is skipped, so a parenthesis there doesn't count: (a\)b) ends
            // at 6.
            case '\\':
                ++position;
                break;
            case '(':
                ++depth;
                break;
            case ')':
                if (--depth == 0) return position + 1;
                break;
        }
    }
    return std::nullopt;
}

std::optional<double> number(std::string_view text) {
    if (text.starts_with('+')) text.remove_prefix(1);
    const std::size_t digits = text.starts_with('-') ? 1 : 0;
    if (digits == text.size() || text[digits] > '9') return std::nullopt;  // from_chars takes "inf"

    double value;
    const char* end = text.data() + text.size();
    // The fixed format stops at an exponent: "1e5" is read up to the "e", which isn't the end, so
    // it gives nothing.
    const auto read = std::from_chars(text.data(), end, value, std::chars_format::fixed);
    return read.ec == std::errc() && read.ptr == end ? std::optional(value) : std::nullopt;
}

std::string nameText(std::string_view name) {
    std::string bytes(name.substr(1));
    std::replace(bytes.begin(), bytes.end(), strayHash, '#');
    if (isUTF8(bytes)) return bytes;

    std::u16string latin;
    // The cast keeps bytes from 0x80 up from turning negative: 0xE9 becomes U+00E9.
    for (const char c : bytes) latin += static_cast<unsigned char>(c);
    return utf8(latin);
}

std::vector<std::string> nameSpellings(std::string_view text) {
    std::vector<std::string> spellings{std::string("/").append(text)};
    if (!isASCII(text)) {
        const std::u16string characters = utf16(text);
        // "é" gets a second spelling with the single byte 0xE9; a character from U+0100 up has
        // none.
        if (std::all_of(characters.begin(), characters.end(), [](char16_t c) { return c < 0x100; }))
            spellings.push_back(std::string("/").append(characters.begin(), characters.end()));
    }
    // The count is taken first, since the loop appends to the list it reads.
    if (text.find('#') != text.npos)
        for (std::size_t i = 0, count = spellings.size(); i < count; ++i) {
            std::string stray = spellings[i];
            std::replace(stray.begin(), stray.end(), '#', strayHash);
            spellings.push_back(std::move(stray));
        }
    return spellings;
}

}  // namespace zerafin::pdf
