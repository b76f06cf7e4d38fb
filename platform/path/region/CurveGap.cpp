/*
 * Measures two curves as heights over a common axis and looks for the places where their
 * difference changes sign. `between` chooses the axis, turns the second curve round if it runs the
 * other way, and finds the stretch they share. `crossings` then halves that stretch until the gap
 * is predictable and hands the parts to `passStretch` in the order of t. The stored second curve
 * is the turned one, whereas a `Place` holds u as the caller's curve has it.
 */
#include "platform/path/region/CurveGap.h"

#include <algorithm>

namespace zerafin::region {

namespace {

// A curve's derivative mixes its control steps with weights that are never negative. If each step
// leans forward, the distance along the direction grows with t, and `parameterAt` can invert it.
// The 0.25 allows about 75 degrees off the direction.
bool keepsTo(Point direction, const Segment& curve) {
    for (int i = 1; i < 4; i++) {
        const Point step = curve.points[i] - curve.points[i - 1];
        if (step != Point{} && !(dot(step, direction) > 0.25 * norm(step))) return false;
    }
    return true;
}

// Where a curve that keeps to the direction has gone a distance along it.
double parameterAt(const Segment& curve, Point direction, double distance, double guess) {
    const Point start = curve.start();
    const double first = dot(curve.points[1] - start, direction) * 3,
                 second = dot(curve.points[2] - start, direction) * 3,
                 last = dot(curve.end() - start, direction),
                 rest = distance - dot(start, direction);
    if (curve.isLine) return std::clamp(rest / last, 0.0, 1.0);
    const double a = last - second + first, b = second - 2 * first, c = first;
    double low = 0, high = 1, t = guess;
    for (int round = 0; round < 60; round++) {
        const double excess = ((a * t + b) * t + c) * t - rest, speed = (3 * a * t + 2 * b) * t + c;
        (excess > 0 ? high : low) = t;
        // Newton's step, unless it leaves the bracket. Then halving takes over, also when a speed
        // of zero makes the step infinite or NaN.
        const double before = t, next = t - excess / speed;
        t = next >= low && next <= high ? next : (low + high) / 2;
        if (std::abs(t - before) < 1e-14) break;
    }
    return t;
}

// How much a curve, drawn over the direction as its axis, rises at a place.
double slopeAt(const Segment& curve, Point direction, double t) {
    Point velocity = curve.derivative(t);
    // Where a handle lies on its end the velocity vanishes, and the second derivative gives the
    // tangent. At the far end it is turned round, as the velocity shrinks towards zero there.
    if (velocity == Point{}) velocity = curve.secondDerivative(t) * (t < 0.5 ? 1 : -1);
    const double speed = dot(velocity, direction);
    return speed != 0 ? cross(direction, velocity) / speed : 0;
}

}  // namespace

std::optional<CurveGap> CurveGap::between(const Segment& first, const Segment& second) {
    const Point chord1 = first.end() - first.start(), chord2 = second.end() - second.start();
    const bool isReversed = dot(chord1, chord2) < 0;
    const Point direction = unit(unit(chord1) + unit(chord2) * (isReversed ? -1 : 1));
    CurveGap gap(first, isReversed ? second.reversed() : second, direction);
    gap.isSecondReversed = isReversed;
    if (!keepsTo(direction, gap.first) || !keepsTo(direction, gap.second)) return std::nullopt;

    const auto distance = [&](Point p) { return dot(p, direction); };
    const double start1 = distance(gap.first.start()), end1 = distance(gap.first.end());
    const double start2 = distance(gap.second.start()), end2 = distance(gap.second.end());
    if (!(std::max(start1, start2) < std::min(end1, end2))) return std::nullopt;
    // For straight curves of even speed, the first from 0 to 10 along the direction and the second
    // from 4 to 12, the stretch runs from t = 0.4, u = 0 to t = 1, u = 0.75.
    gap.from = start1 < start2 ? gap.place(parameterAt(gap.first, direction, start2, 0.5), 0)
                               : gap.place(0, parameterAt(gap.second, direction, start1, 0.5));
    gap.to = end1 > end2 ? gap.place(parameterAt(gap.first, direction, end2, 0.5), 1)
                         : gap.place(1, parameterAt(gap.second, direction, end1, 0.5));
    return gap;
}

CurveGap::Place CurveGap::place(double t, double u) const {
    const double slope = slopeAt(second, direction, u) - slopeAt(first, direction, t);
    // Both slopes are rises per unit of distance. The first curve's speed along the direction
    // turns their difference into a change per unit of t.
    return {t, isSecondReversed ? 1 - u : u, cross(direction, second.at(u) - first.at(t)),
            slope * dot(first.derivative(t), direction)};
}

CurveGap::Place CurveGap::at(double t) const {
    const double share = std::clamp((t - from.t) / (to.t - from.t), 0.0, 1.0);
    const double guess = from.u + (to.u - from.u) * share;
    return place(t, parameterAt(second, direction, dot(first.at(t), direction),
                                isSecondReversed ? 1 - guess : guess));
}

// `place` must be the start or the end, told apart by comparing t exactly. If `next` is neither of
// the two, the chords stop there, as they will once the curves are cut.
double CurveGap::betweenChords(const Place& place, const Place& next) const {
    const double distance = dot(first.at(place.t), direction);
    const bool isStart = place.t == from.t, isCut = next.t != from.t && next.t != to.t;
    const auto height = [&](const Segment& curve, double t) {
        const Point near = isStart ? curve.start() : curve.end();
        const Point far = isCut ? curve.at(t) : isStart ? curve.end() : curve.start();
        const double share = (distance - dot(near, direction)) / dot(far - near, direction);
        return cross(direction, near + (far - near) * share);
    };
    return height(second, isSecondReversed ? 1 - next.u : next.u) - height(first, next.t);
}

std::optional<std::vector<CurveGap::Place>> CurveGap::crossings(double tolerance_) {
    tolerance = tolerance_;
    side = 0;
    found.clear();
    // Each call of `search` takes one step. Running out makes the answer unknown, so that a
    // partial list never passes for a full one.
    stepsLeft = 200;
    search(from, to);
    if (stepsLeft < 0) return std::nullopt;
    return std::move(found);
}

// Between two places the gap is taken for a cubic polynomial, where it is one to all intents.
void CurveGap::search(const Place& a, const Place& b) {
    if (--stepsLeft < 0) return;
    const double length = b.t - a.t;
    // The Bernstein values of the cubic that has the gaps and slopes of both ends. It stays within
    // their range, so `low` and `high` bound it.
    const double g[] = {a.gap, a.gap + a.slope * length / 3, b.gap - b.slope * length / 3, b.gap};
    const auto errorAt = [&](double t) {
        const double s = 1 - t;
        return std::abs(at(a.t + length * t).gap - s * s * s * g[0] - 3 * s * s * t * g[1] -
                        3 * s * t * t * g[2] - t * t * t * g[3]);
    };
    const double error = 2 * std::max(errorAt(0.3), errorAt(0.7));
    const auto [low, high] = std::minmax({g[0], g[1], g[2], g[3]});
    if (low - error >= -tolerance || high + error <= tolerance) return passStretch(a, b, low, high);

    // Differences of neighbouring values give the cubic's derivative. When all have one sign,
    // clear of the error, the gap climbs or falls steadily and crosses at most once.
    const auto [slowest, fastest] = std::minmax({g[1] - g[0], g[2] - g[1], g[3] - g[2]});
    if (slowest > 4 * error || fastest < -4 * error) {
        if (std::min(std::abs(a.gap), std::abs(b.gap)) <= tolerance || a.gap * b.gap > 0)
            return passStretch(a, b, std::min(a.gap, b.gap), std::max(a.gap, b.gap));
        const Place place = crossing(a, b);
        passStretch(a, place, std::min(a.gap, 0.0), std::max(a.gap, 0.0));
        return passStretch(place, b, std::min(b.gap, 0.0), std::max(b.gap, 0.0));
    }
    const Place middle = at(a.t + length / 2);
    search(a, middle);
    search(middle, b);
}

// The gap keeps between the two values, which don't lie on both sides.
void CurveGap::passStretch(const Place& a, const Place& b, double least, double greatest) {
    const int here = (greatest > tolerance) - (least < -tolerance);
    if (here == 0) return;
    // Left until t = 0.4, within the tolerance until 0.6 and right from there gives a crossing at
    // 0.5. Where the two stretches adjoin, it is their joint.
    if (here == -side) {
        const double t = (sideEnd.t + a.t) / 2;
        found.push_back(at(t));
    }
    side = here;
    sideEnd = b;
}

CurveGap::Place CurveGap::crossing(Place a, Place b) const {
    for (int round = 0; round < 60 && b.t - a.t > 1e-15; round++) {
        // Where a straight line would cross, or the middle every third time.
        const double share = round % 3 == 2 ? 0.5 : a.gap / (a.gap - b.gap);
        const Place place = at(a.t + (b.t - a.t) * share);
        if (place.gap == 0) return place;
        ((place.gap > 0) == (a.gap > 0) ? a : b) = place;
    }
    return std::abs(a.gap) < std::abs(b.gap) ? a : b;
}

}  // namespace zerafin::region
