/*
 * Checks which texts Decimal accepts, the doubles they give back, and that sums are exact.
 */
#include "platform/base/Decimal.h"

#include <gtest/gtest.h>

namespace zerafin {

TEST(Decimal, keepsWhatATextSays) {
    // An empty value means that the text must be refused. What is too small for 24 decimals
    // becomes 0 instead, while anything above 1e12 is refused, even by a tenth.
    const struct {
        const char* text;
        std::optional<double> value;
    } cases[] = {
        {"0", 0},          {"-0.0", 0},
        {"+16383", 16383}, {".5", 0.5},
        {"7.", 7},         {"841.8898", 841.8898},
        {"-1.25e2", -125}, {"1E+12", 1e12},
        {"0.001e3", 1},    {"1e-24", 1e-24},
        {"1e-99999", 0},   {"1000000000000.1", {}},
        {"1e13", {}},      {"1e99999999999", {}},
        {"", {}},          {"-", {}},
        {".", {}},         {"1e", {}},
        {"1e+-2", {}},     {"0x10", {}},
        {"1,5", {}},       {"nan", {}},
        {"1 ", {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.text);
        const auto number = Decimal::parse(c.text);
        ASSERT_EQ(number.has_value(), c.value.has_value());
        if (number) {
            // Compares without a tolerance, since value() promises the nearest double.
            EXPECT_EQ(number->value(), *c.value);
        }
    }
}

TEST(Decimal, isExactWhereDoublesAreNot) {
    const auto number = [](const char* text) { return *Decimal::parse(text); };
    // In doubles this sum is 0.30000000000000004.
    EXPECT_EQ(number("0.1") + number("0.2"), number("0.3"));
    EXPECT_EQ(number("-8191.55") + number("16383.1"), number("8191.55"));
    // The limit of 1e12 holds for parsed numbers, not for results.
    EXPECT_EQ((number("1e12") - number("-1e12")).value(), 2e12);
    EXPECT_EQ(Decimal::from(841.889763779528), number("841.889763779528"));
    EXPECT_FALSE(Decimal::from(1e300));
}

}  // namespace zerafin
