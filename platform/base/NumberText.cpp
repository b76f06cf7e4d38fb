/*
 * Takes the shortest digits that to_chars finds in scientific form and sets the point itself, so
 * that the choice between plain digits and an exponent follows its own limits; fixedText leaves
 * the layout to to_chars.
 */
#include "platform/base/NumberText.h"

#include <charconv>
#include <cmath>
#include <string_view>

namespace zerafin {

namespace {

std::string layOut(double value, std::string_view wholeSuffix) {
    if (std::isnan(value)) return "nan";
    if (std::isinf(value)) return value < 0 ? "-inf" : "inf";
    if (value == 0) return (std::signbit(value) ? "-0" : "0") + std::string(wholeSuffix);

    char buffer[32];
    const auto end =
        std::to_chars(buffer, buffer + sizeof buffer, value, std::chars_format::scientific).ptr;
    std::string_view text(buffer, end - buffer);
    std::string result;
    if (text.front() == '-') {
        result = "-";
        text.remove_prefix(1);
    }
    const auto e = text.find('e');
    int exponent = 0;
    const char* digits = text.data() + e + 1;
    // from_chars accepts a minus but no plus.
    std::from_chars(*digits == '+' ? digits + 1 : digits, end, exponent);
    if (exponent < -4 || exponent >= 16) return result.append(text);

    // -123.456 arrives here as "1.23456e+02": the digits are 123456, the exponent is 2, and the
    // point goes after 2 + 1 of them.
    std::string significant(1, text[0]);
    if (e > 2) significant.append(text.substr(2, e - 2));
    const int count = static_cast<int>(significant.size());
    // 0.0001 has the exponent -4: three zeros after the point, then the 1.
    if (exponent < 0) return result.append("0.").append(-exponent - 1, '0').append(significant);
    if (exponent >= count - 1)
        return result.append(significant).append(exponent - count + 1, '0').append(wholeSuffix);
    return result.append(significant, 0, exponent + 1)
        .append(".")
        .append(significant, exponent + 1);
}

}  // namespace

std::string numberText(double value) {
    return layOut(value, ".0");
}

std::string shortNumberText(double value) {
    return layOut(value, "");
}

std::string fixedText(double value, int decimals) {
    // 309 digits, a sign and a point leave room for 89 decimals at the largest values.
    char buffer[400];
    const auto end =
        std::to_chars(buffer, buffer + sizeof buffer, value, std::chars_format::fixed, decimals)
            .ptr;
    return std::string(buffer, end);
}

}  // namespace zerafin
