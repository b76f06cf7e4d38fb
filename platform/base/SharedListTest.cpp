/*
 * Checks that copies of both list types behave as separate values while sharing as much as they
 * can. One test watches storage, the other counts how often a record's copy constructor runs.
 */
#include "platform/base/SharedList.h"

#include <gtest/gtest.h>

#include "platform/base/RecordList.h"

namespace zerafin {

TEST(SharedList, changesNeverReachACopy) {
    SharedList<int> original{1, 2, 3};
    SharedList<int> copy = original;
    EXPECT_TRUE(copy.sharesStorage(original));

    copy.edit()[0] = 9;
    EXPECT_EQ(original[0], 1);
    EXPECT_FALSE(copy == original);
    // The storages stay separate after the first edit, so this equality is found by comparing
    // elements.
    copy.edit()[0] = 1;
    EXPECT_TRUE(copy == original);
    EXPECT_TRUE(SharedList<int>() == SharedList<int>(std::vector<int>()));
}

TEST(RecordList, copiesOnlyTheRecordThatChanges) {
    static int copies;
    struct Record {
        int value = 0;
        Record(int value) : value(value) {}
        Record(const Record& other) : value(other.value) { ++copies; }
        Record(Record&&) = default;
        bool operator==(const Record& other) const { return value == other.value; }
    };
    RecordList<Record> original;
    for (int i = 0; i < 100; ++i) original.push_back(i);

    copies = 0;
    auto edited = original;
    edited.edit(7).value = -1;
    edited.edit(7).value = -2;
    // The first edit finds the record shared and copies it; the second finds a sole owner and
    // changes it in place.
    EXPECT_EQ(copies, 1);
    EXPECT_EQ(original[7].value, 7);
    EXPECT_FALSE(edited == original);
    EXPECT_TRUE(edited.sharesRecord(8, original, 8));

    // Positions 0 to 3 now hold records 0, 9, 8 and 1.
    edited.insert(1, edited.picking(std::vector<std::size_t>{9, 8}));
    EXPECT_EQ(edited.size(), 102u);
    EXPECT_EQ(edited[2].value, 8);
    const auto even = original.filtered([](const Record& record) { return record.value % 2 == 0; });
    EXPECT_EQ(even.size(), 50u);
    EXPECT_EQ((even.end() - 1)->value, 98);
    EXPECT_EQ(copies, 1);
}

}  // namespace zerafin
