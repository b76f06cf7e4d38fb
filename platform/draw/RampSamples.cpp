#include "platform/draw/RampSamples.h"

#include <algorithm>
#include <cmath>

namespace zerafin {
namespace {

using Stop = ColorRamp::Stop;
using Sample = RampSamples::Sample;

// Colours are mixed in the ramp's own space. Between two stops that are further apart than this,
// more are put where that isn't the space that is painted in.
constexpr double longestConvertedSpan = 1.0 / 256;

std::vector<Stop> withStopsBetween(std::span<const Stop> stops) {
    std::vector<Stop> result;
    for (std::size_t i = 0; i < stops.size(); i++) {
        result.push_back(stops[i]);
        if (i + 1 == stops.size()) break;
        const Stop &a = stops[i], &b = stops[i + 1];
        const double span = b.location - a.location;
        const int steps = static_cast<int>(std::ceil(std::min(span, 1.0) / longestConvertedSpan));
        for (int step = 1; step < steps; step++) {
            const double share = double(step) / steps;
            const auto mix = [&](double low, double high) { return low + (high - low) * share; };
            Stop between{mix(a.location, b.location), {}, mix(a.alpha, b.alpha)};
            for (std::size_t c = 0; c < between.components.size(); c++)
                between.components[c] = mix(a.components[c], b.components[c]);
            result.push_back(between);
        }
    }
    return result;
}

std::vector<Stop> converted(const ColorRamp& ramp, const ColorSpace& target) {
    const ColorConversion conversion(ramp.space(), target);
    if (conversion.isIdentity()) return {ramp.stops().begin(), ramp.stops().end()};
    std::vector<Stop> stops = withStopsBetween(ramp.stops());
    const std::size_t from = ramp.space().componentCount(), to = target.componentCount();
    std::vector<double> components, result(stops.size() * to);
    for (const Stop& stop : stops)
        components.insert(components.end(), stop.components.begin(),
                          stop.components.begin() + from);
    conversion.convert(components, result, stops.size());
    for (std::size_t i = 0; i < stops.size(); i++)
        std::copy_n(&result[i * to], to, stops[i].components.begin());
    return stops;
}

std::vector<float> jumpsOf(std::span<const Sample> samples, int size) {
    constexpr float noticeable = 0.05f;
    constexpr float coincident = 1e-5f;  // functions of a page are searched for jumps down to this
    std::vector<float> jumps;
    for (std::size_t i = 0; i + 1 < samples.size(); i++) {
        const Sample &low = samples[i], &high = samples[i + 1];
        float change = 0;
        for (int c = 0; c < size; c++)
            change = std::max(change, std::abs(high.components[c] - low.components[c]));
        if (change >= noticeable && high.location - low.location <= coincident)
            jumps.push_back(high.location);
    }
    return jumps;
}

}  // namespace

RampSamples::RampSamples(const ColorRamp& ramp, const ColorSpace& target) : target(target) {
    const bool holdsInks = target.model() == ColorModel::cmyk;
    const int count = target.componentCount();
    std::vector<Sample> all;
    for (const Stop& stop : converted(ramp, target)) {
        Sample& sample = all.emplace_back();
        sample.location = static_cast<float>(stop.location);
        for (int c = 0; c < count; c++) {
            const auto value = static_cast<float>(stop.components[c]);
            sample.components[c] = holdsInks ? 1 - value : value;
        }
        sample.components[count] = static_cast<float>(stop.alpha);
    }
    jumps = jumpsOf(all, count + 1);
    samples = std::move(all);
}

}  // namespace zerafin
