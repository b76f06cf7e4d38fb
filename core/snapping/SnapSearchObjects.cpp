/*
 * Finds what objects near a probe can offer and enters it in the contest. offerNearbyObjects()
 * walks the box trees for points and edges, offerAlignments() walks outwards through the sorted
 * alignment lines, and offerObject() offers a single object without searching for it. The searches
 * ask the contest again and again which distances it still wants, so a good offer made early
 * spares much of the later work. Keys are built from ids, numbers and halving paths and passed as
 * functions, so that their text is made when the contest asks for it.
 */
#include <algorithm>
#include <cmath>

#include "core/snapping/SnapSearch.h"

// What objects have to offer: their points and edges, and lines to stand in with them.
namespace zerafin {

namespace {

constexpr double flatness = 0.2;  // as it is seen
constexpr int maximumHalvings = 32;
constexpr double sameCoordinate = 1e-9;

}  // namespace

void SnapSearch::offerObject(const Probe& probe, std::size_t object) {
    if (alignedAxes != noAxis) {
        std::vector<AlignmentPoint> aligned;
        targets.addAlignmentTargets(object, aligned);
        for (const AlignmentPoint& target : aligned)
            for (const SnapAxes axis : {xAxis, yAxis}) offerAlignment(probe, target, axis);
    }
    // Both calls are needed: offerPoints() leaves out the points that a dragged edge can meet
    // exactly, and offerToDraggedEdge() is what offers those.
    if (collectsPoints) offerToDraggedEdge(probe, object), offerPoints(probe, object);
    offerEdges(probe, object);
}

void SnapSearch::offerAlignment(const Probe& probe, const AlignmentPoint& target, SnapAxes axis) {
    if (!(alignedAxes & axis)) return;
    offer(probe,
          {.kind = target.kind,
           .axes = axis,
           .point = target.point,
           .feature = targets.feature(target)},
          [&] {
              // One target can be offered for x and for y, and the ending keeps the two matches
              // apart.
              return "smart:" + targets.id(target.object).string() + ":" + targets.key(target) +
                     (axis == xAxis ? ":1" : ":2");
          });
}

void SnapSearch::offerAlignments(const Probe& probe, SnapAxes axis) {
    const AlignmentIndex& index = targets.alignment();
    // On an axis that is not free the probe can't move, so the one line of use is the one it
    // already stands on, compared without tolerance.
    if (!(rules.freeAxes & axis)) {
        const double level = probe.point.*coordinateAlong(axis);
        const std::size_t place = index.firstFrom(axis, level);
        if (index.position(axis, place) == level) offerLine(probe, axis, index.line(axis, place));
        return;
    }
    const double position = probe.moved.*coordinateAlong(axis);
    const auto isWanted = [&](std::size_t place) {
        return std::abs(index.position(axis, place) - position) * query.zoom <=
               contest.wanted(axis).to;
    };
    const auto range = contest.wanted(axis);
    if (range.isEmpty()) return;
    // What lies nearer than range.from is not wanted and is skipped on both sides. At zoom 2 a
    // `from` of 4 is a gap of 2, so around position 100 the walk starts at 102 to the right and
    // just below 98 to the left.
    const double gap = range.from / query.zoom;
    const std::size_t right = index.firstFrom(axis, position + gap),
                      left = gap > 0 ? index.firstFrom(axis, position - gap) : right;
    // The loop has no bound of its own: it ends when isWanted() fails, and that asks the contest
    // anew after each line. Stepping by the size of the line keeps `place` on the start of the
    // next one.
    for (auto place = right; isWanted(place);) {
        const auto line = index.line(axis, place);
        offerLine(probe, axis, line);
        place += line.size();
    }
    for (auto place = left; place > 0 && isWanted(place - 1);) {
        const auto line = index.line(axis, place - 1);
        offerLine(probe, axis, line);
        place -= line.size();
    }
}

// Of things in one line the best kind wins, and the nearest of that.
void SnapSearch::offerLine(const Probe& probe, SnapAxes axis, std::span<const std::uint32_t> line) {
    const AlignmentIndex& all = targets.alignment();
    const auto across = [&](std::uint32_t i) { return all[i].point.*coordinateAcross(axis); };
    // The searches below need a line that is not empty and is sorted by kind, best first, and by
    // the coordinate across within a kind. `end` closes the first kind, and the others are left to
    // the comparison at the bottom.
    const auto end = std::partition_point(line.begin(), line.end(), [&](std::uint32_t i) {
        return all[i].kind == all[line.front()].kind;
    });
    const auto firstFrom = [&](double position) {
        return std::partition_point(line.begin(), end,
                                    [&](std::uint32_t i) { return across(i) < position; });
    };
    const auto next = firstFrom(probe.moved.*coordinateAcross(axis));
    if (next != end) offerAlignment(probe, all[*next], axis);
    // Of several things at the same coordinate the first in the order stands for all. With 10, 20,
    // 20 and 50 across and the probe at 30, the offers are 50 and the first of the two at 20.
    if (next != line.begin())
        offerAlignment(probe, all[*firstFrom(across(*std::prev(next)))], axis);
    // The winner may have a rival in its own line.
    if (contest.isComparing())
        for (const std::uint32_t i : {line.front(), line.back()})
            offerAlignment(probe, all[i], axis);
}

template <class Wanted, class Visit>
void SnapSearch::visitNear(const BoxTree& tree, const Probe& probe, Wanted wanted,
                           Visit visit) const {
    auto range = wanted();
    if (range.isEmpty()) return;
    // The test reads `range` by reference, so what a visit has narrowed already applies to the
    // next box in the tree.
    tree.visit([&](const Rect& box) { return isReached(box, probe, range); },
               [&](std::size_t i) {
                   visit(i);
                   range = wanted();
               });
}

void SnapSearch::offerNearbyObjects(const Probe& probe) {
    if (!probe.moved.isFinite() || wantedOfEdges().isEmpty()) return;
    if (collectsPoints && query.resize)
        if (const auto edge = query.resize->edgeBounds()) {
            // Points that the dragged edge can meet may lie far from the probe, so they are sought
            // around the whole edge. The negative inset widens its bounds by the reach.
            const double reach = edgeReach();
            const Rect region = edge->inset(-reach, -reach);
            targets.frames().visit([&](const Rect& box) { return region.intersects(box); },
                                   [&](std::size_t i) { offerToDraggedEdge(probe, i); });
        }
    const auto wanted = [&] { return wantedOfEdges(); };
    visitNear(targets.frames(), probe, wanted, [&](std::size_t i) {
        offerPoints(probe, i);
        // With glyphs collected, the edges of texts wait for the pass through texts() below and
        // would be offered twice if taken here. Without them a text still goes to offerEdges(),
        // where a query along one axis can use its frame.
        if (!targets.isText(i) || !collectsGlyphs) offerEdges(probe, i);
    });
    if (collectsGlyphs)
        visitNear(targets.texts(), probe, wanted, [&](std::size_t i) { offerEdges(probe, i); });
}

void SnapSearch::offerPoints(const Probe& probe, std::size_t object) {
    if (!collectsPoints) return;
    const auto& points = targets.points(object);
    visitNear(
        points.tree, probe, [&] { return contest.wanted(query.axes); },
        [&](std::size_t i) {
            if (pointOnDraggedEdge(points.list[i])) return;  // that one is exact
            offer(probe,
                  {.kind = SnapKind::point,
                   .axes = bothAxes,
                   .point = points.list[i],
                   .isExact = query.isExact},
                  [&] { return pointKey(object, i); });
        });
}

std::optional<Point> SnapSearch::pointOnDraggedEdge(Point target) const {
    if (!query.resize || query.resize->isCorner()) return std::nullopt;
    return query.resize->edgeTarget(target, edgeReach());
}

void SnapSearch::offerToDraggedEdge(const Probe& probe, std::size_t object) {
    if (!collectsPoints) return;
    const auto& points = targets.points(object).list;
    // The place on the edge stands in for the probe and keeps its number. Its moved position is
    // shifted by the same offset as the drag, so the distance is measured from where the edge
    // would carry it.
    for (std::size_t i = 0; i < points.size(); ++i)
        if (const auto onEdge = pointOnDraggedEdge(points[i]))
            offer({*onEdge, *onEdge + query.offset, probe.number},
                  {.kind = SnapKind::point, .axes = bothAxes, .point = points[i], .isExact = true},
                  [&] { return pointKey(object, i); });
}

void SnapSearch::offerEdges(const Probe& probe, std::size_t object) {
    const bool isText = targets.isText(object);
    // This comes before the test of the switches because offerSides() has its own: a text whose
    // glyphs are not collected can still offer its frame as an edge.
    if (query.axes != bothAxes) return offerSides(probe, object);
    if (!(isText ? collectsGlyphs : collectsEdges)) return;
    const auto& edges = targets.edges(object);
    visitNear(
        edges.tree, probe, [&] { return wantedOfEdges(); },
        [&](std::size_t i) {
            std::string halves;
            offerEdge(probe, object, i, edges.segments[i], halves);
        });
}

// Curves count as the chords of their parts, halved until nobody sees the difference.
void SnapSearch::offerEdge(const Probe& probe, std::size_t object, std::size_t edge,
                           const Segment& part, std::string& halves) {
    const SnapSegment chord{part.start(), part.end(), {}, {}};
    // The curve stays within the hull of its control points, so when both inner ones are this
    // close to the chord, the curve is too. At zoom 4 the limit is 0.05 in the document.
    const auto isOnChord = [&](Point control) {
        return length(control - chord.closestPoint(control)) * query.zoom <= flatness;
    };
    if (!part.isLine && halves.size() < maximumHalvings &&
        !(isOnChord(part.points[1]) && isOnChord(part.points[2]))) {
        for (const bool second : {false, true}) {
            const Segment half = second ? part.part(0.5, 1) : part.part(0, 0.5);
            // The box of the control points encloses the half, so nothing in reach is lost by
            // skipping it. The range is asked for again because the first half may have narrowed
            // it.
            if (!isReached(half.controlPointBox(), probe, wantedOfEdges())) continue;
            // The digits record the way down to the part: "01" is the second quarter of the edge.
            // They end up in the key, and their number limits the depth.
            halves.push_back(second ? '1' : '0');
            offerEdge(probe, object, edge, half, halves);
            halves.pop_back();
        }
        return;
    }

    Target target{.kind = SnapKind::edge, .axes = bothAxes};
    const auto* metric = targets.metric(object, edge);
    if (targets.isText(object)) {
        target.kind = SnapKind::glyph;
        target.feature = metric ? metric->feature : GlyphFeature::contour;
    }
    if (rules.constraintLine) {
        const auto crossing = chord.intersection(*rules.constraintLine);
        if (!crossing) return;
        target.point = *crossing;
    } else {
        target.point = chord.closestPoint(probe.moved);
        // Beside an upright or level edge the other axis stays free.
        const auto isBeside = [&](double Point::*across, double Point::*along) {
            // Take an upright edge at x 50 from y 10 to 90. A point wanted at (53, 40) is held at
            // x 50 and keeps its y, while one at (53, 95) is past the end and snaps to the corner
            // (50, 90) on both axes.
            const auto [low, high] = std::minmax(chord.a.*along, chord.b.*along);
            return std::abs(chord.a.*across - chord.b.*across) < sameCoordinate &&
                   probe.moved.*along >= low && probe.moved.*along <= high;
        };
        if (isBeside(&Point::x, &Point::y))
            target.axes = xAxis;
        else if (isBeside(&Point::y, &Point::x))
            target.axes = yAxis;
    }
    offer(probe, target, [&] {
        return "e:" + targets.id(object).string() + ":" +
               (metric ? metric->key : std::to_string(edge)) + "." + halves;
    });
}

// For guides: the outermost coordinates of things.
void SnapSearch::offerSides(const Probe& probe, std::size_t object) {
    double Point::*const along = coordinateAlong(query.axes);
    const std::string id = targets.id(object).string();
    const auto offerBoth = [&](SnapKind kind, std::optional<GlyphFeature> feature, Point a, Point b,
                               const std::string& key) {
        const auto [low, high] = std::minmax(a.*along, b.*along);
        for (const double value : {low, high}) {
            Target target{.kind = kind, .axes = query.axes, .point = a, .feature = feature};
            target.point.*along = value;
            // When both sides coincide, the second offer repeats the first with the same key,
            // ending in ":0".
            offer(probe, target, [&] { return key + (value == low ? ":0" : ":1"); });
        }
    };
    const auto offerBox = [&](SnapKind kind, std::optional<GlyphFeature> feature, const Rect& box,
                              const std::string& key) {
        if (!box.isNull()) offerBoth(kind, feature, box.origin(), {box.maxX(), box.maxY()}, key);
    };
    if (targets.isText(object) && collectsGlyphs) {
        const GlyphSnapGeometry& glyphs = targets.glyphs(object);
        offerBox(SnapKind::glyph, GlyphFeature::contour, glyphs.contourBounds, "g:" + id + ":c");
        for (const SnapSegment& metric : glyphs.metrics)
            offerBoth(SnapKind::glyph, metric.feature, metric.a, metric.b,
                      "g:" + id + ":m:" + metric.key);
    } else if (collectsEdges) {
        offerBox(SnapKind::edge, std::nullopt, targets.frames().box(object), "e:" + id + ":bound");
    }
}

SnapContest::Range SnapSearch::wantedOfEdges() const {
    // A crossing with the constraint line holds both axes, so the range for both applies. A free
    // edge may hold x, y or both, which calls for the range on any axes.
    if (query.axes != bothAxes) return contest.wanted(query.axes);
    return rules.constraintLine ? contest.wanted(bothAxes) : contest.wantedOnAnyAxes();
}

double SnapSearch::edgeReach() const {
    // The offset counts in full because the edge is looked at where it was before the drag. With
    // an offset of (3, 4) at zoom 2 the reach is 5 plus half the held radius.
    return length(query.offset) + SnapContest::heldRadius / query.zoom;
}

std::string SnapSearch::pointKey(std::size_t object, std::size_t point) const {
    return "p:" + targets.id(object).string() + ":" + std::to_string(point);
}

bool SnapSearch::isReached(const Rect& box, const Probe& probe, SnapContest::Range range) const {
    const auto isOnLevel = [&](double least, double most, double level) {
        return least - sameCoordinate <= level && level <= most + sameCoordinate;
    };
    if ((!(rules.freeAxes & xAxis) && !isOnLevel(box.minX(), box.maxX(), probe.point.x)) ||
        (!(rules.freeAxes & yAxis) && !isOnLevel(box.minY(), box.maxY(), probe.point.y)))
        return false;
    const double low = box.minX() - probe.moved.x, high = box.maxX() - probe.moved.x;
    const double top = box.minY() - probe.moved.y, bottom = box.maxY() - probe.moved.y;
    // `least` is the distance to the nearest place in the box and `most` to the farthest, for each
    // axis. With a box from 10 to 20, a probe at 5 gets 5 and 15, and one at 12, being inside,
    // gets 0 and 8.
    Point least{std::max({low, -high, 0.0}), std::max({top, -bottom, 0.0})};
    Point most{std::max(-low, high), std::max(-top, bottom)};
    if (query.axes != bothAxes) {
        double Point::*const other = coordinateAcross(query.axes);
        least.*other = most.*other = 0;
    }
    // Squares spare the roots, which would take most of the time.
    const double scale = query.zoom * query.zoom;
    // A box drops out when it lies wholly beyond `to` or wholly nearer than `from`. The sign of
    // `to` is tested first, since squaring would make a negative limit look like a real one.
    return range.to >= 0 && dot(least, least) * scale <= range.to * range.to &&
           (range.from <= 0 || dot(most, most) * scale >= range.from * range.from);
}

}  // namespace zerafin
