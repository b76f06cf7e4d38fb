/*
 * Compares painted planes, pixel by pixel, with the conversion of single colours, which serves as
 * the reference. The cases reach each way of painting: perceptual, added RGB, a single row and the
 * profile table, in both targets. A second test covers the limits of what is accepted and a
 * picture one pixel wide.
 */
#include "core/color/ColorPlaneRaster.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

namespace zerafin {

namespace {

using Space = SourceColor::Space;

// Counts y from the bottom, like the vertical range, while the image stores its top row first.
std::array<int, 4> pixel(const Image& image, int x, int yFromBottom) {
    const auto* bytes =
        &image.pixels()[((image.height() - 1 - yFromBottom) * image.width() + x) * 4];
    return {bytes[0], bytes[1], bytes[2], bytes[3]};
}

}  // namespace

TEST(ColorPlaneRaster, agreesWithTheConversionOfSingleColors) {
    const auto& cmyk = SourceColor::defaultCMYKProfile();
    // The ranges include hues of several turns, one that runs backwards, values beyond 0 to 1 and
    // one component on both axes. The larger CMYK picture exceeds 257 points a side and so is
    // interpolated, hence its wider tolerance.
    const struct {
        SourceColor color;
        int horizontal, vertical;
        ClosedRange<double> horizontalRange, verticalRange;
        int width = 37, height = 23;
        double tolerance = 1e-3;  // of the value before it is rounded
    } cases[] = {
        {{Space::oklch, {0.7, 0.1, 30}, 0.5}, 2, 1, {-720, 720}, {0, 0.4}},
        {{Space::oklch, {0.7, 0.1, 264}}, 1, 0, {0, 4}, {0, 1}},
        {{Space::lab, {60, 0, 0}}, 1, 2, {-150, 150}, {-150, 150}},
        {{Space::sRGB, {0, 0.5, 0}}, 0, 2, {0, 1}, {1, 0.25}},
        {{Space::displayP3, {0, 0.5, 0}}, 1, 0, {0, 1}, {0, 1}},
        {{Space::extendedSRGB, {0.5, 0.5, 0.5}}, 0, 1, {-0.5, 2}, {-0.5, 2}},
        {{Space::gray, {0.5}}, 0, 0, {0, 1}, {0, 0}},
        {{Space::iccCMYK, {0, 0.2, 0, 0.1}, 1, {}, cmyk}, 0, 3, {0, 1}, {0, 1}},
        {{Space::iccCMYK, {0, 0.2, 0, 0.1}, 1, {}, cmyk}, 1, 2, {0, 1}, {0, 1}, 611, 409, 0.05},
    };
    for (const auto& c : cases)
        for (const Space target : {Space::sRGB, Space::displayP3}) {
            // Names the space and target of a failure.
            SCOPED_TRACE(std::string(title(c.color.space)) + " in " + std::string(title(target)));
            const auto image =
                ColorPlaneRaster::image(c.color, c.horizontal, c.vertical, c.horizontalRange,
                                        c.verticalRange, target, c.width, c.height);
            ASSERT_TRUE(image);
            // Both ends are included. The smallest count here is 23, so the divisor isn't 0.
            const auto at = [](auto range, int i, int count) {
                return range.lower + i * ((range.upper - range.lower) / (count - 1));
            };
            double greatest = 0;
            for (int y = 0; y < c.height; ++y)
                for (int x = 0; x < c.width; ++x) {
                    auto color = c.color;
                    // Horizontal comes second and wins, which the gray case needs: both its axes
                    // are component 0.
                    color.components[c.vertical] = at(c.verticalRange, y, c.height);
                    color.components[c.horizontal] = at(c.horizontalRange, x, c.width);
                    const auto expected = color.converted(target);
                    ASSERT_TRUE(expected);
                    const auto shown = pixel(*image, x, y);
                    // Opaque even for the first case, whose source has an alpha of 0.5.
                    EXPECT_EQ(shown[3], 255);
                    for (int i = 0; i < 3; ++i)
                        greatest =
                            std::max(greatest, std::abs(shown[i] - expected->components[i] * 255));
                }
            // Rounding to a byte may shift a value by 0.5; the tolerance is what the painting may
            // add.
            EXPECT_LE(greatest, 0.5 + c.tolerance);
        }
}

TEST(ColorPlaneRaster, refusesWhatItCannotShow) {
    const SourceColor color{Space::oklch, {0.7, 0.1, 30}};
    // The vertical axis is always lightness from 0 to 1, so a refusal comes from the arguments.
    const auto isMade = [&](int index, ClosedRange<double> range, Space target, int width,
                            int height) {
        return ColorPlaneRaster::image(color, index, 0, range, {0, 1}, target, width, height)
            .has_value();
    };
    // 1024 is the longest side allowed and 4 the highest chroma; the next lines go past these
    // limits.
    EXPECT_TRUE(isMade(1, {0, 4}, Space::sRGB, 1024, 1));
    EXPECT_FALSE(isMade(1, {0, 5}, Space::sRGB, 8, 8));
    // NaN lies in no range.
    EXPECT_FALSE(isMade(1, {0, std::numeric_limits<double>::quiet_NaN()}, Space::sRGB, 8, 8));
    // OKLCH has components 0 to 2.
    EXPECT_FALSE(isMade(3, {0, 1}, Space::sRGB, 8, 8));
    EXPECT_FALSE(isMade(1, {0, 1}, Space::extendedSRGB, 8, 8));
    EXPECT_FALSE(isMade(1, {0, 1}, Space::sRGB, 1025, 8));
    EXPECT_FALSE(isMade(1, {0, 1}, Space::sRGB, 8, 0));

    // A single column shows the lower end.
    const auto column = ColorPlaneRaster::image(SourceColor::rgb(0, 0, 0), 0, 0, {0.2, 0.8}, {0, 1},
                                                Space::sRGB, 1, 2);
    // 0.2 × 255 is 51; the middle of the range would give 128. The vertical range has no effect,
    // as both axes are red.
    EXPECT_EQ(pixel(*column, 0, 1), (std::array{51, 0, 0, 255}));
}

}  // namespace zerafin
