/*
 * Checks that the cached processor clock never runs backwards, changes in fewer than one of a
 * hundred calls and agrees with std::clock to 0.05 s.
 */
#include "native/ProcessLimits.h"

#include <gtest/gtest.h>

#include <ctime>

namespace zerafin {
namespace {

TEST(ProcessLimits, followTheProcessorTimeWithoutAskingTheSystemAtEachStep) {
    const double start = zi_processor_seconds();
    double last = start;
    int steps = 0, changes = 0;
    // Spins instead of sleeping, because a sleeping process uses no processor time.
    while (last < start + 0.05) {
        const double now = zi_processor_seconds();
        EXPECT_GE(now, last);
        changes += now != last;
        last = now;
        steps++;
    }
    EXPECT_LT(changes, steps / 100);
    EXPECT_NEAR(last, double(std::clock()) / CLOCKS_PER_SEC, 0.05);
}

}  // namespace
}  // namespace zerafin
