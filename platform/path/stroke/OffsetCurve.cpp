/*
 * Finds the directions and the curvature of a segment, and fits a single cubic beside it.
 * offsetCurve places the ends by the given tangents, chooses two handle lengths, and then measures
 * the result against the true offset at seven places. It returns nothing if one of them is too far
 * off, so callers need another way for such curves.
 */
#include "platform/path/stroke/OffsetCurve.h"

namespace zerafin {

Point startTangent(const Segment& segment) {
    const double size = norm(segment.points[1] - segment.points[0]) +
                        norm(segment.points[2] - segment.points[0]) +
                        norm(segment.points[3] - segment.points[0]);
    // A handle of no length gives no direction, so the next point is tried. When all four coincide
    // the result is the zero vector.
    for (int k = 1; k < 4; k++) {
        const Point direction = segment.points[k] - segment.points[0];
        if (norm(direction) > 1e-9 * size) return unit(direction);
    }
    return {};
}

Point endTangent(const Segment& segment) {
    // The reversed segment leaves the end backwards, hence the sign.
    return -startTangent(segment.reversed());
}

double curvature(const Segment& segment, double t) {
    const Point velocity = segment.derivative(t);
    const double speed = norm(velocity);
    return speed > 0 ? cross(velocity, segment.secondDerivative(t)) / (speed * speed * speed) : 0;
}

std::optional<Segment> offsetCurve(const Segment& curve, double distance, Point startTangent,
                                   Point endTangent, double tolerance) {
    const auto beside = [&](double t) {
        return curve.at(t) + turnedLeft(unit(curve.derivative(t))) * distance;
    };
    // The derivative vanishes where a handle has no length, so the ends rely on the given tangents
    // instead.
    const Point start = curve.start() + turnedLeft(startTangent) * distance;
    const Point end = curve.end() + turnedLeft(endTangent) * distance;

    // The handles have the true offset's speed, or better, the lengths that lead through its
    // middle.
    double first = norm(curve.derivative(0)) * (1 - curvature(curve, 0) * distance) / 3;
    // On a left turn of radius 5 the curvature is 0.2, so an offset of 2 to the left has 0.6 of
    // the speed. A cubic's handle is a third of its derivative.
    double last = norm(curve.derivative(1)) * (1 - curvature(curve, 1) * distance) / 3;
    const double turn = cross(startTangent, endTangent);
    if (std::abs(turn) > 1e-2) {
        // A cubic's middle is the mean of its ends plus 3/8 of (startTangent * first - endTangent
        // * last). Crossing the bulge with one tangent removes that handle and leaves the other
        // times the turn, which must not be near zero.
        const Point bulge = (beside(0.5) - (start + end) * 0.5) * (8.0 / 3);
        const double throughFirst = cross(bulge, endTangent) / turn,
                     throughLast = cross(bulge, startTangent) / turn;
        // Lengths that point the other way or are four times as long are not taken.
        if (throughFirst * first > 0 && throughLast * last > 0 &&
            std::abs(throughFirst) < 4 * std::abs(first) &&
            std::abs(throughLast) < 4 * std::abs(last)) {
            first = throughFirst;
            last = throughLast;
        }
    }
    const Segment offset =
        Segment::cubic(start, start + startTangent * first, end - endTangent * last, end);

    for (int i = 1; i < 8; i++) {
        const Point place = beside(i / 8.0);
        double t = i / 8.0;
        // Equal parameters don't mean equal places on both curves, so t moves towards the nearest
        // point of the offset before the distance is taken.
        for (int round = 0; round < 4; round++) {
            const Point velocity = offset.derivative(t);
            if (!(dot(velocity, velocity) > 0)) break;
            t = std::clamp(t - dot(offset.at(t) - place, velocity) / dot(velocity, velocity), 0.0,
                           1.0);
        }
        // Negated so that NaN is refused too.
        if (!(norm(offset.at(t) - place) <= tolerance)) return std::nullopt;
    }
    return offset;
}

}  // namespace zerafin
