#include "core/render/GradientRenderer.h"

#include <cmath>

#include "core/color/GradientSampler.h"
#include "platform/base/Cache.h"

namespace zerafin {
namespace {

constexpr std::size_t maximumKept = 4096, maximumKeptBytes = 64 << 20;

// What a ramp depends on.
struct RampKey {
    GradientPaint::Interpolation interpolation;
    std::optional<std::vector<double>> sourceLabRange;
    SharedList<GradientStop> stops;
    SourceColor::Space target;

    bool operator==(const RampKey&) const = default;
};

struct RampKeyHash {
    std::size_t operator()(const RampKey& key) const {
        std::size_t hash = static_cast<std::size_t>(key.target);
        const auto add = [&](double value) { hash = hash * 31 + std::hash<double>()(value); };
        for (const GradientStop& stop : key.stops) {
            add(stop.location);
            for (const double component : stop.color.components) add(component);
        }
        return hash;
    }
};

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
        const auto fractions =
            lower.midpoint == 0.5 ? std::vector<double>{0, 1} : sampler->segmentFractions(i);
        for (const double fraction : fractions) {
            const double weight = sampler->weight(i, fraction);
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

}  // namespace

std::optional<ColorRamp> GradientRenderer::gradient(const GradientPaint& paint,
                                                    SourceColor::Space target) {
    static Cache<RampKey, ColorRamp, RampKeyHash> ramps(maximumKept, maximumKeptBytes);
    const RampKey key{paint.interpolation, paint.sourceLabRange, paint.stops, target};
    if (auto known = ramps.find(key)) return known;

    auto ramp = sampledRamp(paint, target);
    if (!ramp) return std::nullopt;
    constexpr std::size_t componentsPerSample = 4;
    std::size_t cost = sizeof(double) * componentsPerSample * ramp->stops().size();
    for (const GradientStop& stop : paint.stops)
        if (stop.color.iccProfile) cost += stop.color.iccProfile->size();
    ramps.store(key, *ramp, cost);
    return ramp;
}

void GradientRenderer::draw(const GradientPaint& paint, const Rect& bounds,
                            const ObjectTransform& transform, DrawingContext& context,
                            SourceColor::Space target, bool inInkGroup) {
    const auto ramp =
        inInkGroup && isBetweenInksOfOneProfile(paint) ? inkRamp(paint) : gradient(paint, target);
    if (!ramp) return;

    const SavedState saved(context);
    context.concatenate(transform.affine());
    context.translate(bounds.minX(), bounds.minY());
    context.scale(bounds.extentX(), bounds.extentY());
    if (paint.kind == GradientPaint::Kind::linear)
        return context.drawLinearGradient(*ramp, paint.start, paint.end);
    const double aspect = paint.radialAspect;
    context.scale(1, aspect);
    context.drawRadialGradient(
        *ramp, {paint.start.x, paint.start.y / aspect},
        std::hypot(paint.end.x - paint.start.x, (paint.end.y - paint.start.y) / aspect));
}

}  // namespace zerafin
