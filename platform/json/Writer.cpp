/*
 * Builds JSON text by appending to one string, with two stacks beside it: the open arrays and
 * objects, and the members of all open objects. Inside arrays beginValue puts the commas and line
 * breaks; inside objects key does, so each value there needs its key first. Unless the layout is
 * compact, endObject sorts the members by moving pieces of the finished text. Begin and end calls
 * must pair up; the nesting is taken as given.
 */
#include "platform/json/Writer.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "platform/base/NumberText.h"

namespace zerafin::json {

Writer::Writer(Layout layout, Context context) : layout(layout), coderContext(std::move(context)) {}

void Writer::breakLine(std::size_t depth) {
    if (layout == Layout::pretty) text.append(1, '\n').append(2 * depth, ' ');
}

// Places a value inside an array; after a key it stands where it should already.
void Writer::beginValue() {
    if (levels.empty() || levels.back().isObject) return;
    if (levels.back().count++ > 0) text += ',';
    breakLine(levels.size());
}

void Writer::beginObject() {
    beginValue();
    text += '{';
    levels.push_back({true, text.size(), members.size(), 0});
}

void Writer::key(std::string_view name) {
    if (levels.back().count++ > 0) text += ',';
    // Behind the comma but before the line break, so that a member takes its indentation along
    // when it is moved and leaves the comma.
    const std::size_t start = text.size();
    breakLine(levels.size());
    const std::size_t keyStart = text.size() + 1;
    appendString(name);
    // With the opening quote of "ab" at 10, keyStart is 11 and the text now ends at 14: 14 - 11 -
    // 1 = 2.
    members.push_back({start, keyStart, text.size() - keyStart - 1});
    text += layout == Layout::pretty ? " : " : ":";
}

// Members are written as they come, since most records come sorted; only the others are moved.
void Writer::sortMembers(const Level& level) {
    // Inner objects have dropped their entries by now, so all from here to the end belong to this
    // object. Names compare as written, escapes included.
    const auto first = members.begin() + static_cast<std::ptrdiff_t>(level.firstMember);
    const auto name = [this](const Member& m) {
        return std::string_view(text).substr(m.keyStart, m.keyLength);
    };
    const auto byName = [&](const Member& a, const Member& b) { return name(a) < name(b); };
    if (std::is_sorted(first, members.end(), byName)) return;

    std::vector<std::pair<Member, std::size_t>> order;  // with each member's end
    // In {"b":1,"a":2} the members start at 1 and 7, so the first ends at 6, before the comma.
    for (auto m = first; m != members.end(); ++m)
        order.emplace_back(*m, m + 1 == members.end() ? text.size() : (m + 1)->start - 1);
    // Stable, so that of members with the same name the first stays first.
    std::stable_sort(order.begin(), order.end(),
                     [&](auto& a, auto& b) { return byName(a.first, b.first); });

    scratch.clear();
    for (const auto& [member, end] : order) {
        if (!scratch.empty()) scratch += ',';
        scratch.append(text, member.start, end - member.start);
    }
    // The same pieces and as many commas as before: the length stays, and offsets kept for outer
    // objects still hold.
    text.replace(level.start, text.size() - level.start, scratch);
}

void Writer::endObject() {
    const Level level = levels.back();
    levels.pop_back();
    // Must come before the closing line break, since the last member is taken to reach to the end
    // of the text.
    if (layout != Layout::compact) sortMembers(level);
    members.resize(level.firstMember);
    if (level.count > 0) breakLine(levels.size());
    text += '}';
}

void Writer::beginArray() {
    beginValue();
    text += '[';
    levels.push_back({false, text.size(), members.size(), 0});
}

void Writer::endArray() {
    const bool hasElements = levels.back().count > 0;
    levels.pop_back();
    if (hasElements) breakLine(levels.size());
    text += ']';
}

void Writer::null() {
    beginValue();
    text += "null";
}

void Writer::boolean(bool value) {
    beginValue();
    text += value ? "true" : "false";
}

void Writer::integer(std::int64_t value) {
    beginValue();
    // The longest, -9223372036854775808, has 20 characters.
    char buffer[24];
    text.append(buffer, std::to_chars(buffer, buffer + sizeof buffer, value).ptr);
}

void Writer::unsignedInteger(std::uint64_t value) {
    beginValue();
    char buffer[24];
    text.append(buffer, std::to_chars(buffer, buffer + sizeof buffer, value).ptr);
}

void Writer::number(double value) {
    // Checked before anything is written, so a failure leaves no stray comma.
    if (!std::isfinite(value))
        throw EncodingError("A number that is not finite cannot be written.");
    // 3.0 becomes 3. Below 1e15 the cast is exact. As integer calls beginValue itself, it must not
    // have been called here yet.
    if (value == std::trunc(value) && std::abs(value) < 1e15 &&
        !(value == 0 && std::signbit(value)))
        return integer(static_cast<std::int64_t>(value));
    beginValue();
    text += numberText(value);  // "-0.0": without its fraction the sign would be lost on reading
}

void Writer::string(std::string_view value) {
    beginValue();
    appendString(value);
}

void Writer::appendString(std::string_view value) {
    text += '"';
    // Where the run begins that is not copied yet; plain characters go out in runs.
    std::size_t plain = 0;
    for (std::size_t i = 0; i < value.size(); ++i) {
        // Unsigned, or bytes from 0x80 on would pass for control characters where char is signed.
        const auto c = static_cast<unsigned char>(value[i]);
        if (c >= 0x20 && c != '"' && c != '\\') continue;
        text.append(value, plain, i - plain);
        plain = i + 1;
        switch (c) {
            case '"':
                text += "\\\"";
                break;
            case '\\':
                text += "\\\\";
                break;
            case '\n':
                text += "\\n";
                break;
            case '\r':
                text += "\\r";
                break;
            case '\t':
                text += "\\t";
                break;
            default:
                text += "\\u00";
                text += "0123456789abcdef"[c >> 4];
                text += "0123456789abcdef"[c & 15];
        }
    }
    text.append(value, plain);
    text += '"';
}

std::string Writer::take() {
    return std::move(text);
}

}  // namespace zerafin::json
