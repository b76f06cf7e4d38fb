/*
 * Checks that drawn gradients match the sampler's colours in several colour spaces, and that the
 * ramps kept between draws stay within a memory budget. Both tests go through
 * GradientRenderer::draw(). The colours come from a generator with a fixed seed, so each run sees
 * the same ones.
 */
#include "core/render/GradientRenderer.h"

#include <gtest/gtest.h>
#include <malloc.h>

#include <random>

#include "core/color/GradientSampler.h"
#include "platform/draw/BitmapContext.h"

namespace zerafin {
namespace {

constexpr auto target = SourceColor::Space::sRGB;

GradientPaint gradient(std::initializer_list<double> locations, std::mt19937& random) {
    // The generator yields 32 bits, so the quotient stays below 1.
    const auto unit = [&] { return random() / 4294967296.0; };
    std::vector<GradientStop> stops;
    for (const double location : locations)
        // In braces, they are called in this order.
        stops.push_back(
            {UUID::random(), location, {.components = {unit(), unit(), unit()}, .alpha = unit()}});
    return GradientPaint::linear({1, 0.5}, stops);
}

// To 16 bits, although only the colours that make a difference are kept. Gradients are sampled at
// each 1024th: here the pixels have their middles at the odd ones, and the stops lie at even ones.
TEST(GradientRenderer, paintsTheSampledColors) {
    constexpr int width = 512;
    std::mt19937 random(1);
    // The second begins and ends inside the sheet and has a segment just 4 pixels wide, from 0.25
    // to 0.2578125. The third has pairs of stops at one place, which make hard edges.
    const GradientPaint gradients[] = {
        gradient({0, 1}, random),
        gradient({0.125, 0.1875, 0.25, 0.2578125, 0.5, 0.875}, random),
        gradient({0, 0.5, 0.5, 0.75, 0.75, 1}, random),
    };
    for (const ColorSpace& space :
         {ColorSpace::sRGB(), ColorSpace::displayP3(), ColorSpace::genericCMYK()})
        for (const GradientPaint& paint : gradients) {
            SCOPED_TRACE(space.name() + " " + std::to_string(paint.stops.size()));
            const auto context =
                BitmapContext::create(width, 1, space, BitmapContext::Depth::float32);
            GradientRenderer::draw(paint, {0, 0, width, 1}, {}, *context, target, false);
            const std::vector<float> pixels = context->floatPixels();
            const auto sampler = GradientSampler::make(paint);
            const int count = space.componentCount();
            double sum = 0;
            for (int x = 0; x < width; x++) {
                const Color color =
                    sampler->mapped((x + 0.5) / width, target)->platformColor()->converted(space);
                // Pixels hold components multiplied by alpha, and alpha itself as one more value,
                // hence the step of count + 1.
                for (int c = 0; c < count; c++)
                    sum +=
                        std::abs(color.components[c] * color.alpha - pixels[x * (count + 1) + c]);
            }
            // Limits the mean error, not that of each pixel.
            EXPECT_LT(sum / (width * count), 0.5 / 65535);
        }
}

TEST(GradientRenderer, keepsGradientsInLittleMemory) {
    const auto context = BitmapContext::create(1, 1, ColorSpace::sRGB());
    std::mt19937 random(1);
    // Large blocks that malloc maps on their own are found only in the second number.
    const auto bytesInUse = [] { return mallinfo2().uordblks + mallinfo2().hblkhd; };
    const std::size_t before = bytesInUse();
    for (int i = 0; i < 1000; i++)
        GradientRenderer::draw(
            gradient({0, 0.1, 0.2, 0.3, 0.4, 0.5, 0.6, 0.7, 0.8, 0.9, 1}, random), {0, 0, 1, 1}, {},
            *context, target, false);
    // The cache's own limit is 64 MiB, which leaves 6 for everything else.
    EXPECT_LT(bytesInUse(), before + (70 << 20));
}

}  // namespace
}  // namespace zerafin
