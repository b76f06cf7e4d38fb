#pragma once

#include "core/model/stroke/StrokePart.h"
#include "core/model/stroke/StrokeStyle.h"

// The stroke along closed outlines, on the side that its alignment tells. Worked out anew each
// time. Throws PathTooComplex.
namespace zerafin {

// What it covers, filled by the even-odd rule.
Path shapeStroke(const Path& shape, const StrokeStyle&);

// The same along an upright rectangle without dashes, which takes no time.
Path rectangleStroke(const Rect&, const StrokeStyle&);

// What its pen passes over, cut off at the outlines where it lies on one side. Found far sooner,
// and enough to paint and to measure it.
StrokePart shapeStrokePieces(const Path& shape, const StrokeStyle&);

Path dashedIfSet(const Path&, const StrokeStyle&);

}  // namespace zerafin
