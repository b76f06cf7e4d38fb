#pragma once

#include <array>
#include <cmath>
#include <concepts>

// The arithmetic of the named colour spaces. XYZ is relative to D65 with Y 1 for white. Nothing is
// clamped, and negative values keep their sign.
namespace zerafin {

using ColorVector = std::array<double, 3>;
using ColorMatrix = std::array<ColorVector, 3>;  // rows

constexpr ColorVector operator*(const ColorMatrix& m, const ColorVector& v) {
    ColorVector result{};
    for (int i = 0; i < 3; ++i) result[i] = m[i][0] * v[0] + m[i][1] * v[1] + m[i][2] * v[2];
    return result;
}

constexpr ColorMatrix operator*(const ColorMatrix& a, const ColorMatrix& b) {
    ColorMatrix result{};
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            result[i][j] = a[i][0] * b[0][j] + a[i][1] * b[1][j] + a[i][2] * b[2][j];
    return result;
}

// Corrects rounding in a matrix between linear spaces, so that `white` becomes exactly 1, 1, 1.
constexpr ColorMatrix keepingWhite(ColorMatrix m, const ColorVector& white = {1, 1, 1}) {
    for (auto& row : m) row[2] = (1 - row[0] * white[0] - row[1] * white[1]) / white[2];
    return m;
}

// The transfer curve that sRGB and Display P3 share.
template <std::floating_point T>
T linearFromEncoded(T v) {
    const T size = std::abs(v);
    const T linear =
        size <= T(0.04045) ? size / T(12.92) : std::pow((size + T(0.055)) / T(1.055), T(2.4));
    return std::copysign(linear, v);
}

template <std::floating_point T>
T encodedFromLinear(T v) {
    const T size = std::abs(v);
    // 1.055 p - 0.055, written so that white stays exactly 1
    const T encoded =
        size <= T(0.0031308) ? size * T(12.92) : 1 + T(1.055) * (std::pow(size, T(1 / 2.4)) - 1);
    return std::copysign(encoded, v);
}

inline ColorVector linearFromEncoded(const ColorVector& v) {
    return {linearFromEncoded(v[0]), linearFromEncoded(v[1]), linearFromEncoded(v[2])};
}
inline ColorVector encodedFromLinear(const ColorVector& v) {
    return {encodedFromLinear(v[0]), encodedFromLinear(v[1]), encodedFromLinear(v[2])};
}

inline constexpr ColorMatrix xyzFromLinearSRGB = {{
    {506752.0 / 1228815, 87881.0 / 245763, 12673.0 / 70218},
    {87098.0 / 409605, 175762.0 / 245763, 12673.0 / 175545},
    {7918.0 / 409605, 87881.0 / 737289, 1001167.0 / 1053270},
}};
inline constexpr ColorMatrix linearSRGBFromXYZ = {{
    {12831.0 / 3959, -329.0 / 214, -1974.0 / 3959},
    {-851781.0 / 878810, 1648619.0 / 878810, 36519.0 / 878810},
    {705.0 / 12673, -2585.0 / 12673, 705.0 / 667},
}};
inline constexpr ColorMatrix xyzFromLinearDisplayP3 = {{
    {608311.0 / 1250200, 189793.0 / 714400, 198249.0 / 1000160},
    {35783.0 / 156275, 247089.0 / 357200, 198249.0 / 2500400},
    {0, 32229.0 / 714400, 5220557.0 / 5000800},
}};
inline constexpr ColorMatrix linearDisplayP3FromXYZ = {{
    {446124.0 / 178915, -333277.0 / 357830, -72051.0 / 178915},
    {-14852.0 / 17905, 63121.0 / 35810, 423.0 / 17905},
    {11844.0 / 330415, -50337.0 / 660830, 316169.0 / 330415},
}};

// Bradford adaptation between the whites of screens and of print.
inline constexpr ColorMatrix d50FromD65 = {{
    {1.0479297925449969, 0.022946870601609652, -0.05019226628920524},
    {0.02962780877005599, 0.9904344267538799, -0.017073799063418826},
    {-0.009243040646204504, 0.015055191490298152, 0.7518742814281371},
}};
inline constexpr ColorMatrix d65FromD50 = {{
    {0.955473421488075, -0.02309845494876471, 0.06325924320057072},
    {-0.0283697093338637, 1.0099953980813041, 0.021041441191917323},
    {0.012314014864481998, -0.020507649298898964, 1.330365926242124},
}};
inline constexpr ColorVector d50White = {0.3457 / 0.3585, 1, (1 - 0.3457 - 0.3585) / 0.3585};

// Where the cube root of CIE Lab gives way to a straight line, and the line's slope.
inline constexpr double labCubeEnd = 216.0 / 24389, labSlope = 24389.0 / 27;

// CIE Lab of the D50 white, L 0…100.
inline ColorVector xyzFromLab(const ColorVector& lab) {
    const double fy = (lab[0] + 16) / 116;
    const ColorVector f = {fy + lab[1] / 500, fy, fy - lab[2] / 200};
    ColorVector xyz;
    for (int i = 0; i < 3; ++i) {
        const double cube = f[i] * f[i] * f[i];
        xyz[i] = (cube > labCubeEnd ? cube : (116 * f[i] - 16) / labSlope) * d50White[i];
    }
    return d65FromD50 * xyz;
}

inline ColorVector labFromXYZ(const ColorVector& xyzD65) {
    const ColorVector xyz = d50FromD65 * xyzD65;
    ColorVector f;
    for (int i = 0; i < 3; ++i) {
        const double ratio = xyz[i] / d50White[i];
        f[i] = ratio > labCubeEnd ? std::cbrt(ratio) : (labSlope * ratio + 16) / 116;
    }
    return {116 * f[1] - 16, 500 * (f[0] - f[1]), 200 * (f[1] - f[2])};
}

}  // namespace zerafin
