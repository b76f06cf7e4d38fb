#include "platform/base/UUID.h"

#include <gtest/gtest.h>

namespace zerafin {

TEST(UUID, readsBothCasesAndWritesUpper) {
    const auto id = UUID::parse("0123abcd-4567-89ef-ABCD-0123456789ab");
    ASSERT_TRUE(id);
    EXPECT_EQ(id->string(), "0123ABCD-4567-89EF-ABCD-0123456789AB");
    EXPECT_FALSE(UUID::parse("0123abcd-4567-89ef-ABCD-0123456789a"));
    EXPECT_FALSE(UUID::parse("0123abcd+4567-89ef-ABCD-0123456789ab"));
    EXPECT_NE(UUID::random(), UUID::random());
}

TEST(UUID, isOrderedByItsText) {
    for (int i = 0; i < 1000; ++i) {
        const UUID a = UUID::random(), b = UUID::random();
        EXPECT_EQ(a < b, a.string() < b.string());
        EXPECT_EQ(a == b, a.string() == b.string());
    }
}

}  // namespace zerafin
