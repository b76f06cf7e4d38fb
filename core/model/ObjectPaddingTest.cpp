/*
 * Checks how insets are read and set, how they are held against a box, and which outline is left
 * as the content area of a padded rectangle. Insets are written as top, right, bottom, left, the
 * order of the members, so {4, 8, 4, 8} has 8 at both sides. For the outlines a ResolvedPaddingBox
 * is put together by hand, with its content bounds taken from contentBounds.
 */
#include "core/model/ObjectPadding.h"

#include <gtest/gtest.h>

namespace zerafin {

TEST(ObjectPadding, fieldsReadAndSetTheirInsets) {
    const ObjectPadding padding{4, 8, 4, 8};
    EXPECT_EQ(padding.value(PaddingField::all), std::nullopt);
    EXPECT_EQ(padding.value(PaddingField::horizontal), 8);
    EXPECT_EQ(padding.value(PaddingField::top), 4);
    EXPECT_EQ(ObjectPadding::uniform(4).value(PaddingField::all), 4);
    EXPECT_EQ((ObjectPadding{1, 2, 3, 4}.setting(PaddingField::vertical, 6)),
              (ObjectPadding{6, 2, 6, 4}));
    EXPECT_EQ(padding.setting(PaddingField::all, 0), ObjectPadding{});
}

TEST(ObjectPadding, mayFillItsBoxButNoMore) {
    const Rect box{0, 0, 20, 10};
    const struct {
        ObjectPadding padding;
        bool valid;
    } cases[] = {
        {{0, 10, 0, 10}, true},  {{5, 0, 5, 0}, true},    {{0, 11, 0, 10}, false},
        {{6, 0, 5, 0}, false},   {{0.5, 0, 0, 0}, false}, {{-1, 0, 0, 0}, false},
        {{NAN, 0, 0, 0}, false},
    };
    // Opposite insets add up: 10 + 10 just fills the width of 20, while 6 + 5 is more than the
    // height of 10.
    for (const auto& c : cases) EXPECT_EQ(c.padding.isValid(box), c.valid) << c.padding.top;
}

TEST(ResolvedPaddingBox, cornersShareTheirCentres) {
    const auto contentPath = [](Rect outer, double radius, ObjectPadding insets) {
        return ResolvedPaddingBox{
            outer, insets.contentBounds(outer), insets, {1, 0, 0, 1, 100, 0}, radius}
            .contentPath();
    };
    const Rect outer{0, 0, 100, 60};
    const struct {
        const char* name;
        ObjectPadding insets;
        Point inside, outside;
    } cases[] = {
        // A corner of radius 10 around (20, 20) leaves (12, 12) out and takes (13.5, 13.5) in.
        {"round", {10, 10, 10, 10}, {113.5, 13.5}, {112, 12}},
        {"square above a deep inset", {25, 10, 10, 10}, {110.1, 25.1}, {110.1, 49.9}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // The transform adds 100 to x. An inset of 25 is more than the radius of 20, so the top
        // corners are square and take local (10.1, 25.1) in; the bottom ones keep a radius of 20 -
        // 10 = 10 and leave (10.1, 49.9) out.
        const Path path = contentPath(outer, 20, c.insets);
        EXPECT_TRUE(path.contains(c.inside, FillRule::evenOdd));
        EXPECT_FALSE(path.contains(c.outside, FillRule::evenOdd));
    }
    // 50 + 50 uses up the width of 100. The path then has no width, but still tells its place: x
    // is 50 + 100 = 150.
    const Path nothing = contentPath(outer, 20, {10, 50, 10, 50});
    EXPECT_EQ(nothing.boundingBox(), (Rect{150, 10, 0, 40}));
    // Radii that fill the box make a circle.
    EXPECT_NEAR(contentPath({0, 0, 40, 40}, 20, {}).distance({120, 20}), 20, 0.01);
}

}  // namespace zerafin
