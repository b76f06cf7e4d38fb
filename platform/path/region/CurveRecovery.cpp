/*
 * Turns a loop of graph edges back into curves. Each side leads through the graph's traces to
 * arcs, and through the arcs' traces to the sources and parameters it stands for. Sides that go on
 * along one source grow into a run, runs become segments tied to their vertices, and neighbouring
 * segments that form one curve are joined. Only at the end do segments return to path coordinates.
 * The object keeps references to its inputs and changes none of them, so they have to outlive it.
 */
#include "platform/path/region/CurveRecovery.h"

#include <utility>

namespace zerafin::region {

namespace {

template <class Run>
bool continues(const Run& before, const Run& after) {
    return before.source == after.source && std::abs(before.to - after.from) < 1e-9 &&
           (before.to - before.from) * (after.to - after.from) > 0;
}

}  // namespace

CurveRecovery::CurveRecovery(const std::vector<Source>& sources, const SharedArcs& shared,
                             const PlanarGraph& graph, const VertexGrid& vertices,
                             const Frame& frame)
    : sources(sources), shared(shared), graph(graph), vertices(vertices), frame(frame) {}

ResultContour CurveRecovery::contour(const std::vector<Side>& loop) const {
    std::vector<Run> runs = longestRuns(loop);
    // Begin where the first source begins.
    const auto first = std::min_element(runs.begin(), runs.end(), [](const Run& a, const Run& b) {
        return std::pair(a.source, std::min(a.from, a.to)) <
               std::pair(b.source, std::min(b.from, b.to));
    });
    // The source is read before the rotation, after which `first` would point at another run.
    ResultContour result{.firstSource = first->source};
    // A run that goes backwards along its source ends where the source begins, so the contour
    // starts after it and the run comes last.
    std::rotate(runs.begin(), first->from < first->to ? first : first + 1, runs.end());

    for (const Part& part : joinedParts(runs)) result.segments.push_back(original(part));
    return result;
}

// The sources that a side may belong to.
std::vector<CurveRecovery::Run> CurveRecovery::origins(const Side& side) const {
    std::vector<Run> result;
    const Edge& edge = graph.edges[side.edge];
    // Both lists are linked by index and end at -1. One edge may stand for several arcs and one
    // arc for several sources, so a side can have many origins.
    for (int e = edge.trace; e >= 0; e = graph.traces[e].next) {
        const EdgeTrace& onArc = graph.traces[e];
        for (int t = shared.arcs[onArc.arc].trace; t >= 0; t = shared.traces[t].next) {
            const Trace& trace = shared.traces[t];
            // Ends are passed on exactly, because isNode() and part() compare parameters with 0
            // and 1 without a tolerance. In between, a trace from 1 to 0 gives 0.75 at u = 0.25.
            const auto parameter = [&](double u) {
                return u == 0   ? trace.from
                       : u == 1 ? trace.to
                                : trace.from + (trace.to - trace.from) * u;
            };
            Run run{trace.source, parameter(onArc.from), parameter(onArc.to), edge.start, edge.end};
            if (!side.forward) {
                std::swap(run.from, run.to);
                std::swap(run.start, run.end);
            }
            result.push_back(run);
        }
    }
    return result;
}

// The loop must have at least one side, since its last one is looked at first.
std::vector<CurveRecovery::Run> CurveRecovery::longestRuns(const std::vector<Side>& loop) const {
    // Begin where no source goes on.
    const std::size_t count = loop.size();
    // Stays 0 when each side goes on from the one before it, all around the loop; any beginning is
    // as good then.
    std::size_t first = 0;
    std::vector<Run> before = origins(loop[count - 1]);
    for (std::size_t i = 0; i < count; i++) {
        std::vector<Run> here = origins(loop[i]);
        bool goesOn = false;
        for (const Run& a : before)
            for (const Run& b : here) goesOn |= continues(a, b);
        if (!goesOn) {
            first = i;
            break;
        }
        before = std::move(here);
    }

    // `current` holds one candidate for each source that has run along all sides since the last
    // break. With candidates of sources 3 and 5 and a next side on 5 and 7, only 5 grows. If the
    // side after that is on 7 alone, the run of 5 is finished and 7 starts anew.
    std::vector<Run> runs, current;
    // Of the candidates that got equally far, the one with the least source is taken, so that the
    // choice doesn't hang on the order of the traces.
    const auto finish = [&] {
        if (!current.empty())
            runs.push_back(
                *std::min_element(current.begin(), current.end(),
                                  [](const Run& a, const Run& b) { return a.source < b.source; }));
    };
    for (std::size_t i = 0; i < count; i++) {
        std::vector<Run> here = origins(loop[(first + i) % count]), longer;
        for (const Run& a : current) {
            const auto b = std::find_if(here.begin(), here.end(),
                                        [&](const Run& b) { return continues(a, b); });
            if (b != here.end()) longer.push_back({a.source, a.from, b->to, a.start, b->end});
        }
        if (longer.empty()) finish();
        current = longer.empty() ? std::move(here) : std::move(longer);
    }
    // No side follows to break off the last run.
    finish();
    return runs;
}

// Whether a source has a node here, which stays even if it isn't needed for the shape.
bool CurveRecovery::isNode(const Run& before, const Run& after) const {
    // The first case goes forward over the end of a source into the next one, the second goes
    // backward over the same node.
    return (before.to == 1 && after.from == 0 && sources[before.source].next == after.source) ||
           (before.to == 0 && after.from == 1 && sources[after.source].next == before.source);
}

CurveRecovery::Part CurveRecovery::part(const Run& run) const {
    // Holds for 0 to 1 and for 1 to 0. Only such a run lets original() go back to the source's own
    // curve.
    const bool isWhole = std::abs(run.to - run.from) == 1;
    const Segment segment =
        sources[run.source].segment.part(run.from, run.to).straightened(frame.tolerance);
    return {segment.movedTo(vertices.point(run.start), vertices.point(run.end)), run.start, run.end,
            isWhole ? run.source : -1, run.from > run.to};
}

std::vector<CurveRecovery::Part> CurveRecovery::joinedParts(const std::vector<Run>& runs) const {
    std::vector<Part> parts;
    for (std::size_t i = 0; i < runs.size(); i++) {
        const Part next = part(runs[i]);
        // The last part may already consist of several runs, so a long curve is put together step
        // by step. The test for a node needs the runs, as parts no longer know their parameters.
        if (i == 0 || isNode(runs[i - 1], runs[i]) || !join(parts.back(), next))
            parts.push_back(next);
    }
    // The loop is closed, so the last part may also go on into the first. It takes the first one
    // in, and the contour then begins one part later. A single part must not be joined to itself.
    if (parts.size() > 1 && !isNode(runs.back(), runs.front()) && join(parts.back(), parts.front()))
        parts.erase(parts.begin());
    return parts;
}

// Extends a part by the next one when the two form one line or one cubic.
bool CurveRecovery::join(Part& before, const Part& after) const {
    const Segment &a = before.segment, &b = after.segment;
    if (a.isLine != b.isLine) return false;
    Segment whole;
    if (a.isLine) {
        // The cross product divided by `size` is the distance of the middle vertex from the chord,
        // which may be two tolerances at most. The dot product refuses a line that doubles back.
        const Point chord = b.end() - a.start(), toMiddle = a.end() - a.start();
        const double size = norm(chord);
        if (!(size > frame.tolerance) ||
            std::abs(cross(chord, toMiddle)) > 2 * frame.tolerance * size ||
            dot(toMiddle, b.end() - b.start()) <= 0)
            return false;
        whole = Segment::line(a.start(), b.end());
    } else {
        const double last = norm(a.points[3] - a.points[2]),
                     first = norm(b.points[1] - b.points[0]);
        if (!(last > 0 && first > 0)) return false;
        // Cutting a cubic at a parameter s leaves handles at the cut whose lengths are as s to 1 -
        // s. With 2 before the cut and 6 after it, s is 0.25, so the outer handles grow by 4 and
        // by 4/3 to give the whole curve.
        const double share = last / (last + first);
        whole = Segment::cubic(a.points[0], a.points[0] + (a.points[1] - a.points[0]) * (1 / share),
                               b.points[3] + (b.points[2] - b.points[3]) * (1 / (1 - share)),
                               b.points[3]);
        // The handles' lengths give only a guess. Cutting the guess again has to bring back both
        // parts, point by point, which also refuses corners.
        const Segment left = whole.part(0, share), right = whole.part(share, 1);
        for (int k = 0; k < 4; k++)
            if (std::max(norm(left.points[k] - a.points[k]), norm(right.points[k] - b.points[k])) >
                16 * frame.tolerance)
                return false;
    }
    // `a` refers to the segment replaced here, so `whole` had to be complete first. The source
    // becomes -1 because the part no longer equals a single one.
    before = {whole, before.start, after.end, -1, false};
    return true;
}

// Ends come from the vertices, so neighbouring segments share exact points. A whole source is
// taken from its original curve and avoids the way through the frame and back; other curves have
// to be converted point by point.
Segment CurveRecovery::original(const Part& part) const {
    const Point start = vertices[part.start].original, end = vertices[part.end].original;
    if (part.segment.isLine) return Segment::line(start, end);
    if (part.source >= 0) {
        const Source& source = sources[part.source];
        return (part.isReversed ? source.original->reversed() : *source.original)
            .movedTo(start, end);
    }
    Segment result = part.segment;
    for (Point& p : result.points) p = frame.toPath(p);
    return result.movedTo(start, end);
}

}  // namespace zerafin::region
