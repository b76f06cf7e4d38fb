/*
 * Builds straight edges that meet in their ends only from the chords of curve pieces. Each round
 * looks for chords that touch or cross. Where the curves are not flat enough for their chords to
 * decide, the pieces are refined and all chords are taken anew; otherwise edges are split at the
 * contacts. Once splitting has begun, pieces are not consulted again, and the rounds go on until
 * no contact is left. Vertices are shared with the pieces and grow along the way, so their grid
 * points have to be brought up to date before edges use them.
 */
#include "platform/path/region/PlanarGraph.h"

#include <tuple>
#include <utility>

namespace zerafin::region {

int orientation(GridPoint a, GridPoint b, GridPoint c) {
    // Doubles decide the clear cases quickly; their rounding stays below the margin. Near ties are
    // worked out exactly in 128 bits. For a = (0, 0), b = (4, 0) and c = (2, 1), 4 against 0 gives
    // 1. Differences of coordinates are taken in 64 bits and have to fit.
    const double left = double(b.x - a.x) * double(c.y - a.y),
                 right = double(b.y - a.y) * double(c.x - a.x);
    if (std::abs(left - right) > 1e-15 * (std::abs(left) + std::abs(right)))
        return left > right ? 1 : -1;
    const auto exactLeft = __int128(b.x - a.x) * (c.y - a.y),
               exactRight = __int128(b.y - a.y) * (c.x - a.x);
    return (exactLeft > exactRight) - (exactLeft < exactRight);
}

namespace {

class Builder {
  public:
    Builder(CurvePieces& pieces, const std::vector<Arc>& arcs, VertexGrid& vertices,
            const Frame& frame, PathBudget& work)
        : pieces(pieces), arcs(arcs), vertices(vertices), frame(frame), work(work) {}

    PlanarGraph build() {
        takeChords();
        // Curved pairs go first, and the splits found beside them are dropped: they name edges
        // that takeChords() replaces.
        while (findContacts()) {
            if (curved.empty()) {
                splitEdges();
            } else if (++refinements < 40) {
                // The list is emptied before the call, because takeChords() may put new pairs into
                // it.
                pieces.refine(std::exchange(curved, {}));
                takeChords();
            } else {
                // After 39 refinements chords are accepted as they are, and the next search
                // reports contacts as splits only.
                isSplitting = true;
                curved.clear();
            }
        }
        work.spend(400 * long(graph.edges.size()));
        return std::move(graph);
    }

  private:
    struct Split {
        int edge;
        double along;  // share of the edge's length
        int vertex;
    };

    void placeVertices() {
        // Only vertices added since the last call get a point, so a vertex keeps its index in both
        // lists.
        for (int i = int(graph.points.size()); i < vertices.size(); i++) {
            const Point p = vertices.point(i);
            graph.points.push_back(
                {std::llround(p.x * stepsPerUnit), std::llround(p.y * stepsPerUnit)});
        }
    }

    void takeChords() {
        placeVertices();
        graph.edges.clear();
        graph.traces.clear();
        for (int i = 0; i < int(pieces.pieces().size()); i++) {
            const Piece& piece = pieces.pieces()[i];
            // Both lists were cleared, so a trace has the index of its piece until edges are
            // split.
            graph.traces.push_back({piece.arc, piece.from, piece.to, -1});
            addEdge(
                {piece.start, piece.end, arcs[piece.arc].weight, i, int(graph.traces.size()) - 1});
        }
        mergeEqualEdges();
    }

    // The edge may still run the wrong way, and its trace with it.
    void addEdge(Edge edge) {
        if (edge.start == edge.end) return;
        // Turning an edge swaps its sides, so the weights change their sign. The traces are
        // changed in place, hence no two edges may share one.
        if (graph.points[edge.end] < graph.points[edge.start]) {
            std::swap(edge.start, edge.end);
            for (int& weight : edge.weight) weight = -weight;
            for (int t = edge.trace; t >= 0; t = graph.traces[t].next)
                std::swap(graph.traces[t].from, graph.traces[t].to);
        }
        graph.edges.push_back(edge);
    }

