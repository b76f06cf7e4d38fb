/*
 * Turns a ToUnicode map into UTF-8 text by character code. The bytes are bounded, cut into tokens,
 * then read in one pass that acts on the three section keywords and passes over other tokens. The
 * tokens are views of the caller's bytes, which must stay alive until parse returns; the result
 * owns its strings. A fault anywhere throws, so no partial map comes out.
 */
#include "core/import/PDFTextCMap.h"

#include <algorithm>
#include <charconv>
#include <string_view>
#include <vector>

#include "core/import/PDFAppearanceFailure.h"
#include "platform/base/Text.h"

namespace zerafin {

namespace {

constexpr std::size_t maximumTokens = 150'000;
constexpr int maximumNesting = 32;
// Bounds both the count that one section declares and the mappings of all sections together.
constexpr std::size_t maximumEntries = 65'536;

bool isSpace(char c) {
    return c == 0 || c == '\t' || c == '\n' || c == '\f' || c == '\r' || c == ' ';
}

// Expects position at the opening parenthesis and returns the place after its partner. For
// "(a(b)\))" the depth goes 1, 2, 1, the escaped parenthesis is skipped, and the last one gives 8.
std::size_t stringEnd(std::string_view text, std::size_t position) {
    int depth = 0;
    for (; position < text.size(); ++position) {
        if (text[position] == '\\') {
            // Steps over the escaped character. A backslash at the very end moves position past
            // the text, which ends the loop and throws.
            ++position;
        } else if (text[position] == '(') {
            require(++depth <= maximumNesting, "ToUnicode literal nesting exceeds limits.");
        } else if (text[position] == ')' && --depth == 0) {
            return position + 1;
        }
    }
    throw PDFAppearanceFailure("Unterminated ToUnicode literal string.");
}

std::vector<std::string_view> tokenize(std::string_view text) {
    std::vector<std::string_view> tokens;
    for (std::size_t position = 0; position < text.size();) {
        const std::size_t start = position;
        const char c = text[position];
        if (isSpace(c)) {
            ++position;
            continue;
        }
        if (c == '%') {
            position = std::min(text.find_first_of("\r\n", position), text.size());
            continue;
        }
        if (c == '(') {
            // Literals leave no token, so a keyword inside one can't start a section.
            position = stringEnd(text, position);
            continue;
        }
        require(c != ')' && c != '{' && c != '}',
                "Unsupported ToUnicode procedure/literal syntax.");
        // Must be tested before the single "<", or the start of a dictionary would be read as a
        // hex string.
        const std::string_view pair = text.substr(position, 2);
        if (pair == "<<" || pair == ">>") {
            position += 2;
        } else if (c == '<') {
            const std::size_t end = text.find('>', position);
            require(end != text.npos, "Unterminated ToUnicode hex token.");
            position = end + 1;
        } else if (c == '>' || c == '[' || c == ']') {
            ++position;
        } else {
            // A slash doesn't end a token, so "/usecmap" stays whole and differs from the operator
            // "usecmap". The first character is none of these ends, because the branches above
            // took them, so position moves on.
            const auto isEnd = [](char next) {
                return isSpace(next) ||
                       std::string_view("%()<>[]{}").find(next) != std::string_view::npos;
            };
            position = std::find_if(text.begin() + position, text.end(), isEnd) - text.begin();
        }
        require(tokens.size() < maximumTokens, "Excessive ToUnicode token count.");
        tokens.push_back(text.substr(start, position - start));
    }
    return tokens;
}

using Bytes = std::vector<std::uint8_t>;

// Gives 1 to 16 bytes. White space between digits is dropped first, so "<00 41>" is two bytes; an
// odd number of digits is refused rather than padded.
Bytes hexBytes(std::string_view token) {
    require(token.size() >= 2 && token.front() == '<' && token.back() == '>',
            "Malformed ToUnicode hex token.");
    std::string digits;
    std::ranges::copy_if(token.substr(1, token.size() - 2), std::back_inserter(digits),
                         [](char c) { return !isSpace(c); });
    require(digits.size() >= 2 && digits.size() <= 32 && digits.size() % 2 == 0,
            "Invalid ToUnicode code/value length.");
    Bytes bytes(digits.size() / 2);
    for (std::size_t i = 0; i < bytes.size(); ++i) {
        const char* pair = digits.data() + 2 * i;
        // The end pointer matters: "4-" would otherwise pass as 4, since from_chars stops quietly
        // at the first character it can't use.
        require(std::from_chars(pair, pair + 2, bytes[i], 16).ptr == pair + 2,
                "Invalid ToUnicode hex value.");
    }
    return bytes;
}

// Reads the bytes as big-endian UTF-16, so D8 3D DE 00 becomes the units D83D and DE00, a
// surrogate pair for one character.
std::string textOf(const Bytes& bytes) {
    constexpr const char* failure = "ToUnicode contains invalid/control Unicode values.";
    require(bytes.size() % 2 == 0, failure);
    std::u16string units;
    for (std::size_t i = 0; i < bytes.size(); i += 2)
        units += static_cast<char16_t>(bytes[i] << 8 | bytes[i + 1]);
    require(std::ranges::none_of(units,
                                 [](char16_t c) { return c < 0x20 || (c >= 0x7F && c <= 0x9F); }),
            failure);
    const std::string text = utf8(units);
    // A value that really is U+FFFD is refused as well, as the two look the same here.
    require(text.find("\xEF\xBF\xBD") == text.npos,
            failure);  // also stands for half a surrogate pair
    return text;
}

class CMapReader {
  public:
    CMapReader(std::vector<std::string_view> tokens, int codeBytes)
        : tokens(std::move(tokens)), codeBytes(codeBytes) {}

