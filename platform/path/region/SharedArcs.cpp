/*
 * Splits the sources wherever they pass a vertex and turns parts that follow the same curve into
 * one arc with summed weights. Cutter gathers the cuts, using PassFinder for curves, and sorts
 * them along each source; findSharedArcs relies on that order as it walks them, making a part and
 * a trace for each stretch it keeps. mergeEqualParts then compares parts between the same two
 * vertices and chains the traces of those that coincide, so that an arc leads back to the ranges
 * of all its sources.
 */
#include "platform/path/region/SharedArcs.h"

#include <numeric>
#include <tuple>
#include <utility>

#include "platform/path/region/BoxPairs.h"

namespace zerafin::region {

namespace {

// A split of a source at parameter t, where the curve is then moved onto the vertex.
struct Cut {
    int source;
    double t;
    int vertex;
};

// Whether a curve advances along its chord all the time, so that it can't come back to its ends.
bool goesForward(const Segment& segment) {
    // The derivative is a mix of the three control polygon steps with weights that aren't
    // negative, so if each step advances along the chord, the curve does too. A closed curve has a
    // zero chord and fails the test.
    const Point chord = segment.end() - segment.start();
    for (int k = 1; k < 4; k++)
        if (!(dot(segment.points[k] - segment.points[k - 1], chord) > 0)) return false;
    return true;
}

// Finds the parameters at which a cubic passes a point; a looped one may do so twice.
class PassFinder {
  public:
    PassFinder(const Segment& curve, Point point, double tolerance, PathBudget& work)
        : curve(curve), point(point), tolerance(tolerance), work(work) {
        search(curve, 0, 1);
    }

    int count = 0;
    double parameters[4];

  private:
    void search(const Segment& part, double from, double to) {
        work.spend(8);
        // The curve stays within the hull of its control points, so a point outside their box by
        // more than the tolerance can't be passed.
        const Rect box = part.controlPointBox();
        if (point.x < box.x - tolerance || point.x > box.x + box.width + tolerance ||
            point.y < box.y - tolerance || point.y > box.y + box.height + tolerance)
            return;
        const Point chord = part.end() - part.start();
        const double chordLength = norm(chord);
        // These cross products are distances from the chord times its length, hence the scaled
        // margin. With a zero chord all of them are 0 and nothing is ruled out here.
        const double side = cross(chord, point - part.start());
        const double side1 = cross(chord, part.points[1] - part.start());
        const double side2 = cross(chord, part.points[2] - part.start());
        const double margin = tolerance * chordLength;
        if (side < std::min({0.0, side1, side2}) - margin ||
            side > std::max({0.0, side1, side2}) + margin)
            return;

        const bool isFlat =
            std::max(std::abs(side1), std::abs(side2)) <= 0.05 * chordLength * chordLength;
        // Flat parts are halved down to a quarter of the curve, others to 1/64. The quarter
        // matters for closed curves: their zero chord makes them count as flat at first.
        if (to - from > 1.0 / 64 && !(isFlat && to - from <= 0.25)) {
            const double middle = (from + to) / 2;
            search(part.part(0, 0.5), from, middle);
            search(part.part(0.5, 1), middle, to);
        } else {
            approach(from, to);
        }
    }

    void approach(double from, double to) {
        work.spend(20);
        double t = (from + to) / 2;
        for (int round = 0; round < 12; round++) {
            const Point away = curve.at(t) - point, tangent = curve.derivative(t);
            // Newton's method on the squared distance, whose derivative vanishes where the curve
            // is nearest. Where the second derivative isn't positive it would head for a farthest
            // place, so the squared tangent takes over.
            double slope = dot(tangent, tangent) + dot(away, curve.secondDerivative(t));
            if (!(slope > 0)) slope = dot(tangent, tangent);
            if (!(slope > 0)) break;
            const double before = t;
            // A step may leave the range by its own width at most: from 0.25 to 0.5, t stays
            // within 0 to 0.75.
            t = std::clamp(t - dot(away, tangent) / slope, 2 * from - to, 2 * to - from);
            if (std::abs(t - before) < 1e-15) break;
        }
        t = std::clamp(t, 0.0, 1.0);
        const Point place = curve.at(t);
        if (norm(place - point) > tolerance || count == 4) return;
        // Neighbouring ranges can end at the same pass. It counts as the same if the curve halfway
        // between both parameters is still close; in a true loop it is far away there.
        for (int i = 0; i < count; i++)
            if (std::abs(parameters[i] - t) < 1e-9 ||
                norm(curve.at((parameters[i] + t) / 2) - place) <= 2 * tolerance)
                return;
        parameters[count++] = t;
    }

