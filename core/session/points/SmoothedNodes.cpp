/*
 * Smooths an outline in two passes that share one tolerance, derived from the outline's size. The
 * first drops nodes that the curve can do without, stretching the handles of their neighbours to
 * cover the gap. The second nudges each remaining node, apart from the ends of an open outline,
 * towards the line between its neighbours and evens out its handles. Protected nodes are neither
 * dropped nor moved, though their handles can still change.
 */
#include <algorithm>
#include <cmath>
#include <numbers>

#include "core/session/points/CurveNodeEditing.h"

namespace zerafin {

namespace {

// The share of the way to the ideal that one smoothing goes.
constexpr double strength = 0.35;

// Takes 0.4% of the diagonal of the anchors' box, but at least 0.25: anchors spanning 300 by 400
// have a diagonal of 500 and give 2.
double toleranceFor(const std::vector<CurveNode>& nodes) {
    Rect box = Rect::null();
    for (const auto& node : nodes) box = box.united(node.anchor.position);
    return std::max(0.004 * std::hypot(box.width, box.height), 0.25);
}

// Takes out nodes without which the curve stays within the tolerance.
class NodeRemoval {
  public:
    NodeRemoval(const std::vector<CurveNode>& nodes, double tolerance)
        : nodes(nodes), result(nodes), tolerance(tolerance) {}

    // Lets the segments on both sides become one, when they can.
    bool remove(std::size_t i) {
        // Needs i of at least 1, while the node after the last wraps round to the first. Tests
        // read the original nodes and changes go to result.
        const std::size_t before = i - 1, after = (i + 1) % nodes.size();
        const CurveNode &previous = nodes[before], &node = nodes[i], &next = nodes[after];
        const double first = length(node.anchor.position - previous.anchor.position);
        const double second = length(next.anchor.position - node.anchor.position);
        if (!(first + second > 1e-12)) return false;
        if (liesOnChord(previous, node, next)) return true;

        // Splitting a curve at a share scales its outer handles by that share and its complement,
        // so joining divides by them. Lengths 30 and 10 give 0.75: the outgoing handle grows by
        // 4/3, the incoming one by 4. The clamp caps growth at ten times.
        const double share = std::clamp(first / (first + second), 0.1, 0.9);
        CurveNode from = previous, to = next;
        from.outgoing = from.outgoing * (1 / share);
        to.incoming = to.incoming * (1 / (1 - share));
        if (!fits(segmentBetween(from, to), segmentBetween(previous, node),
                  segmentBetween(node, next), share))
            return false;
        result[before].outgoing = from.outgoing;
        result[after].incoming = to.incoming;
        return true;
    }

    // The flags match result by index, and result is moved out, so this has to be the last call on
    // the object.
    std::vector<CurveNode> without(const std::vector<bool>& removed) {
        std::size_t i = 0;
        std::erase_if(result, [&](const CurveNode&) { return removed[i++]; });
        return std::move(result);
    }

  private:
    bool liesOnChord(const CurveNode& previous, const CurveNode& node,
                     const CurveNode& next) const {
        const Point from = previous.anchor.position, to = next.anchor.position;
        const Point place = node.anchor.position;
        const Segment chord = Segment::line(from, to);
        // Handles are offsets from their anchors. When all these control points are near the
        // chord, the curves between them are too.
        return std::ranges::all_of(
            std::initializer_list<Point>{place, from + previous.outgoing, place + node.incoming,
                                         place + node.outgoing, to + next.incoming},
            [&](Point p) { return chord.distance(p) <= tolerance; });
    }

    bool fits(const Segment& merged, const Segment& first, const Segment& second,
              double share) const {
        constexpr int steps = 12;
        for (int k = 1; k < steps; ++k) {
            const double u = static_cast<double>(k) / steps;
            // Maps u to the matching half: with a share of 0.75, u = 0.5 is compared with the
            // first segment at 2/3.
            const Point current =
                u <= share ? first.at(u / share) : second.at((u - share) / (1 - share));
            if (!(length(merged.at(u) - current) <= tolerance)) return false;
        }
        return true;
    }

