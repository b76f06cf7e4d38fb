#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "core/geometry/PathVertex.h"
#include "core/model/Artboard.h"
#include "core/model/DrawingObject.h"
#include "core/snapping/ResizeSnapContext.h"
#include "core/snapping/SnapMatch.h"
#include "core/snapping/SnapSettings.h"

namespace zerafin {

class SnapTargets;

// Where the pointer has taken the dragged points, and what may become of them. A drag moves by
// whole pixels first: `points` lie where that has put them, and `offset` is the rest of the way to
// the pointer. The answer takes its place: the points land at themselves plus SnapResult::offset.
struct SnapQuery {
    std::vector<Point> points;
    Point offset;
    double zoom = 1;  // distances are judged as they are seen
    SnapSettings settings;
    std::vector<SnapMatch> previous;  // of the last update: what has snapped is held on to

    // Along a single axis things snap to whatever lies on a level with them, however far away.
    SnapAxes axes = bothAxes;
    // Points, guides and the grid are met exactly: the offset is neither rounded nor adjusted.
    bool isExact = false;
    // What the drag makes of an offset. It may refuse it, or change the axis that doesn't snap.
    std::function<std::optional<Point>(Point)> adjust;

    // From where the dragged end of a line was to the end that stays.
    std::optional<SnapSegment> originalAngleLine;
    std::optional<ResizeSnapContext> resize;
};

// What a drag can snap to. Made when the drag begins, without the objects that it moves; the
// targets are gathered with the first query and shared by all copies. For one thread.
class SnapScene {
  public:
    SnapScene(DrawingObjects objects, Artboard board);

    std::vector<PathVertex> extraPoints;
    std::vector<SnapSegment> movingBaselines;  // of moving text, where they were before the drag
    bool restrictLayoutToBounds = true;        // guides and grid end with the artboard

    const DrawingObjects& objects() const { return allObjects; }
    const Artboard& board() const { return artboard; }

    // For points that are drawn or dragged, and for the handle of a resize. `accepts` tells whether
    // the drag may get an offset. Where it may not, the next best target is taken.
    SnapResult snapPoint(const SnapQuery&, const std::function<bool(Point)>& accepts = {}) const;
    // The same, but the end of a line is held on the line's original direction first, and snaps
    // along it. For every drag that may have an `originalAngleLine`.
    SnapResult snapOriginalAngle(const SnapQuery&) const;
    // For a moving selection: offsets are never rounded. `baselineShift` is the way that the drag
    // has already moved the points. A constrained move passes the one axis that it keeps to.
    SnapResult snapMovingBounds(const SnapQuery&, Point baselineShift,
                                SnapAxes movableAxes = bothAxes) const;
    // For a guide, given as a single point on it. It snaps along its axis, without regard to whole
    // pixels, and stays on the artboard.
    SnapResult snapGuidePosition(const SnapQuery&, GuideOrientation) const;

  private:
    DrawingObjects allObjects;
    Artboard artboard;
    std::shared_ptr<SnapTargets> targets;
};

}  // namespace zerafin