    const Segment& curve;
    Point point;
    double tolerance;
    PathBudget& work;
};

class Cutter {
  public:
    Cutter(const std::vector<Source>& sources, const VertexGrid& vertices, const Frame& frame,
           PathBudget& work)
        : sources(sources),
          vertices(vertices),
          frame(frame),
          tolerance(frame.tolerance),
          work(work) {}

    std::vector<Cut> findCuts() {
        std::vector<Box> boxes;
        boxes.reserve(sources.size());
        for (const Source& source : sources)
            boxes.push_back(frame.boxAround(source.segment.points));
        // Every vertex is the start of some source.
        forEachOverlap(boxes, [&](int i, int j) {
            work.spend(2);
            cutAt(i, sources[j].start);
            cutAt(j, sources[i].start);
        });
        // A curve may return to its own start, a line can't. The cut at 1 closes the last part of
        // each source, even if nothing else cuts it.
        for (int i = 0; i < int(sources.size()); i++) {
            if (!sources[i].segment.isLine) cutAt(i, sources[i].start);
            cuts.push_back({i, 1, sources[i].end});
        }
        std::sort(cuts.begin(), cuts.end(), [](const Cut& a, const Cut& b) {
            return std::tie(a.source, a.t, a.vertex) < std::tie(b.source, b.t, b.vertex);
        });
        // This empties the member, so a Cutter gives its cuts only once.
        return std::move(cuts);
    }

  private:
    void cutAt(int index, int vertex) {
        const Source& source = sources[index];
        const Segment& segment = source.segment;
        const Point point = vertices.point(vertex);
        if (segment.isLine) {
            if (vertex == source.start || vertex == source.end) return;
            const Point chord = segment.end() - segment.start(), toPoint = point - segment.start();
            // Avoids a square root: for chord (10, 0) and toPoint (4, d), along / squared is 40 /
            // 100 = 0.4, and the test on aside amounts to d being at most 2 * tolerance.
            const double squared = dot(chord, chord), along = dot(chord, toPoint);
            const double aside = cross(chord, toPoint);
            if (along > 0 && along < squared &&
                aside * aside <= 4 * tolerance * tolerance * squared)
                cuts.push_back({index, along / squared, vertex});
            return;
        }
        if ((vertex == source.start || vertex == source.end) && goesForward(segment)) return;
        const PassFinder passes(segment, point, 2 * tolerance, work);
        for (int i = 0; i < passes.count; i++) {
            const double t = passes.parameters[i];
            // A loop passes its ends again on the way.
            const auto staysNear = [&](double end, int endVertex) {
                // If the curve is still near the vertex halfway between t and that end, this pass
                // is the end itself and no return to it.
                return vertex == endVertex &&
                       norm(segment.at((t + end) / 2) - point) <= 4 * tolerance;
            };
            const bool isOwnEnd = staysNear(0, source.start) || staysNear(1, source.end);
            if (!isOwnEnd && t > 0 && t < 1) cuts.push_back({index, t, vertex});
        }
    }

