#pragma once

#include <array>
#include <optional>

#include "platform/base/Data.h"

namespace zerafin {

struct Chromaticity {
    double x, y;
};

// The ICC profile of a screen with this white and these primaries, red first, and with the curve of
// sRGB. Nothing for impossible ones.
std::optional<Data> screenProfile(Chromaticity white, const std::array<Chromaticity, 3>& primaries);

}  // namespace zerafin
