#include "platform/base/SharedList.h"

#include <gtest/gtest.h>

namespace zerafin {

TEST(SharedList, changesNeverReachACopy) {
    SharedList<int> original{1, 2, 3};
    SharedList<int> copy = original;
    EXPECT_TRUE(copy.sharesStorage(original));

    copy.edit()[0] = 9;
    EXPECT_EQ(original[0], 1);
    EXPECT_FALSE(copy == original);
    copy.edit()[0] = 1;
    EXPECT_TRUE(copy == original);
    EXPECT_TRUE(SharedList<int>() == SharedList<int>(std::vector<int>()));
}

}  // namespace zerafin
