#pragma once

#include <optional>

#include "platform/path/Segment.h"

namespace zerafin {

// The directions in which a segment leaves its start and reaches its end.
Point startTangent(const Segment&);
Point endTangent(const Segment&);

// How much the direction turns to the left for each unit of way.
double curvature(const Segment&, double t);

// One cubic that runs beside a curve, `distance` to its left; nothing when none comes nearer than
// the tolerance. The tangents are those at the curve's ends.
std::optional<Segment> offsetCurve(const Segment&, double distance, Point startTangent,
                                   Point endTangent, double tolerance);

}  // namespace zerafin
