/*
 * Converts single colours between CIE Lab, which refers to the D50 white, and XYZ relative to D65,
 * adapting the white on the Lab side's XYZ.
 */
#include "platform/color/Colorimetry.h"

namespace zerafin {

namespace {

// Where the cube root gives way to a straight line, and the line's slope.
constexpr double epsilon = 216.0 / 24389, kappa = 24389.0 / 27;

}  // namespace

ColorVector xyzFromLab(const ColorVector& lab) {
    const double fy = (lab[0] + 16) / 116;
    const ColorVector f = {fy + lab[1] / 500, fy, fy - lab[2] / 200};
    ColorVector xyz;
    for (int i = 0; i < 3; ++i) {
        const double cube = f[i] * f[i] * f[i];
        // Both pieces meet at f = 6/29, where the cube is 216/24389 and (24 - 16) / kappa is the
        // same.
        xyz[i] = (cube > epsilon ? cube : (116 * f[i] - 16) / kappa) * d50White[i];
    }
    return d65FromD50 * xyz;
}

ColorVector labFromXYZ(const ColorVector& xyzD65) {
    const ColorVector xyz = d50FromD65 * xyzD65;
    ColorVector f;
    for (int i = 0; i < 3; ++i) {
        const double ratio = xyz[i] / d50White[i];
        f[i] = ratio > epsilon ? std::cbrt(ratio) : (kappa * ratio + 16) / 116;
    }
    return {116 * f[1] - 16, 500 * (f[0] - f[1]), 200 * (f[1] - f[2])};
}

}  // namespace zerafin
