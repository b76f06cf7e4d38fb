/*
 * Paints gradients with colour ramps. A gradient is sampled segment by segment into a ramp for the
 * target space, which is then converted to the space of the sheet, thinned out and put into a
 * cache that all calls share. In an ink group, gradients between inks of one profile go another
 * way: their components are mixed directly, and nothing is kept. Either ramp is drawn in a unit
 * square that is stretched over the object's bounds. A gradient that can't be sampled paints
 * nothing.
 */
#include "core/render/GradientRenderer.h"

#include <cmath>

#include "core/color/GradientSampler.h"
#include "platform/base/Cache.h"
#include "platform/base/HashMixer.h"
#include "platform/draw/RampSamples.h"

namespace zerafin {
namespace {

// What a ramp depends on. The hash stands for the profiles, which needn't stay in memory for that.
struct RampKey {
    GradientPaint::Interpolation interpolation;
    std::optional<std::vector<double>> sourceLabRange;
    std::vector<GradientStop> stops;  // without their ids and profiles
    SourceColor::Space target;
    std::optional<ColorSpace> sheet;
    // Made from the stops and their profiles only. Keys that differ just in interpolation, Lab
    // range, target or sheet share a hash, and the comparison tells them apart.
    std::size_t hash;

    RampKey(const GradientPaint& paint, SourceColor::Space target,
            const std::optional<ColorSpace>& sheet)
        : interpolation(paint.interpolation),
          sourceLabRange(paint.sourceLabRange),
          stops(paint.stops.begin(), paint.stops.end()),
          target(target),
          sheet(sheet) {
        HashMixer mixer;
        // Works on the key's own copies. A profile has to be mixed in before it is dropped. Ids
        // are cleared so that equal gradients find the same ramp whatever their stops are called.
        for (GradientStop& stop : stops) {
            for (const double value : {stop.location, stop.midpoint, stop.color.alpha})
                mixer.add(value);
            for (const double component : stop.color.components) mixer.add(component);
            if (stop.color.iccProfile) mixer.add(*stop.color.iccProfile);
            stop.color.iccProfile.reset();
            stop.id = {};
        }
        hash = mixer.result();
    }
    bool operator==(const RampKey&) const = default;

