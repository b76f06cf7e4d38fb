/*
 * Gathers the sides of a closed path into a contour and answers questions about the whole by
 * summing or uniting over its segments. `closedContour` keeps the box of all control points beside
 * the segments, and `boxOf` and `boxAlong` rely on it, so whoever changes the segments must keep
 * the box in step.
 */
#include "platform/path/region/Contour.h"

namespace zerafin::region {

Contour closedContour(std::span<const PathElement> elements, int index) {
    Contour contour{{}, Rect::null(), 0, index};
    forEachSegment(elements, true, [&](const Segment& segment) {
        contour.segments.push_back(segment);
        contour.box = contour.box.united(segment.controlPointBox());
    });
    return contour;
}

Rect boxOf(std::span<const Contour> contours) {
    Rect box = Rect::null();
    for (const Contour& contour : contours) box = box.united(contour.box);
    return box;
}

Point mainDirection(std::span<const Contour> contours) {
    MainDirection direction;
    for (const Contour& contour : contours)
        for (const Segment& segment : contour.segments)
            direction.add(segment.end() - segment.start());
    return direction.get();
}

// The stored box answers for the x axis. Other directions start from `segments[0]`, so the contour
// must not be empty.
Box Contour::boxAlong(Point direction) const {
    if (direction == Point{1, 0}) return Box::of(box);
    Box result = region::boxAlong(direction, segments[0].points);
    for (const Segment& segment : segments)
        result = result.united(region::boxAlong(direction, segment.points));
    return result;
}

double Contour::doubledArea() const {
    double sum = 0;
    for (const Segment& segment : segments) sum += segment.doubledArea(segments[0].start());
    return sum;
}

// The mean of chord and control polygon, between which the length of a curve lies.
double Contour::roughLength() const {
    double sum = 0;
    for (const Segment& s : segments)
        sum += norm(s.end() - s.start()) + norm(s.points[1] - s.points[0]) +
               norm(s.points[2] - s.points[1]) + norm(s.points[3] - s.points[2]);
    return sum / 2;
}

bool Contour::isConvex() const {
    // Follow the control polygon: a curve bends no more often than its polygon.
    Point first{}, previous{};
    double bend = 0, perimeter = 0;
    int turns = 0;  // between upward and downward
    const auto isUpward = [](Point step) { return step.y > 0 || (step.y == 0 && step.x > 0); };
    const auto follow = [&](Point step) {
        const double angle = cross(previous, step);
        // A straight step on passes and a step back fails. Otherwise the sign of the first real
        // bend must hold for the rest.
        if (angle == 0 ? dot(previous, step) < 0 : angle * bend < 0) return false;
        if (bend == 0) bend = angle;
        turns += isUpward(previous) != isUpward(step);
        previous = step;
        return true;
    };
    for (const Segment& segment : segments) {
        for (int k = 1; k < 4; k++) {
            const Point step = segment.points[k] - segment.points[k - 1];
            if (step == Point{}) continue;
            perimeter += std::abs(step.x) + std::abs(step.y);
            if (first == Point{})
                first = previous = step;
            else if (!follow(step))
                return false;
        }
    }
    // The first step comes again to close the ring. An anticlockwise square goes right, up, left,
    // down and right, of which `isUpward` makes yes, yes, no, no, yes: 2 changes. Going round
    // twice would give 4.
    if (!follow(first) || turns != 2) return false;
    // The limit grows with the square of the size: a unit square has 2 against 1.6e-8.
    return std::abs(doubledArea()) > 1e-9 * perimeter * perimeter;
}

int Contour::windingAround(Point p) const {
    int winding = 0;
    for (const Segment& segment : segments) winding += segment.windingAround(p);
    return winding;
}

}  // namespace zerafin::region
