#pragma once

#include <span>
#include <vector>

#include "platform/path/Path.h"

namespace zerafin {

// The length of a vector, without the care that `length` takes of squares beyond the largest
// number.
inline double norm(Point a) {
    return std::sqrt(dot(a, a));
}

// The unit vector along a direction, or (0, 0) when there is none.
inline Point unit(Point direction) {
    const double size = norm(direction);
    return size > 0 ? direction * (1 / size) : Point{};
}
// Whether areas and curvatures can be worked out: finite, and not so far out that they overflow.
inline bool isMeasurable(Point p) {
    return std::abs(p.x) < 1e100 && std::abs(p.y) < 1e100;
}
inline Point turnedLeft(Point p) {
    return {-p.y, p.x};
}

// One side of a contour: a straight line from points[0] to points[3], or the cubic with these
// control points. Quadratic curves are raised to cubics.
struct Segment {
    Point points[4];
    bool isLine = false;

    static Segment line(Point from, Point to) { return {{from, from, to, to}, true}; }
    static Segment cubic(Point from, Point control1, Point control2, Point to) {
        return {{from, control1, control2, to}, false};
    }
    static Segment quadratic(Point from, Point control, Point to) {
        return cubic(from, from + (control - from) * (2.0 / 3), to + (control - to) * (2.0 / 3),
                     to);
    }

    Point start() const { return points[0]; }
    Point end() const { return points[3]; }
    Point at(double t) const {
        if (isLine) return points[0] + (points[3] - points[0]) * t;  // exact along an axis
        const double s = 1 - t;
        return points[0] * (s * s * s) + points[1] * (3 * s * s * t) + points[2] * (3 * s * t * t) +
               points[3] * (t * t * t);
    }
    Point derivative(double t) const {
        if (isLine) return points[3] - points[0];
        const double s = 1 - t;
        return (points[1] - points[0]) * (3 * s * s) + (points[2] - points[1]) * (6 * s * t) +
               (points[3] - points[2]) * (3 * t * t);
    }
    Point secondDerivative(double t) const;

    Segment reversed() const { return {{points[3], points[2], points[1], points[0]}, isLine}; }
    Segment part(double from, double to) const;  // runs backwards when `from` is the greater one

    // Handles go along with their ends.
    Segment movedTo(Point start, Point end) const {
        if (isLine) return line(start, end);
        return cubic(start, points[1] + (start - points[0]), points[2] + (end - points[3]), end);
    }

    // A line when the control points lie on the chord, as straight sides of curved shapes often do.
    Segment straightened(double tolerance) const;

    Rect controlPointBox() const {
        const double left =
            std::min(std::min(points[0].x, points[1].x), std::min(points[2].x, points[3].x));
        const double right =
            std::max(std::max(points[0].x, points[1].x), std::max(points[2].x, points[3].x));
        const double low =
            std::min(std::min(points[0].y, points[1].y), std::min(points[2].y, points[3].y));
        const double high =
            std::max(std::max(points[0].y, points[1].y), std::max(points[2].y, points[3].y));
        return Rect::fromEdges(left, low, right, high);
    }
    Rect boundingBox() const;
    // The parameters strictly between 0 and 1 where x or y turns, unordered; at most two each.
    int extrema(double Point::*coordinate, double (&parameters)[2]) const;
    // Twice the area between the segment and its lines to `origin`, positive when seen
    // anticlockwise.
    double doubledArea(Point origin) const;
    struct Nearest {
        double t, distance;
    };
    Nearest nearest(Point) const;
    double distance(Point p) const { return nearest(p).distance; }
    // How often the segment crosses the ray from a point to the right upwards, less how often
    // downwards. Summed over closed contours this is the winding number.
    int windingAround(Point) const;
};

std::vector<Segment> reversed(std::span<const Segment>);

// Calls visit(const Segment&) for every side of every contour, without lone moves. A contour that
// ends away from its start gets the line back when it has a close element, or always with
// `closeAll`.
template <class Visitor>
void forEachSegment(std::span<const PathElement> elements, bool closeAll, Visitor&& visit) {
    Point start, current;
    const auto close = [&] {
        if (current != start) visit(Segment::line(current, start));
        current = start;
    };
    for (const PathElement& element : elements) {
        switch (element.kind) {
            case PathElement::move:
                if (closeAll) close();
                start = element.points[0];
                break;
            case PathElement::line:
                visit(Segment::line(current, element.points[0]));
                break;
            case PathElement::quadratic:
                visit(Segment::quadratic(current, element.points[0], element.points[1]));
                break;
            case PathElement::cubic:
                visit(Segment::cubic(current, element.points[0], element.points[1],
                                     element.points[2]));
                break;
            case PathElement::close:
                close();
                continue;
        }
        current = element.end();
    }
    if (closeAll) close();
}

// The elements up to the next move.
inline std::span<const PathElement> firstContour(std::span<const PathElement> elements) {
    std::size_t end = 1;
    while (end < elements.size() && elements[end].kind != PathElement::move) end++;
    return elements.first(end);
}

// Calls visit(std::span<const Segment>, bool isClosed) for every contour, with the line back to its
// start as above. A contour that is closed where it began is a line without length; a lone move is
// none at all.
template <class Visitor>
void forEachContour(std::span<const PathElement> elements, bool closeAll, Visitor&& visit) {
    std::vector<Segment> contour;
    while (!elements.empty()) {
        const auto outline = firstContour(elements);
        elements = elements.subspan(outline.size());
        if (outline.size() == 1) continue;
        const Point start = outline[0].points[0];
        contour.clear();
        forEachSegment(outline, closeAll, [&](const Segment& side) { contour.push_back(side); });
        if (contour.empty()) contour.push_back(Segment::line(start, start));
        visit(std::span<const Segment>(contour), outline.back().kind == PathElement::close);
    }
}

}  // namespace zerafin
