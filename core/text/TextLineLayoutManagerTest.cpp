/*
 * Draws one letter twice with the same manager, filled in red and then as blue outlines, and tells
 * the two ways apart by counting coloured pixels.
 */
#include "core/text/TextLineLayoutManager.h"

#include <gtest/gtest.h>

#include "platform/draw/TestPictures.h"

namespace zerafin {

TEST(TextLineLayoutManager, drawsLettersOrTheirOutlines) {
    TextLineLayoutManager manager;
    manager.outlinedText = NativeText::placed(
        {0, 0}, {{.text = "H", .font = {.family = "Liberation Sans", .size = 80}}}, true);
    manager.outlineColor = {ColorSpace::sRGB(), {0, 0, 1}};
    // How many pixels are red, and how many blue.
    const auto draw = [&] {
        const Image image = pictureOf(80, 100, 1, [&](DrawingContext& context) {
            context.translate(0, 100);
            context.scale(1, -1);
            manager.draw(context, {ColorSpace::sRGB(), {1, 0, 0}});
        });
        int red = 0, blue = 0;
        for (std::size_t i = 0; i < image.byteCount(); i += 4) {
            const auto* pixel = &image.pixels()[i];
            // Pixels with equal red and blue, such as white, black or clear ones, count for
            // neither.
            red += pixel[0] > pixel[2], blue += pixel[2] > pixel[0];
        }
        return std::pair(red, blue);
    };
    const auto [red, noBlue] = draw();
    manager.showsOutlines = true;
    const auto [noRed, blue] = draw();
    EXPECT_EQ(std::pair(noRed, noBlue), std::pair(0, 0));
    EXPECT_GT(blue, 0);
    // The filled strokes of the letter cover more pixels than the thin lines around them.
    EXPECT_GT(red, blue);
}

}  // namespace zerafin
