/*
 * Makes an RGB profile with sRGB's primaries and white whose channels start at a given light
 * instead of at zero, and returns it as bytes.
 */
#pragma once

#include <lcms2.h>

#include <array>
#include <memory>
#include <vector>

#include "platform/base/Data.h"

namespace zerafin {

// Of a screen whose black still gives off these shares of its red, green and blue.
inline Data profileOfGlowingScreen(const std::array<float, 3>& black) {
    cmsToneCurve* curves[3];
    for (int i = 0; i < 3; ++i) {
        // Two entries make a straight line: with a black of 0.1, device 0.5 gives 0.55.
        const float light[] = {black[i], 1};
        curves[i] = cmsBuildTabulatedToneCurveFloat(nullptr, 2, light);
    }
    const cmsCIExyY white{0.3127, 0.329, 1};
    const cmsCIExyYTRIPLE primaries{{0.64, 0.33, 1}, {0.3, 0.6, 1}, {0.15, 0.06, 1}};
    const std::unique_ptr<void, decltype(&cmsCloseProfile)> profile(
        cmsCreateRGBProfile(&white, &primaries, curves), cmsCloseProfile);
    // The profile has its own copies by now.
    cmsFreeToneCurveTriple(curves);
    cmsUInt32Number size = 0;
    cmsSaveProfileToMem(profile.get(), nullptr, &size);
    std::vector<std::uint8_t> bytes(size);
    cmsSaveProfileToMem(profile.get(), bytes.data(), &size);
    return Data(std::move(bytes));
}

}  // namespace zerafin
