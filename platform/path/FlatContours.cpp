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
    const Point start = farthestFrom(points.front()), end = farthestFrom(start);
    const Point along = end - start;
    const double limit = tolerance * dot(along, along);
    const auto isOnLine = [&](Point p) { return std::abs(cross(along, p - start)) <= limit; };
    if (start == end || !std::ranges::all_of(points, isOnLine)) return std::nullopt;
    return std::pair(start, end);
}

}  // namespace

Path flatContours(const Path& path) {
    PathBuilder lines;
    std::vector<Point> contour;
    const auto finish = [&] {
        const auto line = contour.empty() ? std::nullopt : commonLine(contour);
        if (line) lines.move(line->first), lines.line(line->second);
        contour.clear();
    };
    for (const PathElement& element : path.elements()) {
        if (element.kind == PathElement::move) finish();
        contour.insert(contour.end(), element.points, element.points + element.pointCount());
    }
    finish();
    return lines.build();
}

Path withoutPoints(const Path& path) {
    std::vector<PathElement> kept;
    for (auto rest = path.elements(); !rest.empty();) {
        const auto contour = firstContour(rest);
        rest = rest.subspan(contour.size());
        const Point start = contour[0].points[0];
        const auto leaves = [&](const PathElement& element) {
            return std::any_of(element.points, element.points + element.pointCount(),
                               [&](Point p) { return p != start; });
        };
        if (std::ranges::any_of(contour, leaves))
            kept.insert(kept.end(), contour.begin(), contour.end());
    }
    return Path(std::move(kept));
}

}  // namespace zerafin