    // Works once per reader, as it moves the values out. Coverage is checked only after the last
    // token, so code spaces may follow the mappings that need them.
    std::unordered_map<int, std::string> read() {
        while (position < tokens.size()) {
            const std::string_view keyword = tokens[position++];
            if (keyword == "begincodespacerange") readSection(keyword, &CMapReader::readCodeSpace);
            if (keyword == "beginbfchar") readSection(keyword, &CMapReader::readCharacter);
            if (keyword == "beginbfrange") readSection(keyword, &CMapReader::readRange);
        }
        const auto isCovered = [&](const auto& entry) {
            return std::ranges::any_of(spaces, [&](const CodeRange& range) {
                return entry.first >= range.low && entry.first <= range.high;
            });
        };
        require(!spaces.empty() && !values.empty() && std::ranges::all_of(values, isCovered),
                "ToUnicode has no complete supported mapping/code space.");
        return std::move(values);
    }

  private:
    struct CodeRange {
        int low, high;
    };

    void readSection(std::string_view keyword, void (CMapReader::*readEntry)()) {
        for (int count = entryCount(); count > 0; --count) (this->*readEntry)();
        // Cuts off "begin", so "beginbfchar" has to be closed by "endbfchar" right after the
        // declared number of entries.
        const auto end = "end" + std::string(keyword.substr(5));
        require(position < tokens.size() && tokens[position] == end,
                "Unterminated ToUnicode section.");
        ++position;
    }

    // Stands before the keyword that was just read.
    int entryCount() const {
        constexpr const char* failure = "Invalid ToUnicode entry count.";
        // The keyword is at position - 1 by now and the count at position - 2; a keyword that
        // opens the map has no count.
        require(position >= 2, failure);
        std::string_view text = tokens[position - 2];
        // from_chars takes a minus sign but no plus.
        if (text.starts_with('+')) text.remove_prefix(1);
        std::int64_t count = -1;
        const auto read = std::from_chars(text.data(), text.data() + text.size(), count);
        // Both checks are needed: "2.0" reads as 2 without an error but stops at the point.
        require(read.ec == std::errc() && read.ptr == text.data() + text.size(), failure);
        require(count >= 0 && count <= static_cast<std::int64_t>(maximumEntries), failure);
        return static_cast<int>(count);
    }

    std::string_view next(const char* failure) {
        require(position < tokens.size(), failure);
        return tokens[position++];
    }

