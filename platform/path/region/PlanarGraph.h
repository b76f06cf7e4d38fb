#pragma once

#include <cstdint>
#include <vector>

#include "platform/path/region/CurvePieces.h"

namespace zerafin::region {

// A vertex on the integer grid, where orientation is decided without rounding.
struct GridPoint {
    std::int64_t x, y;

    auto operator<=>(const GridPoint&) const = default;
};

// 1 when c lies to the left of the line from a to b, -1 to the right, 0 on it.
int orientation(GridPoint a, GridPoint b, GridPoint c);

// The chord of one or several pieces, from the lesser vertex to the greater one (by x, then y).
struct Edge {
    int start, end;
    Winding weight;
    int piece;
    int trace;  // index in PlanarGraph::traces
};

// Which arc an edge stands for, and the part of it in the edge's direction.
struct EdgeTrace {
    int arc;
    double from, to;
    int next;  // another arc of the same edge, or -1
};

// Straight edges that meet in their ends only, sorted by start.
struct PlanarGraph {
    std::vector<GridPoint> points;  // by vertex
    std::vector<Edge> edges;
    std::vector<EdgeTrace> traces;
};

PlanarGraph makePlanar(CurvePieces&, const std::vector<Arc>&, VertexGrid&, const Frame&,
                       PathBudget&);

}  // namespace zerafin::region
