/*
 * Does the arithmetic of an object's placement: the direction and length of its axes, its
 * validity, turns, and the way back to local coordinates. The columns (a, b) and (c, d) are where
 * the local unit axes end up, so angle and stretch are read from them without the offset. Turned
 * transforms are cleared of rounding noise before they are returned, which lets them be compared
 * with ==.
 */
#include "core/model/ObjectTransform.h"

#include <cmath>
#include <numbers>

#include "core/geometry/Coordinates.h"

namespace zerafin {

namespace {

double snapped(double value) {
    return withoutNoise(value, 1e-12);
}

// That of a turned unit is exactly 1.
double lengthOf(double x, double y) {
    const double length = std::hypot(x, y);
    return withoutNoise(length, 1e-12 * length);
}

}  // namespace

double ObjectTransform::angle() const {
    // Mirrored artwork has negative zeros, which would show as -0 and -180.
    return std::atan2(b + 0.0, a) * 180 / std::numbers::pi;
}

Size ObjectTransform::stretch() const {
    return {lengthOf(a, b), lengthOf(c, d)};
}

// Divides by the lengths of both axes, so neither may be zero; a valid transform has none that is.
// The offset stays as it is.
ObjectTransform ObjectTransform::unstretched() const {
    const Size stretch = this->stretch();
    return {a / stretch.width, b / stretch.width, c / stretch.height, d / stretch.height, tx, ty};
}

bool ObjectTransform::isValid() const {
    for (const double number : {a, b, c, d, tx, ty})
        if (!isWithinLimit(number)) return false;
    // The determinant is the area that a local unit square covers on the artboard. Near zero, the
    // inverse that localPoint and unapplying need would blow up or not exist.
    return std::abs(d * a - c * b) >= 1e-12;
}

Point ObjectTransform::localPoint(Point displacement) const {
    return affine().inverted().applyLinear(displacement);
}

ObjectTransform ObjectTransform::rotated(double degrees, Point center) const {
    const double radians = degrees * std::numbers::pi / 180;
    // The computed cosine of 90 degrees is about 6e-17. It has to become 0 before the products, or
    // a large offset would magnify it beyond what the final rounding removes.
    const double s = snapped(std::sin(radians)), k = snapped(std::cos(radians));
    const Point arm{tx - center.x, ty - center.y};
    return ObjectTransform{a * k - b * s,
                           a * s + b * k,
                           c * k - d * s,
                           c * s + d * k,
                           center.x + arm.x * k - arm.y * s,
                           center.y + arm.x * s + arm.y * k}
        .withoutNoise();
}

ObjectTransform ObjectTransform::withoutNoise() const {
    return {snapped(a), snapped(b), snapped(c), snapped(d), snapped(tx), snapped(ty)};
}

}  // namespace zerafin
