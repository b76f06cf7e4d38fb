#pragma once

#include <cstddef>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <variant>

#include "platform/base/Data.h"
#include "platform/color/Color.h"
#include "platform/color/Colorimetry.h"
#include "platform/color/ICCTable.h"

namespace zerafin {

// The model of a profile whose header and tag table are sound: every size fits, every tag lies
// inside the file and apart from the others, and it is an input, display, output or colour-space
// profile for gray, RGB or CMYK.
std::optional<ColorModel> soundICCProfileModel(std::span<const std::uint8_t> profile);

// Converts between a profile's own numbers and linear sRGB, relative colorimetric with black-point
// compensation. Profiles are untrusted, so only checked ones get here. Safe on any thread.
class ICCEngine {
  public:
    // Nothing when the tags inside make no usable conversion.
    static std::unique_ptr<const ICCEngine> open(const Data& profile, ColorModel);

    const std::string& description() const { return name; }
    int channelCount() const { return channels; }

    // Device numbers are 0…1; linear sRGB is unclamped.
    void toLinearSRGB(const float* device, float* rgb, std::size_t count) const;
    // Some profiles, mostly of scanners, only lead out of their space.
    bool isDestination() const { return !std::holds_alternative<std::monostate>(toDevice().steps); }
    void fromLinearSRGB(const float* rgb, float* device, std::size_t count) const;

  private:
    struct Releaser {
        void operator()(void* transform) const;
    };
    using Transform = std::unique_ptr<void, Releaser>;  // of Little CMS
    // One way between device numbers and XYZ of D50.
    struct Way {
        std::variant<std::monostate, ICCTable, Transform> steps;
        float black = 0;  // how light the profile's black is, 1 being white
    };

    ICCEngine(const Data& profile, int channels) : profile(profile), channels(channels) {}
    Way open(ICCTable::Direction) const;
    static void convert(const Way&, const float* from, float* to, std::size_t count);
    const Way& toDevice() const;

    const Data profile;
    const int channels;
    std::string name;
    Way toXYZ;
    ColorMatrix rgbFromXYZ, xyzFromRGB;  // XYZ as this profile gives it, its own white included

    mutable std::once_flag toDeviceOpened;
    mutable Way toDeviceWay;
};

}  // namespace zerafin
