#pragma once

#include <array>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "platform/color/Color.h"
#include "platform/color/ICCEngine.h"

namespace zerafin {

struct ColorSpace::Storage {
    enum Kind { sRGB, displayP3, extendedSRGB, extendedLinearSRGB, gray, lab, icc };

    Kind kind;
    ColorModel model;
    std::string name;
    Data profile;
    std::unique_ptr<const ICCEngine> engine = nullptr;  // of icc alone

    // On a screen each channel adds its own light, whatever the others do. Then this is the linear
    // sRGB of all 256 bytes of the first channel, followed by those of the others; else it is
    // empty.
    using Light = std::array<float, 4>;
    const std::vector<Light>& lightOfBytes() const;

    mutable std::once_flag lightOfBytesMade{};
    mutable std::vector<Light> madeLightOfBytes{};
};

}  // namespace zerafin
