#include <gtest/gtest.h>

#include "core/text/NativeText.h"
#include "platform/draw/BitmapContext.h"

namespace zerafin {

// Letters take the colour, pictures its alpha only, and neither stands on its head.
TEST(NativeTextDrawing, lettersAndPicturesFillTheBounds) {
    constexpr int side = 100;
    const auto context = BitmapContext::create(side, side, ColorSpace::sRGB());
    context->concatenate({1, 0, 0, -1, 0, side});
    const auto draw = [&](const char* characters, const Rect& bounds) {
        NativeText{bounds, {TextRun{characters, {"Helvetica", "Helvetica", 0, 32}, {}}}}.draw(
            *context, {ColorSpace::sRGB(), {1, 0, 0}, 0.5});
    };
    draw("L", {0, 0, 50, side});
    draw("🇩🇪", {50, 0, 50, side});

    const auto pixels = context->floatPixels();
    const auto pixel = [&](int x, int y) { return &pixels[4 * (y * side + x)]; };
    const auto expect = [&](int x, int y, float red, float green, float blue, float alpha) {
        const float expected[] = {red, green, blue, alpha};
        for (int i = 0; i < 4; ++i)
            EXPECT_NEAR(pixel(x, y)[i], expected[i], 0.08) << x << "," << y << " " << i;
    };
    expect(9, 40, 0.5, 0, 0, 0.5);          // the stem
    expect(35, 40, 0, 0, 0, 0);             // beside it
    expect(35, 77, 0.5, 0, 0, 0.5);         // the foot
    expect(75, 30, 0.05, 0.05, 0.05, 0.5);  // black over red over gold
    expect(75, 50, 0.45, 0, 0, 0.5);
    expect(75, 70, 0.5, 0.4, 0, 0.5);
}

}  // namespace zerafin
