#pragma once

#include <vector>

#include "platform/base/SharedList.h"
#include "platform/draw/DrawingContext.h"

namespace zerafin {

// The colours of a ramp as sheets of a colour space keep them.
struct RampSamples {
    struct Sample {
        float location;
        float components[5];  // alpha last, not premultiplied
    };

    RampSamples(const ColorRamp&, const ColorSpace& target);

    ColorSpace target;
    SharedList<Sample> samples;
    std::vector<float> jumps;  // where the colour changes at once
};

}  // namespace zerafin
