/*
 * Finds points on a straight piece or its endless line with dot and cross products, without ever
 * dividing by a zero length or by the zero of parallel lines.
 */
#include "core/text/GlyphSnapGeometry.h"

namespace zerafin {

Point SnapSegment::closestPoint(Point p) const {
    const Point along = b - a;
    const double squared = dot(along, along);
    const double t = squared > 0 ? dot(p - a, along) / squared : 0;
    return t > 0 ? a + along * std::min(t, 1.0) : a;  // also when it is not a number
}

std::optional<Point> SnapSegment::lineProjection(Point p) const {
    const Point along = b - a;
    const double size = length(along);
    if (!(size > 0 && std::isfinite(size))) return std::nullopt;
    const Point normal{-along.y / size, along.x / size};
    return p - normal * dot(p - a, normal);
}

std::optional<Point> SnapSegment::intersection(const SnapSegment& line) const {
    const Point along = b - a, direction = line.b - line.a;
    const double denominator = cross(along, direction);
    if (denominator == 0) return std::nullopt;
    // With the piece from (0, 0) to (10, 0) and a line from (4, -5) to (4, 5) this is 40 / 100, so
    // the answer is (4, 0).
    const double t = cross(line.a - a, direction) / denominator;
    if (!(t >= 0 && t <= 1)) return std::nullopt;
    return a + along * t;
}

}  // namespace zerafin
