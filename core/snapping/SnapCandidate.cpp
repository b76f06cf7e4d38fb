#include "core/snapping/SnapCandidate.h"

#include <cmath>
#include <tuple>

namespace zerafin {

std::weak_ordering SnapCandidate::ranking(const SnapCandidate& other, bool spatially) const {
    const auto criteria = [&](const SnapCandidate& c) {
        // Distances count in whole steps: comparing them with a tolerance would be no order.
        const auto steps = [](double distance) { return std::round(distance * 1e7); };
        return std::tuple(!c.isBaselineOnLine(), !c.isHeld, steps(c.distance), c.kind,
                          spatially ? steps(c.spatialDistance) : 0, c.target.x, c.target.y);
    };
    const auto own = criteria(*this), others = criteria(other);
    return own < others   ? std::weak_ordering::less
           : others < own ? std::weak_ordering::greater
                          : std::weak_ordering::equivalent;
}

}  // namespace zerafin
