/*
 * Does the geometry of one contour side, a line or a cubic: cutting, bounds, area, nearest point
 * and winding. Lines get short direct answers. For curves, distance and winding are put as
 * polynomials in Bernstein form, relative to the point asked about, whose roots are the candidates
 * or crossings.
 */
#include "platform/path/Segment.h"

#include "platform/path/BernsteinRoots.h"

namespace zerafin {

// Blends the second differences of the control points at both ends, times 6; a cubic's second
// derivative is linear in t.
Point Segment::secondDerivative(double t) const {
    if (isLine) return {};
    const Point atStart = (points[2] - points[1]) - (points[1] - points[0]);
    const Point atEnd = (points[3] - points[2]) - (points[2] - points[1]);
    return atStart * (6 * (1 - t)) + atEnd * (6 * t);
}

// Builds the handles from a third of the derivative, scaled by the length of the range. For
// part(0.5, 0) that factor is -1/6, which turns the handles round. Ends at 0 or 1 are copied
// rather than computed, so that neighbours still meet exactly.
Segment Segment::part(double from, double to) const {
    if (from == 0 && to == 1) return *this;
    if (from == 1 && to == 0) return reversed();
    const Point first = from == 0 ? points[0] : from == 1 ? points[3] : at(from);
    const Point last = to == 0 ? points[0] : to == 1 ? points[3] : at(to);
    if (isLine) return line(first, last);
    const double third = (to - from) / 3;
    return cubic(first, first + derivative(from) * third, last - derivative(to) * third, last);
}

Segment Segment::straightened(double tolerance) const {
    if (isLine) return *this;
    const Point chord = end() - start();
    const double size = norm(chord);
    for (const int k : {1, 2}) {
        const Point control = points[k] - start();
        // The cross product is the distance from the chord times its length, so no division is
        // needed. Without a chord, the distance from the start counts.
        if (size > 0 ? std::abs(cross(chord, control)) > tolerance * size
                     : norm(control) > tolerance)
            return *this;
    }
    return line(start(), end());
}

int Segment::extrema(double Point::*coordinate, double (&parameters)[2]) const {
    if (isLine) return 0;
    // The derivative's Bernstein coefficients.
    const double first = points[1].*coordinate - points[0].*coordinate;
    const double second = points[2].*coordinate - points[1].*coordinate;
    const double third = points[3].*coordinate - points[2].*coordinate;
    // A third of the derivative is a * t² + 2 * halfB * t + first.
    const double a = first - 2 * second + third, halfB = second - first;
    int count = 0;
    const auto add = [&](double t) {
        if (t > 0 && t < 1) parameters[count++] = t;
    };
    const double discriminant = halfB * halfB - a * first;
    // Written so that NaN is turned away too.
    if (!(discriminant >= 0)) return 0;
    // Adding numbers of one sign avoids cancellation; the roots are q / a and first / q. Heights
    // 0, 4, 4, 0 give a = 0, halfB = -4 and q = 8, so only 4 / 8 = 0.5 is added.
    const double q = -(halfB + std::copysign(std::sqrt(discriminant), halfB));
    if (a != 0) add(q / a);
    if (q != 0 && discriminant > 0) add(first / q);
    return count;
}

Rect Segment::boundingBox() const {
    const auto range = [&](double Point::*coordinate) {
        double low = std::min(points[0].*coordinate, points[3].*coordinate);
        double high = std::max(points[0].*coordinate, points[3].*coordinate);
        const auto [controlLow, controlHigh] =
            std::minmax(points[1].*coordinate, points[2].*coordinate);
        // A curve stays within the hull of its control points, so it can pass its ends only if a
        // control point does. The clamp below keeps rounding from leaving that hull.
        if (controlLow < low || controlHigh > high) {
            const double hullLow = std::min(low, controlLow),
                         hullHigh = std::max(high, controlHigh);
            double parameters[2];
            for (int i = extrema(coordinate, parameters); i-- > 0;) {
                const double value = std::clamp(at(parameters[i]).*coordinate, hullLow, hullHigh);
                low = std::min(low, value);
                high = std::max(high, value);
            }
        }
        return std::pair(low, high);
    };
    const auto [left, right] = range(&Point::x);
    const auto [low, high] = range(&Point::y);
    return Rect::fromEdges(left, low, right, high);
}

double Segment::doubledArea(Point origin) const {
    const Point a = points[0] - origin, d = points[3] - origin;
    if (isLine) return cross(a, d);
    const Point b = points[1] - points[0], c = points[2] - points[0], e = points[3] - points[0];
    // The triangle with the origin, plus twice the area between curve and chord, which doesn't
    // depend on the origin.
    return cross(a, d) + (3 * cross(b, c) + 3 * cross(b, e) + 6 * cross(c, e)) / 10;
}

Segment::Nearest Segment::nearest(Point p) const {
    const Point a = points[0] - p, d = points[3] - p;
    Nearest nearest{0, length(a)};
    const auto offer = [&](double t, double distance) {
        if (distance < nearest.distance) nearest = {t, distance};
    };
    offer(1, length(d));
    if (isLine) {
        const Point chord = d - a;
        if (const double squared = dot(chord, chord); squared > 0) {
            const double t = std::clamp(-dot(a, chord) / squared, 0.0, 1.0);
            offer(t, length(a + chord * t));
        }
        return nearest;
    }
    // The curve is nearest where its tangent is at right angles to the way there.
    const Point curve[4] = {a, points[1] - p, points[2] - p, d};
    const Point tangent[3] = {curve[1] - curve[0], curve[2] - curve[1], curve[3] - curve[2]};
    // The dot product of the way to the curve and a third of its derivative, of degree 5. Roots
    // may also be farthest points, which `offer` ignores.
    const double coefficients[6] = {
        dot(curve[0], tangent[0]),
        (2 * dot(curve[0], tangent[1]) + 3 * dot(curve[1], tangent[0])) / 5,
        (dot(curve[0], tangent[2]) + 6 * dot(curve[1], tangent[1]) +
         3 * dot(curve[2], tangent[0])) /
            10,
        (3 * dot(curve[1], tangent[2]) + 6 * dot(curve[2], tangent[1]) +
         dot(curve[3], tangent[0])) /
            10,
        (3 * dot(curve[2], tangent[2]) + 2 * dot(curve[3], tangent[1])) / 5,
        dot(curve[3], tangent[2]),
    };
    const Segment relative = cubic(curve[0], curve[1], curve[2], curve[3]);
    forEachBernsteinRoot(coefficients, [&](double t) { offer(t, length(relative.at(t))); });
    return nearest;
}

int Segment::windingAround(Point p) const {
    Segment segment = *this;
    for (Point& q : segment.points) q = q - p;
    const Point from = segment.start(), to = segment.end();
    // A height of 0 counts as above, so a node level with the point is counted once: sides from -1
    // to 0 and from 0 to 1 give 1 and 0.
    const int net = (from.y < 0) - (to.y < 0);
    if (segment.isLine) {
        if (net == 0) return 0;
        const double side = cross(from, to);
        return (net > 0 ? side > 0 : side < 0) ? net : 0;
    }
    const Rect box = segment.controlPointBox();
    if (box.minY() >= 0 || box.maxY() < 0 || box.maxX() <= 0) return 0;
    // With the whole curve to the right each crossing counts, and opposite ones cancel.
    if (box.minX() > 0) return net;

    const double heights[4] = {from.y, segment.points[1].y, segment.points[2].y, to.y};
    // Crossings alternate between up and down, so the roots have to arrive in order of t.
    int count = 0, direction = from.y < 0 ? 1 : -1;
    forEachBernsteinRoot(heights, [&](double t) {
        if (segment.at(t).x > 0) count += direction;
        direction = -direction;
    });
    return count;
}

std::vector<Segment> reversed(std::span<const Segment> segments) {
    std::vector<Segment> result;
    result.reserve(segments.size());
    for (std::size_t i = segments.size(); i-- > 0;) result.push_back(segments[i].reversed());
    return result;
}

}  // namespace zerafin
