/*
 * Finds the ranges around a number, and with them the sides of a loop that matter for a point's
 * winding, without a look at all of them. Ranges are entered in each row they reach into, and a
 * question reads one row.
 */
#include "platform/path/region/LoopRows.h"

#include <numeric>

namespace zerafin::region {

RangeRows::RangeRows(std::span<const Range> ranges) {
    if (ranges.empty()) return;
    double high = ranges[0].second, sum = 0;
    low = ranges[0].first;
    for (const auto& [from, to] : ranges) {
        low = std::min(low, from);
        high = std::max(high, to);
        sum += to - from;
    }
    // No more rows than keep the ranges in three of them each.
    const double count = double(ranges.size()), extent = high - low;
    // 80 ranges of length 10 over an extent of 1000 allow 300 rows, so 80 / 8 = 10 are made. At
    // length 400 only 7.5 are allowed, and 7 are made.
    const double most = sum > 0 ? 3 * count * extent / sum : 1;
    const auto rowCount = std::size_t(std::clamp(count / 8, 1.0, std::max(most, 1.0)));
    rowsPerUnit = extent > 0 ? double(rowCount) / extent : 0;
    starts.assign(rowCount + 1, 0);

    const auto forEachRow = [&](const Range& range, auto visit) {
        for (std::size_t row = rowAt(range.first), last = rowAt(range.second); row <= last; row++)
            visit(row);
    };
    // Counts go one place further on, so that the sums turn them into the start of each row.
    // `filled` then moves through the rows as they are written, while `starts` stays.
    for (const Range& range : ranges)
        forEachRow(range, [&](std::size_t row) { starts[row + 1]++; });
    std::partial_sum(starts.begin(), starts.end(), starts.begin());
    members.resize(starts.back());
    std::vector<int> filled = starts;
    for (std::size_t i = 0; i < ranges.size(); i++)
        forEachRow(ranges[i], [&](std::size_t row) { members[filled[row]++] = int(i); });
}

std::size_t RangeRows::rowAt(double number) const {
    // Numbers outside the extent fall into the first or last row, so callers still have to test
    // what they get. Without ranges there is one empty row.
    return std::size_t(std::clamp((number - low) * rowsPerUnit, 0.0, double(starts.size()) - 2));
}

namespace {

std::vector<RangeRows::Range> heights(std::span<const Segment> sides) {
    std::vector<RangeRows::Range> result;
    result.reserve(sides.size());
    for (const Segment& side : sides) {
        const Rect box = side.controlPointBox();
        result.emplace_back(box.minY(), box.maxY());
    }
    return result;
}

}  // namespace

LoopRows::LoopRows(const Contour& loop) : sides(loop.segments), rows(heights(sides)) {}

int LoopRows::windingAround(Point p) const {
    int winding = 0;
    for (const int i : rows.near(p.y)) winding += sides[i].windingAround(p);
    return winding;
}

}  // namespace zerafin::region
