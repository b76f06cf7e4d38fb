/*
 * Picks contours out of a path by how little they cover, and returns them as a new path. Contours
 * are judged one by one from Path::contours(), whose boxes go round control points, so a curve
 * with handles off the line isn't flat even if its ends meet. flatContours replaces what it finds
 * by plain lines, while the other two copy elements unchanged.
 */
#include "platform/path/FlatContours.h"

#include <algorithm>

#include "platform/path/Segment.h"

namespace zerafin {
namespace {

// Nothing for a single point, or for points that aren't on one line.
std::optional<std::pair<Point, Point>> commonLine(std::span<const Point> points) {
    constexpr double tolerance = 1e-9;  // of the line's length
    const auto farthestFrom = [&](Point from) {
        return *std::ranges::max_element(points, {},
                                         [&](Point p) { return dot(p - from, p - from); });
    };
    // On a line, the point farthest from any other is one of the ends, so two searches find both:
    // from 3 among 3, 0, 10 and 5 the first gives 10, the second 0. Needs at least one point.
    const Point start = farthestFrom(points.front()), end = farthestFrom(start);
    const Point along = end - start;
    // The cross product is the distance from the line times its length, hence the square: on a
    // line of length 100, points may be 1e-7 off.
    const double limit = tolerance * dot(along, along);
    const auto isOnLine = [&](Point p) { return std::abs(cross(along, p - start)) <= limit; };
    if (start == end || !std::ranges::all_of(points, isOnLine)) return std::nullopt;
    return std::pair(start, end);
}

}  // namespace

Path flatContours(const Path& path) {
    PathBuilder lines;
    std::vector<Point> points;
    for (const auto& [contour, box] : path.contours()) {
        points.clear();
        for (const PathElement& element : contour)
            points.insert(points.end(), element.points, element.points + element.pointCount());
        if (const auto line = commonLine(points)) lines.move(line->first), lines.line(line->second);
    }
    return lines.build();
}

Path contoursWithoutArea(const Path& path, double leastSize) {
    std::vector<PathElement> kept;
    for (const auto& [contour, box] : path.contours()) {
        const double size = std::hypot(box.width, box.height);
        if (size < leastSize) continue;
        double doubledArea = 0;
        forEachSegment(contour, true, [&, start = contour[0].points[0]](const Segment& side) {
            doubledArea += side.doubledArea(start);
        });
        // Grows with the square of the size, as areas do: at size 100, a doubled area up to 0.001
        // goes on to the exact but slower test below.
        if (std::abs(doubledArea) > 1e-7 * size * size) continue;
        // The halves of a figure eight cancel out as well.
        const std::vector<PathElement> elements(contour.begin(), contour.end());
        if (Path(elements).normalized(FillRule::nonZero).isEmpty())
            kept.insert(kept.end(), elements.begin(), elements.end());
    }
    return Path(std::move(kept));
}

Path withoutPoints(const Path& path) {
    std::vector<PathElement> kept;
    // Only a box without width and height is a single point; one with either of them stays.
    for (const auto& [contour, box] : path.contours())
        if (box.width != 0 || box.height != 0)
            kept.insert(kept.end(), contour.begin(), contour.end());
    return Path(std::move(kept));
}

}  // namespace zerafin
