#include "platform/path/region/SelectedRegion.h"

#include "platform/path/region/ConnectedOutlines.h"
#include "platform/path/region/CurveRecovery.h"

namespace zerafin::region {

namespace {

void addSources(const Contour& contour, const Frame& frame, VertexGrid& vertices,
                std::vector<Source>& sources) {
    const std::size_t first = sources.size();
    const int firstVertex =
        vertices.add(frame.toFrame(contour.segments[0].start()), contour.segments[0].start());
    int start = firstVertex;
    for (std::size_t i = 0; i < contour.segments.size(); i++) {
        const Segment& original = contour.segments[i];
        const int end = i + 1 < contour.segments.size()
                            ? vertices.add(frame.toFrame(original.end()), original.end())
                            : firstVertex;
        Segment segment = original;
        for (Point& p : segment.points) p = frame.toFrame(p);
        segment = segment.movedTo(vertices.point(start), vertices.point(end))
                      .straightened(frame.tolerance);
        if (!segment.isLine || start != end)
            sources.push_back({segment, &original, start, end, int(sources.size()) + 1,
                               contour.operand, contour.index});
        start = end;
    }
    if (sources.size() > first) sources.back().next = int(first);
}

// Twice a region's area over its outline's length is its mean width.
struct Width {
    double doubledArea = 0, length = 0;

    void add(const Contour& loop) {
        doubledArea += loop.doubledArea();
        length += loop.roughLength();
    }
    bool isBelow(double least) const { return std::abs(doubledArea) <= least * length; }
};

void removeThinRegions(std::vector<Contour>& loops, double least) {
    double smallestRing = INFINITY, holes = 0;
    std::erase_if(loops, [&](const Contour& loop) {
        Width width;
        width.add(loop);
        if (width.isBelow(least)) return true;
        if (width.doubledArea < 0)
            holes -= width.doubledArea;
        else
            smallestRing = std::min(smallestRing, width.doubledArea - 2 * least * width.length);
        return false;
    });
    if (holes < smallestRing) return;

    // Between an outer loop and its holes there may be next to nothing.
    const std::vector<int> outer = outerLoops(loops);
    std::vector<Width> regions(loops.size());
    for (std::size_t i = 0; i < loops.size(); i++)
        if (outer[i] >= 0) regions[outer[i]].add(loops[i]);
    std::size_t i = 0;
    std::erase_if(loops, [&](const Contour&) {
        const int region = outer[i++];
        return region < 0 || regions[region].isBelow(least);
    });
}

}  // namespace

// The curves are cut at their true crossings before anything is decided, so that the result
// consists of whole source curves and exact parts of them:
//   - parts of contours that are the same curve become one (SharedArcs),
//   - the rest is cut where it crosses, until straight chords can stand for all pieces
//   (CurvePieces),
//   - chords on an integer grid make a plane graph (PlanarGraph),
//   - a sweep finds the edges between inside and outside (RegionSweep),
//   - and these turn back into the longest parts of the sources (CurveRecovery).
SelectedRegion selectRegion(std::span<const Contour> contours, const Selection& selection,
                            PathBudget& work) {
    Rect box = Rect::null();
    std::size_t segmentCount = 0;
    for (const Contour& contour : contours) {
        box = box.united(contour.box);
        segmentCount += contour.segments.size();
    }
    const Frame frame(contours);
    if (!frame.isUsable()) return {};

    VertexGrid vertices(frame);
    std::vector<Source> sources;
    sources.reserve(segmentCount);
    for (const Contour& contour : contours) addSources(contour, frame, vertices, sources);
    const SharedArcs shared = findSharedArcs(sources, vertices, frame, work);
    CurvePieces pieces(shared.arcs, vertices, frame, work);
    const PlanarGraph graph = makePlanar(pieces, shared.arcs, vertices, frame, work);

    const CurveRecovery recovery(sources, shared, graph, vertices, frame);
    const Outline outline = findOutline(graph, selection);
    std::vector<ResultContour> results;
    for (const std::vector<Side>& loop : outline.loops) results.push_back(recovery.contour(loop));
    std::stable_sort(results.begin(), results.end(),
                     [](const ResultContour& a, const ResultContour& b) {
                         return a.firstSource < b.firstSource;
                     });
    SelectedRegion region{{}, outline.leastWinding, outline.mostWinding};
    for (ResultContour& result : results) {
        Rect contourBox = Rect::null();
        for (const Segment& side : result.segments)
            contourBox = contourBox.united(side.controlPointBox());
        region.contours.push_back(
            {std::move(result.segments), contourBox, 0, sources[result.firstSource].contour});
    }
    removeThinRegions(region.contours, std::max(1e-8 * std::max(box.width, box.height),
                                                8 * frame.tolerance / frame.scale));
    return region;
}

}  // namespace zerafin::region
