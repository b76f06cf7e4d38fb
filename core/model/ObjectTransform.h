#pragma once

#include <tuple>

#include "platform/base/Geometry.h"
#include "platform/json/Coding.h"

namespace zerafin {

// Places an object: maps a local point (x, y) to (a·x + c·y + tx, b·x + d·y + ty) of its artboard.
struct ObjectTransform {
    double a = 1, b = 0, c = 0, d = 1, tx = 0, ty = 0;

    static constexpr auto fields() {
        return std::tuple{
            json::field("a", &ObjectTransform::a),   json::field("b", &ObjectTransform::b),
            json::field("c", &ObjectTransform::c),   json::field("d", &ObjectTransform::d),
            json::field("tx", &ObjectTransform::tx), json::field("ty", &ObjectTransform::ty)};
    }
    static ObjectTransform from(const AffineTransform& t) {
        return {t.a, t.b, t.c, t.d, t.tx, t.ty};
    }

    AffineTransform affine() const { return {a, b, c, d, tx, ty}; }
    bool isIdentity() const { return *this == ObjectTransform{}; }
    bool isTranslation() const { return a == 1 && b == 0 && c == 0 && d == 1; }
    // Upright rectangles stay upright.
    bool preservesAxes() const { return (b == 0 && c == 0) || (a == 0 && d == 0); }
    double angle() const;  // of the local x axis, in degrees, clockwise as displayed
    Size stretch() const;  // how long one unit along each local axis is on the artboard
    ObjectTransform unstretched() const;  // the same axes with the artboard's unit of length
    // Every valid transform can be inverted.
    bool isValid() const;

    Point applying(Point local) const { return affine().apply(local); }
    Point unapplying(Point placed) const { return affine().inverted().apply(placed); }
    // What a displacement on the artboard is in local coordinates.
    Point localPoint(Point displacement) const;

    // Followed by a turn, clockwise as displayed. Quarter turns are exact.
    ObjectTransform rotated(double degrees, Point center) const;
    // Numbers that are whole but for noise become whole, so that what comes back to its place is
    // exactly there.
    ObjectTransform withoutNoise() const;

    bool operator==(const ObjectTransform&) const = default;
};

}  // namespace zerafin