    struct Hash {
        std::size_t operator()(const RampKey& key) const { return key.hash; }
    };
};

// Takes four components at most. A colour with fewer, such as the three of RGB, leaves the rest at
// zero.
ColorRamp::Stop rampStop(double location, const SourceColor& color) {
    ColorRamp::Stop stop{location, {}, color.alpha};
    for (std::size_t i = 0; i < std::min<std::size_t>(color.components.size(), 4); i++)
        stop.components[i] = color.components[i];
    return stop;
}

std::optional<ColorRamp> sampledRamp(const GradientPaint& paint, SourceColor::Space target) {
    const auto sampler = GradientSampler::make(paint);
    if (!sampler) return std::nullopt;
    std::vector<ColorRamp::Stop> samples;
    for (int i = 0; i + 1 < static_cast<int>(paint.stops.size()); i++) {
        const GradientStop &lower = paint.stops[i], &upper = paint.stops[i + 1];
        for (const double fraction : sampler->segmentFractions(i)) {
            const double location = lower.location + fraction * (upper.location - lower.location);
            auto color = sampler->mapped(i, i + 1, fraction, target);
            if (color && color->alpha == 0 && lower.color.alpha != upper.color.alpha) {
                // The end that can't be seen takes the colour that the way to it has.
                const double beside = lower.color.alpha == 0 ? 1e-9 : 0.999999999;
                color = sampler->mapped(i, i + 1, beside, target);
                if (color) color->alpha = 0;
            }
            if (!color) return std::nullopt;
            samples.push_back(rampStop(location, *color));
        }
    }
    return ColorRamp(
        target == SourceColor::Space::displayP3 ? ColorSpace::displayP3() : ColorSpace::sRGB(),
        std::move(samples));
}

bool isBetweenInksOfOneProfile(const GradientPaint& paint) {
    // Asks for the colour space of the first stop because inkRamp() takes it without a check of
    // its own.
    if (paint.interpolation != GradientPaint::Interpolation::sourceComponents ||
        paint.stops.empty() || !paint.stops.front().color.colorSpace())
        return false;
    return std::ranges::all_of(paint.stops, [&](const GradientStop& stop) {
        return stop.color.space == SourceColor::Space::iccCMYK &&
               stop.color.iccProfile == paint.stops.front().color.iccProfile;
    });
}

std::optional<ColorRamp> inkRamp(const GradientPaint& paint) {
    const auto sampler = GradientSampler::make(paint);
    if (!sampler) return std::nullopt;
    std::vector<ColorRamp::Stop> samples;
    for (int i = 0; i + 1 < static_cast<int>(paint.stops.size()); i++) {
        const GradientStop &lower = paint.stops[i], &upper = paint.stops[i + 1];
        // With a midpoint of 0.5 the two ends are enough, as the ramp runs evenly between them.
        // Any other midpoint bends the course, which takes samples in between.
        const auto fractions =
            lower.midpoint == 0.5 ? std::vector<double>{0, 1} : sampler->segmentFractions(i);
        for (const double fraction : fractions) {
            const double weight = sampler->weight(i, fraction);
            // One weight serves inks and alpha alike: from 0.2 to 0.6, a weight of 0.25 gives 0.3.
            const auto mixed = [&](double from, double to) { return from + (to - from) * weight; };
            ColorRamp::Stop stop = {};
            stop.location = lower.location + fraction * (upper.location - lower.location);
            stop.alpha = mixed(lower.color.alpha, upper.color.alpha);
            for (std::size_t c = 0; c < 4; c++)
                stop.components[c] = mixed(lower.color.components[c], upper.color.components[c]);
            samples.push_back(stop);
        }
    }
    return ColorRamp(*paint.stops.front().color.colorSpace(), std::move(samples));
}

// All colours, or those that a sheet of pixels needs, in its space. The last ones are kept.
std::optional<ColorRamp> keptRamp(const GradientPaint& paint, SourceColor::Space target,
                                  const std::optional<ColorSpace>& sheet) {
    constexpr std::size_t maximumBytes = 64 << 20;
    constexpr double tolerance = 1.0 / (1 << 18);  // a quarter of what 16 bits tell apart
    static Cache<RampKey, ColorRamp, RampKey::Hash> ramps(SIZE_MAX, maximumBytes);
    const RampKey key(paint, target, sheet);
    if (auto known = ramps.find(key)) return known;

    auto ramp = sampledRamp(paint, target);
    // Failures aren't stored, so such a gradient is sampled again at the next call.
    if (!ramp) return std::nullopt;
    std::size_t bytesPerStop = sizeof(ColorRamp::Stop);
    if (sheet) {
        // Thinned after the conversion, so that the tolerance holds for values in the sheet's own
        // space.
        ramp = ramp->converted(*sheet).thinned(tolerance);
        bytesPerStop += sizeof(RampSamples::Sample);
    }
    constexpr std::size_t bytesOfEntry = 1024;  // lists and tables
    // These bytes are the cache's only limit, as the number of entries is left open, so they have
    // to grow with what an entry holds.
    ramps.store(key, *ramp,
                bytesOfEntry + ramp->stops().size() * bytesPerStop +
                    2 * key.stops.size() * sizeof(GradientStop));
    return ramp;
}

}  // namespace

std::optional<ColorRamp> GradientRenderer::gradient(const GradientPaint& paint,
                                                    SourceColor::Space target) {
    return keptRamp(paint, target, std::nullopt);
}

void GradientRenderer::draw(const GradientPaint& paint, const Rect& bounds,
                            const ObjectTransform& transform, DrawingContext& context,
                            SourceColor::Space target, bool inInkGroup) {
    const auto ramp = inInkGroup && isBetweenInksOfOneProfile(paint)
                          ? inkRamp(paint)
                          : keptRamp(paint, target, context.colorSpace());
    if (!ramp) return;

    const SavedState saved(context);
    // The last change applies to points first: fractions of the bounds are scaled, moved to the
    // corner of the bounds, then transformed with the object. In bounds that begin at 10 and are
    // 200 wide, 0.5 lands on 110.
    context.concatenate(transform.affine());
    context.translate(bounds.minX(), bounds.minY());
    context.scale(bounds.extentX(), bounds.extentY());
    if (paint.kind == GradientPaint::Kind::linear)
        return context.drawLinearGradient(*ramp, paint.start, paint.end);
    const double aspect = paint.radialAspect;
    // Turns the circle into an ellipse. Dividing y by the aspect keeps the centre in place, and
    // the radius is measured so that the rim passes through the end. With start (0.5, 0.5), end
    // (0.5, 1) and aspect 2, the centre is (0.5, 0.25) and the radius 0.25, which reaches 0.5 down
    // but 0.25 across.
    context.scale(1, aspect);
    context.drawRadialGradient(
        *ramp, {paint.start.x, paint.start.y / aspect},
        std::hypot(paint.end.x - paint.start.x, (paint.end.y - paint.start.y) / aspect));
}

}  // namespace zerafin
