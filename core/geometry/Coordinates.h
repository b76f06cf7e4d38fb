#pragma once

#include <cmath>

#include "platform/base/Geometry.h"

// What every geometry kind, box and transform demands of its numbers.
namespace zerafin {

constexpr double maximumCoordinate = 1e12;

// Not a number and infinity fail, like everything beyond the limit.
inline bool isWithinLimit(double value) {
    return std::abs(value) <= maximumCoordinate;
}
inline bool isWithinLimit(Point p) {
    return isWithinLimit(p.x) && isWithinLimit(p.y);
}
inline bool isWhole(double value) {
    return std::isfinite(value) && value == std::round(value);
}
inline bool isWhole(Point p) {
    return isWhole(p.x) && isWhole(p.y);
}
inline bool isWholeFrom(double least, double value) {
    return isWhole(value) && isWithinLimit(value) && value >= least;
}
inline Point rounded(Point p) {
    return {std::round(p.x), std::round(p.y)};
}

// Whole, when only the noise of arithmetic parts it from that.
inline double withoutNoise(double value, double tolerance) {
    const double whole = std::round(value);
    return std::abs(value - whole) < tolerance ? whole : value;
}

// Edges that are whole up to the noise of arithmetic become whole, the others move outward. A box
// with an extent keeps one. Null and infinite rectangles stay.
Rect outwardIntegralRect(const Rect&);

// Whether a side is more than the noise of arithmetic.
inline bool hasExtent(double side) {
    return side > 1e-9;
}
// Where a box is flat, it takes the pixel that it lies in: what is measured has a size.
Rect withExtents(const Rect&);

// Within the limit and at least 1 × 1; on demand with whole edges.
bool rectIsValid(const Rect&, bool wholeNumbers);

// Points, offsets and rectangles keep their place in a frame that becomes another one, each axis on
// its own. On an axis where `from` has no extent they are moved and keep their size.
Point remapPoint(Point, const Rect& from, const Rect& to);
Point remapOffset(Point, const Rect& from, const Rect& to);
AffineTransform remapping(const Rect& from, const Rect& to);
// On whole pixels the result stays inside the whole box of `to` and at least 1 × 1.
Rect remapRect(bool wholePixels, const Rect&, const Rect& from, const Rect& to);

}  // namespace zerafin
