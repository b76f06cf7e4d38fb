/*
 * Checks drawing by its pixels: small sheets are drawn on through the public interface and read
 * back as bytes or floats. Expected values are either worked out by hand, for blending, layers,
 * clips, pictures and gradients, or taken from a second sheet that is drawn in a simpler way and
 * must match to the last bit. The latter holds for huge shapes and for drawing in parts on several
 * threads.
 */
#include "platform/draw/BitmapContext.h"

#include <gmock/gmock.h>

#include <atomic>
#include <random>

namespace zerafin {
namespace {

using testing::ElementsAre;
using testing::FloatNear;
using testing::Pointwise;

Color rgb(double red, double green, double blue, double alpha = 1) {
    return {ColorSpace::sRGB(), {red, green, blue}, alpha};
}
std::unique_ptr<BitmapContext> sheet(int width, int height,
                                     BitmapContext::Depth depth = BitmapContext::Depth::bits8) {
    return BitmapContext::create(width, height, ColorSpace::sRGB(), depth);
}
void fill(DrawingContext& context, const Color& color, const Rect& rect) {
    context.setFillColor(color);
    context.fill(rect);
}
// Rows count from the top, while y in drawing calls counts from the bottom. Components come
// premultiplied with alpha last, so half transparent white reads 128, 128, 128, 128.
std::vector<int> pixel(const BitmapContext& context, int x, int row) {
    const Image image = context.image();
    const std::size_t size = image.colorSpace().componentCount() + 1;
    const auto at = image.pixels().subspan((std::size_t(row) * image.width() + x) * size, size);
    return {at.begin(), at.end()};
}

TEST(BitmapContext, blendsAsPDFDefines) {
    // Onto (0.8, 0.5, 0.3) with (0.6, 0.9, 0.1), both opaque.
    const struct {
        BlendMode mode;
        std::vector<float> result;
    } cases[] = {
        {BlendMode::normal, {0.6f, 0.9f, 0.1f}},
        {BlendMode::darken, {0.6f, 0.5f, 0.1f}},
        {BlendMode::multiply, {0.48f, 0.45f, 0.03f}},
        {BlendMode::colorBurn, {0.6667f, 0.4444f, 0}},
        {BlendMode::lighten, {0.8f, 0.9f, 0.3f}},
        {BlendMode::screen, {0.92f, 0.95f, 0.37f}},
        {BlendMode::colorDodge, {1, 1, 0.3333f}},
        {BlendMode::overlay, {0.84f, 0.9f, 0.06f}},
        {BlendMode::softLight, {0.8189f, 0.6657f, 0.132f}},
        {BlendMode::hardLight, {0.84f, 0.9f, 0.06f}},
        {BlendMode::difference, {0.2f, 0.4f, 0.2f}},
        {BlendMode::exclusion, {0.44f, 0.5f, 0.34f}},
        {BlendMode::hue, {0.4917f, 0.6792f, 0.1792f}},
        {BlendMode::saturation, {0.9392f, 0.4592f, 0.1392f}},
        {BlendMode::color, {0.4566f, 0.7305f, 0}},
        {BlendMode::luminosity, {0.954f, 0.654f, 0.454f}},
    };
    for (const auto depth : {BitmapContext::Depth::float32, BitmapContext::Depth::bits8}) {
        for (const auto& c : cases) {
            SCOPED_TRACE(static_cast<int>(c.mode));
            // Bytes may be off by about two steps of 1/255, from rounding the backdrop and then
            // the result. Floats are held to the four digits of the table.
            const float tolerance = depth == BitmapContext::Depth::bits8 ? 0.008f : 2e-4f;
            for (const float alpha : {1.f, 0.25f}) {
                const auto context = sheet(1, 1, depth);
                fill(*context, rgb(0.8, 0.5, 0.3), {0, 0, 1, 1});
                context->setBlendMode(c.mode);
                context->setAlpha(alpha);
                fill(*context, rgb(0.6, 0.9, 0.1), {0, 0, 1, 1});
                const float backdrop[] = {0.8f, 0.5f, 0.3f};
                std::vector<float> expected;
                // On an opaque backdrop, alpha moves the result in a straight line from backdrop
                // to full effect: multiply at 0.25 takes 0.8 to 0.8 + (0.48 - 0.8) * 0.25 = 0.72.
                for (int i = 0; i < 3; i++)
                    expected.push_back(backdrop[i] + (c.result[i] - backdrop[i]) * alpha);
                expected.push_back(1);
                EXPECT_THAT(context->floatPixels(), Pointwise(FloatNear(tolerance), expected));
            }
        }
    }
}

// With grays there is no hue or saturation to take over. So three of the modes must give back the
// black or white backdrop, and luminosity the gray painted on it. Floats and a narrow tolerance
// show even a slight tint, which bytes would round away.
TEST(BitmapContext, keepsGraysGrayInWholeColorModes) {
    for (int level = 0; level < 256; level++) {
        const double gray = level / 255.0;
        for (const double other : {0.0, 1.0}) {
            for (const auto mode :
                 {BlendMode::hue, BlendMode::saturation, BlendMode::color, BlendMode::luminosity}) {
                SCOPED_TRACE(testing::Message()
                             << level << " on " << other << ", mode " << int(mode));
                const auto context = sheet(1, 1, BitmapContext::Depth::float32);
                fill(*context, rgb(other, other, other), {0, 0, 1, 1});
                context->setBlendMode(mode);
                fill(*context, rgb(gray, gray, gray), {0, 0, 1, 1});
                const float result = mode == BlendMode::luminosity ? gray : other;
                EXPECT_THAT(context->floatPixels(),
                            Pointwise(FloatNear(1e-5f), {result, result, result, 1.f}));
            }
        }
    }
}

// The values are amounts of ink, but blending happens on what they leave of the light. For
// multiply, cyan 0.5 and 0.2 leave 0.5 * 0.8 = 0.4, which is 0.6 of ink; black 0.2 and 0.4 leave
// 0.48, thus 0.52. Darken keeps the greater amount of each ink.
TEST(BitmapContext, blendsInksAsTheLightTheyLeave) {
    const struct {
        BlendMode mode;
        std::vector<float> result;
    } cases[] = {
        {BlendMode::normal, {0.2f, 0.5f, 0, 0.4f}},
        {BlendMode::multiply, {0.6f, 0.6f, 0.4f, 0.52f}},  // the more ink, the less light
        {BlendMode::darken, {0.5f, 0.5f, 0.4f, 0.4f}},
        {BlendMode::color, {0.1758f, 0.4394f, 0, 0.2f}},  // black belongs to the backdrop here
        {BlendMode::luminosity, {0.543f, 0.243f, 0.443f, 0.4f}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(static_cast<int>(c.mode));
        const auto context =
            BitmapContext::create(1, 1, ColorSpace::genericCMYK(), BitmapContext::Depth::float32);
        fill(*context, {ColorSpace::genericCMYK(), {0.5, 0.2, 0.4, 0.2}}, {0, 0, 1, 1});
        context->setBlendMode(c.mode);
        fill(*context, {ColorSpace::genericCMYK(), {0.2, 0.5, 0, 0.4}}, {0, 0, 1, 1});
        auto expected = c.result;
        expected.push_back(1);
        EXPECT_THAT(context->floatPixels(), Pointwise(FloatNear(1e-3f), expected));
    }
}

// Clip and alpha are set before the outer layer and must act once, on its result: the first pixel
// is half covered at alpha 0.5, so 255 / 4 gives 64. In the inner layer green replaces blue in the
// third pixel and clears it in the second, where the outer layer's red shows again.
TEST(BitmapContext, drawsLayersAsOne) {
    const auto context = sheet(4, 1);
    context->clip(Path::rectangle({0.5, 0, 3.5, 1}), FillRule::nonZero);
    context->setAlpha(0.5);
    context->beginLayer();
    fill(*context, rgb(1, 0, 0), {0, 0, 3, 1});
    context->beginLayer();
    fill(*context, rgb(0, 0, 1), {1, 0, 3, 1});
    context->setBlendMode(BlendMode::sourceIn);
    fill(*context, rgb(0, 1, 0), {2, 0, 1, 1});  // stays where blue was, and clears the rest
    context->endLayer();
    context->endLayer();
    EXPECT_THAT(pixel(*context, 0, 0), ElementsAre(64, 0, 0, 64));  // half covered, not a quarter
    EXPECT_THAT(pixel(*context, 1, 0), ElementsAre(128, 0, 0, 128));
    EXPECT_THAT(pixel(*context, 2, 0), ElementsAre(0, 128, 0, 128));
    EXPECT_THAT(pixel(*context, 3, 0), ElementsAre(0, 0, 0, 0));
    // The state from before the layer is back.
    fill(*context, rgb(1, 1, 1), {3, 0, 1, 1});
    EXPECT_THAT(pixel(*context, 3, 0), ElementsAre(128, 128, 128, 128));
}

TEST(BitmapContext, clipsOverlapAndComeBackWithTheState) {
    const auto context = sheet(6, 6);
    context->save();
    context->clip(Path::rectangle({1, 1, 4, 4}), FillRule::nonZero);
    PathBuilder ring;
    ring.rectangle({0, 0, 6, 6}), ring.rectangle({2, 2, 2, 2});
    context->clip(ring.build(), FillRule::evenOdd);
    EXPECT_EQ(context->clipBoundingBox(), (Rect{1, 1, 4, 4}));
    fill(*context, rgb(0, 0, 0), {0, 0, 6, 6});
    EXPECT_EQ(pixel(*context, 1, 1)[3], 255);
    EXPECT_EQ(pixel(*context, 2, 2)[3], 0);
    EXPECT_EQ(pixel(*context, 0, 1)[3], 0);
    context->clip(Path(), FillRule::nonZero);
    EXPECT_TRUE(context->clipBoundingBox().isNull());
    context->restore();
    // The last clip left nothing to paint on, so this clears pixels only if restore() has brought
    // the full clip back. The rectangle has y from 0 to 3, the lower half: row 4 is cleared and
    // row 1 stays.
    context->setBlendMode(BlendMode::clear);
    fill(*context, rgb(0, 0, 0), {0, 0, 6, 3});
    EXPECT_EQ(pixel(*context, 1, 1)[3], 255);
    EXPECT_EQ(pixel(*context, 1, 4)[3], 0);
}

// The scan converter's numbers end at 8 million pixels; zooming into a picture goes far beyond.
TEST(BitmapContext, drawsShapesOfAnySize) {
    const auto context = sheet(40, 40), reference = sheet(40, 40);
    context->setFillColor(rgb(0, 0, 0));
    reference->setFillColor(rgb(0, 0, 0));
    // A circle so large that its rim is straight, with a hole of the same kind to the right.
    const double radius = 4e10;
    PathBuilder shape;
    shape.append(Path::ellipse({20 - 2 * radius, -radius, 2 * radius, 2 * radius}));
    context->fill(shape.build(), FillRule::evenOdd);
    reference->fill(Rect{0, 0, 20, 40});
    const Image image = context->image(), expected = reference->image();
    EXPECT_THAT(image.pixels(), testing::ElementsAreArray(expected.pixels()));
}

TEST(BitmapContext, drawsPicturesUprightAndUnchanged) {
    const Image picture(2, 2, ColorSpace::sRGB(),
                        {10, 20, 30, 255, 1, 2, 3, 4, 0, 0, 0, 0, 200, 100, 50, 200});
    // Same size, place and colour space: the bytes must pass unchanged, the translucent and the
    // empty pixel included. The two rows differ, so a picture upside down would fail.
    const auto context = sheet(2, 2);
    context->draw(picture, {0, 0, 2, 2});
    const Image same = context->image();
    EXPECT_THAT(same.pixels(), testing::ElementsAreArray(picture.pixels()));

    // Reduced, every pixel counts; enlarged, the smooth way reaches over the borders of pixels.
    std::vector<std::uint8_t> stripes;
    // Eight pixels make a row, so the columns are black and white in turn. A pixel of the small
    // sheet takes in 4 by 4 of them, half of them white, which gives 128; 255 is the alpha.
    for (int i = 0; i < 64; i++)
        stripes.insert(stripes.end(), {std::uint8_t(i % 2 ? 255 : 0), 255});
    const Image gray(8, 8, ColorSpace::genericGray(), stripes);
    const auto small = BitmapContext::create(2, 2, ColorSpace::genericGray());
    small->draw(gray, {0, 0, 2, 2});
    EXPECT_THAT(small->image().pixels(), testing::Each(testing::AnyOf(128, 255)));
    // Each column is now 10 pixels wide. Pixel 8 has its centre at 8.5, still in the black column,
    // but 0.35 of the way between the column centres at 5 and 15, and 0.35 * 255 is about 89.
    for (const auto& [quality, expected] :
         {std::pair{Interpolation::none, 0}, std::pair{Interpolation::high, 90}}) {
        const auto large = BitmapContext::create(80, 8, ColorSpace::genericGray());
        large->setInterpolation(quality);
        large->draw(gray, {0, 0, 80, 8});
        EXPECT_NEAR(pixel(*large, 8, 4)[0], expected, 20);
    }
}

TEST(BitmapContext, mixesGradientsWithoutTheirAlpha) {
    const ColorRamp ramp(ColorSpace::sRGB(),
                         {{0, {1, 0, 0}, 0}, {0.5, {1, 0, 0}, 1}, {1, {0, 0, 1}, 1}});
    const auto context = sheet(12, 1);
    // Colours are taken at pixel centres. Pixel 3 lies at (3.5 - 2) / 8 = 0.1875, so alpha is
    // 0.375 and pure red becomes 96. Pixel 7 lies at 0.6875, which is 0.375 of the way from red to
    // blue: 159 and 96.
    context->drawLinearGradient(ramp, {2, 0}, {10, 0});
    EXPECT_THAT(pixel(*context, 0, 0), ElementsAre(0, 0, 0, 0));    // beyond the start
    EXPECT_THAT(pixel(*context, 3, 0), ElementsAre(96, 0, 0, 96));  // 3/8 of the way to opaque
    EXPECT_THAT(pixel(*context, 7, 0), ElementsAre(159, 0, 96, 255));
    EXPECT_THAT(pixel(*context, 11, 0), ElementsAre(0, 0, 255, 255));

    const auto round = sheet(9, 9);
    round->drawRadialGradient(ramp, {4.5, 4.5}, 4);
    // The middle pixel's centre is the gradient's, where alpha is 0. The next two pixels are both
    // 2 away from it, in different directions. The corner lies beyond the radius and gets the last
    // colour.
    EXPECT_EQ(pixel(*round, 4, 4)[3], 0);
    EXPECT_EQ(pixel(*round, 4, 2), pixel(*round, 6, 4));
    EXPECT_THAT(pixel(*round, 0, 0), ElementsAre(0, 0, 255, 255));
}

// The sum of so many bytes takes more than 32 bits.
TEST(BitmapContext, drawsThePictureOfALargeSheetIntoOnePixel) {
    // 4200 * 4200 * 255 is 4,498,200,000, just above the 4,294,967,295 that 32 bits can hold.
    constexpr int side = 4200;
    const Image white(side, side, ColorSpace::genericGray(),
                      std::vector<std::uint8_t>(2 * side * side, 255));
    const auto context = BitmapContext::create(1, 1, ColorSpace::genericGray());
    context->draw(white, {0, 0, 1, 1});
    EXPECT_THAT(pixel(*context, 0, 0), ElementsAre(255, 255));
}

// Steep is not the same as sudden, and only an edge is softened, where it is.
TEST(BitmapContext, keepsGradientsSharpAndInPlace) {
    const auto ramp = [](std::initializer_list<std::pair<double, double>> stops) {
        std::vector<ColorRamp::Stop> grays;
        for (const auto& [location, gray] : stops) grays.push_back({location, {gray}, 1});
        return ColorRamp(ColorSpace::genericGray(), std::move(grays));
    };
    // A tenth of the ramp is one pixel, and the second value belongs to the pixel from 0.4 to 0.5.
    // An edge at 0.44 leaves 60 percent of it white, 153; a stripe from 0.42 to 0.46 fills 40
    // percent, 102. The fade within a pixel has no edge and is not averaged: the centres at 0.45
    // and 0.55 lie just outside it.
    const struct {
        const char* name;
        ColorRamp ramp;
        std::vector<int> pixels;  // of 10, from the fourth on
    } cases[] = {
        {"four pixels wide", ramp({{0, 0}, {0.3, 0}, {0.7, 1}, {1, 1}}), {32, 96, 159, 223}},
        {"within a pixel", ramp({{0, 0}, {0.46, 0}, {0.54, 1}, {1, 1}}), {0, 0, 255, 255}},
        {"an edge", ramp({{0, 0}, {0.44, 0}, {0.44, 1}, {1, 1}}), {0, 153, 255, 255}},
        {"a narrow stripe",
         ramp({{0, 0}, {0.42, 0}, {0.42, 1}, {0.46, 1}, {0.46, 0}, {1, 0}}),
         {0, 102, 0, 0}},
        {"a short fade after an edge",
         ramp({{0, 1}, {0.4, 1}, {0.4, 0}, {0.44, 1}, {1, 1}}),
         {255, 204, 255, 255}},
        {"a short fade before an edge",
         ramp({{0, 1}, {0.56, 1}, {0.6, 0}, {0.6, 1}, {1, 1}}),
         {255, 255, 204, 255}},
        {"an edge where it begins", ramp({{0.4, 0}, {0.42, 0.9}, {0.42, 1}}), {0, 208, 255, 255}},
        {"an edge where it ends", ramp({{0.55, 0}, {0.55, 0.1}, {0.6, 1}}), {0, 0, 99, 255}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto context = BitmapContext::create(10, 1, ColorSpace::genericGray());
        context->drawLinearGradient(c.ramp, {0, 0}, {10, 0});
        for (int i = 0; i < 4; i++) EXPECT_NEAR(pixel(*context, 3 + i, 0)[0], c.pixels[i], 1) << i;
    }
}

// To the last bit, whatever the parts cut through.
TEST(BitmapContext, drawsTheSameInParts) {
    constexpr int width = 500, height = 700;
    const ColorRamp ramp(ColorSpace::sRGB(), {{0, {1, 0, 0}, 1}, {1, {0, 0, 1}, 0.5}});
    const auto draw = [&](DrawingContext& context) {
        // Seeded anew in each call, because every part must repeat the very same drawing. It is
        // local, since parts run on several threads at once.
        std::mt19937 random(1);
        const auto number = [&](double low, double high) {
            return std::uniform_real_distribution(low, high)(random);
        };
        for (int i = 0; i < 600; i++) {
            const double reach = i % 50 == 0 ? 3e7 : i % 3 == 0 ? 900 : 60;
            const Point middle{number(0, width), number(0, height)};
            const auto point = [&] {
                return middle + Point{number(-reach, reach), number(-reach, reach)};
            };
            PathBuilder path;
            path.move(point());
            for (int side = 0; side < 4; side++) {
                if (i % 2)
                    path.line(point());
                else
                    path.cubic(point(), point(), point());
            }
            path.close();
            if (i % 4 == 1)  // upright contours beside slanted ones, as dashes have
                for (int side = 0; side < 6; side++) {
                    const Point corner = point();
                    path.rectangle({corner.x, corner.y, number(0, 30), number(0, 30)});
                }
            const SavedState saved(context);
            context.setFillColor(rgb(number(0, 1), number(0, 1), number(0, 1), number(0, 1)));
            context.setAntialiasing(i % 11 != 0);
            if (i % 7 == 0) context.clip(Path::ellipse({point().x, 50.3, 200, 600}), {});
            // Multiply is set before the layer begins, so it applies to the layer as a whole. The
            // layer is ended before the saved state goes, since restoring would drop its pixels.
            if (i % 5 == 0) context.setBlendMode(BlendMode::multiply), context.beginLayer();
            if (i % 13 == 0) {
                context.clip(path.build(), FillRule::evenOdd);
                context.drawLinearGradient(ramp, middle, point());
            } else {
                context.fill(path.build(), i % 4 ? FillRule::evenOdd : FillRule::nonZero);
            }
            if (i % 5 == 0) context.endLayer();
        }
    };
    const auto whole = sheet(width, height), divided = sheet(width, height);
    draw(*whole);
    std::atomic<int> parts = 0;
    // The area is larger than the sheet and gets cut to it. That leaves 350,000 pixels, enough for
    // three bands even with a single thread, so the check below holds on any machine.
    divided->drawInParts({0, 0, 1000, 1000}, [&](DrawingContext& part) { parts++, draw(part); });
    EXPECT_GT(parts, 1);
    EXPECT_TRUE(whole->image() == divided->image());

    // A part of the sheet, beside its middle.
    const Rect area{20.5, 10, 300, 120};
    // The left edge at 20.5 covers half a column, and the parts must show the same half. The area
    // starts away from the sheet's borders, so bands have to begin at its own rows.
    const auto corner = sheet(width, height), dividedCorner = sheet(width, height);
    corner->fill(area);
    dividedCorner->drawInParts(area, [&](DrawingContext& part) { part.fill(area); });
    EXPECT_TRUE(corner->image() == dividedCorner->image());
}

TEST(BitmapContext, drawsInPartsWhileSomebodyHoldsThePicture) {
    constexpr int side = 2000;
    const Rect all{0, 0, side, side};
    const auto whole = sheet(side, side), divided = sheet(side, side);
    // This picture may share its pixels with the sheet. Drawing has to part from it before the
    // threads start, and the picture must stay blank, as the last check shows.
    const Image before = divided->image();
    fill(*whole, rgb(1, 0, 0), all);
    divided->drawInParts(all, [&](DrawingContext& part) { fill(part, rgb(1, 0, 0), all); });
    EXPECT_TRUE(whole->image() == divided->image());
    EXPECT_TRUE(before == sheet(side, side)->image());
}

// An impossible sheet gives an empty pointer, not an exception: a side of 0, a negative one, one
// above 32767, and Lab, which is refused at any size.
TEST(BitmapContext, refusesImpossibleSizes) {
    EXPECT_FALSE(sheet(0, 5));
    EXPECT_FALSE(sheet(5, -1));
    EXPECT_FALSE(sheet(40'000, 1));
    EXPECT_FALSE(BitmapContext::create(5, 5, ColorSpace::lab()));
}

}  // namespace
}  // namespace zerafin
