/*
 * Checks that averages stay exact however many rows are joined, using a picture whose red, blue
 * and alpha are constant and whose green alternates between 0 and 255. The width and height are
 * not multiples of the reductions, so smaller blocks at the edges are covered too.
 */
#include "platform/draw/ReducedImage.h"

#include <gtest/gtest.h>

namespace zerafin {
namespace {

TEST(ReducedImage, averagesAnyNumberOfPixels) {
    constexpr int width = 5, height = 1201;
    std::vector<std::uint8_t> pixels;
    for (int i = 0; i < width * height; i++)
        for (const int component : {255, i % 2 * 255, 77, 255})
            pixels.push_back(static_cast<std::uint8_t>(component));
    const Image image(width, height, ColorSpace::sRGB(), std::move(pixels));
    // Rows are summed in batches of at most 257: these take part of a batch, exactly one, one row
    // more, and four batches.
    for (const int reductionY : {2, 257, 258, 1000}) {
        SCOPED_TRACE(reductionY);
        ReducedImage reduced(image, {2, reductionY, ColorSpace::sRGB()});
        reduced.prepare(image, 0, reduced.height());
        EXPECT_EQ(reduced.width(), 3);
        EXPECT_EQ(reduced.height(), (height + reductionY - 1) / reductionY);
        for (int y = 0; y < reduced.height(); y++)
            for (int x = 0; x < reduced.width(); x++) {
                const std::uint8_t* pixel = reduced.row(y) + 4 * x;
                EXPECT_EQ(pixel[0], 255);
                // The third column is one pixel wide, so its green depends on whether the number
                // of rows is even.
                if (x < 2) {
                    EXPECT_EQ(pixel[1], 128);  // pairs of dark and light
                }
                EXPECT_EQ(pixel[2], 77);
                EXPECT_EQ(pixel[3], 255);
            }
    }
}

}  // namespace
}  // namespace zerafin
