/*
 * Maps shapes into a frame about one unit wide and gives points there an index, the same one for
 * points that fall within the tolerance. Vertices are hashed by square cells two tolerances wide,
 * and a bucket is a chain through nextInBucket that ends at -1. A lookup thus visits four buckets
 * instead of all vertices. The frame must be usable before points are added, since cell numbers
 * come from dividing by its tolerance. Indices follow the order of insertion and survive growth.
 */
#include "platform/path/region/VertexGrid.h"

#include <cstdint>

namespace zerafin::region {

Frame::Frame(std::span<const Contour> contours) : direction(mainDirection(contours)) {
    Rect box = Rect::null();
    for (const Contour& contour : contours) box = box.united(contour.box);
    origin = box.origin();
    const double extent = std::max(box.extentX(), box.extentY());
    // Negated so that a NaN extent ends here too. The tolerance then stays zero, which isUsable()
    // reports.
    if (!(extent > 1e-100)) return;
    int exponent;
    std::frexp(extent, &exponent);
    // An extent of 5 is 0.625 times 2^3, so the scale is 1/8 and the scaled extent 0.625.
    scale = std::ldexp(1, -exponent);

    // The extent decides, unless the shapes lie so far out that their own coordinates are coarser.
    const double farthest = std::max(
        {std::abs(box.minX()), std::abs(box.minY()), std::abs(box.maxX()), std::abs(box.maxY())});
    tolerance = std::max(relativeTolerance, std::ldexp(farthest * scale, -49));
}

VertexGrid::VertexGrid(const Frame& frame) : frame(frame), buckets(64, -1) {}

std::size_t VertexGrid::bucket(double column, double row) const {
    const auto hash = std::uint64_t(std::int64_t(column)) * 0x9E3779B97F4A7C15u +
                      std::uint64_t(std::int64_t(row)) * 0xC2B2AE3D27D4EB4Fu;
    // The mask needs a power of two: the table starts at 64 and grows fourfold.
    return (hash ^ hash >> 32) & (buckets.size() - 1);
}

int VertexGrid::add(Point p, Point original) {
    // A vertex within the tolerance lies in this cell or in one of the three on the nearer sides.
    const double cell = 2 * frame.tolerance;
    const double x = p.x / cell, y = p.y / cell, column = std::floor(x), row = std::floor(y);
    // With a tolerance of 1 cells are 2 wide. For p.x = 2.6, x is 1.3, so the near side is column
    // 0; column 2 starts at 4, out of reach.
    const double besideX = x - column < 0.5 ? -1 : 1, besideY = y - row < 0.5 ? -1 : 1;
    const std::size_t home = bucket(column, row);
    for (const std::size_t b : {home, bucket(column + besideX, row), bucket(column, row + besideY),
                                bucket(column + besideX, row + besideY)}) {
        // Distinct cells can share a bucket, so the distance decides. The first match wins, not
        // the nearest, and keeps its own original.
        for (int i = buckets[b]; i >= 0; i = nextInBucket[i]) {
            const Point away = vertices[i].point - p;
            if (dot(away, away) <= frame.tolerance * frame.tolerance) return i;
        }
    }

    const int index = size();
    vertices.push_back({p, original});
    nextInBucket.push_back(buckets[home]);
    buckets[home] = index;
    if (vertices.size() > buckets.size()) grow();
    return index;
}

int VertexGrid::addCrossing(Point p, std::pair<int, int> line1, std::pair<int, int> line2) {
    Point original = frame.toPath(p);
    for (const auto& [from, to] : {line1, line2}) {
        if (from < 0) continue;
        for (const auto coordinate : {&Point::x, &Point::y}) {
            // Only exact equality counts: a line from (3, 0) to (3, 9) makes the crossing's x
            // exactly 3.
            if (vertices[from].original.*coordinate != vertices[to].original.*coordinate) continue;
            p.*coordinate = vertices[from].point.*coordinate;
            original.*coordinate = vertices[from].original.*coordinate;
        }
    }
    return add(p, original);
}

void VertexGrid::grow() {
    buckets.assign(buckets.size() * 4, -1);
    const double cell = 2 * frame.tolerance;
    for (int i = 0; i < size(); i++) {
        const Point p = vertices[i].point;
        const std::size_t home = bucket(std::floor(p.x / cell), std::floor(p.y / cell));
        nextInBucket[i] = buckets[home];
        buckets[home] = i;
    }
}

}  // namespace zerafin::region
