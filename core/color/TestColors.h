#pragma once

#include <string>

#include "core/color/SourceColor.h"

// Colours for tests.
namespace zerafin::test {

// Every number gives another profile.
inline SourceColor colorOfProfile(int number) {
    std::string profile(ColorSpace::displayP3().iccProfile().view());
    profile[24] = static_cast<char>(number >> 8);  // the year it was made in
    profile[25] = static_cast<char>(number);
    return {.space = SourceColor::Space::iccRGB, .iccProfile = Data(profile)};
}

}  // namespace zerafin::test
