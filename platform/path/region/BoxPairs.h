#pragma once

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>
#include <vector>

#include "platform/base/Geometry.h"

namespace zerafin::region {

struct Box {
    double left, low, right, high;

    static Box of(const Rect& rect) { return {rect.minX(), rect.minY(), rect.maxX(), rect.maxY()}; }
    bool overlaps(const Box& other) const {  // or touches
        return left <= other.right && other.left <= right && low <= other.high && other.low <= high;
    }
    bool contains(const Box& other) const {
        return left <= other.left && other.right <= right && low <= other.low && other.high <= high;
    }
    Box united(const Box& other) const {
        return {std::min(left, other.left), std::min(low, other.low), std::max(right, other.right),
                std::max(high, other.high)};
    }
};

// The way that most of a drawing's length runs, or (1, 0) when it runs all ways. Boxes that stand
// along it keep slanting hatches apart, where every upright box overlaps every other one.
class MainDirection {
  public:
    void add(Point step) {
        const double size = std::hypot(step.x, step.y);
        if (!(size > 0)) return;
        total += size;
        // Of twice the angle, so that both ways along a line count alike.
        cosine += (step.x * step.x - step.y * step.y) / size;
        sine += 2 * step.x * step.y / size;
    }
    Point get() const {
        if (!(std::hypot(cosine, sine) > 0.8 * total)) return {1, 0};
        const double angle = std::atan2(sine, cosine) / 2;
        return {std::cos(angle), std::sin(angle)};
    }

  private:
    double total = 0, cosine = 0, sine = 0;
};

// The box around some points that stands along a direction.
inline Box boxAlong(Point direction, std::span<const Point> points, double margin = 0) {
    Box box{INFINITY, INFINITY, -INFINITY, -INFINITY};
    for (const Point& p : points) {
        const double x = dot(direction, p), y = cross(direction, p);
        box = box.united({x, y, x, y});
    }
    return {box.left - margin, box.low - margin, box.right + margin, box.high + margin};
}

// Calls visit(i, j) once for every two boxes that overlap or touch.
template <class Visitor>
void forEachOverlap(const std::vector<Box>& boxes, Visitor&& visit) {
    const int count = int(boxes.size());
    if (count <= 64) {
        for (int i = 0; i < count; i++)
            for (int j = i + 1; j < count; j++)
                if (boxes[i].overlaps(boxes[j])) visit(i, j);
        return;
    }

    // Horizontal strips, and in each a sweep from left to right. A pair that shares several strips
    // is reported in the lowest one. (A single sweep would be quadratic on a dashed vertical side.)
    double low = boxes[0].low, high = boxes[0].high, heights = 0;
    for (const Box& box : boxes) {
        low = std::min(low, box.low);
        high = std::max(high, box.high);
        heights += box.high - box.low;
    }
    // No more strips than keep the boxes in three of them each.
    const double most = heights > 0 ? 3 * count * (high - low) / heights : 1;
    const int stripCount = int(std::clamp(std::min(most, count / 32.0), 1.0, 4096.0));
    const double stripsPerUnit = high > low ? stripCount / (high - low) : 0;
    const auto stripAt = [&](double y) {
        return std::clamp(int((y - low) * stripsPerUnit), 0, stripCount - 1);
    };

    std::vector<int> order(count);
    std::iota(order.begin(), order.end(), 0);
    std::sort(order.begin(), order.end(),
              [&](int a, int b) { return boxes[a].left < boxes[b].left; });

    std::vector<int> stripStart(stripCount + 1);
    for (const Box& box : boxes)
        for (int s = stripAt(box.low), last = stripAt(box.high); s <= last; s++)
            stripStart[s + 1]++;
    std::partial_sum(stripStart.begin(), stripStart.end(), stripStart.begin());
    std::vector<int> members(stripStart.back()), filled(stripStart.begin(), stripStart.end() - 1);
    for (const int i : order)
        for (int s = stripAt(boxes[i].low), last = stripAt(boxes[i].high); s <= last; s++)
            members[filled[s]++] = i;

    std::vector<int> active;
    for (int s = 0; s < stripCount; s++) {
        active.clear();
        for (int m = stripStart[s]; m < stripStart[s + 1]; m++) {
            const int i = members[m];
            const Box& box = boxes[i];
            std::size_t kept = 0;
            for (const int j : active) {
                const Box& other = boxes[j];
                if (other.right < box.left) continue;
                active[kept++] = j;
                if (other.low <= box.high && box.low <= other.high &&
                    stripAt(std::max(box.low, other.low)) == s)
                    visit(j, i);
            }
            active.resize(kept);
            active.push_back(i);
        }
    }
}

// Boxes that are connected by overlaps lie in one group.
inline std::vector<std::vector<std::size_t>> overlappingGroups(const std::vector<Box>& boxes) {
    std::vector<std::size_t> leader(boxes.size());
    std::iota(leader.begin(), leader.end(), 0);
    const auto find = [&](std::size_t i) {
        while (leader[i] != i) i = leader[i] = leader[leader[i]];
        return i;
    };
    forEachOverlap(boxes, [&](std::size_t i, std::size_t j) {
        const auto [first, second] = std::minmax({find(i), find(j)});
        leader[second] = first;
    });
    std::vector<std::vector<std::size_t>> groups(boxes.size());
    for (std::size_t i = 0; i < boxes.size(); ++i) groups[find(i)].push_back(i);
    std::erase_if(groups, [](const auto& group) { return group.empty(); });
    return groups;
}

}  // namespace zerafin::region
