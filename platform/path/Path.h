#pragma once

#include <memory>
#include <optional>
#include <span>
#include <stdexcept>
#include <vector>

#include "platform/base/Geometry.h"

namespace zerafin {

namespace region {
enum class Operation;
}

enum class FillRule { nonZero, evenOdd };
enum class LineCap { butt, round, square };
enum class LineJoin { miter, round, bevel };

struct PathElement {
    enum Kind : unsigned char { move, line, quadratic, cubic, close };

    Kind kind;
    Point points[3];  // control points first, the end point last; unused ones are (0, 0)

    int pointCount() const {
        return kind == close ? 0 : kind == quadratic ? 2 : kind == cubic ? 3 : 1;
    }
    Point end() const { return points[kind == quadratic ? 1 : kind == cubic ? 2 : 0]; }
    bool operator==(const PathElement&) const = default;
};

struct PathContour {
    std::span<const PathElement> elements;  // of the path itself
    Rect box;                               // around control points; not finite unless all are
};

struct StrokeOptions;
struct PlacedPath;

// What would take unreasonable time or memory: a region operation on shapes too entangled, a stroke
// of too many pieces.
class PathTooComplex : public std::runtime_error {
  public:
    PathTooComplex() : std::runtime_error("The path is too complex.") {}
};

// What region operations may still do, in steps of some 5 nanoseconds: what it takes to compare two
// boxes. Given to several operations, it bounds them all together.
class PathBudget {
  public:
    explicit PathBudget(long steps) : left(steps) {}

    void spend(long steps) {
        if ((left -= steps) < 0) throw PathTooComplex();
    }

  private:
    long left;
};

// An immutable outline of straight and curved segments, shared by its copies. Every contour begins
// with a move, also one that follows a close.
//
// Region operations keep curves: cubics come back as cubics, cut where they had to be cut, and
// straight edges as single lines. Their results are closed contours that fill alike under either
// rule, and have no elements at all when no area is left. Open contours count as closed.
// Coordinates that are not finite, or beyond 1e100, make the result empty. The operations throw
// PathTooComplex at the end of their budget; without one, each has a second or so, and more for
// many segments.
class Path {
  public:
    Path() = default;
    explicit Path(std::vector<PathElement>);  // as if given to a PathBuilder one by one
    static Path rectangle(const Rect&);       // from (minX, minY) by way of (maxX, minY)
    static Path ellipse(const Rect&);         // four cubics from (maxX, midY) towards (midX, maxY)

    bool isEmpty() const { return elements().empty(); }
    std::span<const PathElement> elements() const;

    Rect boundingBox() const;  // of the curve itself, not its control points; null when empty
    Rect controlPointBox() const;
    // In their order, kept with the path.
    std::span<const PathContour> contours() const;
    bool contains(Point, FillRule) const;  // open contours are closed by a straight line
    double controlPolygonLength() const;   // no less than the path's own, and quickly found
    double distance(Point) const;  // to the nearest point of the outline, infinite when empty

    // Nothing when a coordinate would not be finite.
    std::optional<Path> transformed(const AffineTransform&) const;

    // Every contour the other way round; closed ones begin where they did.
    Path reversed() const;

    Path normalized(FillRule, PathBudget* = nullptr) const;
    Path united(const Path&, FillRule, PathBudget* = nullptr) const;
    Path intersection(const Path&, FillRule, PathBudget* = nullptr) const;
    Path subtracting(const Path&, FillRule, PathBudget* = nullptr) const;
    bool intersects(const Path&, FillRule, PathBudget* = nullptr) const;  // share any area
    // The separate regions of a normalised path, each with its holes.
    std::vector<Path> components() const;

    // On and off lengths in turn, starting `phase` into them; an odd list counts twice. Throws
    // PathTooComplex for more than 200,000 dashes.
    Path dashed(double phase, std::span<const double> lengths) const;
    // The area that a pen covers, normalised.
    Path stroked(const StrokeOptions&, PathBudget* = nullptr) const;
    // The same in pieces that may overlap, far sooner: enough to paint it, under the non-zero rule.
    // Throws PathTooComplex for more than a million pieces.
    Path strokePieces(const StrokeOptions&) const;

    bool sharesStorage(const Path& other) const { return storage == other.storage; }
    bool operator==(const Path&) const;

  private:
    friend Path united(std::span<const PlacedPath>);
    struct Storage;
    static Path fromOutline(std::vector<PathElement>);  // of a region operation
    Path combined(const Path& other, region::Operation, FillRule, PathBudget*) const;

    std::shared_ptr<const Storage> storage;
};

// What lies inside of a shape's outline, or outside, under the even-odd rule.
struct ShapeSide {
    Path shape;
    bool isInside;
};

struct StrokeOptions {
    double width = 1;
    LineCap cap = LineCap::butt;
    LineJoin join = LineJoin::miter;
    double miterLimit = 10;
    // For a stroke along a shape that will be cut off at its outline: the side that stays. Miters
    // grow on that one only; those of the other side could reach through the shape and out again.
    std::optional<ShapeSide> visibleSide = std::nullopt;
};

// Collects elements. Lines and curves without a start are ignored; after a close, drawing goes on
// from the closed contour's start, with a move of its own.
class PathBuilder {
  public:
    void move(Point);
    void line(Point);
    void quadratic(Point control, Point end);
    void cubic(Point control1, Point control2, Point end);
    void close();
    void rectangle(const Rect&);
    void append(const PathElement&);
    void append(const Path&, const AffineTransform& = {});

    bool isEmpty() const { return elements.empty(); }
    std::optional<Point> currentPoint() const;
    Path build();  // and starts afresh

  private:
    bool hasOpenContour();  // opens one at the current point when there is any

    std::vector<PathElement> elements;
    std::size_t contourStart = 0;  // index of the last move
};

}  // namespace zerafin
