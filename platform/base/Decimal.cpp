/*
 * Reads decimal text into a whole number of 1e-24 units and turns it back into a double. parse()
 * collects the significant digits and the place of the point separately, then scales them in one
 * loop. from() and value() also go through text, so that decimal digits are never scaled in binary
 * floating point.
 */
#include "platform/base/Decimal.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <string>

#include "platform/base/NumberText.h"

namespace zerafin {

namespace {

constexpr int decimals = 24;
constexpr int wholeDigits = 13;  // of 1e12

bool isDigit(char c) {
    return c >= '0' && c <= '9';
}

}  // namespace

std::optional<Decimal> Decimal::parse(std::string_view text) {
    const bool isNegative = text.starts_with('-');
    if (isNegative || text.starts_with('+')) text.remove_prefix(1);

    std::string digits;      // without leading zeros
    std::int64_t point = 0;  // its place within them, perhaps beyond their ends
    bool hasDigits = false, hasPoint = false;
    for (; !text.empty(); text.remove_prefix(1)) {
        const char c = text.front();
        if (c == '.' && !hasPoint) {
            hasPoint = true;
            continue;
        }
        if (!isDigit(c)) break;
        hasDigits = true;
        if (c != '0' || !digits.empty()) {
            digits += c;
            if (!hasPoint) ++point;
        } else if (hasPoint) {
            // A zero between the point and the first other digit moves the point left: "0.05"
            // gives the digits "5" and the place -1.
            --point;
        }
    }
    if (!hasDigits) return std::nullopt;
    if (!text.empty()) {
        if (text.front() != 'e' && text.front() != 'E') return std::nullopt;
        text.remove_prefix(1);
        // std::from_chars takes no plus sign. It is removed only before a digit, otherwise "1e+-2"
        // would pass.
        if (text.starts_with('+') && text.size() > 1 && isDigit(text[1])) text.remove_prefix(1);
        int exponent = 0;
        const char* const last = text.data() + text.size();
        const auto [end, error] = std::from_chars(text.data(), last, exponent);
        if (error != std::errc() || end != last) return std::nullopt;
        point += exponent;
    }
    // Comes before the range check, so zero is accepted with a large exponent, and "-0.0" becomes
    // plain zero.
    if (digits.empty()) return Decimal();
    // Must precede the loop: it holds the units to 13 + 24 = 37 digits, which fit into 128 bits.
    if (point > wholeDigits) return std::nullopt;

    // "1.5" has the digits "15" and the place 1, so 25 rounds give 15 and 23 zeros. Digits after
    // the 24th decimal are cut off, not rounded, and a tiny number such as 1e-99999 runs no round
    // and becomes 0.
    Units units = 0;
    for (std::int64_t i = 0; i < point + decimals; ++i)
        units = units * 10 + (i < std::ssize(digits) ? digits[i] - '0' : 0);
    // 36 multiplications give 1e36 units, which is 1e12.
    Units limit = 1;
    for (int i = 1; i < wholeDigits + decimals; ++i) limit *= 10;
    if (units > limit) return std::nullopt;
    return Decimal(isNegative ? -units : units);
}

std::optional<Decimal> Decimal::from(double value) {
    return std::isfinite(value) ? parse(numberText(value)) : std::nullopt;
}

double Decimal::value() const {
    std::string text;  // backwards, in units
    for (Units rest = units < 0 ? -units : units; rest != 0; rest /= 10)
        text += static_cast<char>('0' + static_cast<int>(rest % 10));
    if (text.empty()) return 0;
    std::ranges::reverse(text);
    // Parsing the digits with their exponent rounds once; converting the units and then dividing
    // could round twice.
    text += "e-24";
    double result = 0;
    std::from_chars(text.data(), text.data() + text.size(), result);
    return units < 0 ? -result : result;
}

}  // namespace zerafin
