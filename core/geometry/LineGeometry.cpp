/*
 * Turns a segment with a thickness into the rectangle it paints: normal() gives the unit vector
 * across it, strip() lays the thickness out along that vector, and path() and bounds() do so only
 * for a valid line.
 */
#include "core/geometry/LineGeometry.h"

#include <cmath>

#include "core/geometry/Coordinates.h"

namespace zerafin {

bool LineGeometry::isValid() const {
    return start.id != end.id && start.position != end.position && isWithinLimit(start.position) &&
           isWithinLimit(end.position) && isWhole(thickness) && thickness >= 1 &&
           isWithinLimit(thickness);
}

bool LineGeometry::isAxisAligned() const {
    return start.position.x == end.position.x || start.position.y == end.position.y;
}

Point LineGeometry::normal() const {
    const Point along = end.position - start.position;
    const double distance = length(along);
    // Written as a negation so that a NaN distance ends here too, not just a zero one.
    if (!(distance > 0)) return {};
    const Point normal{-along.y / distance, along.x / distance};
    // From (0, 0) to (30, 40) this is (-0.8, 0.6); with the ends swapped (0.8, -0.6) is negated to
    // the same.
    return normal.y < 0 || (normal.y == 0 && normal.x < 0) ? -normal : normal;
}

Path LineGeometry::strip(double against) const {
    const Point across = normal();
    if (across == Point{}) return {};
    const Point low = across * -against, high = across * (thickness - against);
    PathBuilder strip;
    strip.move(start.position + low);
    strip.line(end.position + low);
    strip.line(end.position + high);
    strip.line(start.position + high);
    strip.close();
    return strip.build();
}

Path LineGeometry::path() const {
    // A thickness of 3 puts floor(1.5) = 1 against the normal and 2 along it.
    return isValid() ? strip(std::floor(thickness / 2)) : Path();
}

Rect LineGeometry::bounds() const {
    const Rect box = path().boundingBox();
    return box.isNull() ? Rect{} : outwardIntegralRect(box);
}

}  // namespace zerafin
