#pragma once

#include <utility>
#include <vector>

#include "platform/path/region/Contour.h"

namespace zerafin::region {

// The square that one operation works in: its shapes moved and scaled, by a power of two, into the
// unit square, so that every tolerance is a constant and neither far places nor huge sizes cost
// precision.
struct Frame {
    Point origin;
    double scale = 1;
    double tolerance = 0;   // two points this near are one
    Point direction{1, 0};  // that the shapes' boxes stand along

    explicit Frame(std::span<const Contour>);
    bool isUsable() const {
        return tolerance > 0;
    }  // not when there is no extent, or an absurd one

    Box boxAround(std::span<const Point> points) const {
        return boxAlong(direction, points, tolerance);
    }
    Point toFrame(Point p) const { return {(p.x - origin.x) * scale, (p.y - origin.y) * scale}; }
    Point toPath(Point p) const { return {p.x / scale + origin.x, p.y / scale + origin.y}; }
};

struct Vertex {
    Point point;     // in the frame
    Point original;  // the same in the path's coordinates, to the last bit where a source says so
};

// The points where curves begin, end and meet. Points within the tolerance are one vertex.
class VertexGrid {
  public:
    explicit VertexGrid(const Frame&);

    int add(Point inFrame) { return add(inFrame, frame.toPath(inFrame)); }
    int add(Point inFrame, Point original);
    // Where two lines cross, each given by vertices on it or (-1, -1) when it is no line. A line
    // along an axis passes on its coordinate, to the last bit.
    int addCrossing(Point inFrame, std::pair<int, int> line1, std::pair<int, int> line2);

    int size() const { return int(vertices.size()); }
    const Vertex& operator[](int index) const { return vertices[index]; }
    Point point(int index) const { return vertices[index].point; }

  private:
    std::size_t bucket(double column, double row) const;
    void grow();

    Frame frame;
    std::vector<Vertex> vertices;
    std::vector<int> nextInBucket;
    std::vector<int> buckets;
};

}  // namespace zerafin::region
