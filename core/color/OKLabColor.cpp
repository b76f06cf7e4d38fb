/*
 * Converts colours between XYZ and OKLab and brings them into the gamut of a screen. The two
 * conversions mirror each other, with a cube root between two matrices one way and a cube the
 * other. gamutMapped() goes through XYZ to linear RGB, keeps a colour that fits and otherwise
 * searches for the greatest chroma that does; encoding comes last, as the gamut checks need linear
 * values.
 */
#include "core/color/OKLabColor.h"

#include <algorithm>
#include <numbers>

namespace zerafin {

namespace {

constexpr ColorMatrix lmsFromXYZ = {{
    {0.8190224379967030, 0.3619062600528904, -0.1288737815209879},
    {0.0329836539323885, 0.9292868615863434, 0.0361446663506424},
    {0.0481771893596242, 0.2642395317527308, 0.6335478284694309},
}};
constexpr ColorMatrix labFromLMS = {{
    {0.2104542683093140, 0.7936177747023054, -0.0040720430116193},
    {1.9779985324311684, -2.4285922420485799, 0.4505937096174110},
    {0.0259040424655478, 0.7827717124575296, -0.8086757549230774},
}};

// The limits are made linear once, on the first call. A NaN component counts as outside.
bool isInGamut(const ColorVector& linearRGB) {
    constexpr double tolerance = 1e-7;  // of encoded values, which would take longer to work out
    static const double lowest = linearFromEncoded(-tolerance),
                        highest = linearFromEncoded(1 + tolerance);
    return std::all_of(linearRGB.begin(), linearRGB.end(),
                       [](double v) { return v >= lowest && v <= highest; });
}

}  // namespace

OKLabColor OKLabColor::fromXYZD65(const ColorVector& xyz) {
    const ColorVector lms = lmsFromXYZ * xyz;
    // cbrt() also takes negative values, for which pow() with a third would give NaN.
    const ColorVector lab =
        labFromLMS * ColorVector{std::cbrt(lms[0]), std::cbrt(lms[1]), std::cbrt(lms[2])};
    return {lab[0], lab[1], lab[2]};
}

ColorVector OKLabColor::xyzD65() const {
    ColorVector lms = rootLMSFromOKLab * ColorVector{lightness, a, b};
    for (double& v : lms) v = v * v * v;
    return xyzFromLMS * lms;
}

double OKLabColor::hue() const {
    // Near gray, a and b are little more than rounding errors, and their angle would be arbitrary.
    if (!(chroma() > 1e-12)) return 0;
    // atan2() gives -180 to 180 degrees; -90 becomes 270.
    return std::fmod(std::atan2(b, a) * 180 / std::numbers::pi + 360, 360);
}

std::optional<GamutMappedColor> OKLabColor::gamutMapped(SourceColor::Space target, double alpha,
                                                        double tolerance) const {
    if (target != SourceColor::Space::sRGB && target != SourceColor::Space::displayP3)
        return std::nullopt;
    if (!(alpha >= 0 && alpha <= 1)) return std::nullopt;
    if (!std::isfinite(lightness) || !std::isfinite(a) || !std::isfinite(b)) return std::nullopt;

    const bool isP3 = target == SourceColor::Space::displayP3;
    const ColorMatrix& fromXYZ = isP3 ? linearDisplayP3FromXYZ : linearSRGBFromXYZ;
    const ColorMatrix& toXYZ = isP3 ? xyzFromLinearDisplayP3 : xyzFromLinearSRGB;
    // With a tolerance, a colour outside still fits if clipping its linear components moves it no
    // farther than that in OKLab. The vector is taken by value because it is clipped in place.
    const auto fits = [&](const OKLabColor& color, ColorVector linear) {
        if (isInGamut(linear)) return true;
        if (tolerance == 0) return false;
        for (double& v : linear) v = std::clamp(v, 0.0, 1.0);
        return fromXYZD65(toXYZ * linear).distance(color) <= tolerance;
    };

    ColorVector rgb = fromXYZ * xyzD65();
    const bool reducesChroma = !fits(*this, rgb);
    if (reducesChroma) {
        // The most chroma, at the same hue, that the target can show.
        const double possibleLightness = std::clamp(lightness, 0.0, 1.0), fullChroma = chroma();
        // One factor for a and b keeps the hue. A gray has no chroma to divide by, so its factor
        // is 0.
        const auto withChroma = [&](double value) {
            const double scale = fullChroma > 0 ? value / fullChroma : 0;
            return OKLabColor{possibleLightness, a * scale, b * scale};
        };
        double low = 0, high = fullChroma;
        // Each step halves the range and raises low when the middle fits. The result is taken from
        // low, the last chroma that fitted, or gray if none did.
        for (int step = 0; step < 32; ++step) {
            const double middle = (low + high) * 0.5;
            const OKLabColor color = withChroma(middle);
            (fits(color, fromXYZ * color.xyzD65()) ? low : high) = middle;
        }
        rgb = fromXYZ * withChroma(low).xyzD65();
    }
    rgb = encodedFromLinear(rgb);

    SourceColor color{.space = target, .alpha = alpha};
    // Clips what the tolerances let through; a NaN becomes 0.
    for (int i = 0; i < 3; ++i) color.components[i] = rgb[i] > 0 ? std::min(rgb[i], 1.0) : 0;
    // The flag is also set for a gray whose lightness alone was out of range.
    return GamutMappedColor{color, reducesChroma};
}

}  // namespace zerafin
