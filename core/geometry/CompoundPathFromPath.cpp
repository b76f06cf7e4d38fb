/*
 * Turns a path into closed curves made of nodes with handles, or says why it can't. fromPath()
 * hands the cubic sides of a contour to closedCurve(), which drops sides without length, gives up
 * on flat contours, halves sides until there are three and then reads one node off the start of
 * each side. Contours without an area are left out silently; they lead to a refusal when nothing
 * else remains. The counts gathered on the way are checked before isValid() judges the whole
 * result.
 */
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

    // The cross product is the farthest distance times the distance from the line, so this allows
    // a deviation of 1e-14 of the contour's size at any scale.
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
    // A dropped side has all four points in one place, so its neighbours still meet. Kept, it
    // would add a second node at the same position.
    std::copy_if(contour.begin(), contour.end(), std::back_inserter(sides),
                 [](const Segment& side) { return controlPolygonLength(side) > 0; });
    if (sides.empty() || isFlat(sides)) return std::nullopt;

    // A lens or a loop gets the three nodes that a closed curve needs.
    while (sides.size() < 3) {
        const auto longest =
            std::max_element(sides.begin(), sides.end(), [](const auto& a, const auto& b) {
                return controlPolygonLength(a) < controlPolygonLength(b);
            });
        // A copy, because the next line overwrites the side that both halves are cut from. The
        // first half then goes in before the second, which keeps the order of travel.
        const Segment whole = *longest;
        *longest = whole.part(0.5, 1);
        sides.insert(longest, whole.part(0, 0.5));
    }

    std::vector<CurveNode> nodes;
    // The first node gets its incoming handle from the last side, which ends where the first one
    // starts.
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

std::optional<CompoundPath> CompoundPath::fromPath(const Path& path, Refusal* reason) {
    std::vector<ClosedCurve> contours;
    std::size_t vertexCount = 0;
    forEachContour(path.elements(), true, [&](std::span<const Segment> sides, bool) {
        // Collecting goes on until a count is one step past its limit, so the checks below can
        // still tell that it was exceeded.
        if (contours.size() > maximumComponents || vertexCount > maximumVertices) return;
        if (auto contour = closedCurve(sides)) {
            vertexCount += contour->nodes.size();
            contours.push_back(std::move(*contour));
        }
    });

    const auto refuse = [&](Refusal refusal) {
        // Written on refusal only; on success the caller's value stays as it was.
        if (reason) *reason = refusal;
        return std::nullopt;
    };
    if (contours.empty()) return refuse(Refusal::noArea);
    if (contours.size() > maximumComponents) return refuse(Refusal::tooManyContours);
    if (vertexCount > maximumVertices) return refuse(Refusal::tooManyVertices);
    CompoundPath result{.contours = std::move(contours)};
    if (!result.isValid()) return refuse(Refusal::outOfBounds);
    return result;
}

}  // namespace zerafin
