/*
 * Pins down how the levels for snapping sizes follow from a base and a ratio, how the nearest one
 * is picked, and how the settings are read and written as JSON. Several expected numbers rest on
 * the default settings, so they change with those defaults. The JSON tests start from
 * SnapSettings::unsnapped or from text with keys left out, and compare whole values.
 */
#include "core/snapping/SnapSettings.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>

#include "platform/base/Text.h"

namespace zerafin {

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

std::vector<double> first(const std::vector<double>& list, std::size_t count) {
    return {list.begin(), list.begin() + count};
}

}  // namespace

TEST(ScaleSnapSettings, levelsAreWholeSteps) {
    const auto usual = ScaleSnapSettings{}.levels();
    EXPECT_EQ(usual.size(), 58u);
    EXPECT_THAT(first(usual, 16),
                ElementsAre(1, 2, 3, 5, 8, 12, 20, 32, 52, 84, 136, 219, 355, 574, 929, 1503));
    EXPECT_THAT(first(SnapSettings::unsnapped.scale.levels(), 6), ElementsAre(1, 2, 3, 4, 7, 11));

    const auto levels = [](double base, double ratio) {
        return ScaleSnapSettings{true, base, ratio}.levels();
    };
    EXPECT_THAT(levels(32, 1e12), ElementsAre(32));
    EXPECT_THAT(levels(1e12, 1e12), ElementsAre(1, 1e12));
    // Halved 40 times, 1e12 is about 0.9 and rounds to 1; once more and it would round to 0. With
    // 1e12 itself that makes 41 levels.
    EXPECT_EQ(levels(1e12, 2).size(), 41u);
    EXPECT_EQ(levels(32, 1.0001).size(), 28u);
    for (const auto& [base, ratio] : {std::pair{32.0, 1.0},
                                      {32.0, 1.1e12},
                                      {0.0, 2.0},
                                      {-1.0, 2.0},
                                      {1.1e12, 2.0},
                                      {double(NAN), 2.0},
                                      {32.0, double(NAN)}})
        EXPECT_FALSE((ScaleSnapSettings{true, base, ratio}.isValid())) << base << " " << ratio;
}

TEST(ScaleSnapSettings, findsTheNearestLevel) {
    const struct {
        double size;
        std::optional<double> parity;
        double nearest;
    } cases[] = {
        {50, {}, 52}, {50, 0, 52}, {50, 1, 51}, {17, {}, 20}, {1000, {}, 929},
        {0.2, {}, 1}, {0.2, 0, 2}, {0.2, 1, 1}, {26, {}, 20}, {26, 1, 31},
    };
    // 26 lies 6 away from both 20 and 32, and the lower level is expected. With parity 1 the
    // answer is 31, which is odd and 5 away.
    for (const auto& c : cases)
        EXPECT_EQ(ScaleSnapSettings{}.nearest(c.size, c.parity), c.nearest) << c.size;
    EXPECT_EQ((ScaleSnapSettings{true, 0, 2}.nearest(17.5, 0)), 17.5);
}

TEST(SnapSettings, kindsReachTheirSwitches) {
    for (const auto& [kind, text] : snapKindTexts) {
        // A fresh copy for each kind, so that an attraction found below can only come from the one
        // switch just set.
        auto settings = SnapSettings::unsnapped;
        EXPECT_FALSE(settings.hasAttraction());
        settings[kind] = true;
        EXPECT_TRUE(settings.hasAttraction()) << text;
        EXPECT_THAT(json::write(settings), HasSubstr(asciiLowercased(text) + "\":true")) << text;
    }
}

TEST(SnapSettings, olderDocumentsLackSwitches) {
    EXPECT_EQ(json::read<SnapSettings>(json::write(SnapSettings::unsnapped)),
              SnapSettings::unsnapped);

    const std::string start = R"({"point":true,"edge":true,"guide":true,)",
                      scale = R"("scale":{"enabled":true,"base":32,"ratio":2})";
    const SnapSettings old{.smart = false, .glyph = false, .scale = {.ratio = 2}};
    EXPECT_EQ(json::read<SnapSettings>(start + R"("grid":true,)" + scale + "}"), old);
    EXPECT_EQ(json::read<SnapSettings>(start + R"("grid":true,"glyph":null,)" + scale + "}"), old);
    // A null counts as a missing switch for glyph above, but is refused for pixel. Neither grid
    // nor scale may be missing, and a switch must not be a number.
    for (const std::string& rest :
         {scale, std::string(R"("grid":true)"), R"("grid":true,"pixel":null,)" + scale,
          R"("grid":true,"smart":1,)" + scale, R"("grid":true,"glyph":1,)" + scale})
        EXPECT_THROW(json::read<SnapSettings>(start + rest + "}"), json::DecodingError) << rest;
}

}  // namespace zerafin
