#include "platform/path/PathStorage.h"
#include "platform/path/region/ConnectedOutlines.h"
#include "platform/path/region/RegionOperation.h"
#include "platform/path/stroke/Stroker.h"

namespace zerafin {

using region::Operation;

Path Path::fromOutline(std::vector<PathElement> outline) {
    Path result;
    if (!outline.empty())
        result.storage = std::make_shared<const Storage>(Storage{std::move(outline), true});
    return result;
}

Path Path::combined(const Path& other, Operation operation, FillRule rule) const {
    const auto operand = [](const Path& path) {
        return region::Operand{path.elements(), path.storage && path.storage->isNormalized};
    };
    return fromOutline(regionOutline(operand(*this), operand(other), operation, rule));
}

Path Path::normalized(FillRule rule) const {
    return storage && storage->isNormalized ? *this : combined({}, Operation::normalize, rule);
}

Path Path::united(const Path& other, FillRule rule) const {
    return combined(other, Operation::unite, rule);
}
Path Path::intersection(const Path& other, FillRule rule) const {
    return combined(other, Operation::intersect, rule);
}
Path Path::subtracting(const Path& other, FillRule rule) const {
    return combined(other, Operation::subtract, rule);
}
bool Path::intersects(const Path& other, FillRule rule) const {
    return !intersection(other, rule).isEmpty();
}

std::vector<Path> Path::components() const {
    const Path regions = normalized(FillRule::evenOdd);
    std::vector<Path> result;
    for (std::vector<PathElement>& outline : region::connectedOutlines(regions.elements()))
        result.push_back(fromOutline(std::move(outline)));
    return result;
}

Path Path::stroked(const StrokeOptions& options) const {
    if (!(options.width > 0) || !std::isfinite(options.width)) return {};
    Stroker stroker(options);
    forEachContour(elements(), false, [&](std::span<const Segment> contour, bool isClosed) {
        stroker.add(contour, isClosed);
    });
    return fromOutline(region::coveredOutline(stroker.pieces));
}

}  // namespace zerafin