    void mergeEqualEdges() {
        std::vector<Edge>& edges = graph.edges;
        // Brings edges with the same ends next to each other, and leaves the order by start that
        // the graph promises. The trace breaks ties.
        std::sort(edges.begin(), edges.end(), [&](const Edge& a, const Edge& b) {
            return a.start != b.start ? graph.points[a.start] < graph.points[b.start]
                                      : std::tie(a.end, a.trace) < std::tie(b.end, b.trace);
        });
        std::size_t kept = 0;
        for (const Edge& edge : edges) {
            if (kept > 0 && edges[kept - 1].start == edge.start &&
                edges[kept - 1].end == edge.end) {
                Edge& same = edges[kept - 1];
                // Once merged, the two curves can't be told apart any more, so a pair that isn't
                // flat is noted for refinement here.
                if (!areFlat(same, edge)) curved.emplace_back(same.piece, edge.piece);
                for (int operand : {0, 1}) same.weight[operand] += edge.weight[operand];
                int last = same.trace;
                while (graph.traces[last].next >= 0) last = graph.traces[last].next;
                // The whole list of the second edge is hung on to the first, so no arc is lost.
                graph.traces[last].next = edge.trace;
            } else {
                edges[kept++] = edge;
            }
        }
        edges.resize(kept);
        // Weights of 1 and -1 on the same line cancel out, and such an edge separates nothing.
        // This can be known only after all equal edges are added up.
        std::erase_if(edges, [](const Edge& edge) { return edge.weight == Winding{}; });
    }

    // Notes where edges touch or cross: in `curved` when their pieces must be looked at again,
    // otherwise in `splits`. Returns whether there was anything.
    bool findContacts() {
        // Pairs left by mergeEqualEdges() already call for new chords, so a search among the
        // present ones would be wasted.
        if (!curved.empty()) return true;
        splits.clear();
        std::vector<Box> boxes;
        boxes.reserve(graph.edges.size());
        work.spend(80 * long(graph.edges.size()));
        for (const Edge& edge : graph.edges) {
            const Point ends[] = {vertices.point(edge.start), vertices.point(edge.end)};
            boxes.push_back(frame.boxAround(ends));
        }
        forEachOverlap(boxes, [&](int i, int j) {
            work.spend(1);
            findContact(i, j);
        });
        return !curved.empty() || !splits.empty();
    }

    void findContact(int i, int j) {
        const Edge &a = graph.edges[i], &b = graph.edges[j];
        const std::size_t before = splits.size();
        splitNear(i, b.start);
        splitNear(i, b.end);
        splitNear(j, a.start);
        splitNear(j, a.end);
        // Touching comes before crossing: the edges are split at the vertex that is already there,
        // and the next round sees what is left.
        const bool touch = splits.size() > before, cross = !touch && doCross(a, b);
        if (!touch && !cross) return;
        if (!areFlat(a, b)) {
            // This pair's splits are the last ones in the list, so cutting it back removes just
            // them.
            splits.resize(before);
            curved.emplace_back(a.piece, b.piece);
        } else if (cross) {
            splitAtCrossing(i, j);
        }
    }

    // Whether two edges that touch say enough about their curves.
    bool areFlat(const Edge& a, const Edge& b) const {
        return isSplitting || pieces.areFlat(pieces.pieces()[a.piece], pieces.pieces()[b.piece]);
    }

    bool doCross(const Edge& a, const Edge& b) const {
        // Edges with a common vertex already meet as they should. If one runs along the other,
        // splitNear() finds the end of the shorter one.
        if (a.start == b.start || a.start == b.end || a.end == b.start || a.end == b.end)
            return false;
        const GridPoint a1 = graph.points[a.start], a2 = graph.points[a.end];
        const GridPoint b1 = graph.points[b.start], b2 = graph.points[b.end];
        // Both products must be negative, so an end exactly on the other line is no crossing;
        // splitNear() deals with it.
        return orientation(a1, a2, b1) * orientation(a1, a2, b2) < 0 &&
               orientation(b1, b2, a1) * orientation(b1, b2, a2) < 0;
    }

    // A vertex less than a step from an edge is taken to be on it.
    void splitNear(int index, int vertex) {
        const Edge& edge = graph.edges[index];
        if (vertex == edge.start || vertex == edge.end) return;
        const GridPoint a = graph.points[edge.start], b = graph.points[edge.end],
                        p = graph.points[vertex];
        const Point chord{double(b.x - a.x), double(b.y - a.y)},
            toPoint{double(p.x - a.x), double(p.y - a.y)};
        const double squared = dot(chord, chord), along = dot(chord, toPoint),
                     aside = cross(chord, toPoint);
        // The foot of the vertex must lie inside the edge, and its squared distance may be half a
        // squared step at most. For a chord of (10, 10) and a vertex at (5, 4), `aside` is -10 and
        // 100 <= 0.5 * 200 holds, so the edge is split at 90 / 200 = 0.45.
        if (along > 0 && along < squared && aside * aside <= 0.5 * squared)
            splits.push_back({index, along / squared, vertex});
    }

