#pragma once

#include <array>

// The arithmetic of the named colour spaces, in doubles. XYZ is relative to D65 with Y 1 for white.
// Nothing is clamped, and negative values keep their sign.
namespace zerafin {

using ColorVector = std::array<double, 3>;
using ColorMatrix = std::array<ColorVector, 3>;  // rows

constexpr ColorVector operator*(const ColorMatrix& m, const ColorVector& v) {
    ColorVector result{};
    for (int i = 0; i < 3; ++i) result[i] = m[i][0] * v[0] + m[i][1] * v[1] + m[i][2] * v[2];
    return result;
}

// The transfer curve that sRGB and Display P3 share.
double linearFromEncoded(double);
double encodedFromLinear(double);
ColorVector linearFromEncoded(const ColorVector&);
ColorVector encodedFromLinear(const ColorVector&);

ColorVector xyzFromLinearSRGB(const ColorVector&);
ColorVector linearSRGBFromXYZ(const ColorVector&);
ColorVector xyzFromLinearDisplayP3(const ColorVector&);
ColorVector linearDisplayP3FromXYZ(const ColorVector&);

// CIE Lab of the D50 white, L 0…100.
ColorVector xyzFromLab(const ColorVector&);
ColorVector labFromXYZ(const ColorVector&);

}  // namespace zerafin
