/*
 * Cuts arcs into pieces until their chords can stand for them where they come near each other. The
 * constructor cuts at extrema first, then sends pairs with overlapping boxes through `separate`,
 * which examines a pair, stores its cuts and goes on with the parts. Cuts gather in `cuts` as
 * parameters of the arcs, while `all` stays as it is until `makePieces` rebuilds it, so indices
 * into it last no longer than that. Pieces meet where they have the same vertex number, not where
 * their coordinates happen to agree.
 */
#include "platform/path/region/CurvePieces.h"

#include <tuple>
#include <utility>

#include "platform/path/region/CurveGap.h"

namespace zerafin::region {

namespace {

// Two curves that meet twice have a chord in common. They can't if every direction of one lies to
// the same side of every direction of the other.
bool meetAtMostOnce(const Segment& a, const Segment& b) {
    // Any chord is a sum of the steps with weights that aren't negative, so testing all pairs of
    // steps covers the chords. A step (1, 0) against (0, 1) and (1, 1) turns left both times and
    // passes, while a parallel pair gives 0 and fails. So does a curve shrunk to a point, which
    // leaves `side` at 0.
    int side = 0;
    for (int i = 1; i < 4; i++) {
        const Point stepA = a.points[i] - a.points[i - 1];
        if (stepA == Point{}) continue;
        for (int k = 1; k < 4; k++) {
            const Point stepB = b.points[k] - b.points[k - 1];
            if (stepB == Point{}) continue;
            const double turn = cross(stepA, stepB);
            const int here = (turn > 0) - (turn < 0);
            if (here == 0 || here == -side) return false;
            side = here;
        }
    }
    return side != 0;
}

// Newton's method on both parameters, which come in as an estimate and go out refined. They may
// have moved when it fails, so they are of no use then.
bool meet(const Segment& a, const Segment& b, double& t, double& u, double tolerance) {
    if (a.isLine && b.isLine) return true;  // the estimate is exact
    for (int round = 0; round < 12; round++) {
        const Point gap = b.at(u) - a.at(t), alongA = a.derivative(t), alongB = b.derivative(u);
        const double turn = cross(alongA, alongB);
        // Near-parallel tangents would make the steps huge. Written as a negation, the test
        // catches NaN too.
        if (!(std::abs(turn) > 1e-14 * norm(alongA) * norm(alongB))) return false;
        const double stepT = cross(gap, alongB) / turn, stepU = cross(gap, alongA) / turn;
        t += stepT;
        u += stepU;
        if (!(t > -0.2 && t < 1.2 && u > -0.2 && u < 1.2)) return false;
        if (std::abs(stepT) + std::abs(stepU) < 1e-14) return true;
    }
    return norm(a.at(t) - b.at(u)) < 0.1 * tolerance;
}

// Whether a line through their common start has one curve on either side, each given by its control
// points after the start.
bool partAtOnce(const std::array<Point, 3>& a, const std::array<Point, 3>& b) {
    const double lengthA = norm(a[2]), lengthB = norm(b[2]);
    if (!(lengthA > 0 && lengthB > 0)) return false;
    // The normal of the line that halves the angle between the directions to both far ends. A
    // curve stays in the hull of its control points, so it is enough that those keep to their
    // side.
    const Point across = b[2] * (1 / lengthB) - a[2] * (1 / lengthA);
    if (norm(across) < 1e-13) return false;
    for (int k = 0; k < 3; k++)
        if (dot(a[k], across) > 0 || dot(b[k], across) < 0) return false;
    return dot(a[2], across) < 0 && dot(b[2], across) > 0;
}

}  // namespace

bool CurvePieces::Shape::isApart(const Shape& other) const {
    if (!(chordLength > 0)) return false;
    const Point along = (segment.end() - segment.start()) * (1 / chordLength);
    // Compares the control points of the other curve with this one's extent, first across the
    // chord, then along it. These are bounds: false means undecided, not that the curves meet.
    double lowest = INFINITY, highest = -INFINITY, nearest = INFINITY, farthest = -INFINITY;
    for (const Point& p : other.segment.points) {
        const Point q = p - segment.start();
        const double side = cross(along, q), forward = dot(along, q);
        lowest = std::min(lowest, side);
        highest = std::max(highest, side);
        nearest = std::min(nearest, forward);
        farthest = std::max(farthest, forward);
    }
    if (lowest > bandHigh || highest < bandLow) return true;
    const double first = dot(along, segment.points[1] - segment.start());
    const double second = dot(along, segment.points[2] - segment.start());
    return nearest > std::max({chordLength, first, second}) ||
           farthest < std::min({0.0, first, second});
}

std::optional<std::pair<double, double>> CurvePieces::Shape::oppositeEnds(
    const Shape& other) const {
    const Point along = (segment.end() - segment.start()) * (1 / chordLength);
    // Signed distances from the chord, returned because `cutAtCrossing` makes its estimate from
    // them. The chord must have a length.
    const double first = cross(along, other.segment.start() - segment.start());
    const double last = cross(along, other.segment.end() - segment.start());
    if ((first > bandHigh && last < bandLow) || (last > bandHigh && first < bandLow))
        return std::pair(first, last);
    return std::nullopt;
}

CurvePieces::CurvePieces(const std::vector<Arc>& arcs, VertexGrid& vertices, const Frame& frame,
                         PathBudget& work)
    : arcs(arcs), vertices(vertices), tolerance(frame.tolerance), work(work) {
    cutAtExtrema();
    makePieces();
    // `separate` appends to `cuts` and leaves `all` and these shapes alone, so i and j stay valid
    // throughout.
    std::vector<Shape> shapes;
    std::vector<Box> boxes;
    shapes.reserve(all.size());
    boxes.reserve(all.size());
    for (const Piece& piece : all) {
        shapes.push_back(shape(piece));
        boxes.push_back(frame.boxAround(shapes.back().segment.points));
    }
    forEachOverlap(boxes, [&](int i, int j) { separate(shapes[i], shapes[j], 0); });
    makePieces();
}

void CurvePieces::cutAtExtrema() {
    for (int i = 0; i < int(arcs.size()); i++) {
        const Segment& segment = arcs[i].segment;
        for (const auto coordinate : {&Point::x, &Point::y}) {
            double parameters[2];
            for (int k = segment.extrema(coordinate, parameters); k-- > 0;) {
                const double t = parameters[k];
                // Between its extrema a piece rises or falls steadily in both coordinates. An
                // extremum this close to an end would only split off a sliver.
                if (t > 1e-6 && t < 1 - 1e-6) cuts.push_back({i, t, vertices.add(segment.at(t))});
            }
        }
    }
}

// Several pairs may ask for the same cut.
void CurvePieces::sortCuts() {
    std::sort(cuts.begin(), cuts.end(), [](const Cut& a, const Cut& b) {
        return std::tie(a.arc, a.t, a.vertex) < std::tie(b.arc, b.t, b.vertex);
    });
    const auto isSame = [](const Cut& a, const Cut& b) {
        return a.arc == b.arc && a.vertex == b.vertex;
    };
    // Neighbouring cuts of an arc at one vertex count as the same even if t differs a little, and
    // the smallest t remains.
    cuts.erase(std::unique(cuts.begin(), cuts.end(), isSame), cuts.end());
    // `keep` sorts again beyond this size. With 120,000 cuts left that is 240,000, so sorting
    // stays rare however many pairs repeat a cut.
    sortingSize = std::max<std::size_t>(100'000, 2 * cuts.size());
}

void CurvePieces::makePieces() {
    sortCuts();
    work.spend(80 * long(cuts.size()));
    all.clear();
    all.reserve(arcs.size() + cuts.size());
    auto cut = cuts.begin();
    for (int i = 0; i < int(arcs.size()); i++) {
        const Arc& arc = arcs[i];
        double from = 0;
        int start = arc.start;
        const auto addUpTo = [&](double to, int end) {
            all.push_back(shape(i, arc.segment.part(from, to), from, to, start, end));
            from = to;
            start = end;
        };
        // Cuts are sorted by arc, so one iterator serves all arcs in turn. A second cut at the
        // same t, or at the vertex where the piece starts, would make an empty piece and is passed
        // over.
        for (; cut != cuts.end() && cut->arc == i; ++cut)
            if (cut->t > from && cut->vertex != start) addUpTo(cut->t, cut->vertex);
        addUpTo(1, arc.end);
    }
}

CurvePieces::Shape CurvePieces::shape(const Piece& piece) const {
    return shape(piece.arc, arcs[piece.arc].segment.part(piece.from, piece.to), piece.from,
                 piece.to, piece.start, piece.end);
}

CurvePieces::Shape CurvePieces::shape(int arc, const Segment& curve, double from, double to,
                                      int start, int end) const {
    // The ends move onto their vertices, so that pieces with a common vertex meet there exactly,
    // although each curve was cut at a slightly different place.
    const Segment segment = curve.movedTo(vertices.point(start), vertices.point(end));
    const Rect box = segment.controlPointBox();
    const Point chord = segment.end() - segment.start();
    const double chordLength = norm(chord);
    double low = 0, high = 0;
    if (!segment.isLine) {
        // Control points 3 to the left and 1 to the right of the chord give a band from -1 to 3
        // and a flatness of 3. Without a chord to measure from, the farther control point sets the
        // band both ways.
        const Point first = segment.points[1] - segment.start(),
                    second = segment.points[2] - segment.start();
        if (chordLength > 0) {
            const double side1 = cross(chord, first) / chordLength,
                         side2 = cross(chord, second) / chordLength;
            low = std::min({0.0, side1, side2});
            high = std::max({0.0, side1, side2});
        } else {
            high = std::max(norm(first), norm(second));
            low = -high;
        }
    }
    return {{arc, start, end, from, to, std::max(-low, high)},
            segment,
            {box.x, box.y, box.x + box.width, box.y + box.height},
            chordLength,
            low,
            high};
}

bool CurvePieces::areFlat(const Piece& a, const Piece& b) const {
    if (std::max(a.flatness, b.flatness) <= 2 * tolerance) return true;
    // Bent pieces pass as well if they join the same two vertices, in either order, and the gap is
    // within the tolerance at three places: they run together, and so do their chords.
    if (std::minmax(a.start, a.end) != std::minmax(b.start, b.end)) return false;
    const auto gap = CurveGap::between(shape(a).segment, shape(b).segment);
    if (!gap) return false;
    for (const double t : {0.25, 0.5, 0.75})
        if (std::abs(gap->at(t).gap) > tolerance) return false;
    return true;
}

void CurvePieces::separate(const Shape& a, const Shape& b, int depth) {
    const int before = vertices.size();
    const Verdict verdict = examine(a, b);
    work.spend(2 + 120 * (vertices.size() - before));
    keep(a, verdict.first);
    keep(b, verdict.second);
    // Without a cut the parts would be the same pair again, so the recursion ends there, as it
    // does on a final verdict or at the depth limit.
    if (!verdict.isFinal && (verdict.first || verdict.second) && depth < 60)
        separateParts(a, b, verdict, depth + 1);
}

void CurvePieces::keep(const Shape& piece, const std::optional<PieceCut>& cut) {
    if (!cut) return;
    // From a parameter of the piece to one of the arc: 0.25 in a piece from 0.5 to 1 becomes
    // 0.625.
    cuts.push_back({piece.arc, piece.from + (piece.to - piece.from) * cut->t, cut->vertex});
    if (cuts.size() > sortingSize) sortCuts();
}

void CurvePieces::separateParts(const Shape& a, const Shape& b, const Verdict& verdict, int depth) {
    work.spend(60);
    const auto split = [&](const Shape& piece, const std::optional<PieceCut>& cut,
                           Shape(&parts)[2]) {
        if (!cut) {
            parts[0] = piece;
            return 1;
        }
        const double middle = piece.from + (piece.to - piece.from) * cut->t;
        parts[0] = shape(piece.arc, piece.segment.part(0, cut->t), piece.from, middle, piece.start,
                         cut->vertex);
        parts[1] = shape(piece.arc, piece.segment.part(cut->t, 1), middle, piece.to, cut->vertex,
                         piece.end);
        return 2;
    };
    Shape partsA[2], partsB[2];
    const int countA = split(a, verdict.first, partsA), countB = split(b, verdict.second, partsB);
    for (int i = 0; i < countA; i++)
        for (int k = 0; k < countB; k++)
            if (partsA[i].box.overlaps(partsB[k].box)) separate(partsA[i], partsB[k], depth);
}

// The cheap tests come first, and common vertices decide which apply. Pieces without one may be
// apart or plainly cross. With one, they are done if they can't meet again. With both in common,
// only flatness, the gap or halving settles it.
CurvePieces::Verdict CurvePieces::examine(const Shape& a, const Shape& b) {
    const bool shareStart = a.start == b.start || a.start == b.end;
    const bool shareEnd = a.end == b.start || a.end == b.end;
    const bool shareOne = shareStart != shareEnd;
    const int shared = shareStart ? a.start : a.end;
    if (!shareStart && !shareEnd) {
        if (a.isApart(b) || b.isApart(a)) return {};
        if (const auto crossing = cutAtCrossing(a, b)) return *crossing;
    } else if (shareOne && (meetAtMostOnce(a.segment, b.segment) ||
                            partAtOnce(seenFrom(shared, a), seenFrom(shared, b)))) {
        return {};
    }

    const bool flatA = a.flatness <= tolerance, flatB = b.flatness <= tolerance;
    if (flatA && flatB) return {};
    // Any value counts here, even 0 cuts: it means that the gap could be followed. `cutAlongside`
    // has stored its cuts itself, so the verdict carries none.
    if (cutAlongside(a, b)) return {.isFinal = true};
    Verdict verdict;
    // Of two bent pieces the longer is halved, or both when neither chord is under half the other.
    // Chords of 10 and 3 halve the first alone, 10 and 6 both. Beside a flat piece, the bent one
    // is halved whatever its length.
    if (!flatA && (flatB || a.chordLength >= 0.5 * b.chordLength)) verdict.first = halve(a);
    if (!flatB && (flatA || b.chordLength >= 0.5 * a.chordLength)) verdict.second = halve(b);
    return verdict;
}

std::optional<CurvePieces::Verdict> CurvePieces::cutAtCrossing(const Shape& a, const Shape& b) {
    if (!(a.chordLength > 0 && b.chordLength > 0)) return std::nullopt;
    const auto endsOfB = a.oppositeEnds(b), endsOfA = b.oppositeEnds(a);
    if (!endsOfA || !endsOfB) return std::nullopt;
    // Ends at 3 and -1 from the other chord put the estimate at 3/4.
    double t = endsOfA->first / (endsOfA->first - endsOfA->second);
    double u = endsOfB->first / (endsOfB->first - endsOfB->second);
    if (!meet(a.segment, b.segment, t, u, tolerance) || !(t >= 0 && t <= 1 && u >= 0 && u <= 1))
        return std::nullopt;

    const Point place = a.segment.at(t);
    int vertex = -1;
    // An end that is near enough serves as the crossing, since a new vertex beside it would leave
    // a tiny piece.
    for (const int end : {a.start, a.end, b.start, b.end})
        if (vertex < 0 && norm(place - vertices.point(end)) <= tolerance) vertex = end;
    if (vertex < 0) {
        const auto line = [](const Shape& piece) {
            return piece.segment.isLine ? std::pair(piece.start, piece.end) : std::pair(-1, -1);
        };
        vertex = vertices.addCrossing(place, line(a), line(b));
    }
    // Curves that may meet again leave the verdict open, so that `separate` goes on to compare the
    // parts.
    Verdict verdict{.isFinal = meetAtMostOnce(a.segment, b.segment)};
    if (vertex != a.start && vertex != a.end) verdict.first = {t, vertex};
    if (vertex != b.start && vertex != b.end) verdict.second = {u, vertex};
    return verdict;
}

std::array<Point, 3> CurvePieces::seenFrom(int vertex, const Shape& piece) const {
    const Point(&p)[4] = piece.segment.points, origin = vertices.point(vertex);
    // Turned round if the piece ends at the vertex, because `partAtOnce` needs both curves running
    // away from it.
    if (piece.start == vertex) return {p[1] - origin, p[2] - origin, p[3] - origin};
    return {p[2] - origin, p[1] - origin, p[0] - origin};
}

std::optional<CurvePieces::PieceCut> CurvePieces::halve(const Shape& piece) {
    const int vertex = vertices.add(piece.segment.at(0.5));
    // The middle may fall on the vertex of an end. Making no cut then also stops the halving of a
    // piece that is too small to divide.
    if (vertex == piece.start || vertex == piece.end) return std::nullopt;
    return PieceCut{0.5, vertex};
}

std::optional<int> CurvePieces::cutAlongside(const Shape& a, const Shape& b) {
    auto gap = CurveGap::between(a.segment, b.segment);
    if (!gap) return std::nullopt;
    work.spend(200);
    // Without an answer nothing has been cut yet, and the caller can still fall back on halving.
    const auto crossings = gap->crossings(tolerance / 2);
    if (!crossings) return std::nullopt;

    int count = 0;
    const auto endAt = [](const Shape& piece, double t) {
        // Exact comparison works because `CurveGap` hands out 0 and 1 themselves where a curve's
        // own end bounds the stretch.
        return t == 0 ? piece.start : t == 1 ? piece.end : -1;
    };
    const auto keepAt = [&](const Shape& piece, double t, int vertex) {
        if (vertex == piece.start || vertex == piece.end) return;
        keep(piece, PieceCut{t, vertex});
        count++;
    };
    const auto line = [](const Shape& piece) {
        return piece.segment.isLine ? std::pair(piece.start, piece.end) : std::pair(-1, -1);
    };
    const auto cutTogether = [&](const CurveGap::Place& place) {
        const Point middle = (a.segment.at(place.t) + b.segment.at(place.u)) * 0.5;
        const int vertex = vertices.addCrossing(middle, line(a), line(b));
        keepAt(a, place.t, vertex);
        keepAt(b, place.u, vertex);
    };
    // Whether they meet there.
    const auto cutEach = [&](const CurveGap::Place& place) {
        int first = endAt(a, place.t), second = endAt(b, place.u);
        if (first < 0) first = vertices.add(a.segment.at(place.t));
        if (second < 0) second = vertices.add(b.segment.at(place.u));
        keepAt(a, place.t, first);
        keepAt(b, place.u, second);
        return first == second;
    };

    // Chords with common ends hide what lies between them, so it gets a place of its own.
    std::optional<double> meeting;
    // Meetings at t = 0.2 and 0.6 bring a cut of both curves at 0.4.
    const auto meetAt = [&](double t) {
        if (meeting) cutEach(gap->at((*meeting + t) / 2));
        meeting = t;
    };
    const auto cutEnd = [&](const CurveGap::Place& place, const CurveGap::Place& next) {
        // No cut is needed if curves and chords agree on the side, both by more than the
        // tolerance. `next` has to be the nearest crossing, as the chords will run to it once the
        // curves are cut there.
        const double between = gap->betweenChords(place, next);
        const bool isInOrder = (place.gap > tolerance && between > tolerance) ||
                               (place.gap < -tolerance && between < -tolerance);
        if (!isInOrder && cutEach(place)) meetAt(place.t);
    };
    // Start, crossings and end go in the order of t, because `meetAt` pairs each meeting with the
    // one before.
    const CurveGap::Place start = gap->start(), end = gap->end();
    cutEnd(start, crossings->empty() ? end : crossings->front());
    for (const CurveGap::Place& place : *crossings) {
        cutTogether(place);
        meetAt(place.t);
    }
    cutEnd(end, crossings->empty() ? start : crossings->back());
    return count;
}

void CurvePieces::refine(const std::vector<std::pair<int, int>>& pairs) {
    for (const auto& [i, j] : pairs) {
        // The pairs are indices into `all` as it stands, which is why `makePieces` waits until the
        // loop is over.
        const Shape a = shape(all[i]), b = shape(all[j]);
        // No answer and no cuts are treated alike here. Both curves are then halved even if flat,
        // unless they are lines, so that the pair gets shorter chords.
        if (cutAlongside(a, b).value_or(0) > 0) continue;
        Verdict halves;
        if (!a.segment.isLine) halves.first = halve(a);
        if (!b.segment.isLine) halves.second = halve(b);
        keep(a, halves.first);
        keep(b, halves.second);
        separateParts(a, b, halves, 0);
    }
    makePieces();
}

}  // namespace zerafin::region