    void splitAtCrossing(int i, int j) {
        const Edge &a = graph.edges[i], &b = graph.edges[j];
        const Point a1 = vertices.point(a.start), b1 = vertices.point(b.start);
        const Point alongA = vertices.point(a.end) - a1, alongB = vertices.point(b.end) - b1;
        // Solves a1 + alongA * t = b1 + alongB * u. For a from (0, 0) to (4, 0) and b from (1, -1)
        // to (1, 3), both are 4 / 16 = 0.25, which is the point (1, 0).
        const double t = cross(b1 - a1, alongB) / cross(alongA, alongB);
        const double u = cross(b1 - a1, alongA) / cross(alongA, alongB);
        const int vertex =
            vertices.addCrossing(a1 + alongA * t, {a.start, a.end}, {b.start, b.end});
        // The crossing may be given a vertex that is an end of one edge; then only the other edge
        // is split.
        if (vertex != a.start && vertex != a.end) splits.push_back({i, t, vertex});
        if (vertex != b.start && vertex != b.end) splits.push_back({j, u, vertex});
    }

    void splitEdges() {
        isSplitting = true;
        // Splitting moves edges slightly on to vertices and can cause new contacts, so the number
        // of rounds is limited.
        if (++splitRounds > 30) throw PathTooComplex();
        // Crossings have added vertices, and addEdge() compares their grid points.
        placeVertices();
        std::sort(splits.begin(), splits.end(), [](const Split& a, const Split& b) {
            return std::tie(a.edge, a.along, a.vertex) < std::tie(b.edge, b.along, b.vertex);
        });
        const std::vector<Edge> whole = std::exchange(graph.edges, {});
        auto split = splits.begin();
        for (int i = 0; i < int(whole.size()); i++) {
            Edge part = whole[i];
            double from = 0;
            for (; split != splits.end() && split->edge == i; ++split) {
                // Several edges that touch at one vertex each leave the same split, which must cut
                // only once.
                if (split->vertex == part.start) continue;
                part.end = split->vertex;
                // Each part gets traces of its own, since addEdge() may turn them. An edge that
                // was not cut keeps its old ones.
                part.trace = partOfTraces(whole[i].trace, from, split->along);
                addEdge(part);
                part.start = split->vertex;
                from = split->along;
            }
            part.end = whole[i].end;
            part.trace = from == 0 ? whole[i].trace : partOfTraces(whole[i].trace, from, 1);
            addEdge(part);
        }
        mergeEqualEdges();
    }

    int partOfTraces(int first, double from, double to) {
        int result = -1;
        for (int t = first; t >= 0; t = graph.traces[t].next) {
            // A copy, because the list may move in memory when it grows below.
            const EdgeTrace whole = graph.traces[t];
            // Exact at both ends, so that whole sources can be recognised later. For a trace from
            // 0.2 to 0.6, a quarter of the way gives 0.3.
            const auto at = [&](double along) {
                return along == 0   ? whole.from
                       : along == 1 ? whole.to
                                    : whole.from + (whole.to - whole.from) * along;
            };
            graph.traces.push_back({whole.arc, at(from), at(to), result});
            result = int(graph.traces.size()) - 1;
        }
        return result;
    }

    CurvePieces& pieces;
    const std::vector<Arc>& arcs;
    VertexGrid& vertices;
    const Frame& frame;
    // A grid step is a quarter of the tolerance: at 0.01 there are 400 steps to a unit, and 1.5
    // becomes 600. Needs `frame` to be declared before it.
    const double stepsPerUnit = 4 / frame.tolerance;
    PathBudget& work;
    PlanarGraph graph;
    std::vector<std::pair<int, int>> curved;
    std::vector<Split> splits;
    bool isSplitting = false;  // edges are no longer whole pieces
    int refinements = 0, splitRounds = 0;
};

}  // namespace

PlanarGraph makePlanar(CurvePieces& pieces, const std::vector<Arc>& arcs, VertexGrid& vertices,
                       const Frame& frame, PathBudget& work) {
    return Builder(pieces, arcs, vertices, frame, work).build();
}

}  // namespace zerafin::region
