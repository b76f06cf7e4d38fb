/*
 * Checks that a picture halved before drawing looks like the whole one, and that one decoding
 * serves several sizes. Both tests use the address of a local variable as owner and remove its
 * pictures at the end, since the cache outlives them and a later variable may get the same
 * address.
 */
#include "platform/draw/KeptPictures.h"

#include <gtest/gtest.h>

#include "platform/draw/TestPictures.h"

namespace zerafin {
namespace {

// Waves of colour up to a dark frame, of a size that can't be halved evenly.
Image waves() {
    constexpr int width = 1013, height = 619;
    std::vector<std::uint8_t> pixels;
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++) {
            const bool isFrame = std::min({x, y, width - 1 - x, height - 1 - y}) < 24;
            const auto wave = [&](double place) {
                return static_cast<std::uint8_t>(isFrame ? 30 : 150 + 100 * std::sin(place / 25));
            };
            pixels.insert(pixels.end(), {wave(x), wave(y), wave(x + y), 255});
        }
    return {width, height, ColorSpace::sRGB(), std::move(pixels)};
}

TEST(KeptPictures, lookTheSameWhenTheyAreHalved) {
    const Image whole = waves();
    const Rect place{9.3, 2.6, 123.5, 75.5};
    const auto fromUnitSquare = AffineTransform::scale(place.width, place.height)
                                    .concatenating(AffineTransform::rotation(0.1));
    const int halvings = keptPictures::halvings(whole.extent(), fromUnitSquare);
    // The whole picture has 1013 / 123.5, about 8.2, pixels for each one drawn, across and down
    // alike; the turn doesn't change that. ilogb gives 3 for it, and one less is 2.
    EXPECT_EQ(halvings, 2);  // of 8 pixels that become one, 2 are left
    const int owner = 0;
    const auto halved = keptPictures::find({&owner}, halvings, [&] { return whole; });
    EXPECT_EQ(halved->width(), 254);
    const auto shown = [&](const Image& image) {
        return pictureOf(140, 100, 1, [&](DrawingContext& context) {
            context.concatenate(AffineTransform::rotation(0.1));
            context.setInterpolation(Interpolation::high);
            context.draw(image, place);
        });
    };
    const PictureDifference difference(shown(whole), shown(*halved));
    EXPECT_LT(difference.mean, 0.3);
    EXPECT_EQ(difference.severe, 0);
    keptPictures::removeAll(&owner);
}

TEST(KeptPictures, areDecodedOnceForAllSizes) {
    const int owner = 0;
    int decodings = 0;
    const auto widthAfter = [&](int halvings) {
        return keptPictures::find({&owner}, halvings, [&] { return decodings++, waves(); })
            ->width();
    };
    EXPECT_EQ(widthAfter(2), 254);
    EXPECT_EQ(widthAfter(1), 507);
    // Starts from the picture halved twice, which the first call kept. An odd side is rounded up:
    // 1013, 507, 254, 127.
    EXPECT_EQ(widthAfter(3), 127);
    // The whole picture is still there, because the first call stored the finer ones on its way to
    // the smaller.
    EXPECT_EQ(widthAfter(0), 1013);
    EXPECT_EQ(decodings, 1);
    keptPictures::removeAll(&owner);
    EXPECT_EQ(widthAfter(1), 507);
    EXPECT_EQ(decodings, 2);
    keptPictures::removeAll(&owner);
}

}  // namespace
}  // namespace zerafin
