/*
 * Computes the colour of each pixel by calling the page's function, with more care where colours
 * jump. Each pixel is sampled once in its middle and compared with its left and right neighbours;
 * if either differs visibly, the mean of 16 places replaces the sample. The limit on drawing is
 * checked once for each call of read.
 */
#include "platform/pages/FunctionGradient.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "platform/pages/PageDrawingLimit.h"

namespace zerafin {

void FunctionGradient::read(int x, int y, int count, float* pixels) const {
    PageDrawingLimit::check();
    double left, low, right, high;
    shading.getDomain(&left, &low, &right, &high);
    const int componentCount = target.componentCount();
    // The mean of a grid of places in the pixel.
    using Components = std::array<double, 4>;
    const auto mean = [&](int column, int fineness) {
        Components sum{};
        for (int i = 0; i < fineness * fineness; i++) {
            // With a fineness of 4, i = 5 is column 1 and row 1, at (0.375, 0.375) in the pixel.
            const Point p = toDomain.apply(Point{column + (i % fineness + 0.5) / fineness,
                                                 y + (i / fineness + 0.5) / fineness});
            GfxColor color{};
            // Pixels at the border may map to places just outside the domain.
            shading.getColor(std::clamp(p.x, left, right), std::clamp(p.y, low, high), &color);
            const Color found = colors.color(*shading.getColorSpace(), color).converted(target);
            for (int c = 0; c < componentCount; c++)
                sum[c] += found.components[c] / (fineness * fineness);
        }
        return sum;
    };
    const auto differ = [](const Components& one, const Components& other) {
        constexpr double visible = 0.05;
        return !std::ranges::equal(one, other,
                                   [](double a, double b) { return std::abs(a - b) < visible; });
    };

    // Functions are slow, so only edges are looked at closely.
    constexpr int fineness = 4;
    // Starts one pixel before the run and looks one past it, so that edges at its ends are found.
    // The samples move along, so a run needs only count + 2 of them.
    Components before = mean(x - 1, 1), here = mean(x, 1);
    for (int i = 0; i < count; i++, pixels += componentCount + 1) {
        const Components next = mean(x + i + 1, 1);
        const bool isEdge = differ(before, here) || differ(here, next);
        const Components shown = isEdge ? mean(x + i, fineness) : here;
        std::ranges::copy_n(shown.begin(), componentCount, pixels);
        pixels[componentCount] = 1;
        before = here, here = next;
    }
    // The loop has moved the pointer past the run, hence the way back.
    invertInks(target.model(),
               std::span(pixels - count * (componentCount + 1), count * (componentCount + 1)));
}

}  // namespace zerafin
