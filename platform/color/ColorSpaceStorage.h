#pragma once

#include <memory>
#include <string>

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
};

}  // namespace zerafin
