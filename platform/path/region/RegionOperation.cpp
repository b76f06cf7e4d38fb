#include "platform/path/region/RegionOperation.h"

#include "platform/path/region/CurveRecovery.h"

namespace zerafin::region {

namespace {

// A cubic whose control points lie on its chord is a line.
Segment simplified(const Segment& segment, double tolerance) {
    if (segment.isLine) return segment;
    const Point chord = segment.end() - segment.start();
    const double size = length(chord);
    for (const int k : {1, 2}) {
        const Point control = segment.points[k] - segment.start();
        if (size > 0 ? std::abs(cross(chord, control)) > tolerance * size
                     : length(control) > tolerance)
            return segment;
    }
    return Segment::line(segment.start(), segment.end());
}

class SourceList {
  public:
    SourceList(const Frame& frame, VertexGrid& vertices) : frame(frame), vertices(vertices) {}

    void add(const Path& path, int operand) {
        forEachContour(path.elements(), true, [&](std::span<const Segment> contour, bool) {
            addContour(contour, operand);
        });
    }

    std::vector<Source> sources;

  private:
    void addContour(std::span<const Segment> contour, int operand) {
        const int first = int(sources.size());
        std::vector<int> corners;
        for (const Segment& segment : contour)
            corners.push_back(vertices.add(frame.toFrame(segment.start()), segment.start()));
        for (std::size_t i = 0; i < contour.size(); i++) {
            const int start = corners[i], end = corners[i + 1 < contour.size() ? i + 1 : 0];
            Segment segment = contour[i];
            for (Point& p : segment.points) p = frame.toFrame(p);
            segment = simplified(segment.movedTo(vertices.point(start), vertices.point(end)),
                                 frame.tolerance);
            if (segment.isLine && start == end) continue;
            sources.push_back({segment, contour[i], start, end, int(sources.size()) + 1, operand});
        }
        if (int(sources.size()) > first) sources.back().next = first;
    }

    const Frame& frame;
    VertexGrid& vertices;
};

}  // namespace

std::vector<PathElement> regionOutline(const Path& a, const Path& b, const Membership& isInside) {
    const Rect box = a.controlPointBox().united(b.controlPointBox());
    if (box.isNull() || !box.isFinite()) return {};
    const Frame frame(box);
    if (!frame.isUsable()) return {};

    VertexGrid vertices(frame);
    SourceList list(frame, vertices);
    list.add(a, 0);
    list.add(b, 1);
    const std::vector<Source>& sources = list.sources;
    WorkLimit work(20'000'000);
    const SharedArcs shared = findSharedArcs(sources, vertices, frame.tolerance, work);
    CurvePieces pieces(shared.arcs, vertices, frame.tolerance, work);
    const PlanarGraph graph = makePlanar(pieces, shared.arcs, vertices, frame.tolerance, work);

    const CurveRecovery recovery(sources, shared, graph, vertices, frame);
    std::vector<ResultContour> contours;
    for (const std::vector<Side>& loop : findOutline(graph, isInside))
        if (auto contour = recovery.contour(loop)) contours.push_back(std::move(*contour));
    std::stable_sort(contours.begin(), contours.end(),
                     [](const ResultContour& a, const ResultContour& b) {
                         return a.firstSource < b.firstSource;
                     });

    std::vector<PathElement> elements;
    for (const ResultContour& contour : contours) {
        elements.push_back({PathElement::move, {contour.segments[0].start()}});
        for (const Segment& segment : contour.segments) {
            if (!segment.isLine)
                elements.push_back({PathElement::cubic,
                                    {segment.points[1], segment.points[2], segment.points[3]}});
            else if (&segment != &contour.segments.back())
                elements.push_back({PathElement::line, {segment.end()}});
        }
        elements.push_back({PathElement::close, {}});
    }
    return elements;
}

}  // namespace zerafin::region
