/*
 * Finds the spot on a path's transformed contours that is nearest to a point, and inserts a node
 * at such a spot. The search takes closed contours before open ones and records indices and a
 * curve parameter, which the insertion later uses to index the path, so they must still fit it.
 */
#include "core/session/points/SegmentPlace.h"

#include "core/session/points/CurveNodeEditing.h"

namespace zerafin {

namespace {

Segment placed(Segment segment, const AffineTransform& transform) {
    for (Point& point : segment.points) point = transform.apply(point);
    return segment;
}

}  // namespace

UUID SegmentPlace::insertNode(CompoundPath& path) const {
    auto& nodes =
        isClosed ? path.contours.edit()[contour].nodes : path.openContours.edit()[contour].nodes;
    // An affine map keeps a curve's parameter, so t found on the transformed segment also holds
    // for these untransformed nodes.
    return zerafin::insertNode(nodes.edit(), segment, t);
}

std::optional<SegmentPlace> nearestSegmentPlace(const CompoundPath& path,
                                                const AffineTransform& transform, Point point,
                                                double within) {
    constexpr double end = 0.001;
    std::optional<SegmentPlace> nearest;
    const auto search = [&](std::span<const CurveNode> nodes, bool isClosed, std::size_t contour) {
        if (nodes.size() < 2) return;
        for (std::size_t i = 0; i + (isClosed ? 0 : 1) < nodes.size(); ++i) {
            const auto segment =
                placed(segmentBetween(nodes[i], nodes[(i + 1) % nodes.size()]), transform);
            const double reach = nearest ? nearest->distance : within;
            // The control points' box encloses the curve, so a point more than reach outside it
            // cannot beat the best place so far.
            const Rect box = segment.controlPointBox();
            if (point.x < box.minX() - reach || point.x > box.maxX() + reach ||
                point.y < box.minY() - reach || point.y > box.maxY() + reach)
                continue;
            const auto [t, distance] = segment.nearest(point);
            // On equal distances the place found first stays; a distance of exactly within still
            // counts.
            if (t <= end || t >= 1 - end || distance > reach ||
                (nearest && distance == nearest->distance))
                continue;
            nearest = SegmentPlace{isClosed, contour, i, t, distance};
        }
    };
    for (std::size_t i = 0; i < path.contours.size(); ++i) search(path.contours[i].nodes, true, i);
    for (std::size_t i = 0; i < path.openContours.size(); ++i)
        search(path.openContours[i].nodes, false, i);
    return nearest;
}

}  // namespace zerafin
