/*
 * Tries the parser on both sides of its limits, with what it must compute and what it must refuse,
 * and then how the whole-number and clamping forms treat its result.
 */
#include "platform/base/NumericExpression.h"

#include <gtest/gtest.h>

#include <cmath>
#include <string>

namespace zerafin {

namespace {

std::string repeated(std::string_view text, int count) {
    std::string result;
    for (int i = 0; i < count; ++i) result += text;
    return result;
}

std::string nested(int depth) {
    return repeated("(", depth) + "1" + repeated(")", depth);
}

}  // namespace

// 64 parentheses are the deepest allowed. 1365 minus signs of three bytes and one digit make 4096
// bytes, the longest allowed, and their odd number leaves -1.
TEST(NumericExpression, computesWhatPeopleType) {
    const std::pair<std::string, double> cases[] = {
        {"2+3*4", 14},   {"(2+3)*4", 20},    {"8/2/2", 2},
        {"2-3-4", -5},   {"-2*3", -6},       {"2*-3", -6},
        {"2--3", 5},     {"-+-5", 5},        {" -\t( 1 + 2 ) \n", -3},
        {"10 ÷ 4", 2.5}, {"100 − 20×2", 60}, {".5", 0.5},
        {"5.", 5},       {"1e−2", 0.01},     {"1E+2", 100},
        {"1e-400", 0},   {nested(64), 1},    {repeated("−", 1365) + "1", -1},
    };
    for (const auto& [text, value] : cases)
        EXPECT_EQ(NumericExpression::parse(text), value) << text;
    // -0 and 0 compare equal, so only the sign bit tells them apart.
    EXPECT_TRUE(std::signbit(*NumericExpression::parse("-0")));
}

// One parenthesis or one byte more than the limits allow fails here. The explicit length keeps the
// null byte in the text, and the last case is a minus sign cut off after two of its three bytes.
TEST(NumericExpression, refusesEverythingElse) {
    const std::string cases[] = {
        "",
        "  ",
        "1/0",
        "1/(2-2)",
        "1/-0",
        "1e308*10",
        "1e308+1e308",
        "1e400",
        "1.2.3",
        ".",
        "1e",
        "1e+",
        "0x10",
        "inf",
        "nan",
        "1,5",
        "1 000",
        "2 3",
        "2*",
        "*2",
        "2**3",
        "()",
        "(1",
        "1)",
        "- ",
        "1 e5",
        nested(65),
        repeated("−", 1365) + "10",
        std::string("1\0", 2),
        "\xE2\x88",
    };
    for (const auto& text : cases) EXPECT_EQ(NumericExpression::parse(text), std::nullopt) << text;
}

TEST(NumericExpression, keepsToARangeAndToWholeNumbers) {
    EXPECT_EQ(NumericExpression::evaluate("150", {0, 100}), 100);
    EXPECT_EQ(NumericExpression::evaluate("-0.5", {0, 100}), 0);
    EXPECT_EQ(NumericExpression::evaluate("1+", {0, 100}), std::nullopt);

    EXPECT_EQ(NumericExpression::integer("4/2"), 2);
    EXPECT_EQ(NumericExpression::integer("-9223372036854775808"), INT64_MIN);
    for (const char* text : {"2.5", "5/2", "1e19", "9223372036854775808", "x"})
        EXPECT_EQ(NumericExpression::integer(text), std::nullopt) << text;

    // Values beyond 64 bits still clamp to the nearer bound, but a fraction is refused before the
    // range is looked at.
    const std::pair<const char*, std::optional<std::int64_t>> clamped[] = {
        {"150", 100}, {"-3", 0}, {"1e19", 100}, {"-1e19", 0}, {"42", 42}, {"2.5", std::nullopt},
    };
    for (const auto& [text, value] : clamped)
        EXPECT_EQ(NumericExpression::integer(text, {0, 100}), value) << text;
}

}  // namespace zerafin
