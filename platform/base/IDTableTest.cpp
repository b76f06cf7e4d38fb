/*
 * Runs the table beside a std::map on the same ids and expects the same answers throughout.
 */
#include "platform/base/IDTable.h"

#include <gtest/gtest.h>

#include <map>
#include <random>

namespace zerafin {

TEST(IDTable, holdsWhatAMapHolds) {
    std::mt19937 random(1);
    std::map<UUID, std::size_t> expected;
    IDTable table;
    EXPECT_FALSE(table.contains({}));
    for (std::uint32_t i = 0; i < 20'000; ++i) {
        UUID id;  // close to one another, the nil one included
        // At most 2 · 256 · 16 = 8,192 different ids, so many of the 20,000 insertions are
        // repeats, which must be refused and keep the first number.
        id.bytes[random() % 2 ? 0 : 15] = static_cast<std::uint8_t>(random());
        id.bytes[8] = static_cast<std::uint8_t>(random() % 16);
        EXPECT_EQ(table.insert(id, i), expected.emplace(id, i).second);
        EXPECT_EQ(table.find(id), expected.at(id));
    }
    EXPECT_EQ(table.size(), expected.size());
    for (const auto& [id, number] : expected) EXPECT_EQ(table.find(id), number);
    EXPECT_FALSE(table.contains(UUID::random()));
}

}  // namespace zerafin
