/*
 * Turns a ramp's stops into float samples in the target colour space and notes where the colour
 * jumps. The constructor converts the whole ramp first, copies each stop in order, and then
 * compares neighbouring samples, so the jumps refer to the values as they are stored.
 */
#include "platform/draw/RampSamples.h"

#include <algorithm>
#include <cmath>

namespace zerafin {
namespace {

using Sample = RampSamples::Sample;

std::vector<float> jumpsOf(std::span<const Sample> samples, int size) {
    constexpr float noticeable = 0.05f;
    constexpr float coincident = 1e-5f;  // functions of a page are searched for jumps down to this
    std::vector<float> jumps;
    for (std::size_t i = 0; i + 1 < samples.size(); i++) {
        const Sample &low = samples[i], &high = samples[i + 1];
        float change = 0;
        for (int c = 0; c < size; c++)
            change = std::max(change, std::abs(high.components[c] - low.components[c]));
        // Both conditions must hold: 0.2 and 0.9 at one location make a jump, while the same
        // change spread from 0.5 to 0.6 is a steep gradient. The later sample's location is noted.
        if (change >= noticeable && high.location - low.location <= coincident)
            jumps.push_back(high.location);
    }
    return jumps;
}

}  // namespace

RampSamples::RampSamples(const ColorRamp& ramp, const ColorSpace& target) : target(target) {
    const bool holdsInks = target.model() == ColorModel::cmyk;
    const int count = target.componentCount();
    const ColorRamp converted = ramp.converted(target);
    std::vector<Sample> all;
    all.reserve(converted.stops().size());
    for (const ColorRamp::Stop& stop : converted.stops()) {
        Sample& sample = all.emplace_back();
        sample.location = static_cast<float>(stop.location);
        for (int c = 0; c < count; c++) {
            const auto value = static_cast<float>(stop.components[c]);
            // Inks are stored as what they leave of the light, so 0.25 of an ink becomes 0.75.
            // Alpha is not inverted.
            sample.components[c] = holdsInks ? 1 - value : value;
        }
        sample.components[count] = static_cast<float>(stop.alpha);
    }
    // Counting alpha as well finds a jump in opacity alone.
    jumps = jumpsOf(all, count + 1);
    samples = std::move(all);
}

}  // namespace zerafin
