/*
 * Keeps the colour stops of a ramp and derives from them samples for a target space, a ramp in
 * another space, or one with fewer stops. The stops don't change after construction, so the last
 * two are ramps of their own; just the samples are filled in later, under a lock. A straight mix
 * in one space may be bent in another, which is why `converted` puts more stops in before
 * converting, and `thinned` can drop those that lie on a line.
 */
#include <algorithm>
#include <cmath>
#include <mutex>

#include "platform/draw/RampSamples.h"

namespace zerafin {
namespace {

using Stop = ColorRamp::Stop;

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
        // At most 256 steps, which puts 255 stops between two. A span of 0.01 comes to 2.56 and
        // gets 3 steps. Stops at the same location get nothing between them, so a hard edge stays
        // hard.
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

bool isOnTheWay(const Stop& stop, const Stop& from, const Stop& to, double tolerance) {
    const double span = to.location - from.location;
    // Within one location there is no share to compute, so the stop has to equal the later end.
    if (span <= 0) return stop.components == to.components && stop.alpha == to.alpha;
    const double share = (stop.location - from.location) / span;
    const auto isNear = [&](double value, double low, double high) {
        return std::abs(low + (high - low) * share - value) <= tolerance;
    };
    for (std::size_t c = 0; c < stop.components.size(); c++)
        if (!isNear(stop.components[c], from.components[c], to.components[c])) return false;
    return isNear(stop.alpha, from.alpha, to.alpha);
}

}  // namespace

struct ColorRamp::Storage {
    ColorSpace space;
    std::vector<Stop> stops;
    mutable std::mutex mutex = {};
    mutable std::shared_ptr<const RampSamples> samples = nullptr;
};

ColorRamp::ColorRamp(ColorSpace space, std::vector<Stop> stops) {
    // Has to come before the move, which hands the buffer over as it is.
    stops.shrink_to_fit();  // many ramps are kept
    storage = std::make_shared<const Storage>(std::move(space), std::move(stops));
}

const ColorSpace& ColorRamp::space() const {
    return storage->space;
}
std::span<const ColorRamp::Stop> ColorRamp::stops() const {
    return storage->stops;
}

std::shared_ptr<const RampSamples> ColorRamp::samples(const ColorSpace& target) const {
    const std::lock_guard lock(storage->mutex);
    // Samples for one target are kept; another target replaces them, while earlier callers still
    // hold theirs. They are made under the lock, so a second caller waits and reuses them, and
    // making them must not call `samples` on the same ramp.
    if (!storage->samples || storage->samples->target != target)
        storage->samples = std::make_shared<const RampSamples>(*this, target);
    return storage->samples;
}

ColorRamp ColorRamp::converted(const ColorSpace& target) const {
    const ColorConversion conversion(space(), target);
    if (conversion.isIdentity()) return *this;
    std::vector<Stop> all = withStopsBetween(stops());
    const std::size_t from = space().componentCount(), to = target.componentCount();
    std::vector<double> components, result(all.size() * to);
    for (const Stop& stop : all)
        components.insert(components.end(), stop.components.begin(),
                          stop.components.begin() + from);
    conversion.convert(components, result, all.size());
    for (std::size_t i = 0; i < all.size(); i++) {
        // Clears what would be left of the old components where the target has fewer.
        all[i].components = {};
        std::copy_n(&result[i * to], to, all[i].components.begin());
    }
    return ColorRamp(target, std::move(all));
}

ColorRamp ColorRamp::thinned(double tolerance) const {
    constexpr std::size_t farthest = 64;  // looking back further would take too long
    const std::vector<Stop>& all = storage->stops;
    std::vector<Stop> result;
    std::size_t kept = 0;
    // Stretches a line from the last kept stop as far as it goes. When a stop under it strays, the
    // line ends one stop earlier, where it was still good. With a small tolerance, values 0, 0.25,
    // 0.5, 0.5, 0.5 at even distances keep the first, the third and the last.
    for (std::size_t next = 0; next < all.size(); next++) {
        const bool isStraight =
            next - kept <= farthest &&
            (next == kept ||
             std::all_of(all.begin() + kept + 1, all.begin() + next, [&](const Stop& stop) {
                 return isOnTheWay(stop, all[kept], all[next], tolerance);
             }));
        if (!isStraight) {
            // Neighbours have nothing between them and count as straight, so `next` is at least
            // two further here and `kept` moves on.
            kept = next - 1;
            result.push_back(all[kept]);
        }
        if (next == 0 || next + 1 == all.size()) result.push_back(all[next]);
    }
    return ColorRamp(space(), std::move(result));
}

}  // namespace zerafin
