#pragma once

#include <algorithm>
#include <cmath>
#include <limits>

// Points, sizes, rectangles and affine maps in doubles, shared by everything that has a place.
namespace zerafin {

struct Point {
    double x = 0, y = 0;

    bool isFinite() const { return std::isfinite(x) && std::isfinite(y); }
    bool operator==(const Point&) const = default;
};

constexpr Point operator+(Point a, Point b) {
    return {a.x + b.x, a.y + b.y};
}
constexpr Point operator-(Point a, Point b) {
    return {a.x - b.x, a.y - b.y};
}
constexpr Point operator-(Point a) {
    return {-a.x, -a.y};
}
constexpr Point operator*(Point a, double scale) {
    return {a.x * scale, a.y * scale};
}
constexpr double dot(Point a, Point b) {
    return a.x * b.x + a.y * b.y;
}
constexpr double cross(Point a, Point b) {
    return a.x * b.y - a.y * b.x;
}
inline double length(Point a) {
    return std::hypot(a.x, a.y);
}

struct Size {
    double width = 0, height = 0;

    bool operator==(const Size&) const = default;
};

// A negative size is kept as it was given; edges and extents are those of the normalised rectangle.
// The null rectangle stands for no area at all and differs from an empty one, which has a place.
struct Rect {
    double x = 0, y = 0, width = 0, height = 0;

    static constexpr Rect null() {
        return {std::numeric_limits<double>::infinity(), std::numeric_limits<double>::infinity(), 0,
                0};
    }
    static Rect fromEdges(double minX, double minY, double maxX, double maxY) {
        return {minX, minY, maxX - minX, maxY - minY};
    }

    double minX() const { return std::min(x, x + width); }
    double minY() const { return std::min(y, y + height); }
    double maxX() const { return std::max(x, x + width); }
    double maxY() const { return std::max(y, y + height); }
    double midX() const { return minX() + extentX() / 2; }
    double midY() const { return minY() + extentY() / 2; }
    double extentX() const { return std::abs(width); }
    double extentY() const { return std::abs(height); }
    Point origin() const { return {minX(), minY()}; }
    Size size() const { return {extentX(), extentY()}; }

    bool isNull() const {
        return x == std::numeric_limits<double>::infinity() ||
               y == std::numeric_limits<double>::infinity();
    }
    bool isEmpty() const { return isNull() || width == 0 || height == 0; }
    bool isFinite() const;

    // The least edges are inside, the greatest are not.
    bool contains(Point) const;
    // Edges may fall together.
    bool encloses(const Rect& other) const {
        return minX() <= other.minX() && other.maxX() <= maxX() && minY() <= other.minY() &&
               other.maxY() <= maxY();
    }
    // Rectangles that only touch do not intersect; one without width or height inside another does.
    bool intersects(const Rect&) const;

    Rect standardized() const {
        return isNull() ? *this : Rect{minX(), minY(), extentX(), extentY()};
    }
    Rect translated(double dx, double dy) const { return {x + dx, y + dy, width, height}; }
    Rect inset(double dx, double dy) const;  // null when nothing is left
    Rect united(const Rect&) const;          // null is neutral, an empty rectangle is not
    Rect united(Point) const;
    Rect intersected(const Rect&) const;  // null when they have no point in common
    Rect integral() const;                // grown to whole edges

    bool operator==(const Rect&) const = default;
};

// Maps (x, y) to (a·x + c·y + tx, b·x + d·y + ty).
struct AffineTransform {
    double a = 1, b = 0, c = 0, d = 1, tx = 0, ty = 0;

    static AffineTransform translation(double dx, double dy) { return {1, 0, 0, 1, dx, dy}; }
    static AffineTransform scale(double sx, double sy) { return {sx, 0, 0, sy, 0, 0}; }
    static AffineTransform rotation(double radians);

    bool isIdentity() const { return *this == AffineTransform{}; }
    bool isFinite() const;
    double determinant() const { return a * d - b * c; }

    Point apply(Point p) const { return {a * p.x + c * p.y + tx, b * p.x + d * p.y + ty}; }
    Point applyLinear(Point p) const { return {a * p.x + c * p.y, b * p.x + d * p.y}; }
    Rect apply(const Rect&) const;  // the box of the four mapped corners; null stays null

    // First this map, then the other one.
    AffineTransform concatenating(const AffineTransform& next) const;
    // A singular map is returned unchanged: callers that care test the determinant.
    AffineTransform inverted() const;

    // What is drawn afterwards is moved or scaled before this map applies.
    AffineTransform translated(double dx, double dy) const {
        return translation(dx, dy).concatenating(*this);
    }
    AffineTransform scaled(double sx, double sy) const {
        return scale(sx, sy).concatenating(*this);
    }

    bool operator==(const AffineTransform&) const = default;
};

}  // namespace zerafin
