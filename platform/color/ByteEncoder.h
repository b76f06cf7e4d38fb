#pragma once

#include <array>
#include <cstdint>

#include "platform/color/Colorimetry.h"

namespace zerafin {

// Linear light to 8 bits of the sRGB curve, without computing the curve.
class ByteEncoder {
  public:
    ByteEncoder() {
        for (int value = 1; value < 256; ++value)
            least[value] = linearFromEncoded((value - 0.5) / 255);
        int value = 0;
        for (int i = 0; i < steps; ++i) {
            while (value < 255 && least[value + 1] <= static_cast<double>(i) / steps) ++value;
            start[i] = static_cast<std::uint8_t>(value);
        }
    }

    std::uint8_t operator()(double linear) const {
        if (!(linear > 0)) return 0;
        if (linear >= 1) return 255;
        const int value = start[static_cast<int>(linear * steps)];
        return static_cast<std::uint8_t>(value + (value < 255 && linear >= least[value + 1]));
    }

  private:
    static constexpr int steps = 4096;  // so many that none holds more than one change of value

    std::array<double, 256> least{};
    std::array<std::uint8_t, steps> start;
};

}  // namespace zerafin
