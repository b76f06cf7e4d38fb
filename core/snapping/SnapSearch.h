#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "core/snapping/SnapContest.h"
#include "core/snapping/SnapScene.h"
#include "core/snapping/SnapTargets.h"

namespace zerafin {

constexpr double Point::*coordinateAlong(SnapAxes axis) {
    return axis == xAxis ? &Point::x : &Point::y;
}
constexpr double Point::*coordinateAcross(SnapAxes axis) {
    return axis == xAxis ? &Point::y : &Point::x;
}

// What the queries of a scene add to the general one.
struct SnapRules {
    // A moving selection meets targets exactly, lines up with others, and brings its baselines.
    bool isMoving = false;
    Point baselineShift;
    // Points stay on this line, and snap to what crosses it.
    std::optional<SnapSegment> constraintLine;
    // On the other axes the points stay exactly where they are.
    SnapAxes freeAxes = bothAxes;
    // Whether the drag may get an offset.
    std::function<bool(Point)> accepts;
};

// One query: offers what lies around the dragged points to the contest.
class SnapSearch {
  public:
    SnapSearch(const SnapScene&, SnapTargets&, const SnapQuery&, const SnapRules&);
    SnapResult run();

  private:
    // A dragged point, or the baseline of a moving text.
    struct Probe {
        Point point;
        Point moved;  // where the pointer wants it
        std::size_t number = 0;
        bool isBaseline = false;
    };
    struct Target {
        SnapKind kind;
        SnapAxes axes;
        Point point;
        std::optional<GlyphFeature> feature;
        bool isExact = false;
        double heldRadius = SnapContest::heldRadius;
    };

    void holdOn(const SnapMatch&);
    void offerAll();

    void offerOriginalAngle(const Probe&);
    void offerExtraPoints(const Probe&);

    // In SnapSearchObjects.cpp.
    void offerObject(const Probe&, std::size_t object);
    void offerAlignment(const Probe&, const AlignmentPoint&, SnapAxes);
    void offerAlignments(const Probe&, SnapAxes);
    void offerLine(const Probe&, SnapAxes, std::span<const std::uint32_t>);
    void offerNearbyObjects(const Probe&);
    void offerPoints(const Probe&, std::size_t object);
    void offerToDraggedEdge(const Probe&, std::size_t object);
    void offerEdges(const Probe&, std::size_t object);
    void offerEdge(const Probe&, std::size_t object, std::size_t edge, const Segment&,
                   std::string& halves);
    void offerSides(const Probe&, std::size_t object);
    SnapContest::Range wantedOfEdges() const;
    // The point that a resize can carry exactly onto the target.
    std::optional<Point> pointOnDraggedEdge(Point target) const;
    double edgeReach() const;  // how far a dragged edge looks for points, in the document
    std::string pointKey(std::size_t object, std::size_t point) const;
    bool isReached(const Rect&, const Probe&, SnapContest::Range) const;
    // Calls visit(index) for boxes that lie within the range, which may shrink with every call.
    template <class Wanted, class Visit>
    void visitNear(const BoxTree&, const Probe&, Wanted, Visit) const;

    // In SnapSearchLayout.cpp.
    void findBaselines();
    void offerLayout(const Probe&);
    void offerGuides(const Probe&, SnapAxes);
    void offerGrid(const Probe&, SnapAxes);
    template <class Key>
    void offerLayoutLine(const Probe&, SnapKind, SnapAxes, double position, double heldRadius, Key);
    static std::optional<GlyphFeature> featureOf(const Probe& probe) {
        return probe.isBaseline ? std::optional(GlyphFeature::baseline) : std::nullopt;
    }

    std::optional<SnapCandidate> candidate(const Probe&, const Target&) const;
    std::string prefix(const Probe&) const;
    // `key` names the target among those of the probe.
    template <class Key>
    void offer(const Probe& probe, const Target& target, Key key) {
        if (auto made = candidate(probe, target))
            contest.enter(std::move(*made), [&] { return prefix(probe) + key(); });
    }

    const SnapScene& scene;
    SnapTargets& targets;
    const SnapQuery& query;
    const SnapRules& rules;

    const bool collectsPoints, collectsEdges, collectsGlyphs;
    const SnapAxes alignedAxes;  // on these things line up with others
    const SnapAxes movableAxes;
    SnapContest contest;
    std::vector<Probe> probes, baselines;
};

}  // namespace zerafin
