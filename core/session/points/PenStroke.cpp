#include "core/session/points/PenStroke.h"

#include <algorithm>
#include <utility>

#include "platform/path/Segment.h"

namespace zerafin {

std::vector<Point> simplifiedPoints(const std::vector<Point>& points, double tolerance) {
    if (points.size() < 3) return points;
    std::vector<bool> isKept(points.size());
    isKept.front() = isKept.back() = true;
    std::vector<std::pair<std::size_t, std::size_t>> ranges{{0, points.size() - 1}};
    while (!ranges.empty()) {
        const auto [first, last] = ranges.back();
        ranges.pop_back();
        const Segment chord = Segment::line(points[first], points[last]);
        double greatest = tolerance;
        std::size_t farthest = first;
        for (std::size_t i = first + 1; i < last; ++i) {
            const double distance = chord.distance(points[i]);
            if (distance > greatest) greatest = distance, farthest = i;
        }
        if (farthest == first) continue;
        isKept[farthest] = true;
        ranges.emplace_back(first, farthest);
        ranges.emplace_back(farthest, last);
    }
    std::vector<Point> kept;
    for (std::size_t i = 0; i < points.size(); ++i)
        if (isKept[i]) kept.push_back(points[i]);
    return kept;
}

std::optional<CompoundPath> penGeometry(const std::vector<Point>& samples, bool closed,
                                        double tolerance) {
    auto points = simplifiedPoints(samples, tolerance);
    if (closed && points.size() > 2 && length(points.back() - points.front()) <= 4 * tolerance)
        points.pop_back();  // it has come back to the start
    const std::size_t count = points.size();
    if (count < (closed ? 3 : 2)) return std::nullopt;

    std::vector<CurveNode> nodes;
    for (std::size_t i = 0; i < count; ++i) {
        const Point previous = points[i > 0 ? i - 1 : closed ? count - 1 : 0];
        const Point next = points[i + 1 < count ? i + 1 : closed ? 0 : i];
        const Point tangent = (next - previous) * (1 / 6.0);
        nodes.push_back({{UUID::random(), points[i]}, -tangent, tangent, true});
    }
    CompoundPath path;
    if (closed) {
        path.contours = {{std::move(nodes)}};
    } else {
        nodes.front().incoming = nodes.back().outgoing = {};
        path.openContours = {{std::move(nodes)}};
    }
    if (!path.isValid()) return std::nullopt;
    return path;
}

void PenStroke::moveTo(Point point) {
    constexpr std::size_t maximumSamples = 1024;
    end = point;
    if (length(point - samples.back()) < 1 / zoom) return;
    if (samples.size() >= maximumSamples) {
        std::size_t i = 0;
        std::erase_if(samples, [&](Point) { return i++ % 2 == 1; });
    }
    samples.push_back(point);
}

bool PenStroke::hasLeftStart(double distance) const {
    return std::ranges::any_of(
        samples, [&](Point p) { return length(p - samples.front()) > distance / zoom; });
}

bool PenStroke::isClick() const {
    return std::ranges::all_of(samples,
                               [&](Point p) { return length(p - samples.front()) < 3 / zoom; });
}

std::optional<CompoundPath> PenStroke::path() const {
    const bool closed =
        samples.size() >= 4 && length(end - samples.front()) <= 6 / zoom && hasLeftStart(12);
    return penGeometry(samples, closed, 1.5 / zoom);
}

}  // namespace zerafin
