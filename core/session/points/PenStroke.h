#pragma once

#include <cstddef>
#include <optional>
#include <vector>

#include "core/geometry/CompoundPath.h"

namespace zerafin {

// Which of the points the line through them needs to stay within a distance of all.
std::vector<std::size_t> simplifiedPoints(const std::vector<Point>&, double tolerance);

// A smooth path along drawn points. Where these are dense enough, it is nowhere further from their
// line than 5/3 of the tolerance. Nothing when there are too few.
std::optional<CompoundPath> penGeometry(const std::vector<Point>& samples, bool closed,
                                        double tolerance);

// The points that the pen has passed, as many as the path needs. Distances are in the units that
// the user sees, `zoom` of them in one of the document.
class PenStroke {
  public:
    PenStroke(Point start, double zoom) : samples{start}, zoom(zoom) {}

    void moveTo(Point);
    bool isClick() const;  // it has never left its start
    // Closed when the pen has come back to its start.
    std::optional<CompoundPath> path() const;

  private:
    bool hasLeftStart(double distance) const;

    std::vector<Point> samples;
    Point end = samples.front();
    const double zoom;
};

}  // namespace zerafin
