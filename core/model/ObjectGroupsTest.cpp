#include "core/model/ObjectGroups.h"

#include <gmock/gmock.h>

#include "core/base/NativeDocumentError.h"
#include "core/model/TestObjects.h"

namespace zerafin {

namespace {

using namespace test;

DrawingObjects grouped(std::initializer_list<std::vector<int>> paths) {
    DrawingObjects objects;
    for (const auto& path : paths) {
        DrawingObject object = rectangle(static_cast<int>(objects.size()) + 1, {0, 0, 10, 10});
        for (const int group : path) object.groupPath.push_back(id(group));
        objects.push_back(object);
    }
    return objects;
}

}  // namespace

TEST(ObjectGroups, nestTheSameWayEverywhere) {
    const struct {
        const char* name;
        DrawingObjects objects;
        bool valid;
    } cases[] = {
        {"two levels", grouped({{51, 50}, {50}, {52, 50}, {}}), true},
        {"within itself", grouped({{50, 50}}), false},
        {"in a circle", grouped({{50, 51, 50}}), false},
        {"in two groups", grouped({{51, 50}, {51, 52}}), false},
        {"in a group here and in none there", grouped({{51, 50}, {51}}), false},
        {"with the id of something else", grouped({{60}}), false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        if (c.valid)
            EXPECT_NO_THROW(validateGroupPaths(c.objects, {id(60)}));
        else
            EXPECT_THROW(validateGroupPaths(c.objects, {id(60)}), NativeDocumentError);
    }
    const auto plain = grouped({{51, 50}, {}});
    EXPECT_TRUE(normalizedGroupPaths(plain).sharesStorage(plain));
    EXPECT_EQ(normalizedGroupPaths(grouped({{50, 51, 50}}))[0].groupPath.size(), 2u);
}

TEST(ObjectGroups, copiesFormGroupsAndLinksOfTheirOwn) {
    DrawingObjects objects = grouped({{51, 50}, {50}, {}});
    objects.edit(1).concentricOuterID = id(1);
    objects.edit(2).concentricOuterID = id(99);
    objects.edit(2).transform.tx = 4;
    objects.edit(0).circularRepeat.emplace();

    const auto copies = remapConcentricLinks(objects, {10, 10});
    ASSERT_EQ(copies.size(), 3u);
    EXPECT_EQ(copies[0].groupPath[1], copies[1].groupPath[0]);
    EXPECT_NE(copies[1].groupPath[0], id(50));
    EXPECT_EQ(copies[1].concentricOuterID, copies[0].id);
    EXPECT_EQ(copies[2].concentricOuterID, std::nullopt);
    EXPECT_FALSE(copies[0].circularRepeat);
    EXPECT_EQ(copies[0].geometry.bounds(), (Rect{10, 10, 10, 10}));
    EXPECT_EQ(copies[2].transform.tx, 14);
    EXPECT_EQ(remapConcentricLinks(objects, {0.5, 0})[0].transform.tx, 0.5);
}

}  // namespace zerafin
