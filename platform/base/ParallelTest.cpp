/*
 * Checks that each index is worked on exactly once and that a failure reaches the caller.
 */
#include "platform/base/Parallel.h"

#include <gtest/gtest.h>

#include <atomic>
#include <stdexcept>
#include <vector>

namespace zerafin {
namespace {

TEST(Parallel, doesEverythingOnce) {
    // No index at all, too few for a second thread, and enough for several.
    for (const std::size_t count : {0, 1, 1000}) {
        std::vector<std::atomic<int>> calls(count);
        inParallel(count, 10, [&](std::size_t i) { calls[i]++; });
        for (const auto& number : calls) EXPECT_EQ(number, 1);
    }
}

TEST(Parallel, reportsFailures) {
    const auto fail = [](std::size_t i) {
        if (i == 500) throw std::runtime_error("");
    };
    EXPECT_THROW(inParallel(1000, 10, fail), std::runtime_error);
}

}  // namespace
}  // namespace zerafin
