/*
 * Tests how PaletteGenerator turns a base colour into a row of hues and how PaletteMatcher picks a
 * swatch from a palette. The generator cases feed a base, an interval and a count to preview and
 * compare the hues, the counts of repeated or unshowable colours and the reason of the error
 * thrown. The matcher cases build small palettes in which transparency, exact equality or a tiny
 * difference in lightness decides which index wins.
 */
#include "core/color/PaletteGenerator.h"

#include <gtest/gtest.h>

#include <cmath>

#include "core/color/PaletteMatcher.h"

namespace zerafin {

namespace {

SourceColor oklch(double lightness, double chroma, double hue) {
    return {SourceColor::Space::oklch, {lightness, chroma, hue}};
}

std::vector<double> hues(const PaletteGeneration& generation) {
    std::vector<double> result;
    for (const auto& color : generation.colors) result.push_back(color.components[2]);
    return result;
}

}  // namespace

TEST(PaletteGenerator, turnsTheHue) {
    const struct {
        double base, interval;
        std::vector<double> hues;
        int repeated;
    } cases[] = {
        {10, -30, {10, 340, 310}, 0}, {0, 120, {0, 120, 240, 0, 120, 240}, 3},
        {-0.0, 360, {0, 0, 0}, 2},    {725, 1e12, {5, 285}, 0},
        {0, -1e12, {0, 80}, 0},       {90, 0, {90}, 0},
    };
    // The hues wrap into 0 up to 360: 10 - 30 = -20 becomes 340, and 725 becomes 5. 1e12 leaves
    // 280 after whole turns, so the next hue after 5 is 285. Going back by as much from 0 gives
    // 80.
    for (const auto& c : cases) {
        SCOPED_TRACE(c.interval);
        const auto generation = PaletteGenerator::preview(oklch(0.7, 0.1, c.base), c.interval,
                                                          static_cast<int>(c.hues.size()));
        EXPECT_EQ(hues(generation), c.hues);
        // EXPECT_EQ takes -0.0 and 0 for equal, so the sign of the base -0.0 needs a check of its
        // own.
        EXPECT_FALSE(std::signbit(generation.colors[0].components[2]));
        EXPECT_EQ(generation.repeatedHueCount(), c.repeated);
    }
}

TEST(PaletteGenerator, countsColorsThatScreensCannotShow) {
    // Between the two gamuts at hue 30, within both at 210 with less chroma.
    const auto generation =
        PaletteGenerator::preview(SourceColor{SourceColor::Space::displayP3, {1, 0, 0}}, 0, 2);
    // An interval of 0 gives the base twice, and both copies count.
    EXPECT_EQ(generation.outsideSRGBCount(), 2);
    EXPECT_EQ(generation.outsideP3Count(), 0);
    // A chroma of 3 is still a valid OKLCH component, so the base is accepted although neither hue
    // fits the screen.
    EXPECT_EQ(PaletteGenerator::preview(oklch(0.7, 3, 0), 180, 2).outsideP3Count(), 2);
}

TEST(PaletteGenerator, saysWhatIsWrong) {
    using Error = PaletteGenerationError;
    const auto base = oklch(0.7, 0.1, 0);
    // The first case has a bad count and a bad interval, which pins down that the count is
    // reported first. A bad interval is refused even for a single colour.
    const struct {
        SourceColor base;
        double interval;
        int count;
        Error::Reason reason;
    } cases[] = {
        {base, INFINITY, 0, Error::invalidCount},       {base, 1, 65, Error::invalidCount},
        {base, NAN, 1, Error::invalidInterval},         {base, 2e12, 1, Error::invalidInterval},
        {oklch(2, 0, 0), 1, 1, Error::unsupportedBase},
    };
    for (const auto& c : cases) {
        try {
            PaletteGenerator::preview(c.base, c.interval, c.count);
            ADD_FAILURE() << c.reason;
        } catch (const Error& error) {
            EXPECT_EQ(error.reason(), c.reason);
        }
    }
    // 64 is the last count allowed, next to the refused 65 above.
    EXPECT_EQ(PaletteGenerator::preview(base, 5, 64).colors.size(), 64u);
}

TEST(PaletteMatcher, findsTheNearestOpaqueSwatch) {
    const auto swatch = [](SourceColor color) {
        return PaletteSwatch{UUID::random(), "A", std::move(color)};
    };
    auto clearRed = SourceColor::rgb(1, 0, 0);
    clearRed.alpha = 0.5;
    const auto red = SourceColor::rgb(1, 0, 0);
    const DocumentPalette palette{
        .name = "Mine",
        .swatches = std::vector{swatch(clearRed), swatch(SourceColor::rgb(0, 0, 1)), swatch(red),
                                swatch(red)}};

    const auto match = PaletteMatcher::nearestOpaqueSolid(red, palette);
    ASSERT_TRUE(match);
    // The half transparent red at 0 is passed over but still counts for the index, and the equal
    // red at 3 comes too late.
    EXPECT_EQ(match->index, 2);
    EXPECT_EQ(match->distance, 0);
    EXPECT_EQ(match->swatch, palette.swatches[2]);
    EXPECT_EQ(PaletteMatcher::nearestOpaqueSolid(SourceColor::rgb(0.1, 0, 0.9), palette)->index, 1);

    // A colour that isn't opaque matches nothing, not even the identical swatch at 0.
    EXPECT_FALSE(PaletteMatcher::nearestOpaqueSolid(clearRed, palette));
    EXPECT_FALSE(PaletteMatcher::nearestOpaqueSolid(
        red, {.name = "A", .swatches = std::vector{swatch(clearRed)}}));
}

// A difference that arithmetic may cause doesn't count; one that is real does.
TEST(PaletteMatcher, prefersTheEarlierOfEquals) {
    const auto palette = [](double closer) {
        const auto swatch = [](double lightness) {
            return PaletteSwatch{UUID::random(), "A", oklch(lightness, 0, 0)};
        };
        return DocumentPalette{.name = "Mine",
                               .swatches = std::vector{swatch(0.6), swatch(0.6 - closer)}};
    };
    // The distances are 0.1 and 0.1 less the argument. 1e-13 is below the matcher's threshold of
    // 1e-12, so the first swatch stays; 1e-11 is above it, so the second wins.
    EXPECT_EQ(PaletteMatcher::nearestOpaqueSolid(oklch(0.5, 0, 0), palette(1e-13))->index, 0);
    EXPECT_EQ(PaletteMatcher::nearestOpaqueSolid(oklch(0.5, 0, 0), palette(1e-11))->index, 1);
}

}  // namespace zerafin
