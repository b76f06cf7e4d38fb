#include "platform/path/region/SelectedRegion.h"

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

}  // namespace

// The curves are cut at their true crossings before anything is decided, so that the result
// consists of whole source curves and exact parts of them:
//   - parts of contours that are the same curve become one (SharedArcs),
//   - the rest is cut where it crosses, until straight chords can stand for all pieces
//   (CurvePieces),
//   - chords on an integer grid make a plane graph (PlanarGraph),
//   - a sweep finds the edges between inside and outside (RegionSweep),
//   - and these turn back into the longest parts of the sources (CurveRecovery).
std::vector<SelectedContour> selectRegion(std::span<const Contour> contours,
                                          const Selection& selection, WorkLimit& work) {
    Rect box = Rect::null();
    std::size_t segmentCount = 0;
    for (const Contour& contour : contours) {
        box = box.united(contour.box);
        segmentCount += contour.segments.size();
    }
    const Frame frame(box);
    if (!frame.isUsable()) return {};

    VertexGrid vertices(frame);
    std::vector<Source> sources;
    sources.reserve(segmentCount);
    for (const Contour& contour : contours) addSources(contour, frame, vertices, sources);
    const SharedArcs shared = findSharedArcs(sources, vertices, frame.tolerance, work);
    CurvePieces pieces(shared.arcs, vertices, frame.tolerance, work);
    const PlanarGraph graph = makePlanar(pieces, shared.arcs, vertices, frame.tolerance, work);

    const CurveRecovery recovery(sources, shared, graph, vertices, frame);
    std::vector<ResultContour> results;
    for (const std::vector<Side>& loop : findOutline(graph, selection))
        if (auto contour = recovery.contour(loop)) results.push_back(std::move(*contour));
    std::stable_sort(results.begin(), results.end(),
                     [](const ResultContour& a, const ResultContour& b) {
                         return a.firstSource < b.firstSource;
                     });
    std::vector<SelectedContour> outline;
    for (ResultContour& contour : results)
        outline.push_back({std::move(contour.segments), sources[contour.firstSource].contour});
    return outline;
}

}  // namespace zerafin::region
