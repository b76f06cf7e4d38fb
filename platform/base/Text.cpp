/*
 * Works on UTF-8 held in plain byte strings, with ICU supplying decoding, categories and cluster
 * boundaries. Counting and cutting take a short way by bytes where a byte is a character, and
 * otherwise walk the clusters with a callback that decides when to stop. The other scans decode
 * one code point at a time, and a negative code point marks ill-formed bytes. Functions that
 * return views point into the caller's text, which must outlive them.
 */
#include "platform/base/Text.h"

#include <unicode/brkiter.h>
#include <unicode/uchar.h>
#include <unicode/utext.h>
#include <unicode/utf8.h>

#include <algorithm>
#include <memory>

namespace zerafin {

namespace {

// Carriage return and line feed together are one character, so only text without CR may be counted
// by bytes.
bool countsByBytes(std::string_view text) {
    return isASCII(text) && text.find('\r') == std::string_view::npos;
}

// Calls back with the byte offset after each cluster until told to stop.
template <class Visitor>
void visitClusters(std::string_view text, Visitor visit) {
    UErrorCode status = U_ZERO_ERROR;
    // A break iterator remembers its text and position, so each thread has its own, made once and
    // used again. A visitor must therefore not call back into this function: setText would move
    // the iterator to another text in the middle of the walk.
    thread_local std::unique_ptr<icu::BreakIterator> clusters(
        icu::BreakIterator::createCharacterInstance(icu::Locale::getRoot(), status));
    if (!clusters) return;
    status = U_ZERO_ERROR;
    // The UText refers to the caller's bytes without copying them. The smart pointer closes it on
    // every way out, also when the visitor stops early.
    const std::unique_ptr<UText, decltype(&utext_close)> source(
        utext_openUTF8(nullptr, text.data(), static_cast<std::int64_t>(text.size()), &status),
        utext_close);
    clusters->setText(source.get(), status);
    if (U_FAILURE(status)) return;
    // A UText over UTF-8 is indexed in bytes, so the boundaries can be used for substr as they
    // are: for "éa" they are 2 and 3.
    for (auto end = clusters->next(); end != icu::BreakIterator::DONE; end = clusters->next())
        if (!visit(static_cast<std::size_t>(end))) return;
}

// Tab, the line breaks from 0x0A to 0x0D and 0x85 have category Cc, so the test for the separator
// categories Z would miss them. Z adds the space, the no-break space and the line and paragraph
// separators.
bool isWhiteSpace(UChar32 c) {
    return c == '\t' || (c >= 0x0A && c <= 0x0D) || c == 0x85 ||
           (U_GET_GC_MASK(c) & U_GC_Z_MASK) != 0;
}

}  // namespace

bool isUTF8(std::string_view text) {
    const auto length = static_cast<std::int64_t>(text.size());
    UChar32 c = 0;
    // The loop ends at the first ill-formed sequence, which leaves c negative. Empty text never
    // enters it and counts as valid, since c starts at 0.
    for (std::int64_t i = 0; i < length && c >= 0;) U8_NEXT(text.data(), i, length, c);
    return c >= 0;
}

std::string repairedUTF8(std::string_view text) {
    std::string result;
    result.reserve(text.size());
    const auto length = static_cast<std::int64_t>(text.size());
    for (std::int64_t i = 0; i < length;) {
        const auto start = i;
        UChar32 c;
        // Moves i past the whole character or past the ill-formed bytes, so each such step adds
        // one U+FFFD and the loop always advances.
        U8_NEXT(text.data(), i, length, c);
        if (c < 0)
            result += "\xEF\xBF\xBD";
        else
            result.append(text.substr(start, i - start));
    }
    return result;
}

std::size_t characterCount(std::string_view text) {
    if (countsByBytes(text)) return text.size();
    std::size_t count = 0;
    visitClusters(text, [&](std::size_t) { return ++count, true; });
    return count;
}

std::string_view firstCharacters(std::string_view text, std::size_t count) {
    // A character takes at least one byte, so text with no more bytes than count cannot have too
    // many characters.
    if (text.size() <= count) return text;
    if (countsByBytes(text)) return text.substr(0, count);
    std::size_t end = 0;
    // Without the test for 0, --count would wrap around to a huge number and the whole text would
    // be returned.
    if (count > 0) visitClusters(text, [&](std::size_t at) { return end = at, --count > 0; });
    return text.substr(0, end);
}

std::string_view charactersWithin(std::string_view text, std::size_t maximumBytes) {
    if (text.size() <= maximumBytes) return text;
    if (countsByBytes(text)) return text.substr(0, maximumBytes);
    std::size_t end = 0;
    // Offsets only grow, so the first one beyond the limit ends the walk. For "éé" and 3 bytes
    // they are 2 and 4, and the result is the first "é".
    visitClusters(text, [&](std::size_t at) { return at <= maximumBytes && (end = at, true); });
    return text.substr(0, end);
}

std::size_t utf16Length(std::string_view text) {
    std::size_t units = 0;
    for (const char c : text) {
        const auto byte = static_cast<unsigned char>(c);
        // Continuation bytes (binary 10xxxxxx) add nothing, so each character counts at its first
        // byte. From 0xF0 on, that byte begins a four-byte sequence, which needs a surrogate pair:
        // "é😀" gives 1 + 2 = 3. This relies on well-formed text.
        if ((byte & 0xC0) != 0x80) units += byte >= 0xF0 ? 2 : 1;
    }
    return units;
}

std::string_view trimmed(std::string_view text) {
    std::int32_t start = 0, end = static_cast<std::int32_t>(text.size());
    while (start < end) {
        // Reads ahead on a copy, so that start stays in front of the first character that is not
        // white space.
        auto next = start;
        UChar32 c;
        U8_NEXT(text.data(), next, end, c);
        if (!isWhiteSpace(c)) break;
        start = next;
    }
    // Goes back no further than start. Text of nothing but white space has start == end by now and
    // comes out empty.
    while (end > start) {
        auto previous = end;
        UChar32 c;
        U8_PREV(text.data(), start, previous, c);
        if (!isWhiteSpace(c)) break;
        end = previous;
    }
    return text.substr(start, end - start);
}

std::vector<std::string_view> words(std::string_view text) {
    constexpr std::string_view space = " \t\n\v\f\r";
    std::vector<std::string_view> result;
    while (true) {
        // With only white space left, the search returns npos, which min turns into the remaining
        // length. The text is then empty and the loop ends.
        text.remove_prefix(std::min(text.find_first_not_of(space), text.size()));
        if (text.empty()) return result;
        result.push_back(text.substr(0, text.find_first_of(space)));
        text.remove_prefix(result.back().size());
    }
}

bool containsControlCharacters(std::string_view text) {
    // A removed character takes at least one byte with it, so the result is shorter exactly when
    // there was one.
    return removingControlCharacters(text).size() < text.size();
}

std::string removingControlCharacters(std::string_view text) {
    return replacingControlCharacters(text, "");
}

std::string replacingControlCharacters(std::string_view text, std::string_view replacement) {
    std::string result;
    const auto length = static_cast<std::int64_t>(text.size());
    for (std::int64_t i = 0; i < length;) {
        const auto start = i;
        UChar32 c;
        U8_NEXT(text.data(), i, length, c);
        // Ill-formed bytes are no control characters and are kept as they are. Cf includes the
        // zero-width joiner, so an emoji family falls apart into its members here.
        const bool isControl = c >= 0 && (U_GET_GC_MASK(c) & (U_GC_CC_MASK | U_GC_CF_MASK));
        // Each character is replaced by itself, not each run: "a\r\nb" with "-" becomes "a--b".
        result.append(isControl ? replacement : text.substr(start, i - start));
    }
    return result;
}

bool isASCII(std::string_view text) {
    return std::all_of(text.begin(), text.end(),
                       [](char c) { return static_cast<unsigned char>(c) < 0x80; });
}

std::string asciiLowercased(std::string_view text) {
    // Bytes of multi-byte characters lie outside A to Z, so text beyond ASCII passes through
    // unchanged.
    std::string result(text);
    for (char& c : result)
        if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
    return result;
}

int hexDigit(char c) {
    if (c >= '0' && c <= '9') return c - '0';
    if (c >= 'a' && c <= 'f') return c - 'a' + 10;
    if (c >= 'A' && c <= 'F') return c - 'A' + 10;
    return -1;
}

std::u16string utf16(std::string_view text) {
    std::u16string result;
    const auto length = static_cast<std::int64_t>(text.size());
    for (std::int64_t i = 0; i < length;) {
        UChar32 c;
        U8_NEXT(text.data(), i, length, c);
        if (c < 0)
            result += u'\uFFFD';
        else if (c < 0x10000)
            result += static_cast<char16_t>(c);
        else
            result.append(
                {static_cast<char16_t>(U16_LEAD(c)), static_cast<char16_t>(U16_TRAIL(c))});
    }
    return result;
}

std::string utf8(std::u16string_view text) {
    std::string result;
    for (std::size_t i = 0; i < text.size();) {
        UChar32 c;
        U16_NEXT(text.data(), i, text.size(), c);
        // U16_NEXT hands over a lone surrogate as it is, and U8_APPEND_UNSAFE would encode it
        // without checking, giving ill-formed UTF-8.
        if (U_IS_SURROGATE(c)) c = 0xFFFD;
        char buffer[U8_MAX_LENGTH];
        int length = 0;
        U8_APPEND_UNSAFE(buffer, length, c);
        result.append(buffer, length);
    }
    return result;
}

}  // namespace zerafin
