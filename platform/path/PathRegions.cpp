#include "platform/path/PathStorage.h"
#include "platform/path/region/RegionOperation.h"

namespace zerafin {

using region::Operation;

Path Path::combined(const Path& other, region::Operation operation, FillRule rule) const {
    const auto operand = [](const Path& path) {
        return region::Operand{path.elements(), path.storage && path.storage->isNormalized};
    };
    std::vector<PathElement> outline =
        regionOutline(operand(*this), operand(other), operation, rule);
    Path result;
    if (!outline.empty())
        result.storage = std::make_shared<const Storage>(Storage{std::move(outline), true});
    return result;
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

namespace {
[[noreturn]] void notYet() {
    throw std::logic_error("Path regions are being written.");
}
}  // namespace

std::vector<Path> Path::components() const {
    notYet();
}
Path Path::dashed(double, std::span<const double>) const {
    notYet();
}
Path Path::stroked(const StrokeOptions&) const {
    notYet();
}

}  // namespace zerafin
