#include "platform/path/region/CurvePieces.h"

#include <optional>
#include <tuple>
#include <utility>

namespace zerafin::region {

namespace {

// Whether b stays outside a's band, or beyond one of its ends.
bool isApart(const Piece& a, const Piece& b) {
    if (!(a.chordLength > 0)) return false;
    const Point along = (a.segment.end() - a.segment.start()) * (1 / a.chordLength);
    double lowest = INFINITY, highest = -INFINITY, nearest = INFINITY, farthest = -INFINITY;
    for (const Point& p : b.segment.points) {
        const Point q = p - a.segment.start();
        const double side = cross(along, q), forward = dot(along, q);
        lowest = std::min(lowest, side);
        highest = std::max(highest, side);
        nearest = std::min(nearest, forward);
        farthest = std::max(farthest, forward);
    }
    if (lowest > a.bandHigh || highest < a.bandLow) return true;
    const double first = dot(along, a.segment.points[1] - a.segment.start());
    const double second = dot(along, a.segment.points[2] - a.segment.start());
    return nearest > std::max({a.chordLength, first, second}) ||
           farthest < std::min({0.0, first, second});
}

// Distances of b's ends to the left of a's chord, when they lie on both sides and outside a's band.
std::optional<std::pair<double, double>> oppositeEnds(const Piece& a, const Piece& b) {
    const Point along = (a.segment.end() - a.segment.start()) * (1 / a.chordLength);
    const double first = cross(along, b.segment.start() - a.segment.start());
    const double last = cross(along, b.segment.end() - a.segment.start());
    if ((first > a.bandHigh && last < a.bandLow) || (last > a.bandHigh && first < a.bandLow))
        return std::pair(first, last);
    return std::nullopt;
}

bool meet(const Segment& a, const Segment& b, double& t, double& u, double tolerance) {
    if (a.isLine && b.isLine) return true;  // the estimate is exact
    for (int round = 0; round < 12; round++) {
        const Point gap = b.at(u) - a.at(t), alongA = a.derivative(t), alongB = b.derivative(u);
        const double turn = cross(alongA, alongB);
        if (!(std::abs(turn) > 1e-14 * norm(alongA) * norm(alongB))) return false;
        const double stepT = cross(gap, alongB) / turn, stepU = cross(gap, alongA) / turn;
        t += stepT;
        u += stepU;
        if (!(t > -0.2 && t < 1.2 && u > -0.2 && u < 1.2)) return false;
        if (std::abs(stepT) + std::abs(stepU) < 1e-14) return true;
    }
    return norm(a.at(t) - b.at(u)) < 0.1 * tolerance;
}

// Whether two curves from one point, a and b given by their control points after it, can't meet
// again: along `direction` both advance with slopes of at most `steepest`, and b gains on a's side
// faster.
bool partAsCones(const Point (&a)[3], const Point (&b)[3], Point direction, Point normal,
                 double side) {
    double steepest = 0;
    for (const auto* points : {&a, &b}) {
        Point previous{};
        for (const Point& p : *points) {
            const Point step = p - previous;
            const double forward = dot(step, direction);
            if (forward > 0)
                steepest = std::max(steepest, std::abs(dot(step, normal)) / forward);
            else if (step != Point{})
                return false;
            previous = p;
        }
    }
    for (int k : {1, 2}) {
        const Point gap = b[k] - a[k];
        if (!(side * dot(gap, normal) > steepest * std::abs(dot(gap, direction)))) return false;
    }
    return true;
}

Point unit(Point p) {
    return p * (1 / norm(p));
}

}  // namespace

CurvePieces::CurvePieces(const std::vector<Arc>& arcs, VertexGrid& vertices, double tolerance,
                         WorkLimit& work)
    : arcs(arcs), vertices(vertices), tolerance(tolerance), work(work) {
    all.reserve(arcs.size() * 2);
    extents.reserve(arcs.size());
    for (int i = 0; i < int(arcs.size()); i++) addArc(i);
    applyCuts();

    std::vector<int> whole;
    std::vector<Box> boxes;
    for (int i = 0; i < int(all.size()); i++) {
        if (!all[i].isWhole()) continue;
        whole.push_back(i);
        boxes.push_back(all[i].box);
    }
    std::vector<std::pair<int, int>> pairs;
    forEachOverlap(boxes, [&](int i, int j) {
        work.spend(1);
        pairs.emplace_back(whole[i], whole[j]);
    });
    separate(std::move(pairs));
}

void CurvePieces::addArc(int index) {
    const Arc& arc = arcs[index];
    const int piece = int(all.size());
    all.push_back(makePiece(arc.segment, index, 0, 1, arc.start, arc.end));
    const Box& box = all.back().box;
    extents.push_back(std::max(box.right - box.left, box.high - box.low));
    for (const auto coordinate : {&Point::x, &Point::y}) {
        double parameters[2];
        for (int i = arc.segment.extrema(coordinate, parameters); i-- > 0;) {
            const double t = parameters[i];
            if (t > 1e-6 && t < 1 - 1e-6)
                cuts.push_back({piece, t, vertices.add(arc.segment.at(t))});
        }
    }
}

Piece CurvePieces::makePiece(const Segment& shape, int arc, double from, double to, int start,
                             int end) const {
    Piece piece{
        shape.movedTo(vertices.point(start), vertices.point(end)), arc, from, to, start, end};
    const Segment& segment = piece.segment;
    const Rect box = segment.controlPointBox();
    piece.box = {box.x, box.y, box.x + box.width, box.y + box.height};
    const Point chord = segment.end() - segment.start();
    piece.chordLength = norm(chord);
    piece.bandLow = piece.bandHigh = 0;
    if (segment.isLine) return piece;
    const Point first = segment.points[1] - segment.start(),
                second = segment.points[2] - segment.start();
    if (piece.chordLength > 0) {
        const double side1 = cross(chord, first) / piece.chordLength,
                     side2 = cross(chord, second) / piece.chordLength;
        piece.bandLow = std::min({0.0, side1, side2});
        piece.bandHigh = std::max({0.0, side1, side2});
    } else {
        piece.bandHigh = std::max(norm(first), norm(second));
        piece.bandLow = -piece.bandHigh;
    }
    return piece;
}

double CurvePieces::flatEnough(const Piece& a, const Piece& b) const {
    return std::max(tolerance, relativeFlatness * std::min(extents[a.arc], extents[b.arc]));
}

bool CurvePieces::areFlat(const Piece& a, const Piece& b) const {
    return std::max(a.flatness(), b.flatness()) <= 2 * flatEnough(a, b);
}

void CurvePieces::separate(std::vector<std::pair<int, int>> pairs) {
    std::vector<std::pair<int, int>> open;
    for (int round = 0; round < 60 && !pairs.empty(); round++) {
        work.spend(long(pairs.size()));
        open.clear();
        for (const auto& [i, j] : pairs)
            if (examine(i, j)) open.emplace_back(i, j);
        applyCuts();

        pairs = partsOf(open);
    }
}

// The overlapping pairs of parts of pieces that were cut.
std::vector<std::pair<int, int>> CurvePieces::partsOf(
    const std::vector<std::pair<int, int>>& pairs) const {
    const auto parts = [&](int i) {
        const Piece& piece = all[i];
        return piece.isWhole() ? std::pair(i, i + 1)
                               : std::pair(piece.firstChild, piece.firstChild + piece.childCount);
    };
    std::vector<std::pair<int, int>> result;
    for (const auto& [i, j] : pairs) {
        if (all[i].isWhole() && all[j].isWhole()) continue;
        const auto [firstI, lastI] = parts(i);
        const auto [firstJ, lastJ] = parts(j);
        for (int a = firstI; a < lastI; a++)
            for (int b = firstJ; b < lastJ; b++)
                if (all[a].box.overlaps(all[b].box)) result.emplace_back(a, b);
    }
    return result;
}

bool CurvePieces::examine(int i, int j) {
    const Piece &a = all[i], &b = all[j];
    const bool shareStart = a.start == b.start || a.start == b.end,
               shareEnd = a.end == b.start || a.end == b.end;
    const int shared = shareStart ? a.start : a.end;
    if (!shareStart && !shareEnd) {
        if (isApart(a, b) || isApart(b, a)) return false;
        if (cutAtCrossing(i, j)) return true;
    } else if (shareStart != shareEnd && partAt(shared, a, b)) {
        return false;
    }

    const double enough = flatEnough(a, b);
    const bool flatA = a.flatness() <= enough, flatB = b.flatness() <= enough;
    if (flatA && flatB) return false;
    if (shareStart != shareEnd) {
        bool cut = false;
        if (cutAlongTangent(i, j, shared, cut)) return cut;
    }
    const bool halveA = !flatA && (flatB || a.chordLength >= 0.5 * b.chordLength);
    const bool halveB = !flatB && (flatA || b.chordLength >= 0.5 * a.chordLength);
    if (halveA) halve(i);
    if (halveB) halve(j);
    return true;
}

bool CurvePieces::cutAtCrossing(int i, int j) {
    const Piece &a = all[i], &b = all[j];
    if (!(a.chordLength > 0 && b.chordLength > 0)) return false;
    const auto endsOfB = oppositeEnds(a, b), endsOfA = oppositeEnds(b, a);
    if (!endsOfA || !endsOfB) return false;
    double t = endsOfA->first / (endsOfA->first - endsOfA->second);
    double u = endsOfB->first / (endsOfB->first - endsOfB->second);
    if (!meet(a.segment, b.segment, t, u, tolerance) || !(t >= 0 && t <= 1 && u >= 0 && u <= 1))
        return false;

    const Point place = a.segment.at(t);
    int vertex = -1;
    for (const int end : {a.start, a.end, b.start, b.end})
        if (vertex < 0 && norm(place - vertices.point(end)) <= tolerance) vertex = end;
    if (vertex < 0) {
        const auto line = [](const Piece& piece) {
            return piece.segment.isLine ? std::pair(piece.start, piece.end) : std::pair(-1, -1);
        };
        vertex = vertices.addCrossing(place, line(a), line(b));
    }
    cuts.push_back({i, t, vertex});
    cuts.push_back({j, u, vertex});
    return true;
}

CurvePieces::Departure CurvePieces::departure(const Piece& piece, int vertex) const {
    Departure result{.backwards = piece.start != vertex};
    for (int k = 0; k < 3; k++)
        result.points[k] =
            piece.segment.points[result.backwards ? 2 - k : k + 1] - vertices.point(vertex);
    return result;
}

// Whether a line through the common vertex has one piece on either side.
bool CurvePieces::partAt(int vertex, const Piece& a, const Piece& b) const {
    const Departure fromA = departure(a, vertex), fromB = departure(b, vertex);
    if (!(a.chordLength > 0 && b.chordLength > 0)) return false;
    Point across = fromB.points[2] * (1 / b.chordLength) - fromA.points[2] * (1 / a.chordLength);
    const double opening = norm(across);
    if (opening < 1e-13) return false;
    for (int k = 0; k < 3; k++) {
        const double sideA = dot(fromA.points[k], across), sideB = dot(fromB.points[k], across);
        if (sideA > 0 || sideB < 0 || (k == 2 && (sideA == 0 || sideB == 0))) return false;
    }
    return true;
}

// Two pieces that leave their vertex in one direction are cut at the same distance along it, until
// one lies clearly beside the other. Halved independently, their chords would cross where the
// curves don't. Returns false when they leave in different directions; `cut` tells whether there
// was anything to cut.
bool CurvePieces::cutAlongTangent(int i, int j, int vertex, bool& cut) {
    const Departure a = departure(all[i], vertex), b = departure(all[j], vertex);
    const double lengthA = norm(a.points[2]), lengthB = norm(b.points[2]);
    const Point tangentA = a.points[norm(a.points[0]) > 1e-6 * lengthA ? 0 : 1];
    const Point tangentB = b.points[norm(b.points[0]) > 1e-6 * lengthB ? 0 : 1];
    const double sizeA = norm(tangentA), sizeB = norm(tangentB);
    if (!(lengthA > 0 && lengthB > 0 && sizeA > 0 && sizeB > 0)) return false;
    if (!(dot(tangentA, tangentB) > 0 &&
          std::abs(cross(tangentA, tangentB)) < 1e-6 * sizeA * sizeB &&
          dot(a.points[2], tangentA) > 0.9 * lengthA * sizeA &&
          dot(b.points[2], tangentB) > 0.9 * lengthB * sizeB))
        return false;

    const Point direction = unit(unit(tangentA) + unit(tangentB)),
                normal{-direction.y, direction.x};
    const double reachA = dot(a.points[2], direction), reachB = dot(b.points[2], direction);
    if (std::abs(reachA - reachB) <= 1e-7 * reachA) {
        const double gap = dot(b.points[2] - a.points[2], normal);
        if (trustCones && std::abs(gap) > 16 * tolerance &&
            partAsCones(a.points, b.points, direction, normal, gap > 0 ? 1 : -1))
            return true;
        cut = cutAtDistance(i, a, vertex, direction, reachA / 2);
        cut |= cutAtDistance(j, b, vertex, direction, reachA / 2);
    } else {
        cut = reachA > reachB ? cutAtDistance(i, a, vertex, direction, reachB)
                              : cutAtDistance(j, b, vertex, direction, reachA);
    }
    return true;
}

bool CurvePieces::cutAtDistance(int index, const Departure& from, int vertex, Point direction,
                                double distance) {
    const Piece& piece = all[index];
    const Point origin = vertices.point(vertex);
    double near = 0, far = 1;  // as seen from the vertex
    const auto parameter = [&](double t) { return from.backwards ? 1 - t : t; };
    for (int round = 0; round < 50; round++) {
        const double middle = (near + far) / 2;
        const Point place = piece.segment.at(parameter(middle)) - origin;
        (dot(place, direction) < distance ? near : far) = middle;
    }
    const double t = parameter((near + far) / 2);
    const int cutVertex = vertices.add(piece.segment.at(t));
    if (cutVertex == piece.start || cutVertex == piece.end || !(t > 0 && t < 1)) return false;
    cuts.push_back({index, t, cutVertex});
    return true;
}

void CurvePieces::halve(int index) {
    const Piece& piece = all[index];
    const int vertex = vertices.add(piece.segment.at(0.5));
    if (vertex != piece.start && vertex != piece.end) cuts.push_back({index, 0.5, vertex});
}

void CurvePieces::applyCuts() {
    work.spend(long(cuts.size()));
    std::sort(cuts.begin(), cuts.end(), [](const Cut& a, const Cut& b) {
        return std::tie(a.piece, a.t, a.vertex) < std::tie(b.piece, b.t, b.vertex);
    });
    for (std::size_t first = 0, last; first < cuts.size(); first = last) {
        const int index = cuts[first].piece;
        const Piece parent = all[index];
        const int firstChild = int(all.size());
        const auto parameter = [&](double t) {
            return t == 1 ? parent.to : parent.from + (parent.to - parent.from) * t;
        };
        double t = 0;
        int vertex = parent.start;
        const auto addPart = [&](double to, int end) {
            all.push_back(makePiece(parent.segment.part(t, to), parent.arc, parameter(t),
                                    parameter(to), vertex, end));
            t = to;
            vertex = end;
        };
        for (last = first; last < cuts.size() && cuts[last].piece == index; last++) {
            const Cut& cut = cuts[last];
            if (cut.t > t && cut.vertex != vertex && cut.vertex != parent.end)
                addPart(cut.t, cut.vertex);
        }
        if (t == 0) continue;
        addPart(1, parent.end);
        all[index].firstChild = firstChild;
        all[index].childCount = int(all.size()) - firstChild;
    }
    cuts.clear();
}

void CurvePieces::refine(const std::vector<std::pair<int, int>>& pairs) {
    if (++refinements > 2) trustCones = false;
    for (const auto& [i, j] : pairs)
        for (const int index : {i, j})
            if (!all[index].segment.isLine) halve(index);
    applyCuts();
    separate(partsOf(pairs));
}

}  // namespace zerafin::region
