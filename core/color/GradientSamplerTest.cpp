/*
 * Tests gradient sampling on small gradients of two to four stops, built by sampler() and mostly
 * compared through expectNear(). Many expectations come from a second, simpler gradient that must
 * give the same colour, so they hold whatever the exact mixed values are. The rest check
 * smoothness, alpha, refusals and the places at which a segment is sampled.
 */
#include "core/color/GradientSampler.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace zerafin {

namespace {

using Space = SourceColor::Space;
using Interpolation = GradientPaint::Interpolation;

const SourceColor black = SourceColor::rgb(0, 0, 0), white = SourceColor::rgb(1, 1, 1),
                  red = SourceColor::rgb(1, 0, 0), green = SourceColor::rgb(0, 1, 0);

// Each stop gets the same midpoint. value() throws if the gradient is refused, so a test of
// refusal has to call make() itself.
GradientSampler sampler(std::vector<std::pair<double, SourceColor>> colors, double midpoint = 0.5,
                        Interpolation interpolation = Interpolation::okLab) {
    std::vector<GradientStop> stops;
    for (auto& [location, color] : colors)
        stops.push_back({UUID::random(), location, color, midpoint});
    auto gradient = GradientPaint::linear({1, 0.5}, std::move(stops));
    gradient.interpolation = interpolation;
    return GradientSampler::make(gradient).value();
}

// The sizes are compared before the loop indexes both lists. A failed ASSERT leaves only this
// helper, and the calling test goes on. The tolerance is for the components; alpha is held to a
// far tighter one.
void expectNear(const std::optional<SourceColor>& color, SourceColor::Components components,
                double alpha, double tolerance = 1e-6) {
    ASSERT_TRUE(color);
    ASSERT_EQ(color->components.size(), components.size());
    for (std::size_t i = 0; i < components.size(); ++i)
        EXPECT_NEAR(color->components[i], components[i], tolerance) << i;
    EXPECT_NEAR(color->alpha, alpha, 1e-12);
}

}  // namespace

TEST(GradientSampler, samplesAlongItsStops) {
    const auto plain = sampler({{0, black}, {1, white}});
    // Beyond the ends the nearest stop's colour holds.
    EXPECT_EQ(plain.sample(-1), black);
    EXPECT_EQ(plain.sample(2), white);
    EXPECT_EQ(plain.sample(0.5), black.interpolated(white, 0.5));
    EXPECT_FALSE(plain.sample(NAN));
    EXPECT_FALSE(plain.mapped(INFINITY, Space::sRGB));

    // The later of two stops at one place begins the next segment.
    const auto hardEdge = sampler({{0, black}, {0.5, red}, {0.5, green}, {1, white}});
    EXPECT_EQ(hardEdge.sample(0.5), green);
    // The largest double below 0.5 still belongs to the segment that ends in red.
    expectNear(hardEdge.mapped(std::nextafter(0.5, 0), Space::sRGB), red.components, 1);

    const auto bent = sampler({{0, black}, {1, white}}, 0.25);
    // With midpoint 0.25 the weight at 0.25 is its square root, 0.5, so the colour must be the
    // plain gradient's middle.
    EXPECT_EQ(bent.sample(0.25), plain.sample(0.5));
    EXPECT_EQ(bent.mapped(0.25, Space::displayP3), plain.mapped(0.5, Space::displayP3));
    EXPECT_EQ(bent.mapped(0, 1, 1, Space::sRGB), plain.mapped(0, 1, 1, Space::sRGB));
}

// Between colours on the edge of the gamut, mixed ones lie outside.
TEST(GradientSampler, runsIntoItsStopsWithoutAnEdge) {
    const SourceColor blue = SourceColor::rgb(0, 0, 1), p3Green{Space::displayP3, {0, 1, 0}};
    for (const auto& other : {white, green, SourceColor::rgb(1, 1, 0), p3Green}) {
        const auto gradient = sampler({{0, other}, {1, blue}});
        auto last = gradient.mapped(0, Space::sRGB);
        for (int step = 1; step <= 1024; ++step) {
            const auto next = gradient.mapped(step / 1024.0, Space::sRGB);
            // Neighbouring samples may differ by at most 6/255 in a component. A jump on arriving
            // at a stop would exceed that, even if the colours between were smooth.
            expectNear(next, last->components, 1, 6 / 255.0);
            last = next;
        }
        expectNear(last, blue.components, 1);
    }
}

