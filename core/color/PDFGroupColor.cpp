/*
 * Rounds a CMYK colour to one 8-bit pixel, looks that pixel up among the results for the target
 * screen and converts it only if it isn't there.
 */
#include "core/color/PDFGroupColor.h"

#include <cmath>

namespace zerafin {

Color PDFGroupColor::convertedColor(std::span<const double> components, const ColorSpace& cmyk,
                                    const ColorSpace& target, double alpha) const {
    Pixel source;
    std::uint32_t key = 0;
    // Reads four components, so the span must hold that many; 0.5 becomes 128.
    for (std::size_t i = 0; i < source.size(); ++i) {
        source[i] = static_cast<std::uint8_t>(std::lround(components[i] * 255));
        key = key << 8 | source[i];
    }

    const bool isP3 = target == ColorSpace::displayP3();
    const ColorSpace& screen = isP3 ? ColorSpace::displayP3() : ColorSpace::sRGB();
    Results& results = isP3 ? p3 : srgb;
    auto pixel = results.find(key);
    if (!pixel) {
        ColorConversion(cmyk, screen).convert(source, pixel.emplace(), 1);
        results.store(key, *pixel);
    }
    return {screen, {(*pixel)[0] / 255.0, (*pixel)[1] / 255.0, (*pixel)[2] / 255.0}, alpha};
}

}  // namespace zerafin
