#pragma once

#include <array>
#include <cstddef>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <string>

#include "platform/base/Data.h"
#include "platform/color/Color.h"
#include "platform/color/Colorimetry.h"

namespace zerafin {

// The model of a profile whose header and tag table are sound: every size fits, every tag lies
// inside the file, and it is an input, display, output or colour-space profile for gray, RGB or
// CMYK.
std::optional<ColorModel> soundICCProfileModel(std::span<const std::uint8_t> profile);

// Converts between a profile's own numbers and linear sRGB, relative colorimetric. Profiles are
// untrusted, so only checked ones get here. Safe on any thread.
class ICCEngine {
  public:
    // Nothing when the tags inside make no usable conversion.
    static std::unique_ptr<const ICCEngine> open(const Data& profile, ColorModel);

    const std::string& description() const { return name; }
    int channelCount() const { return channels; }

    // Device numbers are 0…1; linear sRGB is unclamped.
    void toLinearSRGB(const float* device, float* rgb, std::size_t count) const;
    // Some profiles, mostly of scanners, only lead out of their space.
    bool isDestination() const { return toDevice() != nullptr; }
    void fromLinearSRGB(const float* rgb, float* device, std::size_t count) const;

  private:
    struct Releaser {
        void operator()(void* transform) const;
    };
    using Transform = std::unique_ptr<void, Releaser>;

    ICCEngine(const Data& profile, int channels) : profile(profile), channels(channels) {}
    void* toDevice() const;

    const Data profile;
    const int channels;
    std::string name;
    Transform toXYZ;
    ColorMatrix rgbFromXYZ, xyzFromRGB;  // XYZ as this profile gives it, its own white included

    mutable std::once_flag toDeviceMade;
    mutable Transform toDeviceTransform;
};

}  // namespace zerafin
