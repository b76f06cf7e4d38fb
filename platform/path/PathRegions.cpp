#include "platform/path/Path.h"
#include "platform/path/region/RegionOperation.h"

namespace zerafin {

using region::regionOutline, region::Winding;

namespace {

[[noreturn]] void notYet() {
    throw std::logic_error("Path regions are being written.");
}

bool isFilled(int winding, FillRule rule) {
    return rule == FillRule::evenOdd ? winding % 2 != 0 : winding != 0;
}

}  // namespace

Path Path::normalized(FillRule rule) const {
    return Path(
        regionOutline(*this, {}, [rule](const Winding& w) { return isFilled(w[0], rule); }));
}

Path Path::united(const Path& other, FillRule rule) const {
    return Path(regionOutline(*this, other, [rule](const Winding& w) {
        return isFilled(w[0], rule) || isFilled(w[1], rule);
    }));
}

Path Path::intersection(const Path& other, FillRule rule) const {
    return Path(regionOutline(*this, other, [rule](const Winding& w) {
        return isFilled(w[0], rule) && isFilled(w[1], rule);
    }));
}

Path Path::subtracting(const Path& other, FillRule rule) const {
    return Path(regionOutline(*this, other, [rule](const Winding& w) {
        return isFilled(w[0], rule) && !isFilled(w[1], rule);
    }));
}

bool Path::intersects(const Path& other, FillRule rule) const {
    return !intersection(other, rule).isEmpty();
}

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
