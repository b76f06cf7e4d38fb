#pragma once

#include <vector>

#include "platform/path/region/RegionSweep.h"

namespace zerafin::region {

// A contour of the result, in the path's coordinates.
struct ResultContour {
    std::vector<Segment> segments;
    int firstSource;  // the least source that it runs along: results keep the order of what went in
};

// Turns loops of edges back into the curves that they stand for, each as long a part of one source
// as can be.
class CurveRecovery {
  public:
    CurveRecovery(const std::vector<Source>&, const SharedArcs&, const PlanarGraph&,
                  const VertexGrid&, const Frame&);

    ResultContour contour(const std::vector<Side>& loop) const;

  private:
    // A part of a source between two vertices, as the contour runs.
    struct Run {
        int source;
        double from, to;
        int start, end;
    };
    // What becomes of one run, or of several that form one curve.
    struct Part {
        Segment segment;  // in the frame
        int start, end;
        int source;  // when it is a whole one, else -1
        bool isReversed;
    };

    std::vector<Run> origins(const Side&) const;
    std::vector<Run> longestRuns(const std::vector<Side>&) const;
    bool isNode(const Run& before, const Run& after) const;
    Part part(const Run&) const;
    std::vector<Part> joinedParts(const std::vector<Run>&) const;
    bool join(Part& before, const Part& after) const;
    Segment original(const Part&) const;

    const std::vector<Source>& sources;
    const SharedArcs& shared;
    const PlanarGraph& graph;
    const VertexGrid& vertices;
    const Frame& frame;
};

}  // namespace zerafin::region
