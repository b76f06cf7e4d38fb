/*
 * Finds the colour at any place along a gradient. make() first turns each stop into the form that
 * the gradient's interpolation mixes, OKLab or the first stop's own space, and gives up if one
 * can't be turned. A location then passes through place(), which finds the stops around it, and
 * weight(), which bends the fraction by the lower stop's midpoint. sample() answers in source
 * terms, while mapped() takes the OKLab or the source route, depending on which list is filled,
 * and ends in an output space. segmentFractions() reverses the bend of weight(), so the two must
 * change together.
 */
#include "core/color/GradientSampler.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace zerafin {

namespace {

// Even samples for a segment that spans a location of 1; one that spans 0.25 gets 256.
constexpr double stepsPerLocation = 1024;
constexpr int midpointSteps = 256;

// Too small a difference to see, in OKLab. Between stops on the edge of the gamut, mixed colours
// often lie just outside; without their full chroma they would jump at the stops.
constexpr double clippingTolerance = 0.02;

double mix(double from, double to, double weight) {
    return from + (to - from) * weight;
}

bool isOutputSpace(SourceColor::Space space) {
    return space == SourceColor::Space::sRGB || space == SourceColor::Space::displayP3;
}

}  // namespace

std::optional<GradientSampler> GradientSampler::make(const GradientPaint& gradient) {
    if (!gradient.isValid()) return std::nullopt;
    GradientSampler sampler(gradient);
    // front() on an empty list is undefined, so this has to stay behind the validity check.
    const auto& first = gradient.stops.front().color;
    for (const auto& stop : gradient.stops) {
        if (gradient.interpolation == GradientPaint::Interpolation::okLab) {
            const auto lab = stop.color.okLab();
            if (!lab) return std::nullopt;
            sampler.labs.push_back(*lab);
        } else {
            // With one space and profile for all, sourceMix() can blend the components index by
            // index.
            auto color = stop.color.converted(first.space, first.iccProfile);
            if (!color) return std::nullopt;
            sampler.sourceColors.push_back(std::move(*color));
        }
    }
    return sampler;
}

// Of stops at the same location the last one counts.
GradientSampler::Place GradientSampler::place(double location) const {
    const auto& stops = paint.stops;
    // Finds the first stop beyond the location, which needs stops in ascending order. With stops
    // at 0, 0.5, 0.5 and 1, location 0.5 gives index 3, so the lower stop is 2, the later of the
    // pair.
    const auto next = std::ranges::upper_bound(stops, location, {}, &GradientStop::location);
    const int upper = static_cast<int>(next - stops.begin());
    // Outside the stops both indexes name the same end stop, so its colour simply carries on.
    if (next == stops.begin()) return {0, 0, 0};
    if (next == stops.end()) return {upper - 1, upper - 1, 0};
    const double from = stops[upper - 1].location;
    // The divisor can't be zero, since the next stop lies beyond the location and the lower one
    // doesn't. Between stops at 0.2 and 0.6, location 0.3 gives 0.25.
    return {upper - 1, upper, (location - from) / (next->location - from)};
}

double GradientSampler::weight(int lower, double fraction) const {
    const double midpoint = paint.stops[lower].midpoint;
    // A midpoint of 0.5 would make the exponent 1, and the ends stay put under any bend, so these
    // come back exact.
    if (midpoint == 0.5 || fraction == 0 || fraction == 1) return fraction;
    // The exponent is chosen so that the weight is one half at the midpoint. For midpoint 0.25 it
    // is 0.5, and the root of 0.25 is 0.5. The midpoint must lie strictly between 0 and 1.
    return std::pow(fraction, -std::numbers::ln2 / std::log(midpoint));
}

SourceColor GradientSampler::sourceMix(int lower, int upper, double weight) const {
    const auto &from = sourceColors[lower], &to = sourceColors[upper];
    // The copy is there for its space and profile; its components and alpha are overwritten.
    auto mixed = sourceColors.front();
    for (std::size_t i = 0; i < mixed.components.size(); ++i)
        mixed.components[i] = mix(from.components[i], to.components[i], weight);
    mixed.alpha = mix(from.alpha, to.alpha, weight);
    return mixed;
}

std::optional<SourceColor> GradientSampler::sample(double location) const {
    if (!std::isfinite(location)) return std::nullopt;
    const auto [lower, upper, fraction] = place(location);
    const double upperWeight = weight(lower, fraction);
    // On a stop or outside them all, the stop's own colour goes out as it was given, even if the
    // mixing list holds it converted to another space.
    if (lower == upper || upperWeight == 0) return paint.stops[lower].color;
    if (!sourceColors.empty()) return sourceMix(lower, upper, upperWeight);
    return paint.stops[lower].color.interpolated(paint.stops[upper].color, upperWeight);
}

