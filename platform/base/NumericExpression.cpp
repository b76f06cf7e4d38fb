/*
 * Reads typed arithmetic by recursive descent. Typographic signs are first turned into plain ones,
 * then the parser goes from sums to products to signed factors, and a factor is either a number or
 * a sum in parentheses. An empty optional stands for failure at each level and is passed up to the
 * caller. The integer and clamping forms only narrow what parse returns.
 */
#include "platform/base/NumericExpression.h"

#include <locale.h>
#include <stdlib.h>

#include <cmath>
#include <string>

namespace zerafin::NumericExpression {

namespace {

constexpr std::size_t maximumBytes = 4096;
constexpr int maximumDepth = 64;  // of parentheses

void replaceAll(std::string& text, std::string_view sign, char replacement) {
    for (auto at = text.find(sign); at != text.npos; at = text.find(sign, at + 1))
        text.replace(at, sign.size(), 1, replacement);
}

// Applied after each operation, so that an overflow cannot turn back into a number: 1/(1e308*10)
// gives nothing rather than 0.
std::optional<double> finite(double value) {
    if (!std::isfinite(value)) return std::nullopt;
    return value;
}

// Keeps pointers into the text, which must outlive it. The end comes from the size, so a null byte
// inside is an unread character and makes the parse fail.
class Parser {
  public:
    explicit Parser(const std::string& text) : next(text.c_str()), end(next + text.size()) {}

    std::optional<double> parse() {
        const auto value = sum();
        skipSpace();
        return next == end ? value : std::nullopt;
    }

  private:
    void skipSpace() {
        while (next != end && (*next == ' ' || (*next >= '\t' && *next <= '\r'))) ++next;
    }

    bool accept(char sign) {
        skipSpace();
        if (next == end || *next != sign) return false;
        ++next;
        return true;
    }

    // Works from the left: 2-3-4 is (2-3)-4 = -5. Each term is a whole product, which makes * and
    // / bind tighter.
    std::optional<double> sum() {
        auto value = product();
        while (value) {
            const bool adds = accept('+');
            if (!adds && !accept('-')) break;
            const auto term = product();
            if (!term) return std::nullopt;
            value = finite(adds ? *value + *term : *value - *term);
        }
        return value;
    }

    std::optional<double> product() {
        auto value = factor();
        while (value) {
            const bool multiplies = accept('*');
            if (!multiplies && !accept('/')) break;
            const auto operand = factor();
            // Minus zero equals zero, so 1/-0 ends here too.
            if (!operand || (!multiplies && *operand == 0)) return std::nullopt;
            value = finite(multiplies ? *value * *operand : *value / *operand);
        }
        return value;
    }

    std::optional<double> factor() {
        bool isNegative = false;
        // A loop, so that thousands of signs in a row take no stack. In 2--3 the sum takes the
        // first minus and this loop the second: 2 - (-3) = 5.
        for (;;) {
            if (accept('-'))
                isNegative = !isNegative;
            else if (!accept('+'))
                break;
        }
        const auto value = accept('(') ? enclosedSum() : number();
        return value && isNegative ? -*value : value;
    }

    std::optional<double> enclosedSum() {
        // Each level costs stack, so the 65th open parenthesis is refused.
        if (depth == maximumDepth) return std::nullopt;
        ++depth;
        const auto value = sum();
        --depth;
        return accept(')') ? value : std::nullopt;
    }

    void skipDigits(bool andPoints) {
        while (next != end && ((*next >= '0' && *next <= '9') || (andPoints && *next == '.')))
            ++next;
    }

    std::optional<double> number() {
        const char* start = next;
        // Takes too many points as well; in 1.2.3 strtod_l then stops at the second one, and the
        // check of where it stopped refuses the number.
        skipDigits(true);
        if (next == start) return std::nullopt;
        if (next != end && (*next == 'e' || *next == 'E')) {
            ++next;
            if (next != end && (*next == '+' || *next == '-')) ++next;
            skipDigits(false);
        }
        // Unlike from_chars, this takes numbers too small for a double as zero.
        static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
        const std::string digits(start, next);
        char* stop;
        const double value = strtod_l(digits.c_str(), &stop, plain);
        return *stop == '\0' ? finite(value) : std::nullopt;
    }

    const char* next;
    const char* const end;
    int depth = 0;
};

// The bounds of 64-bit integers as doubles; the upper one is the first beyond them.
constexpr double leastInteger = -0x1p63, beyondIntegers = 0x1p63;

}  // namespace

std::optional<double> parse(std::string_view text) {
    if (text.empty() || text.size() > maximumBytes) return std::nullopt;
    std::string plain(text);
    replaceAll(plain, "−", '-');
    replaceAll(plain, "×", '*');
    replaceAll(plain, "÷", '/');
    return Parser(plain).parse();
}

std::optional<double> evaluate(std::string_view text) {
    return parse(text);
}

std::optional<double> evaluate(std::string_view text, ClosedRange<double> clampingTo) {
    const auto value = parse(text);
    if (!value) return std::nullopt;
    return clampingTo.clamp(*value);
}

std::optional<std::int64_t> integer(std::string_view text) {
    const auto value = parse(text);
    if (!value || *value != std::trunc(*value)) return std::nullopt;
    // Converting a double outside the range of the integer is undefined, so the bounds are tested
    // before the cast.
    if (*value < leastInteger || *value >= beyondIntegers) return std::nullopt;
    return static_cast<std::int64_t>(*value);
}

std::optional<std::int64_t> integer(std::string_view text, ClosedRange<std::int64_t> clampingTo) {
    const auto value = parse(text);
    if (!value || *value != std::trunc(*value)) return std::nullopt;
    // Too far out for the cast, but the answer is known: 1e19 clamped to 0 to 100 is 100.
    if (*value < leastInteger) return clampingTo.lower;
    if (*value >= beyondIntegers) return clampingTo.upper;
    return clampingTo.clamp(static_cast<std::int64_t>(*value));
}

}  // namespace zerafin::NumericExpression
