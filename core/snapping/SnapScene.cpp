/*
 * Turns each kind of drag into rules for a SnapSearch and runs it, so the drags differ here in
 * their constraint line, their free axes and the test that refuses offsets. A line end is first
 * put on the line's old direction and then searched again along it, while bounds and guides are
 * limited to the axes they may move on. All searches share one set of targets. Snapping sticks
 * because the matches of one answer are read from the next query's previous.
 */
#include "core/snapping/SnapScene.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/geometry/Coordinates.h"
#include "core/snapping/SnapSearch.h"

namespace zerafin {

namespace {

// Starts with the "0:" that SnapSearch::prefix makes for the first point.
constexpr const char* originalAngleKey = "0:original-angle";
constexpr double samePlace = 1e-7;

}  // namespace

// The targets are made from the member, since objects has been moved from by then, so allObjects
// must stay declared before them.
SnapScene::SnapScene(DrawingObjects objects, Artboard board)
    : allObjects(std::move(objects)),
      artboard(std::move(board)),
      targets(std::make_shared<SnapTargets>(allObjects)) {}

SnapResult SnapScene::snapPoint(const SnapQuery& query,
                                const std::function<bool(Point)>& accepts) const {
    return SnapSearch(*this, *targets, query, {.accepts = accepts}).run();
}

SnapResult SnapScene::snapOriginalAngle(const SnapQuery& query) const {
    if (!query.originalAngleLine || query.points.empty()) return snapPoint(query);
    const SnapSegment& line = *query.originalAngleLine;
    const Point start = query.points[0], pointer = start + query.offset;
    // On the end that stays, the line would have no length, so such offsets are refused below.
    const auto isOtherEnd = [&](Point end) {
        return std::abs(end.x - line.b.x) < samePlace && std::abs(end.y - line.b.y) < samePlace;
    };

    const SnapSettings& settings = query.settings;
    const bool attracts =
        settings.point || settings.edge || settings.glyph || settings.guide || settings.grid;
    const bool isHeld = std::any_of(query.previous.begin(), query.previous.end(),
                                    [](const SnapMatch& m) { return m.key == originalAngleKey; });
    // At zoom 2 a pointer 5 away from the line counts as 10, which keeps a held angle but doesn't
    // catch a new one.
    const double radius = isHeld ? SnapContest::heldRadius : SnapContest::captureRadius;
    const auto foot = line.lineProjection(pointer);
    const bool isCaught = query.zoom > 0 && foot && length(*foot - pointer) * query.zoom <= radius;
    if (!settings.smart || !attracts || !isCaught)
        return snapPoint(query, [&](Point delta) { return !isOtherEnd(start + delta); });

    SnapQuery along{
        .points = {*foot}, .zoom = query.zoom, .settings = settings, .previous = query.previous};
    // Rounding to whole pixels would take the end off a slanted line.
    along.settings.pixel = along.settings.smart = false;
    const SnapResult attraction =
        SnapSearch(*this, *targets, along,
                   {.constraintLine = line,
                    .accepts = [&](Point delta) { return !isOtherEnd(*foot + delta); }})
            .run();

    Point end = *foot;
    if (!attraction.matches.empty()) {
        end = attraction.matches[0].actual;
    } else {
        // On an upright or level line the drag keeps to its whole pixels.
        if (line.a.x == line.b.x) end.y = start.y;
        if (line.a.y == line.b.y) end.x = start.x;
        if (isOtherEnd(end)) return {};
    }
    // The angle's key comes first, so that the next update finds it held and uses the larger
    // radius.
    SnapResult result{{{SnapKind::smart, end, end, originalAngleKey}}, end - start};
    if (!attraction.matches.empty()) result.matches.push_back(attraction.matches[0]);
    return result;
}

SnapResult SnapScene::snapMovingBounds(const SnapQuery& query, Point baselineShift,
                                       SnapAxes movableAxes) const {
    // An offset with any part on a locked axis is refused, not trimmed.
    const auto keepsCourse = [&](Point delta) {
        return (movableAxes & xAxis || delta.x == 0) && (movableAxes & yAxis || delta.y == 0);
    };
    return SnapSearch(*this, *targets, query,
                      {.isMoving = true,
                       .baselineShift = baselineShift,
                       .freeAxes = movableAxes,
                       .accepts = keepsCourse})
        .run();
}

SnapResult SnapScene::snapGuidePosition(const SnapQuery& query,
                                        GuideOrientation orientation) const {
    if (query.points.empty()) return {};
    const Size board = artboard.bounds.size();
    const bool isVertical = orientation == GuideOrientation::vertical;
    const double start = coordinate(orientation, query.points[0]),
                 extent = isVertical ? board.width : board.height;
    // Checks where the guide would end up, since a target may lie beyond the artboard.
    const auto staysOnBoard = [&](Point delta) {
        const double position = start + coordinate(orientation, delta);
        return position >= 0 && position <= extent && isWithinLimit(position);
    };
    SnapQuery across = query;
    across.axes = isVertical ? xAxis : yAxis;
    across.settings.pixel = false;
    return SnapSearch(*this, *targets, across, {.accepts = staysOnBoard}).run();
}

}  // namespace zerafin
