/*
 * Does the arithmetic of rectangles and affine transforms. A null rectangle stands for nothing at
 * all, unlike one without size, which still has a place: unions ignore the null one and
 * intersections return it. Transforming a rectangle builds on this, growing a box from null by one
 * corner after another.
 */
#include "platform/base/Geometry.h"

namespace zerafin {

bool Rect::isFinite() const {
    // The sums are checked too, because finite parts can overflow: 1e308 + 1e308 is infinite.
    return std::isfinite(x) && std::isfinite(y) && std::isfinite(width) && std::isfinite(height) &&
           std::isfinite(x + width) && std::isfinite(y + height);
}

bool Rect::contains(Point p) const {
    // The upper edges don't belong to the rectangle, so a point on the border of two neighbours
    // lies in just one.
    return !isEmpty() && p.x >= minX() && p.x < maxX() && p.y >= minY() && p.y < maxY();
}

bool Rect::intersects(const Rect& other) const {
    // Strict comparisons: rectangles that only touch don't intersect.
    return !isNull() && !other.isNull() && minX() < other.maxX() && other.minX() < maxX() &&
           minY() < other.maxY() && other.minY() < maxY();
}

Rect Rect::inset(double dx, double dy) const {
    if (isNull()) return *this;
    const Rect result{minX() + dx, minY() + dy, extentX() - 2 * dx, extentY() - 2 * dy};
    // A width of 10 inset by 5 leaves an empty rectangle that keeps its place; by 6 it would be
    // -2, and the result is null.
    return result.width < 0 || result.height < 0 ? null() : result;
}

Rect Rect::united(const Rect& other) const {
    if (isNull()) return other.standardized();
    if (other.isNull()) return standardized();
    return fromEdges(std::min(minX(), other.minX()), std::min(minY(), other.minY()),
                     std::max(maxX(), other.maxX()), std::max(maxY(), other.maxY()));
}

Rect Rect::united(Point p) const {
    return united(Rect{p.x, p.y, 0, 0});
}

Rect Rect::intersected(const Rect& other) const {
    if (isNull() || other.isNull()) return null();
    const double left = std::max(minX(), other.minX()), right = std::min(maxX(), other.maxX());
    const double low = std::max(minY(), other.minY()), high = std::min(maxY(), other.maxY());
    // Unlike intersects(), this accepts touching edges and gives a rectangle without width or
    // height.
    return left > right || low > high ? null() : fromEdges(left, low, right, high);
}

Rect Rect::integral() const {
    // Grows outwards, so 1.2 to 2.5 becomes 1 to 3.
    if (isNull() || !isFinite()) return *this;
    return fromEdges(std::floor(minX()), std::floor(minY()), std::ceil(maxX()), std::ceil(maxY()));
}

AffineTransform AffineTransform::rotation(double radians) {
    const double cosine = std::cos(radians), sine = std::sin(radians);
    return {cosine, sine, -sine, cosine, 0, 0};
}

bool AffineTransform::isFinite() const {
    return std::isfinite(a) && std::isfinite(b) && std::isfinite(c) && std::isfinite(d) &&
           std::isfinite(tx) && std::isfinite(ty);
}

Rect AffineTransform::apply(const Rect& rect) const {
    if (rect.isNull()) return rect;
    Rect box = Rect::null();
    // All four corners are needed, as a rotation can bring any of them to the edge of the box.
    for (const double x : {rect.minX(), rect.maxX()})
        for (const double y : {rect.minY(), rect.maxY()}) box = box.united(apply(Point{x, y}));
    return box;
}

AffineTransform AffineTransform::concatenating(const AffineTransform& next) const {
    // This transform acts first, then `next`. A shift by 5 followed by a scale of 2 shifts by 5 *
    // 2 = 10; the other way round it stays 5.
    return {a * next.a + b * next.c,
            a * next.b + b * next.d,
            c * next.a + d * next.c,
            c * next.b + d * next.d,
            tx * next.a + ty * next.c + next.tx,
            tx * next.b + ty * next.d + next.ty};
}

AffineTransform AffineTransform::inverted() const {
    const double det = determinant();
    // A transform that flattens the plane has no inverse and comes back unchanged, so callers who
    // must know have to look at the determinant.
    if (det == 0 || !std::isfinite(det)) return *this;
    // For a scale of 2 with a shift of 10 the determinant is 4, and the new shift is -2 * 10 / 4 =
    // -5.
    return {d / det, -b / det, -c / det, a / det, (c * ty - d * tx) / det, (b * tx - a * ty) / det};
}

}  // namespace zerafin