TEST(GradientSampler, transparentStopsGiveNoColor) {
    // Black underneath, so that any share of its colour would show as a darker red.
    const auto clear = SourceColor::rgb(0, 0, 0, 0);
    const auto fading = sampler({{0, red}, {1, clear}});
    // Alpha has fallen to a quarter, yet the red is whole, because the clear stop's colour weight
    // is 0.
    expectNear(fading.mapped(0.75, Space::sRGB), {1, 0, 0}, 0.25);
    // At the stop itself no alpha is left to share out, so the stop's own black comes through.
    expectNear(fading.mapped(1, Space::sRGB), {0, 0, 0}, 0);
}

TEST(GradientSampler, mixesSourceComponentsInTheSpaceOfTheFirstStop) {
    const SourceColor p3Green{Space::displayP3, {0, 1, 0}};
    const auto rgb = sampler({{0, red}, {1, p3Green}}, 0.5, Interpolation::sourceComponents);
    // The half green expects the second stop to have become sRGB's full green before the mixing.
    expectNear(rgb.sample(0.5), {0.5, 0.5, 0}, 1);
    EXPECT_EQ(rgb.sample(0.5)->space, Space::sRGB);
    expectNear(rgb.mapped(0.5, Space::sRGB), {0.5, 0.5, 0}, 1);

    // Beyond the range of its Lab space a colour is what lies on the border.
    const SourceColor lab{Space::lab, {50, 0, 150}}, edge{Space::lab, {50, 0, 100}};
    // Both stops are alike, so mixing plays no part: only the clamp of b from 150 to 100 can make
    // the two results equal.
    EXPECT_EQ(sampler({{0, lab}, {1, lab}}, 0.5, Interpolation::sourceComponents)
                  .mapped(0.5, Space::sRGB),
              sampler({{0, edge}, {1, edge}}, 0.5, Interpolation::sourceComponents)
                  .mapped(0.5, Space::sRGB));
}

TEST(GradientSampler, refusesWhatItCannotMap) {
    const auto plain = sampler({{0, black}, {1, white}});
    // Lab is a valid space for a colour but not an output space.
    EXPECT_FALSE(plain.mapped(0.5, Space::lab));
    EXPECT_FALSE(plain.mapped(0, 1, 1.5, Space::sRGB));
    EXPECT_FALSE(plain.mapped(0, 1, NAN, Space::sRGB));
    // Two stops have the indexes 0 and 1, so 2 is just past the end.
    EXPECT_FALSE(plain.mapped(0, 2, 0.5, Space::sRGB));
    EXPECT_FALSE(plain.mapped(-1, 1, 0.5, Space::sRGB));
    EXPECT_FALSE(GradientSampler::make(GradientPaint{}));
}

TEST(GradientSampler, segmentsAreSampledWhereTheyBend) {
    const auto fractions = sampler({{0, black}, {1, white}}).segmentFractions(0);
    // 1024 steps have 1025 points, as both ends count.
    ASSERT_EQ(fractions.size(), 1025u);
    EXPECT_EQ(fractions[1], 1.0 / 1024);
    EXPECT_EQ(fractions.back(), 1);

    // The first segment is so short that it gets only two even steps; the bend alone adds the many
    // points expected. The second has no length and keeps its three even ones, and the last stop
    // begins no segment.
    const auto narrow = sampler({{0, black}, {0.001, red}, {0.001, green}}, 0.25);
    EXPECT_GT(narrow.segmentFractions(0).size(), 255u);
    EXPECT_EQ(narrow.segmentFractions(1), (std::vector{0.0, 0.5, 1.0}));
    EXPECT_TRUE(narrow.segmentFractions(2).empty());
    EXPECT_TRUE(narrow.segmentFractions(-1).empty());

    const auto bent = sampler({{0, black}, {1, white}}, 0.3).segmentFractions(0);
    // With less_equal as the order, equal neighbours count as unsorted.
    EXPECT_TRUE(std::ranges::is_sorted(bent, std::less_equal{}));  // none twice
    // The search is for the exact value, which the computed powers alone might miss.
    EXPECT_TRUE(std::ranges::binary_search(bent, 0.3));
    EXPECT_EQ(bent.front(), 0);
    EXPECT_EQ(bent.back(), 1);
}

}  // namespace zerafin
