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

// From OKLab to XYZ: the cones' responses are the cubes of these roots.
inline constexpr ColorMatrix rootLMSFromOKLab = {{
    {1, 0.3963377773761749, 0.2158037573099136},
    {1, -0.1055613458156586, -0.0638541728258133},
    {1, -0.0894841775298119, -1.2914855480194092},
}};
inline constexpr ColorMatrix xyzFromLMS = {{
    {1.2268798758459243, -0.5578149944602171, 0.2813910456659647},
    {-0.0405757452148008, 1.1122868032803170, -0.0717110580655164},
    {-0.0763729366746601, -0.4214933324022432, 1.5869240198367816},
}};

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

    // Brought into sRGB or Display P3 at the same lightness and hue, but for a clipping of the
    // components that moves the colour no farther than the tolerance. Nothing for other targets.
    std::optional<GamutMappedColor> gamutMapped(SourceColor::Space target, double alpha,
                                                double tolerance = 0) const;

    static OKLabColor fromXYZD65(const ColorVector&);
    ColorVector xyzD65() const;

    bool operator==(const OKLabColor&) const = default;
};

}  // namespace zerafin
