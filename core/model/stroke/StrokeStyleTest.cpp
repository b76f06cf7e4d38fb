/*
 * Checks which weights, dashes and gaps a style accepts, with cases that start from the default
 * style.
 */
#include "core/model/stroke/StrokeStyle.h"

#include <gtest/gtest.h>

namespace zerafin {

TEST(StrokeStyle, takesWholeNumbersAndCountsUnusedDashes) {
    // The limit of 1e12 itself passes and one more fails, and a negative zero counts as zero.
    const struct {
        StrokeStyle style;
        bool valid;
    } cases[] = {
        {{}, true},
        {{.weight = 0.5}, false},
        {{.weight = 0}, false},
        {{.weight = 1e12}, true},
        {{.weight = 1e12 + 1}, false},
        {{.dash = 2.5}, false},
        {{.dash = 0, .gap = -0.0}, true},
        {{.isDashed = true, .gap = 0}, false},
        {{.gap = -1}, false},
    };
    for (const auto& c : cases)
        EXPECT_EQ(c.style.isValid(), c.valid) << c.style.weight << " " << c.style.gap;
}

}  // namespace zerafin