std::optional<SourceColor> GradientSampler::mapped(double location,
                                                   SourceColor::Space target) const {
    if (!std::isfinite(location)) return std::nullopt;
    const auto [lower, upper, fraction] = place(location);
    return mapped(lower, upper, fraction, target);
}

std::optional<SourceColor> GradientSampler::mapped(int lower, int upper, double fraction,
                                                   SourceColor::Space target) const {
    const int count = static_cast<int>(paint.stops.size());
    if (!isOutputSpace(target) || lower < 0 || lower >= count || upper < 0 || upper >= count)
        return std::nullopt;
    // Put this way round so that NaN is refused too.
    if (!(fraction >= 0 && fraction <= 1)) return std::nullopt;
    // If both indexes name one stop, the weight can't change the mix, so there is nothing to bend.
    const double upperWeight = lower == upper ? fraction : weight(lower, fraction);
    return labs.empty() ? mappedSource(sourceMix(lower, upper, upperWeight), target)
                        : mappedLab(lower, upper, upperWeight, target);
}

// Mixed with premultiplied alpha: a transparent stop gives no colour, only its alpha.
std::optional<SourceColor> GradientSampler::mappedLab(int lower, int upper, double weight,
                                                      SourceColor::Space target) const {
    const double upperAlpha = paint.stops[upper].color.alpha;
    const double alpha = (1 - weight) * paint.stops[lower].color.alpha + weight * upperAlpha;
    // The upper stop's share of the alpha, not of the distance. From opaque to fully transparent
    // at weight 0.75, alpha is 0.25 and this is 0, so the opaque colour stays. At zero alpha the
    // division would fail, so the plain weight serves.
    const double colorWeight = alpha > 0 ? weight * upperAlpha / alpha : weight;
    const auto &from = labs[lower], &to = labs[upper];
    const OKLabColor mixed{mix(from.lightness, to.lightness, colorWeight),
                           mix(from.a, to.a, colorWeight), mix(from.b, to.b, colorWeight)};
    const auto result = mixed.gamutMapped(target, alpha, clippingTolerance);
    if (!result) return std::nullopt;
    return result->color;
}

std::optional<SourceColor> GradientSampler::mappedSource(SourceColor color,
                                                         SourceColor::Space target) const {
    if (color.previewEncoding) return color.converted(target);
    if (color.space == SourceColor::Space::lab) {
        static const std::vector<double> usualRange{-100, 100, -100, 100};
        const auto& range = paint.sourceLabRange ? *paint.sourceLabRange : usualRange;
        // The range lists the least and greatest a, then the same for b. Under the usual range a b
        // of 150 becomes 100. This must precede the conversion, which reads these components.
        color.components[1] = std::clamp(color.components[1], range[0], range[1]);
        color.components[2] = std::clamp(color.components[2], range[2], range[3]);
    }
    const auto source = color.platformColor();
    if (!source) return std::nullopt;
    const auto matched = source->converted(
        target == SourceColor::Space::displayP3 ? ColorSpace::displayP3() : ColorSpace::sRGB());
    SourceColor result{.space = target, .alpha = color.alpha};
    // Each component is clipped by itself here, whereas the OKLab route lowers the chroma.
    for (int i = 0; i < 3; ++i)
        result.components[i] = ClosedRange<double>{0, 1}.clamp(matched.components[i]);
    return result;
}

std::vector<double> GradientSampler::segmentFractions(int lower) const {
    if (lower < 0 || lower + 1 >= static_cast<int>(paint.stops.size())) return {};
    const auto& stop = paint.stops[lower];
    const double span = paint.stops[lower + 1].location - stop.location;

    // At least two steps, so that even a segment without length gives 0, 0.5 and 1.
    const int steps = std::max(2, static_cast<int>(std::ceil(stepsPerLocation * span)));
    std::vector<double> fractions;
    for (int k = 0; k <= steps; ++k) fractions.push_back(static_cast<double>(k) / steps);
    if (!(span > 0) || stop.midpoint == 0.5) return fractions;

    // Where the bent transition passes each 256th.
    const double exponent = std::log(stop.midpoint) / -std::numbers::ln2;
    for (int k = 1; k < midpointSteps; ++k)
        fractions.push_back(std::pow(static_cast<double>(k) / midpointSteps, exponent));
    // Added as it is, since the power above may miss it by a rounding error.
    fractions.push_back(stop.midpoint);
    // unique() drops only neighbours that are equal, so the sorting has to come first.
    std::ranges::sort(fractions);
    const auto repeated = std::ranges::unique(fractions);
    fractions.erase(repeated.begin(), repeated.end());
    return fractions;
}

}  // namespace zerafin
