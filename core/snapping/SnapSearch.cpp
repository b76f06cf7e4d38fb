/*
 * Finds what the dragged points snap to by offering every kind of target to a SnapContest and
 * adding up the offsets of its winners. The contest sees the targets of the last update first,
 * then all of them, then all once more for each winner to learn whether it is tied. Each offered
 * target is measured from where the pointer is, while the resulting offset counts from where the
 * drag has put the point. Keys tie one update to the next, so their making and their reading have
 * to agree.
 */
#include "core/snapping/SnapSearch.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "core/geometry/Coordinates.h"

namespace zerafin {

namespace {

// How far an adjusted offset may stray on the axes that snap and still count as reaching the
// target.
constexpr double sameOffset = 1e-7;

// The axes on which things line up with others: all while they move, and across the edge that a
// resize drags, when that is upright.
SnapAxes axesOfAlignment(const SnapQuery& query, const SnapRules& rules) {
    if (!query.settings.smart) return noAxis;
    if (rules.isMoving) return bothAxes;
    if (!query.resize) return noAxis;
    if (query.resize->isCorner()) return bothAxes;
    const Point edge = query.resize->edgeDirection();
    return edge.x == 0 ? xAxis : edge.y == 0 ? yAxis : noAxis;
}

// The axes on which the handle can move: x alone for a right handle, both for a corner or without
// a resize.
SnapAxes axesOfResize(const SnapQuery& query) {
    if (!query.resize || query.resize->isCorner()) return bothAxes;
    const Point way = query.resize->handleDirection();
    return static_cast<SnapAxes>((way.x != 0 ? xAxis : noAxis) | (way.y != 0 ? yAxis : noAxis));
}

// The object, guide or vertex that a key speaks of.
std::optional<UUID> idInKey(std::string_view key) {
    constexpr std::size_t idLength = 36;
    // An id is looked for only at the start or after a colon. In a key like "0:own:" followed by
    // an id, the places 0, 2 and 6 are tried, and the first that parses is taken.
    for (std::size_t i = 0; i + idLength <= key.size(); ++i)
        if (i == 0 || key[i - 1] == ':')
            if (const auto id = UUID::parse(key.substr(i, idLength))) return id;
    return std::nullopt;
}

}  // namespace

// The contest keeps a reference to query.previous, so the query's matches must outlive the search.
SnapSearch::SnapSearch(const SnapScene& scene, SnapTargets& targets, const SnapQuery& query,
                       const SnapRules& rules)
    : scene(scene),
      targets(targets),
      query(query),
      rules(rules),
      collectsPoints(query.settings.point || query.settings.smart),
      collectsEdges(query.settings.edge || query.settings.smart),
      collectsGlyphs(query.settings.glyph || query.settings.smart),
      alignedAxes(axesOfAlignment(query, rules)),
      movableAxes(axesOfResize(query)),
      contest(query.previous, alignedAxes != noAxis) {
    // The index becomes part of the keys, so a drag has to pass its points in the same order each
    // time for a match to be held.
    for (std::size_t i = 0; i < query.points.size(); ++i)
        probes.push_back({query.points[i], query.points[i] + query.offset, i});
    if (rules.isMoving) findBaselines();
}

SnapResult SnapSearch::run() {
    // Also turns away a zoom that is NaN, for which the comparison is false.
    if (!(query.zoom > 0 && std::isfinite(query.zoom))) return {};
    for (const SnapMatch& match : query.previous) holdOn(match);
    // Until this is called, the contest drops whatever hadn't snapped in the last update.
    contest.endHolding();
    offerAll();

    auto winners = contest.winners();
    if (winners.size() == 2 && rules.accepts &&
        !rules.accepts(winners[0].delta + winners[1].delta)) {
        // Each alone may do where both together don't: the best one stays, with the next best.
        SnapRules together = rules;
        // Looks only at offsets at right angles to the best one. With (-2, 0) as the best, (0, -3)
        // is refused if (-2, -3) is, while (0, 5) may pass.
        together.accepts = [&, best = winners[0].delta](Point delta) {
            return rules.accepts(delta) && (dot(best, delta) != 0 || rules.accepts(best + delta));
        };
        return SnapSearch(scene, targets, query, together).run();
    }
    SnapResult result;
    // The sum has to be complete before the next loop, since each match tells where its point
    // lands with both offsets.
    for (const auto& winner : winners) result.offset = result.offset + winner.delta;
    for (const auto& winner : winners) {
        contest.beginComparing(winner);
        offerAll();
        const Point actual = winner.probe + result.offset, off = actual - winner.target;
        result.matches.push_back(
            {winner.kind, winner.target, actual, winner.key, winner.axes,
             std::hypot(winner.axes & xAxis ? off.x : 0, winner.axes & yAxis ? off.y : 0),
             winner.feature, contest.hasRival()});
    }
    return result;
}

// Offers the target of an earlier match, and what else belongs to the same thing.
void SnapSearch::holdOn(const SnapMatch& match) {
    std::string_view key = match.key;
    const auto skip = [&](std::string_view start) {
        const bool found = key.starts_with(start);
        if (found) key.remove_prefix(start.size());
        return found;
    };
    // What snapped along a constraint line means nothing to a free search, and the other way
    // round.
    if (skip("angle:") != rules.constraintLine.has_value()) return;
    const bool isBaseline = skip("baseline:");
    std::size_t number = 0;
    // Stops at the colon behind the number. The prefixes have to be gone by now, in the order in
    // which prefix() writes them.
    std::from_chars(key.data(), key.data() + key.size(), number);

    for (const Probe& probe : isBaseline ? baselines : probes) {
        if (probe.number != number) continue;
        // More is offered than the one target, but while holding the contest keeps just what the
        // last update matched.
        offerLayout(probe);
        if (isBaseline) continue;
        offerOriginalAngle(probe);
        offerExtraPoints(probe);
        if (const auto id = idInKey(key))
            if (const auto object = targets.find(*id)) offerObject(probe, *object);
    }
}

void SnapSearch::offerAll() {
    for (const Probe& baseline : baselines) offerLayout(baseline);
    for (const Probe& probe : probes) {
        offerOriginalAngle(probe);
        offerExtraPoints(probe);
        offerLayout(probe);
        for (const SnapAxes axis : {xAxis, yAxis})
            if (alignedAxes & axis) offerAlignments(probe, axis);
    }
    // Last, since these take the most time and the others have left them the least room.
    for (const Probe& probe : probes) offerNearbyObjects(probe);
}

void SnapSearch::offerOriginalAngle(const Probe& probe) {
    if (!query.settings.smart || !query.originalAngleLine) return;
    const SnapSegment& line = *query.originalAngleLine;
    const auto foot = line.lineProjection(probe.moved);
    if (!foot) return;
    // An upright line fixes x alone, which leaves y to another target; a slanted one needs both.
    const SnapAxes axes = line.a.x == line.b.x ? xAxis : line.a.y == line.b.y ? yAxis : bothAxes;
    offer(probe, {.kind = SnapKind::smart, .axes = axes, .point = *foot, .isExact = true},
          [] { return "original-angle"; });
}

void SnapSearch::offerExtraPoints(const Probe& probe) {
    if (!collectsPoints) return;
    for (const PathVertex& vertex : scene.extraPoints)
        offer(probe,
              {.kind = SnapKind::point,
               .axes = bothAxes,
               .point = vertex.position,
               .isExact = query.isExact},
              [&] { return "own:" + vertex.id.string(); });
}

std::string SnapSearch::prefix(const Probe& probe) const {
    return std::string(rules.constraintLine ? "angle:" : "") +
           (probe.isBaseline ? "baseline:" : "") + std::to_string(probe.number) + ":";
}

std::optional<SnapCandidate> SnapSearch::candidate(const Probe& probe, const Target& target) const {
    const SnapAxes axes = target.axes & query.axes;
    // A target that acts only across the handle's way can't be reached by the resize.
    if (!(axes & movableAxes)) return std::nullopt;
    const auto alongAxes = [&](Point p) {
        return Point{axes & xAxis ? p.x : 0, axes & yAxis ? p.y : 0};
    };

    SnapCandidate made{.kind = target.kind,
                       .target = target.point,
                       .probe = probe.point,
                       .axes = axes,
                       .feature = target.feature};
    // Along a single axis the other coordinate is taken from the point itself. A side at y = 496.5
    // that starts at x = 300 then has its target at x = 20 for a point there.
    if (query.axes != bothAxes) {
        double Point::*const other = coordinateAcross(query.axes);
        made.target.*other = probe.point.*other;
    }
    // With a point at 97 and the pointer at 96.75, a side at 100 is 3.25 away, though the offset
    // below is 3.
    const Point way = made.target - probe.moved;
    made.spatialDistance = length(way);
    made.distance = length(alongAxes(way)) * query.zoom;
    const double radius = contest.isHolding() ? target.heldRadius : SnapContest::captureRadius;
    if (!(made.distance <= radius)) return std::nullopt;
    // Leaves early when the distance can't change the outcome, before the drag's own functions are
    // called.
    if (!made.isBaselineOnLine() && !contest.wanted(axes).contains(made.distance))
        return std::nullopt;

    made.delta = alongAxes(made.target - probe.point);
    // The end can't leave the line for a point beside it, so it goes to the place on the line
    // nearest to that point.
    if (rules.constraintLine && target.kind == SnapKind::point) {
        const auto foot = rules.constraintLine->lineProjection(made.target);
        if (!foot) return std::nullopt;
        made.delta = *foot - probe.point;
    } else if (!rules.isMoving && !target.isExact) {
        // Rounded before the drag sees it, so that adjust works on the offset that would really be
        // used.
        if (query.settings.pixel) made.delta = rounded(made.delta);
        if (query.adjust) {
            const auto adjusted = query.adjust(made.delta);
            // The drag must let the axes that snap reach their target.
            if (!adjusted || !(length(alongAxes(*adjusted - made.delta)) < sameOffset))
                return std::nullopt;
            made.delta = *adjusted;
        }
    }
    // Comes last because it has to judge the final offset, after projection, rounding and
    // adjusting.
    if (rules.accepts && !rules.accepts(made.delta)) return std::nullopt;
    return made;
}

}  // namespace zerafin
