/*
 * Describes the dragged edge in the document and finds which of its points can meet a target.
 * Positions are worked out in the local space of the box and then transformed, so the edge may be
 * slanted in the document. Corners have no such edge and get zero directions and no bounds.
 */
#include "core/snapping/ResizeSnapContext.h"

#include <algorithm>

namespace zerafin {

namespace {

constexpr double sameness = 1e-7;

// Whether the handle drags the left or the right edge.
bool movesAcross(ResizeHandle handle) {
    return fraction(handle).y == 0;
}

}  // namespace

bool ResizeSnapContext::isCorner() const {
    const Point direction = fraction(handle);
    return direction.x != 0 && direction.y != 0;
}

Point ResizeSnapContext::edgeDirection() const {
    if (isCorner()) return {};
    return transform.applyLinear(movesAcross(handle) ? Point{0, 1} : Point{1, 0});
}

Point ResizeSnapContext::handleDirection() const {
    if (isCorner()) return {};
    return transform.applyLinear(movesAcross(handle) ? Point{1, 0} : Point{0, 1});
}

std::optional<Rect> ResizeSnapContext::edgeBounds() const {
    if (isCorner()) return std::nullopt;
    Point first = position(handle, bounds), second = first;
    if (movesAcross(handle))
        first.y = bounds.minY(), second.y = bounds.maxY();
    else
        first.x = bounds.minX(), second.x = bounds.maxX();
    return Rect::null().united(transform.apply(first)).united(transform.apply(second));
}

std::optional<Point> ResizeSnapContext::edgeTarget(Point target, double tolerance) const {
    const Point start = position(handle, bounds), local = transform.inverted().apply(target);
    const bool across = movesAcross(handle);
    // The target's place along the edge is kept, and the other coordinate is the edge's own.
    const Point onEdge =
        transform.apply(across ? Point{start.x, local.y} : Point{local.x, start.y});
    if (!(length(onEdge - target) <= tolerance)) return std::nullopt;

    const Rect box = resized(across ? Point{local.x - start.x, 0} : Point{0, local.y - start.y});
    // The resized box may differ from what the offset asked for. Only if its edge, cut to its new
    // length, really reaches the target does the point count.
    Point reached = position(handle, box);
    if (across)
        reached.y = std::clamp(local.y, box.minY(), box.maxY());
    else
        reached.x = std::clamp(local.x, box.minX(), box.maxX());
    if (!(length(transform.apply(reached) - target) < sameness)) return std::nullopt;
    return onEdge;
}

}  // namespace zerafin
