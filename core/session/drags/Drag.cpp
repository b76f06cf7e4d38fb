/*
 * Holds the geometry that constrained drags share and the ways in which a drag can end. The
 * geometry keeps an offset to multiples of 45° and repairs it after snapping has moved one
 * coordinate. The endings copy what they need out of the session, reset the gesture and only then
 * commit or select, because the reset clears the previews.
 */
#include "core/session/drags/Drag.h"

#include <cmath>

namespace zerafin {

std::vector<Point> anchorPoints(const Rect& box) {
    std::vector<Point> points;
    for (const auto handle : allResizeHandles) points.push_back(position(handle, box));
    points.push_back({box.midX(), box.midY()});
    return points;
}

// Offsets within 22.5° of an axis lose the other coordinate: (10, 3) gives (10, 0), as 4.14 > 3.
// The rest go to the diagonal with the mean of both lengths: (10, 6) gives (8, 8).
Point constrainedToAngle(Point offset, bool wholePixels) {
    constexpr double halfStep = 0.414213562373095;  // the tangent of 22.5°
    const double dx = std::abs(offset.x), dy = std::abs(offset.y);
    if (halfStep * dx > dy) return {offset.x, 0};
    if (dx < halfStep * dy) return {0, offset.y};
    const double middle = (dx + dy) / 2, way = wholePixels ? std::round(middle) : middle;
    return {offset.x < 0 ? -way : way, offset.y < 0 ? -way : way};
}

// A `way` of zero counts as positive.
double towards(double length, double way) {
    return way < 0 ? -std::abs(length) : std::abs(length);
}

// With a way of (5, -5) and a correction of (2, 0), the side becomes 7 and the result is (2, -2),
// so the corrected way (7, -7) is still diagonal. If both coordinates were corrected, x wins.
Point followingDiagonal(Point way, Point correction) {
    if (correction.x != 0) {
        const double side = way.x + correction.x;
        return {correction.x, towards(side, way.y) - way.y};
    }
    const double side = way.y + correction.y;
    return {towards(side, way.x) - way.x, correction.y};
}

// A way along an axis drops the correction across it, which would tilt it; without any way there
// is no correction.
Point followingAngle(Point way, Point correction) {
    if (way.x == 0) return {0, way.y == 0 ? 0 : correction.y};
    if (way.y == 0) return {correction.x, 0};
    return followingDiagonal(way, correction);
}

double DocumentSession::Drag::wholePixels(double offset) const {
    return session.snapping().pixel ? std::round(offset) : offset;
}

bool DocumentSession::Drag::commitPreview(std::string actionName, CommitOptions options) {
    return commit(session.transformPreview().value_or(session.objects()), session.selectedIDs(),
                  std::move(actionName), std::move(options));
}

bool DocumentSession::Drag::commit(DrawingObjects objects, const IDSet& selection,
                                   std::string actionName, CommitOptions options) {
    options.before = before;
    const IDSet kept = selection;  // it may be the session's, which is about to change
    session.resetGestureState();
    if (!session.commitEdit(std::move(objects), kept, std::move(actionName), std::move(options)))
        return false;
    session.presentSelectionInspector();
    return true;
}

bool DocumentSession::Drag::commitArtboards(std::string actionName, CommitOptions options,
                                            const std::optional<UUID>& added) {
    options.before = before;
    const auto boards = session.displayedArtboards();
    // Boards and objects are both read before the reset, which would discard their previews.
    auto objects = session.transformPreview().value_or(session.objects());
    session.resetGestureState();
    session.artboards = boards;
    // The new board must be among the session's artboards before it can become the active one.
    if (added) {
        session.setActiveArtboardID(*added);
        session.ensureActiveLayer();
        session.selectedIDs = IDSet{};
    }
    return session.commitEdit(std::move(objects), session.selectedIDs(), std::move(actionName),
                              std::move(options));
}

void DocumentSession::Drag::finishClick(const IDSet& selection) {
    const IDSet kept = selection;
    session.resetGestureState();
    session.selectedIDs = kept;
    session.pruneSelection();
    session.presentSelectionInspector();
}

}  // namespace zerafin
