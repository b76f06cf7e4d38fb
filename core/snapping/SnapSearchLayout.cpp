/*
 * Offers the guides and grid of the artboard to the contest, one probe at a time. findBaselines()
 * turns the baselines of a moving text into probes and has to run before offerLayout(), which
 * leaves the y axis to them when there are some. offerGuides() and offerGrid() work out positions
 * and pass them to offerLayoutLine(), which builds the target or, on a constraint line, the
 * crossing with it. Grid corners and grid matches of the previous query go to offer() directly.
 */
#include <algorithm>
#include <cmath>
#include <set>

#include "core/snapping/SnapSearch.h"
#include "platform/base/NumberText.h"

// Guides and the grid of the artboard, and the baselines of moving text that come to stand on them.
namespace zerafin {

// Each goes by the middle of its part on the artboard.
void SnapSearch::findBaselines() {
    // On a board from 0 to 100, a baseline that runs from 80 to 140 after the shift is cut to 80
    // to 100 and probed at 90. One that lies wholly beside the board ends with `from` above `to`
    // and yields no probe.
    const Rect& board = scene.board().bounds;
    for (std::size_t i = 0; i < scene.movingBaselines.size(); ++i) {
        const SnapSegment& baseline = scene.movingBaselines[i];
        const auto [left, right] = std::minmax(baseline.a.x, baseline.b.x);
        const double shift = rules.baselineShift.x + query.offset.x;
        const double from = std::max(board.minX(), left + shift),
                     to = std::min(right + shift, board.maxX());
        const Point moved{(from + to) / 2, baseline.a.y + rules.baselineShift.y + query.offset.y};
        if (from <= to && board.contains(moved))
            baselines.push_back({moved - query.offset, moved, i, true});
    }
}

void SnapSearch::offerLayout(const Probe& probe) {
    if (!probe.moved.isFinite()) return;
    const Rect& board = scene.board().bounds;
    if (scene.restrictLayoutToBounds && !board.contains(probe.moved)) return;
    // How high a text stands is up to its baselines.
    const SnapAxes axes = probe.isBaseline ? yAxis : baselines.empty() ? bothAxes : xAxis;
    const auto& layout = scene.board().layout;
    if (query.settings.guide && layout.guidesVisible) offerGuides(probe, axes);
    if (query.settings.grid && layout.grid.isVisible) offerGrid(probe, axes);
}

void SnapSearch::offerGuides(const Probe& probe, SnapAxes axes) {
    for (const LayoutGuide& guide : scene.board().layout.guides) {
        const SnapAxes axis = guide.orientation == GuideOrientation::vertical ? xAxis : yAxis;
        if (axes & axis)
            offerLayoutLine(probe, SnapKind::guide, axis, guide.position, SnapContest::heldRadius,
                            [&] { return "g:" + guide.id.string(); });
    }
}

void SnapSearch::offerGrid(const Probe& probe, SnapAxes axes) {
    const LayoutGrid& grid = scene.board().layout.grid;
    // A line lets go before the next one could take over.
    const auto heldRadius = [&](double spacing) {
        return std::min(0.6 * spacing * query.zoom, SnapContest::heldRadius);
    };
    const auto linesAround = [](double position, double spacing, double origin) {
        const double steps = (position - origin) / spacing;
        return std::set{std::floor(steps) * spacing + origin, std::ceil(steps) * spacing + origin};
    };
    const auto columns = linesAround(probe.moved.x, grid.spacingX, grid.originX);
    const auto rows = linesAround(probe.moved.y, grid.spacingY, grid.originY);

    // Along a slanted constraint line the crossings lie farther apart.
    Point stretch{1, 1};
    if (const auto& line = rules.constraintLine) {
        // A line that goes (3, 4) has length 5 and meets columns 12 apart at crossings 20 apart,
        // so their spacing is stretched by 5/3. For an upright line the factor of the columns is
        // infinite, and heldRadius() falls back to its upper limit.
        const Point way = line->b - line->a;
        stretch = {length(way) / std::abs(way.x), length(way) / std::abs(way.y)};
    }
    if (axes & xAxis)
        for (const double x : columns)
            offerLayoutLine(probe, SnapKind::grid, xAxis, x, heldRadius(grid.spacingX * stretch.x),
                            [&] { return "grid-x:" + numberText(x); });
    if (axes & yAxis)
        for (const double y : rows)
            offerLayoutLine(probe, SnapKind::grid, yAxis, y, heldRadius(grid.spacingY * stretch.y),
                            [&] { return "grid-y:" + numberText(y); });
    // Crossings with the constraint line settle both coordinates already, and a grid corner need
    // not lie on that line.
    if (rules.constraintLine) return;

    const double lesserSpacing = std::min(grid.spacingX, grid.spacingY);
    if (axes == bothAxes && query.axes == bothAxes)
        for (const double x : columns)
            for (const double y : rows)
                if (!scene.restrictLayoutToBounds || scene.board().bounds.contains({x, y}))
                    offer(probe,
                          {.kind = SnapKind::grid,
                           .axes = bothAxes,
                           .point = {x, y},
                           .isExact = query.isExact,
                           .heldRadius = heldRadius(lesserSpacing)},
                          [&] { return "grid-xy:" + numberText(x) + ":" + numberText(y); });

    // A line that was left behind quickly may still be held, though others are nearer.
    if (!contest.isHolding()) return;
    // offer() puts the prefix in front again, so it is cut off below to give the held match the
    // same key as before.
    const std::string start = prefix(probe);
    for (const SnapMatch& match : query.previous) {
        if (match.kind != SnapKind::grid || (match.axes & axes) != match.axes ||
            !match.key.starts_with(start))
            continue;
        const double spacing = match.axes == xAxis   ? grid.spacingX
                               : match.axes == yAxis ? grid.spacingY
                                                     : lesserSpacing;
        offer(probe,
              {.kind = SnapKind::grid,
               .axes = match.axes,
               .point = {match.axes & xAxis ? match.target.x : probe.point.x,
                         match.axes & yAxis ? match.target.y : probe.point.y},
               .feature = featureOf(probe),
               .isExact = query.isExact,
               .heldRadius = heldRadius(spacing)},
              [&] { return match.key.substr(start.size()); });
    }
}

// A line across the whole artboard.
template <class Key>
void SnapSearch::offerLayoutLine(const Probe& probe, SnapKind kind, SnapAxes axis, double position,
                                 double heldRadius, Key key) {
    const Size board = scene.board().bounds.size();
    const double extent = axis == xAxis ? board.width : board.height;
    // Put as a negation so that a position that is not a number is turned away too.
    if (scene.restrictLayoutToBounds && !(position >= 0 && position <= extent)) return;

    Target target{.kind = kind,
                  .axes = axis,
                  .point = probe.point,
                  .feature = featureOf(probe),
                  .isExact = query.isExact,
                  .heldRadius = heldRadius};
    target.point.*coordinateAlong(axis) = position;
    if (rules.constraintLine) {
        // A vertical line at 40 on a board of 200 by 100 becomes the segment from (40, 0) to (40,
        // 100). Its crossing fixes x and y together, hence both axes.
        SnapSegment line{{0, 0}, {board.width, board.height}, {}, {}};
        line.a.*coordinateAlong(axis) = line.b.*coordinateAlong(axis) = position;
        const auto crossing = line.intersection(*rules.constraintLine);
        if (!crossing) return;
        target.axes = bothAxes;
        target.point = *crossing;
    }
    offer(probe, target, key);
}

}  // namespace zerafin
