/*
 * Sorts the targets once by x and once by y, and finds places in these orders. sortedBy() counts
 * the targets into buckets of equal width, then sorts inside each bucket; as the buckets follow
 * one another, the whole list is sorted. A search computes its bucket directly and bisects only
 * there.
 */
#include "core/snapping/AlignmentIndex.h"

#include <algorithm>
#include <limits>
#include <tuple>
#include <utility>

namespace zerafin {

namespace {

constexpr std::size_t usualBucketSize = 4;

}  // namespace

// Members are initialized as declared, so the targets must stay declared before the two orders,
// which read them.
AlignmentIndex::AlignmentIndex(std::vector<AlignmentPoint> given)
    : targets(std::move(given)), byX(sortedBy(&Point::x)), byY(sortedBy(&Point::y)) {}

AlignmentIndex::Order AlignmentIndex::sortedBy(double Point::*coordinate) const {
    Order order{coordinate};
    if (targets.empty()) return order;
    const auto position = [&](std::uint32_t i) { return targets[i].point.*coordinate; };
    double end = order.start = position(0);
    for (const auto& target : targets) {
        order.start = std::min(order.start, target.point.*coordinate);
        end = std::max(end, target.point.*coordinate);
    }
    order.bucketEnds.resize(targets.size() / usualBucketSize + 1);
    // Ten targets from 0 to 30 get 10 / 4 + 1 = 3 buckets, 0.1 per point. If all positions are
    // equal, the factor stays 0 and everything lands in the first bucket.
    if (end > order.start) order.bucketsPerPoint = order.bucketEnds.size() / (end - order.start);

    for (std::uint32_t i = 0; i < targets.size(); ++i)
        ++order.bucketEnds[order.bucket(position(i))];
    std::uint32_t sum = 0;
    // Turns counts into ends: 3, 5, 2 become 3, 8, 10.
    for (auto& bucketEnd : order.bucketEnds) bucketEnd = sum += bucketEnd;
    order.sorted.resize(targets.size());
    // Each place counts down from its bucket's end, so that it finally marks the bucket's
    // beginning for the sort below.
    auto places = order.bucketEnds;
    for (std::uint32_t i = 0; i < targets.size(); ++i)
        order.sorted[--places[order.bucket(position(i))]] = i;

    const auto criteria = [&](std::uint32_t i) {
        const Point& point = targets[i].point;
        const double across = coordinate == &Point::x ? point.y : point.x;
        return std::tuple(position(i), targets[i].kind, across, i);
    };
    for (std::size_t i = 0; i < order.bucketEnds.size(); ++i)
        std::sort(order.sorted.begin() + places[i], order.sorted.begin() + order.bucketEnds[i],
                  [&](std::uint32_t a, std::uint32_t b) { return criteria(a) < criteria(b); });
    return order;
}

std::size_t AlignmentIndex::Order::bucket(double position) const {
    const double number = (position - start) * bucketsPerPoint;
    // Limited before the conversion to an integer. NaN and positions before the start go to the
    // first bucket.
    return number > 0 ? std::min<double>(number, bucketEnds.size() - 1) : 0;
}

std::size_t AlignmentIndex::firstFrom(SnapAxes axis, double position) const {
    const Order& order = this->order(axis);
    if (order.sorted.empty()) return 0;
    const std::size_t bucket = order.bucket(position);
    const auto begin = order.sorted.begin();
    return std::partition_point(
               begin + (bucket > 0 ? order.bucketEnds[bucket - 1] : 0),
               begin + order.bucketEnds[bucket],
               [&](std::uint32_t i) { return targets[i].point.*order.coordinate < position; }) -
           begin;
}

double AlignmentIndex::position(SnapAxes axis, std::size_t place) const {
    const Order& order = this->order(axis);
    return place < order.sorted.size() ? targets[order.sorted[place]].point.*order.coordinate
                                       : std::numeric_limits<double>::infinity();
}

std::span<const std::uint32_t> AlignmentIndex::line(SnapAxes axis, std::size_t place) const {
    const Order& order = this->order(axis);
    const double position = this->position(axis, place);
    const auto begin = order.sorted.begin();
    // Equal positions share a bucket, so a line never runs past its end.
    const auto end = std::partition_point(
        begin + place, begin + order.bucketEnds[order.bucket(position)],
        [&](std::uint32_t i) { return targets[i].point.*order.coordinate == position; });
    return {begin + firstFrom(axis, position), end};
}

}  // namespace zerafin