    int code(std::string_view token) const {
        const Bytes bytes = hexBytes(token);
        // Comes before the bytes are joined, as hexBytes allows up to 16 and they wouldn't fit an
        // int. With two bytes, <0102> gives 1 << 8 | 2 = 258.
        require(static_cast<int>(bytes.size()) == codeBytes,
                "ToUnicode code width does not match the supported font encoding.");
        int value = 0;
        for (const std::uint8_t byte : bytes) value = value << 8 | byte;
        return value;
    }

    CodeRange codeRange() {
        // The declarators run in order, so low gets the first token. Both are taken before either
        // is decoded, so a missing one is reported first.
        const auto low = next("Truncated ToUnicode map."), high = next("Truncated ToUnicode map.");
        const CodeRange range{code(low), code(high)};
        require(range.high >= range.low && range.high - range.low <= 0xFFFF,
                "Invalid ToUnicode range.");
        return range;
    }

    void store(int code, std::string text) {
        // emplace keeps an existing entry and reports false, so a code mapped twice is refused,
        // even with the same text.
        require(values.size() < maximumEntries && values.emplace(code, std::move(text)).second,
                "Overlapping or excessive ToUnicode mappings.");
    }

    void readCodeSpace() {
        const CodeRange range = codeRange();
        require(std::ranges::none_of(spaces,
                                     [&](const CodeRange& other) {
                                         // Both ends are inclusive: <0000><0080> and <0080><00FF>
                                         // share 0080 and are refused.
                                         return range.low <= other.high && other.low <= range.high;
                                     }),
                "Overlapping ToUnicode code spaces.");
        spaces.push_back(range);
    }

    void readCharacter() {
        const auto from = next("Truncated ToUnicode map."), to = next("Truncated ToUnicode map.");
        const int character = code(from);
        store(character, textOf(hexBytes(to)));
    }

    // A single value counts up with the code: <0010><0012><0041> maps 16, 17 and 18 to A, B and C.
    // An array gives one value for each code instead. If it is too short, its "]" reaches hexBytes
    // and fails there; if too long, the check for "]" fails.
    void readRange() {
        const CodeRange range = codeRange();
        const std::string_view value = next("Missing ToUnicode range value.");
        if (value == "[") {
            for (int each = range.low; each <= range.high; ++each)
                store(each, textOf(hexBytes(next("Truncated ToUnicode range."))));
            require(position < tokens.size() && tokens[position++] == "]",
                    "Invalid ToUnicode range array.");
            return;
        }
        Bytes bytes = hexBytes(value);
        for (int each = range.low; each <= range.high; ++each) {
            store(each, textOf(bytes));
            // Not after the last code, where a value of all FF bytes would overflow though no next
            // one is needed.
            if (each < range.high) increase(bytes);
        }
    }

    static void increase(Bytes& number) {
        // Carries from the last byte towards the first: 00 FF wraps to 00 and goes on to give 01
        // 00. Wrapping the first byte too is an overflow.
        for (std::size_t i = number.size(); i-- > 0;)
            if (++number[i] != 0) return;
        throw PDFAppearanceFailure("Overflowing ToUnicode range.");
    }

    const std::vector<std::string_view> tokens;
    const int codeBytes;
    std::size_t position = 0;
    std::vector<CodeRange> spaces;
    std::unordered_map<int, std::string> values;
};

}  // namespace

PDFTextCMap PDFTextCMap::parse(std::span<const std::uint8_t> bytes, int codeBytes) {
    require(bytes.size() <= maximumBytes &&
                std::ranges::all_of(bytes, [](std::uint8_t byte) { return byte < 0x80; }),
            "The ToUnicode map exceeds the supported byte/syntax limits.");
    auto tokens = tokenize({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    // Such a map takes entries from another one, which isn't read here. The word doesn't count in
    // comments or literals, since they gave no tokens.
    require(std::ranges::find(tokens, "usecmap") == tokens.end(),
            "Inherited or excessive ToUnicode maps are unsupported.");
    return {CMapReader(std::move(tokens), codeBytes).read()};
}

}  // namespace zerafin
