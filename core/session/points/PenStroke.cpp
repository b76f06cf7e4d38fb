/*
 * Turns the positions of a pen into a smooth path. Samples are gathered as the pen moves and
 * thinned out when there are too many; at the end they are reduced to the corners that a polyline
 * would need. A cubic curve goes through these, and more of the drawn points are kept until it
 * stays near the drawn line or no point is left to add. PenStroke divides its distances by the
 * zoom, so the same movement on the screen is judged alike at any zoom.
 */
#include "core/session/points/PenStroke.h"

#include <algorithm>
#include <utility>

#include "platform/path/Segment.h"

namespace zerafin {

namespace {

// The smooth curve through some of the points that a hand has drawn.
class FittedCurve {
  public:
    // The indices in `kept` must ascend and start with 0, and those of an open curve must end with
    // the last drawn point, since sides are read as the stretches between neighbouring indices.
    FittedCurve(std::vector<Point> drawnPoints, std::vector<std::size_t> kept, bool closed)
        : drawn(std::move(drawnPoints)), kept(std::move(kept)), closed(closed) {
        // `drawn` is the member here. A parameter of that name would have been moved from already,
        // which is why it is called otherwise.
        if (closed) drawn.push_back(drawn.front());  // the way back counts as drawn
    }

    // Keeps more points until the curve is nowhere further away from the hand. It swings out at
    // corners, and where a long side meets a short one.
    void stayWithin(double distance) {
        // Ends because each index added lies strictly inside a side and there are only so many
        // drawn points. Where a side and its neighbours have none left, the curve stays as it is,
        // even if it is too far away.
        for (;;) {
            // Collected in a copy, as the side numbers and tangents of this round depend on
            // `kept`.
            auto more = kept;
            for (std::size_t side = 0; side < sideCount(); ++side)
                if (const auto place = farthestPlace(side, distance))
                    keepPointNear(*place, side, more);
            if (more.size() == kept.size()) return;
            // Two short sides can both ask for the middle of the long one between them. The
            // duplicate would make a side without length.
            std::ranges::sort(more);
            more.erase(std::unique(more.begin(), more.end()), more.end());
            kept = std::move(more);
        }
    }

    std::vector<CurveNode> nodes() const {
        std::vector<CurveNode> nodes;
        for (std::size_t i = 0; i < kept.size(); ++i)
            nodes.push_back({{UUID::random(), drawn[kept[i]]}, -tangent(i), tangent(i), true});
        // The ends of an open curve have no side beyond them, so the outer handles that the loop
        // gave them go.
        if (!closed) nodes.front().incoming = nodes.back().outgoing = {};
        return nodes;
    }

  private:
    std::size_t sideCount() const { return kept.size() - (closed ? 0 : 1); }
    // A side runs from a node to the next one.
    std::size_t first(std::size_t side) const { return kept[side]; }
    // The last side of a closed curve ends at the copy of the start that the constructor has
    // added, not at index 0, so that a side's indices ascend.
    std::size_t last(std::size_t side) const {
        return side + 1 < kept.size() ? kept[side + 1] : drawn.size() - 1;
    }

    // A Catmull-Rom spline as Bézier handles: a sixth of the way between both neighbours. An open
    // end takes itself for the missing one, so an end at 0 with its neighbour at 60 gets a handle
    // of 10.
    Point tangent(std::size_t node) const {
        const std::size_t end = kept.size() - 1;
        const std::size_t previous = node > 0 ? node - 1 : closed ? end : node;
        const std::size_t next = node < end ? node + 1 : closed ? 0 : node;
        return (drawn[kept[next]] - drawn[kept[previous]]) * (1 / 6.0);
    }

    // Where the curve is furthest from the hand. Nothing when it is near enough everywhere.
    std::optional<Point> farthestPlace(std::size_t side, double distance) const {
        constexpr int steps = 16;
        const Point from = drawn[first(side)], to = drawn[last(side)];
        const Segment curve =
            Segment::cubic(from, from + tangent(side), to - tangent((side + 1) % kept.size()), to);
        std::optional<Point> farthest;
        std::size_t i = first(side);  // the hand is likely to be near where it was last found
        for (int k = 1; k < steps; ++k) {
            // Closer together near the nodes, where a curve that turns back swings out shortly.
            const double part = static_cast<double>(k) / steps;
            // The first of the 15 places is at about 0.011 instead of 0.0625, while the eighth
            // remains in the middle.
            const Point place = curve.at(part * part * (3 - 2 * part));
            double nearest = length(place - from);
            // `tried` only counts, so that each drawn segment is measured at most once, while `i`
            // goes around from where it stood. Both stop at the first segment that is near enough.
            for (std::size_t tried = first(side); tried < last(side) && nearest > distance;
                 ++tried) {
                nearest = std::min(nearest, Segment::line(drawn[i], drawn[i + 1]).distance(place));
                if (nearest > distance && ++i == last(side)) i = first(side);
            }
            // Raising the limit lets only a place that is further away replace this one.
            if (nearest > distance) distance = nearest, farthest = place;
        }
        return farthest;
    }

