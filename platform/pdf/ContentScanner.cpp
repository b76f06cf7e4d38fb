/*
 * Splits content into tokens and hands it out operator by operator. next() collects operands as
 * views into the text until a word that is no operand comes up, and the pop methods then take them
 * from the back, decoding each only when it is asked for. Arrays and dictionaries travel as one
 * token and are split again by object(), with the same tokenizer. Whatever was cut off or left
 * open is remembered in isWhole and isBroken, which isComplete() combines.
 */
#include "platform/pdf/ContentScanner.h"

#include <algorithm>
#include <charconv>
#include <qpdf/QPDFObjectHandle.hh>

#include "platform/base/Text.h"
#include "platform/pdf/Syntax.h"

namespace zerafin {
namespace {

// Far more than any operator takes. Of a longer row only the last ones can matter.
constexpr std::size_t keptOperands = 256;

constexpr int maximumNesting = 32;

// One value, word or stray delimiter as it is written; an array or a dictionary is one value.
struct Token {
    std::string_view text;  // empty at the end
    bool isClosed = true;   // false when the content ends inside
};

std::size_t skipSpace(std::string_view text, std::size_t position) {
    for (; position < text.size(); ++position) {
        if (text[position] == '%')
            position = std::min(text.find_first_of("\r\n", position), text.size() - 1);
        else if (!pdf::isSpace(text[position]))
            break;
    }
    return position;
}

// The end of one piece that holds no others, or a bracket by itself.
std::optional<std::size_t> pieceEnd(std::string_view text, std::size_t start) {
    switch (text[start]) {
        case '(':
            return pdf::stringEnd(text, start);
        case '<':
        case '>':
            // Tells << and >> from a hex string and a stray >. In <41> the end is after the next
            // >.
            if (text.substr(start + 1, 1) == text.substr(start, 1)) return start + 2;
            if (text[start] == '>') return start + 1;
            if (const auto end = text.find('>', start); end != text.npos) return end + 1;
            return std::nullopt;
        case '/':
            return pdf::wordEnd(text, start + 1);
        default:
            // A bracket is no word, so wordEnd() may not move at all. At least one character is
            // always taken, or the scan would stand still.
            return std::max(pdf::wordEnd(text, start), start + 1);
    }
}

// Moves the position past the token. Both kinds of brackets share one depth: [1 [2] 3] goes 1, 2,
// 1, 0 and comes out whole. A stray closing bracket gives -1, which ends the loop at once and
// makes it a token by itself.
Token nextToken(std::string_view text, std::size_t& position) {
    const std::size_t start = position = skipSpace(text, position);
    int depth = 0;
    do {
        if (position >= text.size()) return {text.substr(start), depth == 0};
        const auto end = pieceEnd(text, position);
        if (!end) {
            position = text.size();
            return {text.substr(start), false};
        }
        const std::string_view piece = text.substr(position, *end - position);
        if (piece == "[" || piece == "<<")
            ++depth;
        else if (piece == "]" || piece == ">>")
            --depth;
        position = *end;
        // Comments are passed here too, so that brackets within them aren't counted.
        if (depth > 0) position = skipSpace(text, position);
    } while (depth > 0);
    return {text.substr(start, position - start)};
}

bool isString(std::string_view token) {
    return token.starts_with('(') || (token.starts_with('<') && !token.starts_with("<<"));
}

bool isNumber(std::string_view token) {
    // The first character decides, so even a malformed number is an operand and not an operator.
    return !token.empty() && std::string_view("0123456789+-.").find(token[0]) != token.npos;
}

bool isOperand(std::string_view token) {
    return isNumber(token) || isString(token) || token[0] == '/' || token[0] == '[' ||
           token.starts_with("<<") || token == "true" || token == "false" || token == "null";
}

std::string nameBytes(std::string_view token) {
    std::string bytes = "/";
    for (std::size_t i = 1; i < token.size(); ++i) {
        // /A#42 becomes /AB. A # without two hex digits after it stays as it is.
        const int high = token[i] == '#' && i + 2 < token.size() ? hexDigit(token[i + 1]) : -1;
        const int low = high < 0 ? -1 : hexDigit(token[i + 2]);
        bytes += low < 0 ? token[i] : static_cast<char>(high << 4 | low);
        if (low >= 0) i += 2;
    }
    return bytes;
}

std::string hexStringBytes(std::string_view token) {
    std::string bytes;
    int high = -1;
    for (const char c : token.substr(1)) {
        // The closing bracket completes a lone digit: <41 5> gives the bytes 41 and 50. After an
        // even number it adds nothing.
        const int digit = c == '>' && high >= 0 ? 0 : hexDigit(c);  // an odd digit is followed by 0
        if (digit < 0) continue;
        if (high >= 0) bytes += static_cast<char>(high << 4 | digit);
        high = high >= 0 ? -1 : digit;
    }
    return bytes;
}

std::string literalStringBytes(std::string_view token) {
    const std::string_view text = token.substr(1, token.size() - 2);
    std::string bytes;
    bytes.reserve(text.size());
    for (std::size_t i = 0; i < text.size(); ++i) {
        const auto skipLineFeed = [&] {
            if (text[i] == '\r' && text.substr(i + 1, 1) == "\n") ++i;
        };
        if (text[i] == '\r') {
            skipLineFeed();
            bytes += '\n';
        } else if (text[i] != '\\') {
            bytes += text[i];
        } else if (++i < text.size()) {
            constexpr std::string_view letters = "nrtbf", meanings = "\n\r\t\b\f";
            if (const auto letter = letters.find(text[i]); letter != letters.npos) {
                bytes += meanings[letter];
            } else if (text[i] >= '0' && text[i] <= '7') {
                // At most three octal digits: \101 is A, and in \1012 the 2 is a character of its
                // own. Codes above 255 keep their low eight bits.
                const std::size_t end = std::min(i + 3, text.size());
                int code = text[i] - '0';
                while (i + 1 < end && text[i + 1] >= '0' && text[i + 1] <= '7')
                    code = code * 8 + text[++i] - '0';
                bytes += static_cast<char>(code);
            } else if (text[i] == '\r' || text[i] == '\n') {
                skipLineFeed();  // the string goes on in the next line
            } else {
                bytes += text[i];
            }
        }
    }
    return bytes;
}

std::string stringBytes(std::string_view token) {
    return token[0] == '(' ? literalStringBytes(token) : hexStringBytes(token);
}

QPDFObjectHandle object(std::string_view token, int nesting = 0) {
    if (isString(token)) return QPDFObjectHandle::newString(stringBytes(token));
    if (token[0] == '/') return QPDFObjectHandle::newName(nameBytes(token));
    if (isNumber(token)) {
        std::int64_t integer;
        // from_chars takes no plus sign, so it is skipped. What isn't read to its end as an
        // integer, such as 1.5 or a number beyond 64 bits, becomes a real with its text as
        // written.
        const char *begin = token.data() + token.starts_with('+'),
                   *end = token.data() + token.size();
        const auto read = std::from_chars(begin, end, integer);
        return read.ec == std::errc() && read.ptr == end
                   ? QPDFObjectHandle::newInteger(integer)
                   : QPDFObjectHandle::newReal(std::string(token));
    }
    if (token == "true" || token == "false") return QPDFObjectHandle::newBool(token == "true");
    // Containers nested deeper than the limit become null, which bounds the recursion. A stray
    // word becomes null as well, so that the elements after it keep their places.
    if (!isOperand(token) || token == "null" || nesting == maximumNesting)
        return QPDFObjectHandle::newNull();

    const std::size_t bracket = token[0] == '[' ? 1 : 2;
    const std::string_view inside = token.substr(bracket, token.size() - 2 * bracket);
    std::vector<QPDFObjectHandle> elements;
    std::size_t position = 0;
    for (Token next; !(next = nextToken(inside, position)).text.empty();)
        elements.push_back(object(next.text, nesting + 1));
    if (bracket == 1) return QPDFObjectHandle::newArray(elements);

    auto dictionary = QPDFObjectHandle::newDictionary();
    // A last key without a value is dropped, and so is a pair whose key is no name.
    for (std::size_t i = 0; i + 1 < elements.size(); i += 2)
        if (elements[i].isName()) dictionary.replaceKey(elements[i].getName(), elements[i + 1]);
    return dictionary;
}

}  // namespace

ContentStream::ContentStream(Data content, PDFObject resources, const ContentStream* enclosing)
    : content(std::move(content)), resources(std::move(resources)), enclosing(enclosing) {}

ContentStream ContentStream::ofPage(const PDFPage& page, std::size_t maximum) {
    const PDFObject contents = page.dictionary()["Contents"];
    std::vector<std::uint8_t> joined;
    bool isWhole = true;
    for (std::size_t i = 0, count = contents.isArray() ? contents.size() : 1; i < count; ++i) {
        const PDFObject part = contents.isArray() ? contents[i] : contents;
        if (!part.isStream()) continue;
        const std::size_t room = maximum - joined.size();
        if (room == 0) {
            isWhole = false;
            break;
        }
        // One byte beyond the room shows that a part was too long. With a maximum of 100, a first
        // part of 60 bytes and its line feed leave 39 for the next.
        const auto data = part.streamData(room + 1);
        isWhole &= data && data->size() <= room;
        if (data)
            joined.insert(joined.end(), data->begin(),
                          data->begin() + std::min(room, data->size()));
        // Keeps the last word of one part from running into the first word of the next. It counts
        // towards the maximum, which the joined bytes never exceed.
        if (joined.size() < maximum) joined.push_back('\n');
    }
    ContentStream content(Data(std::move(joined)), page.resources());
    content.isWhole = isWhole;
    return content;
}

PDFObject ContentStream::resource(std::string_view category, std::string_view name) const {
    // The innermost definition wins; a null entry counts as missing and the search goes on
    // outwards.
    for (const ContentStream* content = this; content; content = content->enclosing)
        if (PDFObject found = content->resources[category][name]; !found.isNull()) return found;
    return {};
}

ContentScanner::ContentScanner(const ContentStream& content)
    : stream(content), text(content.data().view()) {}

std::optional<std::string_view> ContentScanner::next() {
    // Operands that nobody popped must not reach the next operator.
    operands.clear();
    while (true) {
        const Token token = nextToken(text, position);
        isBroken |= !token.isClosed;
        if (token.text.empty() || !token.isClosed) return std::nullopt;
        if (isOperand(token.text)) {
            // Drops the older half at once, not one at each step, so a long row stays cheap. The
            // last 256 are always there, and the list never exceeds 512.
            if (operands.size() == 2 * keptOperands)
                operands.erase(operands.begin(), operands.begin() + keptOperands);
            operands.push_back(token.text);
        } else if (!pdf::isDelimiter(token.text[0])) {
            if (token.text == "ID") skipImageData();
            return token.text;
        }
    }
}

// The data may hold anything. It ends at the first EI that stands by itself.
void ContentScanner::skipImageData() {
    const auto isBlank = [&](std::size_t at) {
        return at >= text.size() || std::string_view(" \n\r\t").find(text[at]) != text.npos;
    };
    do {
        // Starting one further passes the blank after ID at first and a rejected match later. The
        // position stays on EI, so next() returns it as an operator.
        position = std::min(text.find("EI", position + 1), text.size());
    } while (position < text.size() && !(isBlank(position - 1) && isBlank(position + 2)));
    isBroken |= position == text.size();
}

bool ContentScanner::isComplete() const {
    return position == text.size() && !isBroken && stream.isWhole;
}

std::string_view ContentScanner::pop() {
    if (operands.empty()) return {};
    const std::string_view operand = operands.back();
    operands.pop_back();
    return operand;
}

std::optional<double> ContentScanner::popNumber() {
    return pdf::number(pop());
}

std::optional<std::string> ContentScanner::popName() {
    const std::string_view operand = pop();
    return operand.starts_with('/') ? std::optional(pdf::nameText(nameBytes(operand)))
                                    : std::nullopt;
}

std::optional<std::string> ContentScanner::popString() {
    const std::string_view operand = pop();
    return isString(operand) ? std::optional(stringBytes(operand)) : std::nullopt;
}

PDFObject ContentScanner::popArray() {
    const PDFObject operand = popObject();
    return operand.isArray() ? operand : PDFObject();
}

PDFObject ContentScanner::popObject() {
    const std::string_view operand = pop();
    return operand.empty() ? PDFObject() : PDFObject(object(operand).getObj());
}

}  // namespace zerafin
