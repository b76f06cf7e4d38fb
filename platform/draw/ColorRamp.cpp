#include <algorithm>
#include <cmath>
#include <mutex>

#include "platform/draw/RampSamples.h"

namespace zerafin {
namespace {

using Stop = ColorRamp::Stop;

bool isOnTheWay(const Stop& stop, const Stop& from, const Stop& to) {
    constexpr double tolerance = 1.0 / 2048;
    const double span = to.location - from.location;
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

ColorRamp::ColorRamp(ColorSpace space, std::vector<Stop> stops)
    : storage(std::make_shared<const Storage>(std::move(space), std::move(stops))) {}

const ColorSpace& ColorRamp::space() const {
    return storage->space;
}
std::span<const ColorRamp::Stop> ColorRamp::stops() const {
    return storage->stops;
}

std::shared_ptr<const RampSamples> ColorRamp::samples(const ColorSpace& target) const {
    const std::lock_guard lock(storage->mutex);
    if (!storage->samples || storage->samples->target != target)
        storage->samples = std::make_shared<const RampSamples>(*this, target);
    return storage->samples;
}

ColorRamp ColorRamp::thinned() const {
    constexpr std::size_t farthest = 64;  // looking back further would take too long
    const std::vector<Stop>& all = storage->stops;
    std::vector<Stop> result;
    std::size_t kept = 0;
    for (std::size_t next = 0; next < all.size(); next++) {
        const bool isStraight =
            next - kept <= farthest &&
            (next == kept ||
             std::all_of(all.begin() + kept + 1, all.begin() + next,
                         [&](const Stop& stop) { return isOnTheWay(stop, all[kept], all[next]); }));
        if (!isStraight) {
            kept = next - 1;
            result.push_back(all[kept]);
        }
        if (next == 0 || next + 1 == all.size()) result.push_back(all[next]);
    }
    return ColorRamp(space(), std::move(result));
}

}  // namespace zerafin
