#include <algorithm>
#include <cmath>

#include "core/geometry/CompoundPath.h"
#include "platform/path/Segment.h"

namespace zerafin {

namespace {

// Whether all points and control points lie on one straight line.
bool isFlat(std::span<const Segment> sides) {
    const Point origin = sides.front().start();
    Point farthest;
    for (const auto& side : sides)
        for (const Point p : side.points)
            if (length(p - origin) > length(farthest)) farthest = p - origin;

    const double noise = 1e-14 * dot(farthest, farthest);
    return std::all_of(sides.begin(), sides.end(), [&](const Segment& side) {
        return std::all_of(std::begin(side.points), std::end(side.points),
                           [&](Point p) { return std::abs(cross(farthest, p - origin)) <= noise; });
    });
}

double controlPolygonLength(const Segment& side) {
    const auto& p = side.points;
    return length(p[1] - p[0]) + length(p[2] - p[1]) + length(p[3] - p[2]);
}

// Nothing without an area.
std::optional<ClosedCurve> closedCurve(std::span<const Segment> contour) {
    std::vector<Segment> sides;
    std::copy_if(contour.begin(), contour.end(), std::back_inserter(sides),
                 [](const Segment& side) { return controlPolygonLength(side) > 0; });
    if (sides.empty() || isFlat(sides)) return std::nullopt;

    // A lens or a loop gets the three nodes that a closed curve needs.
    while (sides.size() < 3) {
        const auto longest =
            std::max_element(sides.begin(), sides.end(), [](const auto& a, const auto& b) {
                return controlPolygonLength(a) < controlPolygonLength(b);
            });
        const Segment whole = *longest;
        *longest = whole.part(0.5, 1);
        sides.insert(longest, whole.part(0, 0.5));
    }

    std::vector<CurveNode> nodes;
    const Segment* previous = &sides.back();
    for (const auto& side : sides) {
        nodes.push_back({.anchor = {UUID::random(), side.start()},
                         .incoming = previous->points[2] - previous->points[3],
                         .outgoing = side.points[1] - side.points[0]});
        previous = &side;
    }
    return ClosedCurve{std::move(nodes)};
}

}  // namespace

std::optional<CompoundPath> CompoundPath::fromPath(const Path& path) {
    std::vector<ClosedCurve> contours;
    forEachContour(path.elements(), true, [&](std::span<const Segment> sides, bool) {
        if (auto contour = closedCurve(sides)) contours.push_back(std::move(*contour));
    });
    CompoundPath result{.contours = std::move(contours)};
    if (!result.isValid()) return std::nullopt;
    return result;
}

}  // namespace zerafin
