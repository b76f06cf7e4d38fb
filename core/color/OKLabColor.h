#pragma once

#include <cmath>
#include <optional>

#include "core/color/SourceColor.h"
#include "platform/color/Colorimetry.h"

namespace zerafin {

struct GamutMappedColor {
    SourceColor color;  // in the target space, components 0…1
    bool reducedChroma = false;

    bool operator==(const GamutMappedColor&) const = default;
};

// Perceptual colour relative to D65: equal distances look about equally different.
struct OKLabColor {
    double lightness = 0;  // 0 is black, 1 white
    double a = 0;          // green to red
    double b = 0;          // blue to yellow

    double chroma() const { return std::hypot(a, b); }
    double hue() const;  // in degrees, 0 up to 360; 0 for grays
    double distance(const OKLabColor& other) const {
        return std::hypot(std::hypot(lightness - other.lightness, a - other.a), b - other.b);
    }

    // Brought into sRGB or Display P3 at the same lightness and hue. Nothing for other targets.
    std::optional<GamutMappedColor> gamutMapped(SourceColor::Space target, double alpha) const;

    static OKLabColor fromXYZD65(const ColorVector&);
    ColorVector xyzD65() const;

    bool operator==(const OKLabColor&) const = default;
};

}  // namespace zerafin
