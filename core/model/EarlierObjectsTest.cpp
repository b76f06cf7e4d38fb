/*
 * Sends pairs of lists through their stored difference and expects the first list back unchanged.
 * Every case runs in both directions, so a deletion is also tested as an addition. A last check on
 * the byte count shows that unedited objects are not stored.
 */
#include "core/model/EarlierObjects.h"

#include <gtest/gtest.h>

#include "core/model/TestObjects.h"

namespace zerafin::test {
namespace {

TEST(EarlierObjects, comeBackFromTheirDifferences) {
    DrawingObjects earlier;
    for (int i = 0; i < 6; ++i) earlier.push_back(rectangle(i, {i * 10.0, 0, 5, 5}));
    const auto picked = [&](std::vector<std::size_t> positions) {
        return earlier.picking(positions);
    };
    auto edited = earlier, replaced = picked({0, 2, 3, 5});
    edited.edit(1).isLocked = true;
    edited.edit(5).isLocked = true;
    replaced.insert(1, {rectangle(9, {0, 0, 1, 1}), rectangle(8, {0, 0, 1, 1})});
    // After the insertion the list reads 0, 9, 8, 2, 3, 5, so position 3 is rectangle 2, an old
    // object that is edited next to new ones.
    replaced.edit(3).isLocked = true;

    const struct {
        const char* name;
        DrawingObjects later;
    } cases[] = {
        {"the same", earlier},
        {"edited", edited},
        {"some deleted", picked({1, 4})},
        {"added, edited and deleted", replaced},
        {"all deleted", {}},
        {"in another order", picked({2, 0, 1, 3, 5, 4})},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(EarlierObjects(earlier, c.later).restored(c.later), earlier);
        EXPECT_EQ(EarlierObjects(c.later, earlier).restored(earlier), c.later);
    }
    // Two of the six rectangles were edited, and only these are kept.
    EXPECT_EQ(EarlierObjects(earlier, edited).byteCount(), 2 * sizeof(DrawingObject));
}

}  // namespace
}  // namespace zerafin::test
