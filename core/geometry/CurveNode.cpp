/*
 * Builds cubic paths from nodes and answers questions about them: whether a node is smooth, and
 * whether a closed curve is valid. Handles are offsets, so they are added to their anchors when a
 * path is drawn and are scaled but not moved when a curve is fitted to another frame. Open and
 * closed curves share openPath(); a closed one adds the segment from its last node back to the
 * first.
 */
#include "core/geometry/CurveNode.h"

#include <cmath>

#include "core/geometry/Coordinates.h"

namespace zerafin {

namespace {

void appendSegment(PathBuilder& path, const CurveNode& from, const CurveNode& to) {
    path.cubic(from.anchor.position + from.outgoing, to.anchor.position + to.incoming,
               to.anchor.position);
}

PathBuilder openPath(std::span<const CurveNode> nodes) {
    PathBuilder path;
    // Reads the first node unasked, so callers must rule out an empty list. A single node gives a
    // path with nothing but a move.
    path.move(nodes[0].anchor.position);
    for (std::size_t i = 1; i < nodes.size(); ++i) appendSegment(path, nodes[i - 1], nodes[i]);
    return path;
}

}  // namespace

bool areCollinear(Point a, Point b) {
    // Scaled by both lengths, this bounds the sine of the angle between the two, however long they
    // are. A zero length would always pass, which is why isSmooth() tests for missing handles
    // first.
    return std::abs(cross(a, b)) <= 1e-8 * length(a) * length(b);
}

bool CurveNode::isSmooth() const {
    // A stored value wins, even over handles that say otherwise.
    if (smooth) return *smooth;
    // Collinear handles may still point the same way, which makes a cusp; the negative dot product
    // demands opposite directions. (-3, -3) and (1, 1) give -6 and are smooth.
    return incoming != Point{} && outgoing != Point{} && areCollinear(incoming, outgoing) &&
           dot(incoming, outgoing) < 0;
}

bool CurveNode::isWithinLimits() const {
    return isWithinLimit(anchor.position) && isWithinLimit(incoming) && isWithinLimit(outgoing);
}

ClosedCurve ClosedCurve::ellipse(const Rect& rect, std::span<const UUID> ids) {
    // The handle for radius 1 is scaled by half of each side: a box of 60 × 30 gives about 16.6
    // and 8.3.
    const double a = CurveNode::quarterCircleHandle * rect.extentX() / 2;
    const double b = CurveNode::quarterCircleHandle * rect.extentY() / 2;
    return {{
        {{ids[0], {rect.midX(), rect.minY()}}, {-a, 0}, {a, 0}},
        {{ids[1], {rect.maxX(), rect.midY()}}, {0, -b}, {0, b}},
        {{ids[2], {rect.midX(), rect.maxY()}}, {a, 0}, {-a, 0}},
        {{ids[3], {rect.minX(), rect.midY()}}, {0, b}, {0, -b}},
    }};
}

std::vector<PathVertex> ClosedCurve::vertices() const {
    std::vector<PathVertex> anchors;
    anchors.reserve(nodes.size());
    for (const auto& node : nodes) anchors.push_back(node.anchor);
    return anchors;
}

Path ClosedCurve::path() const {
    if (nodes.empty()) return {};
    PathBuilder path = openPath(nodes);
    // close() alone would join the ends with a straight line and lose the last node's outgoing and
    // the first one's incoming handle.
    appendSegment(path, nodes.back(), nodes.front());
    path.close();
    return path.build();
}

bool ClosedCurve::isValid() const {
    if (nodes.size() < 3 || nodes.size() > CurveNode::maximumPerContour) return false;
    std::vector<UUID> ids;
    ids.reserve(nodes.size());
    for (const auto& node : nodes) {
        if (!node.isWithinLimits()) return false;
        ids.push_back(node.anchor.id);
    }
    // The box grows to whole edges before its size is checked, so a curve just 0.1 high passes the
    // minimum of 1, while one lying flat on y = 0 keeps height 0 and fails.
    return areDistinct(std::move(ids)) &&
           rectIsValid(outwardIntegralRect(path().boundingBox()), false);
}

ClosedCurve ClosedCurve::fitted(const Rect& from, const Rect& to) const {
    // The nodes are edited in a copy, so this curve stays as it is.
    ClosedCurve result = *this;
    for (auto& node : result.nodes.edit()) {
        node.anchor.position = remapPoint(node.anchor.position, from, to);
        node.incoming = remapOffset(node.incoming, from, to);
        node.outgoing = remapOffset(node.outgoing, from, to);
    }
    return result;
}

Path OpenCurve::path() const {
    return nodes.empty() ? Path() : openPath(nodes).build();
}

}  // namespace zerafin
