/*
 * Tests the text form, the order and the randomness of ids, the last also across a real fork,
 * where a child could repeat its parent.
 */
#include "platform/base/UUID.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

namespace zerafin {

TEST(UUID, readsBothCasesAndWritesUpper) {
    const auto id = UUID::parse("0123abcd-4567-89ef-ABCD-0123456789ab");
    ASSERT_TRUE(id);
    EXPECT_EQ(id->string(), "0123ABCD-4567-89EF-ABCD-0123456789AB");
    EXPECT_FALSE(UUID::parse("0123abcd-4567-89ef-ABCD-0123456789a"));
    EXPECT_FALSE(UUID::parse("0123abcd+4567-89ef-ABCD-0123456789ab"));
    EXPECT_NE(UUID::random(), UUID::random());
}

TEST(UUID, doesNotRepeatInAForkedChild) {
    UUID::random();  // from here on, the child has a copy of the generator
    int ends[2];
    ASSERT_EQ(::pipe(ends), 0);
    const pid_t child = ::fork();
    const UUID id = UUID::random();
    // Parent and child both draw an id after the fork; the child sends its own through the pipe.
    // It leaves by _exit so that it does not run the remaining tests.
    if (child == 0) ::_exit(::write(ends[1], &id, sizeof id) == sizeof id ? 0 : 1);

    UUID childID;
    ::close(ends[1]);
    EXPECT_EQ(::read(ends[0], &childID, sizeof childID), ssize_t(sizeof childID));
    ::close(ends[0]);
    ::waitpid(child, nullptr, 0);
    EXPECT_NE(childID, id);
}

TEST(UUID, isOrderedByItsText) {
    for (int i = 0; i < 1000; ++i) {
        const UUID a = UUID::random(), b = UUID::random();
        // Holds because '0' to '9' come before 'A' to 'F' in ASCII and the dashes stand at the
        // same places.
        EXPECT_EQ(a < b, a.string() < b.string());
        EXPECT_EQ(a == b, a.string() == b.string());
    }
}

}  // namespace zerafin