    const std::vector<Source>& sources;
    const VertexGrid& vertices;
    const Frame& frame;
    const double tolerance;
    PathBudget& work;
    std::vector<Cut> cuts;
};

// Compares the inner control points only; the caller must have matched the end vertices in this
// direction first. Two lines then always agree.
bool runAlong(const Segment& a, const Segment& b, double tolerance) {
    return a.isLine == b.isLine && (a.isLine || (norm(a.points[1] - b.points[1]) <= tolerance &&
                                                 norm(a.points[2] - b.points[2]) <= tolerance));
}

// Part i has trace i.
void mergeEqualParts(const std::vector<Arc>& parts, double tolerance, SharedArcs& result) {
    // Disregards direction: parts from 3 to 7 and from 7 to 3 both give (3, 7) and end up side by
    // side.
    const auto ends = [&](int i) { return std::minmax(parts[i].start, parts[i].end); };
    std::vector<int> order(parts.size());
    std::iota(order.begin(), order.end(), 0);
    std::sort(order.begin(), order.end(), [&](int a, int b) {
        return std::pair<std::pair<int, int>, int>(ends(a), a) <
               std::pair<std::pair<int, int>, int>(ends(b), b);
    });

    std::vector<Arc>& arcs = result.arcs;
    arcs.reserve(parts.size());
    std::size_t groupStart = 0;
    for (std::size_t k = 0; k < order.size(); k++) {
        const Arc& part = parts[order[k]];
        // A group can hold several arcs of different shape between the same vertices, so a part is
        // compared with all from groupStart on.
        if (k == 0 || ends(order[k - 1]) != ends(order[k])) groupStart = arcs.size();
        int direction = 0;
        std::size_t a = groupStart;
        for (; a < arcs.size(); a++) {
            if (arcs[a].start == part.start && runAlong(arcs[a].segment, part.segment, tolerance))
                direction = 1;
            else if (arcs[a].start == part.end &&
                     runAlong(arcs[a].segment, part.segment.reversed(), tolerance))
                direction = -1;
            if (direction != 0) break;
        }
        if (direction == 0) {
            arcs.push_back(part);
            continue;
        }
        // An opposite part counts negatively: weights 1 and -1 of the same operand cancel to 0.
        for (int operand : {0, 1}) arcs[a].weight[operand] += direction * part.weight[operand];
        Trace& trace = result.traces[part.trace];
        // Keeps the trace in the arc's direction, so from is greater than to where the source runs
        // against it.
        if (direction < 0) std::swap(trace.from, trace.to);
        // Puts the trace at the head of the chain: with arc trace 2 and part trace 5, the arc gets
        // 5 and trace 5 goes on to 2.
        trace.next = std::exchange(arcs[a].trace, part.trace);
    }
    // Has to wait until all parts are merged, since later ones may still add to a cancelled arc
    // and groupStart is an index into arcs.
    std::erase_if(arcs, [](const Arc& arc) { return arc.weight == Winding{}; });
}

}  // namespace

SharedArcs findSharedArcs(const std::vector<Source>& sources, const VertexGrid& vertices,
                          const Frame& frame, PathBudget& work) {
    const double tolerance = frame.tolerance;
    const std::vector<Cut> cuts = Cutter(sources, vertices, frame, work).findCuts();

    std::vector<Arc> parts;
    SharedArcs result;
    parts.reserve(cuts.size());
    result.traces.reserve(cuts.size());
    int current = -1, vertex = 0;
    double t = 0;
    for (const Cut& cut : cuts) {
        const Source& source = sources[cut.source];
        if (cut.source != current) {
            current = cut.source;
            vertex = source.start;
            t = 0;
        }
        // Of several cuts at the same parameter only the first, with the lowest vertex, takes
        // effect.
        if (cut.t <= t) continue;
        // Drops a stretch that never leaves its vertex but keeps a real loop. As t stays where it
        // was, the next part of this source includes the skipped stretch.
        if (cut.vertex == vertex &&
            (source.segment.isLine ||
             norm(source.segment.at((t + cut.t) / 2) - vertices.point(vertex)) <= 4 * tolerance))
            continue;
        const Segment part = source.segment.part(t, cut.t).movedTo(vertices.point(vertex),
                                                                   vertices.point(cut.vertex));
        Arc arc{.segment = part,
                .start = vertex,
                .end = cut.vertex,
                .trace = int(result.traces.size())};
        arc.weight[source.operand] = 1;
        result.traces.push_back({cut.source, t, cut.t, -1});
        parts.push_back(arc);
        vertex = cut.vertex;
        t = cut.t;
    }

    mergeEqualParts(parts, 16 * tolerance, result);
    return result;
}

}  // namespace zerafin::region
