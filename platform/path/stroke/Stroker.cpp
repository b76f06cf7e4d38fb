/*
 * Covers the stroke of each contour with overlapping closed pieces. add() first drops what has no
 * length and sets the tolerance that the curve steps rely on, then walks the sides in order, the
 * corner before each side and then its band. Bands gather in one ribbon for as long as it takes
 * them; whatever it can't take sends its outline off through finishRibbon() and starts afresh. All
 * shapes, ribbons included, end in addPiece(), which gives them one direction so that overlaps
 * can't cancel out. The pieces and the count of curve parts grow over all calls of add(), so both
 * limits hold for the stroker as a whole.
 */
#include "platform/path/stroke/Stroker.h"

#include <algorithm>
#include <numbers>

#include "platform/path/stroke/OffsetCurve.h"

namespace zerafin {

using std::numbers::pi;

namespace {

constexpr std::size_t maximumPieceCount = 1'000'000;
constexpr int maximumPartCount = 5'000'000;

// A line when the segment runs straight from its start to its end.
Segment asLine(const Segment& segment) {
    if (segment.isLine) return segment;
    const Point chord = segment.end() - segment.start();
    const Point(&p)[4] = segment.points;
    // A control point that steps back against the chord may carry the curve beyond its ends. As a
    // line it would lose that stretch, so it stays a curve.
    for (int k = 1; k < 4; k++)
        if (dot(p[k] - p[k - 1], chord) < 0) return segment;
    return segment.straightened(norm(chord) * 1e-12);
}

std::vector<Segment> arc(Point center, Point from, double angle) {
    // No part turns by more than a quarter circle. The 1e-9 keeps rounding from adding a part: a
    // half circle gives 2, not 3. The sign of the angle passes into the step and the handle, so a
    // negative angle runs clockwise.
    const int count = std::max(1, int(std::ceil(std::abs(angle) / (pi / 2) - 1e-9)));
    const double step = angle / count, handle = 4.0 / 3 * std::tan(step / 4);
    const AffineTransform turn = AffineTransform::rotation(step);
    std::vector<Segment> result;
    for (int i = 0; i < count; i++) {
        const Point to = turn.apply(from);
        result.push_back(Segment::cubic(center + from, center + from + turnedLeft(from) * handle,
                                        center + to - turnedLeft(to) * handle, center + to));
        from = to;
    }
    return result;
}

}  // namespace

Stroker::Stroker(const StrokeOptions& options) : options(options), radius(options.width / 2) {
    if (options.visibleSide) shape.emplace(options.visibleSide->shape.elements());
}

void Stroker::add(std::span<const Segment> contour, bool isClosed) {
    std::vector<Segment> sides;
    double farthest = 0;
    for (const Segment& segment : contour) {
        for (const Point& p : segment.points) {
            farthest = std::max({farthest, std::abs(p.x), std::abs(p.y)});
            // One bad point drops the whole contour. Nothing of it has become a piece yet, so
            // there is nothing to undo.
            if (!isMeasurable(p)) return;
        }
        const Segment side = asLine(segment);
        // A line without length has no direction, and the corners and bands below need a tangent
        // from each side.
        if (!side.isLine || side.start() != side.end()) sides.push_back(side);
    }
    // Must be set before the first curve or corner. With width 2 it is 0.002; the second term
    // takes over only for coordinates so large that rounding outweighs a thousandth of the width.
    tolerance = std::max(options.width * 1e-3, farthest * 0x1p-44);
    if (sides.empty()) return addDot(contour[0].start(), {1, 0});
    if (sides.size() == 1 && !isClosed && isSpeck(sides[0]))
        return addDot(sides[0].start(), endTangent(sides[0]));

    for (std::size_t i = 0; i < sides.size(); i++) {
        if (i > 0) addCorner(sides[i - 1], sides[i]);
        if (sides[i].isLine)
            addLine(sides[i].start(), sides[i].end());
        else
            addCurve(sides[i], startTangent(sides[i]), endTangent(sides[i]), 0);
    }
    // The ribbon is put away before the closing corner, because the side after that corner is
    // covered already and no band follows.
    finishRibbon();
    if (isClosed) {
        addCorner(sides.back(), sides.front());
    } else {
        addCap(sides.front().start(), -startTangent(sides.front()));
        addCap(sides.back().end(), endTangent(sides.back()));
    }
}

void Stroker::finishRibbon() {
    if (!ribbon.isEmpty()) addPiece(ribbon.takeOutline());
}

// A dash without length, which only has a direction.
bool Stroker::isSpeck(const Segment& side) const {
    const Point p = side.start();
    // Measured against the coordinates, as rounding grows with them: near 1000 and with a thinner
    // pen, points within about 1.8e-9 count as one.
    const double limit = 0x1p-39 * std::max({std::abs(p.x), std::abs(p.y), options.width});
    return std::ranges::all_of(side.points, [&](Point q) { return norm(q - p) <= limit; });
}

void Stroker::addDot(Point p, Point direction) {
    const Point ahead = direction * radius, aside = turnedLeft(ahead);
    if (options.cap == LineCap::round) addPie(p, ahead, 2 * pi);
    if (options.cap == LineCap::square)
        addPolygon({p - ahead - aside, p + ahead - aside, p + ahead + aside, p - ahead + aside});
}

void Stroker::addLine(Point from, Point to) {
    const Point direction = unit(to - from), aside = turnedLeft(direction) * radius;
    addBand(Segment::line(from + aside, to + aside), Segment::line(from - aside, to - aside),
            direction, direction);
}

// The parameter where the curve begins or ceases to turn tighter than the pen's radius.
std::optional<double> Stroker::tightnessChange(const Segment& curve) const {
    // Above zero where the curve is tighter than the pen: with radius 5, a curvature of 0.25 gives
    // 0.25 and one of 0.1 gives -0.5.
    const auto excess = [&](double t) { return std::abs(curvature(curve, t)) * radius - 1; };
    constexpr double margin = 1e-5;
    double before = margin, excessBefore = excess(before);
    for (int i = 1; i <= 16; i++) {
        const double here = i == 16 ? 1 - margin : i / 16.0, excessHere = excess(here);
        // Both samples must be clear of zero by 1e-3. A curve that keeps close to the pen's own
        // radius would otherwise be cut again and again over rounding.
        if ((excessHere > 0) != (excessBefore > 0) &&
            std::min(std::abs(excessHere), std::abs(excessBefore)) > 1e-3) {
            double low = before, high = here;
            for (int round = 0; round < 50; round++) {
                const double middle = (low + high) / 2;
                ((excess(middle) > 0) == (excessBefore > 0) ? low : high) = middle;
            }
            // A change right at an end is most likely the one where an earlier split cut the
            // curve, and cutting there again would gain nothing.
            if (low > 1e-4 && low < 1 - 1e-4) return low;
        }
        before = here;
        excessBefore = excessHere;
    }
    return std::nullopt;
}

// Cuts the curve until both edges can be offset, then adds the parts from start to end, the order
// in which the ribbon can join them. The tangents must be unit vectors. They are handed down
// rather than computed again, so that neighbouring parts share the same normal where they meet.
void Stroker::addCurve(const Segment& curve, Point startTangent, Point endTangent, int depth) {
    if (++partCount > maximumPartCount) throw PathTooComplex();
    const double size = norm(curve.points[1] - curve.points[0]) +
                        norm(curve.points[2] - curve.points[1]) +
                        norm(curve.points[3] - curve.points[2]);
    // The length of the control polygon is never less than that of the curve, so the whole part
    // lies within the tolerance here.
    if (size <= tolerance) {
        // A cusp: the pen turns on the spot.
        finishRibbon();
        const Point aside = turnedLeft(startTangent) * radius;
        addPolygon({curve.start() - aside, curve.end() - aside, curve.end() + aside,
                    curve.start() + aside});
        // The join is round whatever the options say, as this turn lies within a curve and is no
        // corner of the contour.
        if (const auto turn = cornerAt(curve.end(), startTangent, endTangent, LineJoin::round))
            addWedge(curve.end(), *turn);
        return;
    }

    const bool maySplit = depth < 30;
    const auto split = [&](double t) {
        // At a cusp the derivative vanishes and has no direction. The split moves on in steps of
        // 1e-4 until it has one, and t moves along, so that the cut and its tangent belong
        // together.
        Point tangent = curve.derivative(t);
        while (norm(tangent) < 1e-9 * size && t < 0.9999) tangent = curve.derivative(t += 1e-4);
        tangent = unit(tangent);
        addCurve(curve.part(0, t), startTangent, tangent, depth + 1);
        addCurve(curve.part(t, 1), tangent, endTangent, depth + 1);
    };
    if (depth < 20)
        if (const auto change = tightnessChange(curve)) return split(*change);

    const double turn = std::acos(std::clamp(dot(startTangent, endTangent), -1.0, 1.0));
    const double bend = curvature(curve, 0.5) * radius;
    const bool isTight = std::abs(bend) > 1;
    // A part may turn by a quarter circle, or by half of that when it is tight. The factor 1.001
    // spares a part that turns by just that much: an even half circle wider than the pen is cut
    // once, into two quarters.
    if (maySplit && turn > (isTight ? pi / 4 : pi / 2) * 1.001) return split(0.5);

    // A curve that turns tighter than the pen has its inner edge run backwards, across the other
    // parts.
    const double side = bend > 0 ? -radius : radius;
    const auto outer = offsetCurve(curve, side, startTangent, endTangent, tolerance);
    const auto inner = offsetCurve(curve, -side, startTangent, endTangent, tolerance);
    if (maySplit && !(outer && inner)) return split(0.5);
    // At the greatest depth a straight band stands in for a curve that still can't be offset,
    // which ends the recursion.
    if (!outer || !inner) return addLine(curve.start(), curve.end());
    if (isTight) return addTightCurve(curve, *outer, *inner);
    addBand(side > 0 ? *outer : *inner, side > 0 ? *inner : *outer, startTangent, endTangent);
}

void Stroker::addBand(const Segment& left, const Segment& right, Point startDirection,
                      Point endDirection) {
    if (ribbon.extend(left, right, startDirection, endDirection)) return;
    finishRibbon();
    ribbon.extend(left, right, startDirection, endDirection);
}

// Adds two fans, one between the outer edge and the centre and one between the inner edge and the
// centre. The inner edge runs backwards, so a single band would partly cancel itself; addPiece()
// turns each fan by itself.
void Stroker::addTightCurve(const Segment& curve, const Segment& outer, const Segment& inner) {
    finishRibbon();
    // The pen turns about the point where its first and its last position cross.
    const Point first = inner.start() - curve.start(), last = inner.end() - curve.end();
    const double turn = cross(first, last);
    // How far along the first inner radius the last one crosses it. A left quarter turn of radius
    // 1 from (0, 0) to (1, 1) with pen radius 4 has first (0, 4) and last (-4, 0): 4 / 16 = 0.25,
    // so the centre is (0, 1). Parallel radii give the start of the curve.
    const double share = turn != 0 ? cross(curve.end() - curve.start(), last) / turn : 0;
    const Point center = curve.start() + first * std::clamp(share, 0.0, 1.0);
    for (const Segment& edge : {outer, inner})
        addPiece({edge, Segment::line(edge.end(), center), Segment::line(center, edge.start())});
}

void Stroker::addCorner(const Segment& before, const Segment& after) {
    auto corner = cornerAt(before.end(), endTangent(before), startTangent(after), options.join);
    if (!corner) return;
    // An empty edge stands for a full miter, the only join that can reach far enough to need a
    // cut.
    if (shape && corner->edge.empty()) cutMiter(before.end(), *corner);
    if (after.isLine && ribbon.bend(*corner, norm(after.end() - after.start()))) return;
    finishRibbon();
    addWedge(before.end(), *corner);
}

// Ends a miter within the hidden side, so that it doesn't come out again behind it.
void Stroker::cutMiter(Point p, Corner& corner) {
    const Point toTip = corner.tip - p;
    const double reach = norm(toTip);
    if (reach <= radius + tolerance) return;  // no farther than the band
    const auto isHidden = [&](double distance) {
        return shape->contains(p + toTip * (distance / reach)) != options.visibleSide->isInside;
    };

    const double side = cross(corner.before, corner.after) > 0 ? -radius : radius;
    const Point from = turnedLeft(corner.before) * side, to = turnedLeft(corner.after) * side;
    // Which side the miter lies on is asked for within the corner, where there is room: the miter
    // itself may point into a neck or a gap that is thinner than any step.
    const double nearest =
        std::max({1e-6 * radius, std::abs(p.x) * 0x1p-40, std::abs(p.y) * 0x1p-40});
    // Just inside the corner is the visible side, so the miter sets out into the hidden one. A
    // plain bevel is enough there.
    if (!isHidden(-nearest)) {
        corner.edge = {Segment::line(p + from, p + to)};
        return;
    }
    if (reach < 1.5 * radius) return;  // hardly farther, and most corners are such

    const double step = radius / 8;
    // Walks towards the tip: entry is the first step that is hidden, exit the first one after it
    // that is visible again. A miter that doesn't come out before its tip stays whole.
    double entry = step, exit = step;
    while (entry < reach && !isHidden(entry)) exit = entry += step;
    while (exit < reach && isHidden(exit)) exit += step;
    if (exit >= reach) return;
    const double bevel = radius * radius / reach;  // how far out it lies
    // Cuts halfway through the hidden stretch, as a share of the way from the bevel to the tip.
    // With radius 8 and reach 16 the bevel lies at 4; entry 9 and exit 11 give (10 - 4) / 12 =
    // 0.5.
    const double share = std::max(0.0, ((entry + exit) / 2 - bevel) / (reach - bevel));
    const Point first = p + from + (toTip - from) * share, last = p + to + (toTip - to) * share;
    corner.edge = {Segment::line(p + from, first), Segment::line(first, last),
                   Segment::line(last, p + to)};
}

// Nothing when the direction stays the same.
std::optional<Corner> Stroker::cornerAt(Point p, Point before, Point after, LineJoin join) const {
    double sine = cross(before, after);
    const double cosine = dot(before, after);
    if (std::abs(sine) < 1e-9) {
        if (cosine > 0) return std::nullopt;
        sine = 0;
    }
    const double side = sine >= 0 ? -radius : radius;  // the outer one
    const Point from = turnedLeft(before) * side, to = turnedLeft(after) * side;
    const double angle = sine == 0 ? pi : std::atan2(sine, cosine), miter = 1 / std::cos(angle / 2);
    // The tip is where the two outer edges meet. For radius 1 and a turn from (1, 0) to (0, 1),
    // from is (0, -1) and to is (1, 0), which gives (1, -1), at 1.414 radii; miter has the same
    // value.
    const Point toTip = (from + to) * (1 / (1 + cosine));
    Corner corner{before, after, p + toTip, p - toTip, {}};
    if (join == LineJoin::round)
        corner.edge = arc(p, from, angle);
    else if (join == LineJoin::bevel || !(miter > 0 && miter <= options.miterLimit))
        corner.edge = {Segment::line(p + from, p + to)};
    return corner;
}

// The gap that a corner leaves on its outer side; the inner one is covered already.
void Stroker::addWedge(Point p, const Corner& corner) {
    std::vector<Segment> piece = corner.edge;
    if (piece.empty()) {
        const double side = cross(corner.before, corner.after) > 0 ? -radius : radius;
        const Point from = p + turnedLeft(corner.before) * side,
                    to = p + turnedLeft(corner.after) * side;
        piece = {Segment::line(from, corner.tip), Segment::line(corner.tip, to)};
    }
    const Point from = piece.front().start(), to = piece.back().end();
    piece.push_back(Segment::line(to, p));
    piece.push_back(Segment::line(p, from));
    addPiece(std::move(piece));
}

void Stroker::addCap(Point p, Point outward) {
    const Point aside = turnedLeft(outward) * radius, ahead = outward * radius;
    // Starts on the right of the outward direction and turns anticlockwise, so the half circle
    // passes in front of the end and not back over the band. A butt cap adds nothing.
    if (options.cap == LineCap::round) addPie(p, -aside, pi);
    if (options.cap == LineCap::square)
        addPolygon({p - aside, p - aside + ahead, p + aside + ahead, p + aside});
}

void Stroker::addPie(Point center, Point from, double angle) {
    std::vector<Segment> piece = arc(center, from, angle);
    const Point end = piece.back().end();
    // A full circle closes by itself; only a smaller pie needs the two radii.
    if (std::abs(angle) < 2 * pi) {
        piece.push_back(Segment::line(end, center));
        piece.push_back(Segment::line(center, center + from));
    }
    addPiece(std::move(piece));
}

void Stroker::addPolygon(std::initializer_list<Point> points) {
    std::vector<Segment> piece;
    Point previous = *(points.end() - 1);
    for (const Point p : points) {
        piece.push_back(Segment::line(previous, p));
        previous = p;
    }
    addPiece(std::move(piece));
}

void Stroker::addPiece(std::vector<Segment> piece) {
    double area = 0;
    // The sign tells the direction, positive for anticlockwise. Under the non-zero rule a
    // clockwise piece would cut a hole where it overlaps others, so it is reversed. A piece
    // without area covers nothing and is dropped.
    for (const Segment& segment : piece) area += segment.doubledArea(piece[0].start());
    if (area == 0) return;
    if (pieces.size() == maximumPieceCount) throw PathTooComplex();
    pieces.push_back(area > 0 ? std::move(piece) : reversed(piece));
}

}  // namespace zerafin
