#include "platform/path/Path.h"

namespace zerafin {

namespace {
[[noreturn]] void notYet() {
    throw std::logic_error("Path regions are being written.");
}
}  // namespace

Path Path::normalized(FillRule) const {
    notYet();
}
Path Path::united(const Path&, FillRule) const {
    notYet();
}
Path Path::intersection(const Path&, FillRule) const {
    notYet();
}
Path Path::subtracting(const Path&, FillRule) const {
    notYet();
}
bool Path::intersects(const Path&, FillRule) const {
    notYet();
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
