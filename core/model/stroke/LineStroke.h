#pragma once

#include "core/geometry/LineGeometry.h"
#include "core/model/stroke/StrokeStyle.h"

// The stroke of a straight line is a body as thick as the line. It may lie beside the line's
// points.
namespace zerafin {

// What the body covers, whichever end comes first.
Path lineBody(const LineGeometry&, const StrokeStyle&);

// Along the middle of the body, from its left end, or the upper one; that's where dashes begin.
Path lineMiddle(const LineGeometry&, const StrokeStyle&);

// From the line's points to the middle of the body.
Point bodyOffset(const LineGeometry&, const StrokeStyle&);

}  // namespace zerafin
