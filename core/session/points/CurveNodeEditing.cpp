/*
 * Edits the curve nodes of one contour in place: it bends points, moves handles, splits segments
 * and runs other edits in a transformed space. Handles are offsets from their anchor, and a zero
 * offset means that there is none. Two nodes without handles between them are joined by a line,
 * otherwise by a cubic curve.
 */
#include "core/session/points/CurveNodeEditing.h"

#include <algorithm>
#include <cmath>

namespace zerafin {

namespace {

void makeSmooth(CurveNode& node, Point previous, Point next) {
    const auto direction = [](Point handle) {
        return handle == Point{} ? handle : handle * (1 / length(handle));
    };
    // Unit directions keep the longer handle from weighing more. Without handles, or when both
    // point the same way, the result is about zero and the neighbours give the direction. If they
    // coincide too, only the flag is set.
    Point along = direction(node.outgoing) - direction(node.incoming);
    if (length(along) < 1e-8) along = next - previous;
    if (along != Point{}) {
        along = direction(along);
        const Point place = node.anchor.position;
        // A handle keeps its length, and a missing one gets a third of the way to its neighbour:
        // 30 for 90. At an end of an open curve the neighbour is the node itself, so a missing
        // handle there stays missing.
        const auto extent = [](Point handle, Point neighbour) {
            return handle == Point{} ? length(neighbour) / 3 : length(handle);
        };
        node.incoming = along * -extent(node.incoming, previous - place);
        node.outgoing = along * extent(node.outgoing, next - place);
    }
    node.smooth = true;
}

// Whether a curve runs along its chord, never backwards.
bool isStraight(const Segment& curve) {
    const Point chord = curve.end() - curve.start();
    if (chord == Point{} || !curve.straightened(1e-8 * length(chord)).isLine) return false;
    // Both products carry the length of the chord as a factor, and so does its square below, so
    // they compare without a division.
    const double first = dot(curve.points[1] - curve.start(), chord),
                 second = dot(curve.points[2] - curve.start(), chord);
    return 0 <= first && first <= second && second <= dot(chord, chord);
}

}  // namespace

void editAsSeen(std::vector<CurveNode>& nodes, const AffineTransform& transform,
                const std::function<void(std::vector<CurveNode>&)>& edit) {
    std::vector<CurveNode> seen = nodes;
    for (auto& node : seen)
        for (Point* point : {&node.anchor.position, &node.incoming, &node.outgoing})
            *point = transform.applyLinear(*point);
    std::vector<CurveNode> edited = seen;
    edit(edited);

    const AffineTransform back = transform.inverted();
    // Nodes are matched by id in one forward walk, so an edit may take nodes out but must not add
    // or reorder any.
    std::size_t i = 0;
    for (auto& node : edited) {
        while (seen[i].anchor.id != node.anchor.id) ++i;
        const auto restore = [&](Point& point, Point before, Point original) {
            // Even an untouched coordinate could change its last digits on the way there and back,
            // so the original is put back instead.
            const bool isNoise = length(point - before) <= 1e-9 * std::max(1.0, length(before));
            point = isNoise ? original : back.applyLinear(point);
        };
        restore(node.anchor.position, seen[i].anchor.position, nodes[i].anchor.position);
        restore(node.incoming, seen[i].incoming, nodes[i].incoming);
        restore(node.outgoing, seen[i].outgoing, nodes[i].outgoing);
    }
    nodes = std::move(edited);
}

void bendPoints(std::vector<CurveNode>& nodes, bool closed, const IDSet& vertexIDs,
                PointBend bend) {
    const std::size_t count = nodes.size();
    for (std::size_t i = 0; i < count; ++i) {
        CurveNode& node = nodes[i];
        if (!vertexIDs.contains(node.anchor.id)) continue;
        if (bend == PointBend::smooth) {
            // An end of an open curve is its own neighbour.
            const std::size_t previous = i > 0 ? i - 1 : closed ? count - 1 : i;
            const std::size_t next = i + 1 < count ? i + 1 : closed ? 0 : i;
            makeSmooth(node, nodes[previous].anchor.position, nodes[next].anchor.position);
            continue;
        }
        if (bend == PointBend::corner) node.incoming = node.outgoing = {};
        node.smooth = false;
    }
}

void moveHandle(CurveNode& node, bool incoming, Point to, bool mirrored) {
    Point& handle = incoming ? node.incoming : node.outgoing;
    Point& opposite = incoming ? node.outgoing : node.incoming;
    if (!mirrored && handle == to) return;
    if (mirrored)
        opposite = -to;
    else if (node.isSmooth() && to != Point{})
        opposite = to * (-length(opposite) / length(to));
    handle = to;
}

Segment segmentBetween(const CurveNode& from, const CurveNode& to) {
    const Point start = from.anchor.position, end = to.anchor.position;
    if (from.outgoing == Point{} && to.incoming == Point{}) return Segment::line(start, end);
    return Segment::cubic(start, start + from.outgoing, end + to.incoming, end);
}

UUID insertNode(std::vector<CurveNode>& nodes, std::size_t segment, double t) {
    CurveNode& from = nodes[segment];
    CurveNode& to = nodes[(segment + 1) % nodes.size()];
    const Segment whole = segmentBetween(from, to);
    const Point place = whole.at(t);
    CurveNode added{.anchor = {UUID::random(), place}, .smooth = false};
    if (!whole.isLine) {
        added.incoming = whole.part(0, t).points[2] - place;
        added.outgoing = whole.part(t, 1).points[1] - place;
        added.smooth = !isStraight(whole);
        // The outer handles shrink with their parts: at 0.25, the outgoing one keeps a quarter of
        // its length and the incoming one three quarters.
        from.outgoing = from.outgoing * t;
        to.incoming = to.incoming * (1 - t);
    }
    // This comes last, as inserting can invalidate the references from and to.
    nodes.insert(nodes.begin() + segment + 1, added);
    return added.anchor.id;
}

}  // namespace zerafin
