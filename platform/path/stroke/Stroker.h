#pragma once

#include <initializer_list>
#include <optional>
#include <span>
#include <vector>

#include "platform/path/region/Interior.h"
#include "platform/path/stroke/Ribbon.h"

namespace zerafin {

// Covers what a pen passes over with closed pieces, all running anticlockwise: together, under the
// non-zero rule, they are the stroke.
class Stroker {
  public:
    explicit Stroker(const StrokeOptions&);

    void add(std::span<const Segment> contour, bool isClosed);

    std::vector<std::vector<Segment>> pieces;

  private:
    bool isSpeck(const Segment&) const;
    void addDot(Point, Point direction);
    void addLine(Point from, Point to);
    void addCurve(const Segment&, Point startTangent, Point endTangent, int depth);
    void addTightCurve(const Segment&, const Segment& outer, const Segment& inner);
    void addBand(const Segment& left, const Segment& right, Point startDirection,
                 Point endDirection);
    void finishRibbon();
    void addCorner(const Segment& before, const Segment& after);
    void addWedge(Point, const Corner&);
    void addCap(Point, Point outward);
    void addPie(Point center, Point from, double angle);
    void addPolygon(std::initializer_list<Point>);
    void addPiece(std::vector<Segment>);
    std::optional<Corner> cornerAt(Point, Point before, Point after, LineJoin) const;
    void cutMiter(Point, Corner&);
    std::optional<double> tightnessChange(const Segment&) const;

    StrokeOptions options;
    double radius;
    double tolerance = 0;  // of curved edges
    int partCount = 0;     // of curves that were cut to be offset
    Ribbon ribbon;
    std::optional<region::Interior> shape;  // whose side options.visibleSide is
};

}  // namespace zerafin
