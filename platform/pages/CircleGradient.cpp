/*
 * Paints a ramp along a row of circles between two given ones. The constructor reads the ramp once
 * into a table; read then takes four places in each pixel back to user space, asks place for the
 * position t of the circle through each, and adds up a quarter of each colour found. Places
 * without a circle add nothing, so the shape fades out at its edges.
 */
#include "platform/pages/CircleGradient.h"

#include <algorithm>
#include <cmath>

#include "platform/draw/PixelSources.h"

namespace zerafin {
namespace {

constexpr int colorCount = 1024;
// Each pixel is looked at in several places, so that edges are smooth.
constexpr Point places[] = {{0.375, 0.125}, {0.875, 0.375}, {0.125, 0.625}, {0.625, 0.875}};

}  // namespace

CircleGradient::CircleGradient(const ColorRamp& ramp, const Circle& start, const Circle& end,
                               bool extendsStart, bool extendsEnd, const AffineTransform& toPixels,
                               const ColorSpace& target)
    : start(start),
      end(end),
      extendsStart(extendsStart),
      extendsEnd(extendsEnd),
      toUser(toPixels.inverted()),
      size(target.componentCount() + 1),
      colors(colorCount * size) {
    // Stretches the ramp over 1024 pixels, so that one row of them fills the table.
    const GradientSource row(ramp, GradientSource::Shape::linear,
                             AffineTransform::scale(1.0 / colorCount, 1), target);
    row.read(0, 0, colorCount, colors.data());
}

void CircleGradient::read(int x, int y, int count, float* pixels) const {
    std::fill_n(pixels, count * size, 0.f);
    for (int i = 0; i < count; i++, pixels += size) {
        for (const Point& offset : places) {
            const auto found = place(toUser.apply(Point{x + i + offset.x, y + offset.y}));
            if (!found) continue;
            // At t = 1 the product is 1024, one past the last entry.
            const auto index =
                static_cast<std::size_t>(std::min(*found * colorCount, colorCount - 1.0));
            for (std::size_t c = 0; c < size; c++)
                pixels[c] += colors[index * size + c] / std::size(places);
        }
    }
}

std::optional<double> CircleGradient::place(Point p) const {
    // The distance from the centre that has come to t is as long as the radius there.
    const Point way = end.center - start.center, from = p - start.center;
    const double growth = end.radius - start.radius;
    // Squaring both lengths gives a·t² - 2b·t + c = 0.
    const double a = dot(way, way) - growth * growth;
    const double b = dot(from, way) + start.radius * growth;
    const double c = dot(from, from) - start.radius * start.radius;
    // Circles that touch inside are written with a few digits only.
    constexpr double rounding = 1e-5;
    double candidates[2];
    // Then the equation is as good as linear, and dividing by a would blow up the error.
    if (std::abs(a) < rounding * (dot(way, way) + growth * growth)) {
        candidates[0] = candidates[1] = c / (2 * b);
    } else {
        // Below zero no circle passes: the root is no number, and every comparison below fails.
        const double root = std::sqrt(b * b - a * c);
        // The sign of a puts the greater t first. Radii of 1 around (0, 0) and (10, 0) give a =
        // 100, b = 50, c = 24 at (5, 0), so 0.6 comes before 0.4.
        candidates[0] = (b + std::copysign(root, a)) / a;
        candidates[1] = (b - std::copysign(root, a)) / a;
    }
    for (const double t : candidates)
        if (start.radius + t * growth >= 0 && (t >= 0 || extendsStart) && (t <= 1 || extendsEnd))
            return std::clamp(t, 0.0, 1.0);
    return std::nullopt;
}

}  // namespace zerafin