    const std::vector<CurveNode>& nodes;
    std::vector<CurveNode> result;
    const double tolerance;
};

std::vector<CurveNode> withoutIdleNodes(const std::vector<CurveNode>& nodes, bool closed,
                                        const IDSet& protectedIDs, double tolerance) {
    const std::size_t count = nodes.size(), least = closed ? 3 : 2;
    // At most a quarter of the nodes go, or one in a small outline: a closed one of 8 loses up to
    // 2, one of 3 none. The subtraction relies on the caller having ruled out counts below least.
    const std::size_t budget = std::min(count - least, std::max<std::size_t>(count / 4, 1));
    NodeRemoval removal(nodes, tolerance);
    std::vector<bool> removed(count);
    std::size_t removedCount = 0;
    for (std::size_t i = 1; i + (closed ? 0 : 1) < count && removedCount < budget; ++i) {
        // Of two neighbours one stays, since each is tested with the other in its place.
        removed[i] =
            !removed[i - 1] && !protectedIDs.contains(nodes[i].anchor.id) && removal.remove(i);
        removedCount += removed[i];
    }
    return removal.without(removed);
}

// The node a step closer to the line between its neighbours, and its handles to their direction.
CurveNode calmed(CurveNode node, Point previous, Point next, bool isProtected, double tolerance) {
    const Point place = node.anchor.position, across = next - previous;
    const Segment chord = Segment::line(previous, next);
    const Point inward = chord.at(chord.nearest(place).t) - place;
    const double distance = length(inward);
    // The step is at most a fifth of the distance, so it cannot overshoot the chord. With a
    // tolerance of 2, a node 10 away moves 0.7 and one 1 away moves 0.2.
    if (distance > 0 && !isProtected)
        node.anchor.position =
            place + inward * (std::min(strength * tolerance, 0.2 * distance) / distance);
    // Neighbours in the same place give no direction, so the handles stay as they are.
    if (length(across) <= 1e-12) return node;

    const double incoming = length(node.incoming), outgoing = length(node.outgoing);
    double angle = std::atan2(across.y, across.x);
    if (const Point along = node.outgoing - node.incoming; length(along) > 1e-12) {
        const double current = std::atan2(along.y, along.x), turn = angle - current;
        // An arc of this angle at the longer handle's length is no longer than the tolerance.
        const double limit =
            std::min(std::numbers::pi, tolerance / std::max({1.0, incoming, outgoing}));
        // Sine and cosine wrap the turn to the short way round: from 170 to -170 degrees it is 20,
        // not -340.
        angle = current +
                std::clamp(strength * std::atan2(std::sin(turn), std::cos(turn)), -limit, limit);
    }
    const auto adjusted = [&](double handle, Point neighbour) {
        // Aims at a third of the distance to the neighbour. A handle of 10 with a neighbour 60
        // away wants 20, so it grows by 3.5, or by 2 if that is the tolerance.
        const double wanted = length(neighbour - place) / 3;
        return handle + std::clamp(strength * (wanted - handle), -tolerance, tolerance);
    };
    const Point direction{std::cos(angle), std::sin(angle)};
    node.incoming = direction * -adjusted(incoming, previous);
    node.outgoing = direction * adjusted(outgoing, next);
    node.smooth = true;
    return node;
}

}  // namespace

std::vector<CurveNode> smoothedNodes(std::vector<CurveNode> nodes, bool closed,
                                     const IDSet& protectedIDs) {
    if (nodes.size() < (closed ? 3 : 2)) return nodes;
    const double tolerance = toleranceFor(nodes);
    const auto kept = withoutIdleNodes(nodes, closed, protectedIDs, tolerance);
    const std::size_t count = kept.size(), end = closed ? 0 : 1;
    auto result = kept;
    // Reads from kept and writes to result, so no node is affected by a neighbour's move. Adding
    // count keeps the index from going below zero at the first node.
    for (std::size_t i = end; i + end < count; ++i)
        result[i] = calmed(kept[i], kept[(i + count - 1) % count].anchor.position,
                           kept[(i + 1) % count].anchor.position,
                           protectedIDs.contains(kept[i].anchor.id), tolerance);
    return result;
}

}  // namespace zerafin
