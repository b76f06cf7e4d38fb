/*
 * Builds an RGB matrix profile in memory with Little CMS and returns its bytes, the same ones for
 * the same chromaticities. Failure to build or to save gives nothing.
 */
#include "platform/color/ScreenProfile.h"

#include <lcms2.h>

#include <algorithm>
#include <memory>

namespace zerafin {

std::optional<Data> screenProfile(Chromaticity white,
                                  const std::array<Chromaticity, 3>& primaries) {
    using Curve = std::unique_ptr<cmsToneCurve, decltype(&cmsFreeToneCurve)>;
    using Profile = std::unique_ptr<void, decltype(&cmsCloseProfile)>;
    // Going from chromaticity to XYZ divides by y. NaN is refused here as well.
    if (!(white.y > 0)) return std::nullopt;

    constexpr int decodingWithLinearStart = 4;
    // Exponent, slope, offset, slope of the linear start, and where that ends.
    constexpr double sRGB[] = {2.4, 1 / 1.055, 0.055 / 1.055, 1 / 12.92, 0.04045};
    const Curve curve(cmsBuildParametricToneCurve(nullptr, decodingWithLinearStart, sRGB),
                      cmsFreeToneCurve);
    // One curve serves all channels; the profile takes copies, so it is freed just once.
    cmsToneCurve* const curves[] = {curve.get(), curve.get(), curve.get()};
    const auto point = [](Chromaticity c) { return cmsCIExyY{c.x, c.y, 1}; };
    const cmsCIExyY whitePoint = point(white);
    const cmsCIExyYTRIPLE corners{point(primaries[0]), point(primaries[1]), point(primaries[2])};
    const Profile profile(cmsCreateRGBProfile(&whitePoint, &corners, curves), cmsCloseProfile);
    // The first save only measures, the second writes.
    cmsUInt32Number size = 0;
    if (!profile || !cmsSaveProfileToMem(profile.get(), nullptr, &size)) return std::nullopt;
    std::vector<std::uint8_t> bytes(size);
    if (!cmsSaveProfileToMem(profile.get(), bytes.data(), &size)) return std::nullopt;
    constexpr std::size_t date = 24, dateEnd = 36;  // equal pictures have equal profiles
    std::fill(bytes.begin() + date, bytes.begin() + dateEnd, 0);
    return Data(std::move(bytes));
}

}  // namespace zerafin
