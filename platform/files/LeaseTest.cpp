/*
 * Tests that a lease excludes a second holder until it is destroyed, and that a link in its place
 * is refused.
 */
#include "platform/files/Lease.h"

#include <gtest/gtest.h>

#include <system_error>

#include "platform/files/TestFolder.h"

namespace zerafin {

TEST(Lease, hasOneHolderEvenWithinAProcess) {
    const TestFolder folder;
    const auto file = folder.path() / "lease";
    {
        const auto lease = Lease::take(file);
        EXPECT_TRUE(lease);
        // Opens the file anew, and flock() locks belong to the open file, not to the process.
        EXPECT_FALSE(Lease::take(file));
    }
    EXPECT_TRUE(Lease::take(file));
}

TEST(Lease, followsNoLink) {
    const TestFolder folder;
    std::filesystem::create_symlink("elsewhere", folder.path() / "lease");
    EXPECT_THROW(Lease::take(folder.path() / "lease"), std::system_error);
    EXPECT_FALSE(std::filesystem::exists(folder.path() / "elsewhere"));
}

}  // namespace zerafin
