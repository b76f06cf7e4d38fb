#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "platform/base/Cache.h"
#include "platform/color/Color.h"

namespace zerafin {

// Shows the colours of PDF pages that blend in CMYK as the page itself comes out: as an 8-bit CMYK
// pixel drawn onto an 8-bit screen. One for each profile, since it keeps its results.
class PDFGroupColor {
  public:
    // Four components, 0…1, in a CMYK space. Into Display P3, or else sRGB.
    Color convertedColor(std::span<const double> components, const ColorSpace& cmyk,
                         const ColorSpace& target, double alpha) const;

  private:
    using Pixel = std::array<std::uint8_t, 4>;
    using Results = Cache<std::uint32_t, Pixel>;  // by the CMYK pixel, cyan in the highest byte

    static constexpr std::size_t maximumCount = 512;
    mutable Results srgb{maximumCount}, p3{maximumCount};
};

}  // namespace zerafin
