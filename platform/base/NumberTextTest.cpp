/*
 * Checks both layouts on each side of the limits where the exponent takes over, 0.0001 and 1e16,
 * and fixedText on one rounding case.
 */
#include "platform/base/NumberText.h"

#include <gtest/gtest.h>

namespace zerafin {

TEST(NumberText, isShortestWithItsOwnLayout) {
    const struct {
        double value;
        const char* text;
        const char* shortText;
    } cases[] = {
        {612, "612.0", "612"},
        {0.1, "0.1", "0.1"},
        {100000, "100000.0", "100000"},
        {0.0001, "0.0001", "0.0001"},
        {0.00001, "1e-05", "1e-05"},
        {1e16, "1e+16", "1e+16"},
        {-123.456, "-123.456", "-123.456"},
        {1e15, "1000000000000000.0", "1000000000000000"},
        {0, "0.0", "0"},
        {1.0 / 3, "0.3333333333333333", "0.3333333333333333"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(numberText(c.value), c.text);
        EXPECT_EQ(shortNumberText(c.value), c.shortText);
    }
    // The double nearest to 2.0005 lies just above it, so this rounds up and is no tie.
    EXPECT_EQ(fixedText(2.0005, 3), "2.001");
}

}  // namespace zerafin