    void keepPointNear(Point place, std::size_t side, std::vector<std::size_t>& more) const {
        // Whole means that the side spans a single drawn segment, with no point between its ends.
        const auto isWhole = [&](std::size_t side) { return last(side) - first(side) < 2; };
        if (!isWhole(side)) {
            std::size_t nearest = first(side) + 1;
            for (std::size_t i = nearest; i < last(side); ++i)
                if (length(drawn[i] - place) < length(drawn[nearest] - place)) nearest = i;
            more.push_back(nearest);
            return;
        }
        // There is none. The neighbours are too long for such a short side.
        const std::size_t count = sideCount();
        // Going around is right for closed curves only. With four sides of an open one, side 0
        // gets 3 as a neighbour, which isAcrossEnds rules out.
        for (const std::size_t neighbour : {(side + count - 1) % count, (side + 1) % count}) {
            const bool isAcrossEnds = !closed && neighbour + 1 != side && neighbour != side + 1;
            if (!isAcrossEnds && !isWhole(neighbour))
                more.push_back((first(neighbour) + last(neighbour)) / 2);
        }
    }

    std::vector<Point> drawn;
    std::vector<std::size_t> kept;
    const bool closed;
};

}  // namespace

// The Douglas-Peucker method, with a list of open ranges in place of recursion. The indices ascend
// and include the first and the last point; no points give no indices.
std::vector<std::size_t> simplifiedPoints(const std::vector<Point>& points, double tolerance) {
    std::vector<bool> isKept(points.size());
    std::vector<std::pair<std::size_t, std::size_t>> ranges;
    if (!points.empty()) {
        isKept.front() = isKept.back() = true;
        ranges.emplace_back(0, points.size() - 1);
    }
    while (!ranges.empty()) {
        const auto [first, last] = ranges.back();
        ranges.pop_back();
        const Segment chord = Segment::line(points[first], points[last]);
        // Starting from the tolerance drops a point that is exactly that far off. `farthest` then
        // stays at `first`, which means that the chord will do.
        double greatest = tolerance;
        std::size_t farthest = first;
        for (std::size_t i = first + 1; i < last; ++i) {
            const double distance = chord.distance(points[i]);
            if (distance > greatest) greatest = distance, farthest = i;
        }
        if (farthest == first) continue;
        isKept[farthest] = true;
        ranges.emplace_back(first, farthest);
        ranges.emplace_back(farthest, last);
    }
    std::vector<std::size_t> kept;
    for (std::size_t i = 0; i < points.size(); ++i)
        if (isKept[i]) kept.push_back(i);
    return kept;
}

std::optional<CompoundPath> penGeometry(const std::vector<Point>& samples, bool closed,
                                        double tolerance) {
    auto drawn = samples;
    auto kept = simplifiedPoints(drawn, tolerance);
    // With the tolerance that PenStroke::path passes, this is 4 * 1.5 = 6 units of the view, the
    // same distance at which it closes a stroke. The last index goes along with its point, or it
    // would refer to nothing.
    if (closed && kept.size() > 2 && length(drawn.back() - drawn.front()) <= 4 * tolerance) {
        kept.pop_back();  // it has come back to the start
        drawn.pop_back();
    }
    if (kept.size() < (closed ? 3 : 2)) return std::nullopt;

    FittedCurve curve(std::move(drawn), std::move(kept), closed);
    curve.stayWithin(tolerance * 5 / 3);
    CompoundPath path;
    if (closed)
        path.contours = {{curve.nodes()}};
    else
        path.openContours = {{curve.nodes()}};
    if (!path.isValid()) return std::nullopt;
    return path;
}

void PenStroke::moveTo(Point point) {
    constexpr std::size_t maximumSamples = 1024;
    // Noted even if the point is too near to be sampled, since path() judges by it whether the pen
    // has come back.
    end = point;
    if (length(point - samples.back()) < 1 / zoom) return;
    if (samples.size() >= maximumSamples) {
        std::size_t i = 0;
        // Every second sample goes, 1,024 become 512, and the start at index 0 stays. The count is
        // captured by reference, so copies of the predicate share it.
        std::erase_if(samples, [&](Point) { return i++ % 2 == 1; });
    }
    samples.push_back(point);
}

bool PenStroke::hasLeftStart(double distance) const {
    return std::ranges::any_of(
        samples, [&](Point p) { return length(p - samples.front()) > distance / zoom; });
}

bool PenStroke::isClick() const {
    return std::ranges::all_of(samples,
                               [&](Point p) { return length(p - samples.front()) < 3 / zoom; });
}

std::optional<CompoundPath> PenStroke::path() const {
    // A small squiggle ends near its start too, so it must also have been more than 12 units away.
    // A circle of radius 5 gets only 10 away and stays open.
    const bool closed =
        samples.size() >= 4 && length(end - samples.front()) <= 6 / zoom && hasLeftStart(12);
    return penGeometry(samples, closed, 1.5 / zoom);
}

}  // namespace zerafin
