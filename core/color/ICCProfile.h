#pragma once

#include <memory>
#include <optional>

#include "core/color/PDFGroupColor.h"
#include "platform/base/Data.h"
#include "platform/color/Color.h"

namespace zerafin {

// The verdict on an ICC profile. Whoever has bytes of a profile asks here: each profile is examined
// once, however many colours carry it.
struct ICCProfile {
    std::optional<ColorSpace> space;  // present when the profile is accepted
    PDFGroupColor groupColors;

    // Nothing for a size outside 132 bytes to SourceColor::maximumProfileBytes.
    static std::shared_ptr<const ICCProfile> entry(const Data& profile);
};

}  // namespace zerafin
