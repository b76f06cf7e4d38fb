#pragma once

#include <vector>

#include "platform/path/Segment.h"
#include "platform/path/region/Selection.h"
#include "platform/path/region/VertexGrid.h"

namespace zerafin::region {

// A side of an operand's contour.
struct Source {
    Segment segment;          // in the frame
    const Segment* original;  // as the path has it
    int start, end;           // vertices
    int next;                 // the source that follows in its contour
    int operand;
    int contour;
};

// Where a curve comes from: a source between two parameters, run backwards when `from` is the
// greater.
struct Trace {
    int source;
    double from, to;
    int next;  // another origin of the same curve, or -1
};

// A curve between two vertices that one or several sources run along.
struct Arc {
    Segment segment;  // in the frame
    int start, end;
    Winding weight{};  // how often each operand runs along it, less how often it runs back
    int trace;         // the first of its origins
};

struct SharedArcs {
    std::vector<Arc> arcs;
    std::vector<Trace> traces;
};

// Cuts the sources at every vertex that lies on them, and merges the parts that are the same curve.
// This alone settles equal shapes, shared edges, and pieces that were cut from one shape earlier.
// Parts whose weights cancel are left out.
SharedArcs findSharedArcs(const std::vector<Source>&, const VertexGrid&, const Frame&, PathBudget&);

}  // namespace zerafin::region
