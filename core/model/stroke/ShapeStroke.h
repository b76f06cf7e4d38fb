#pragma once

#include "core/model/stroke/StrokeStyle.h"
#include "platform/path/Path.h"

namespace zerafin {

Path dashedIfSet(const Path&, const StrokeStyle&);

// Covers the stroke along closed outlines and, unless it is centred, as much on the side where it
// will be cut off.
StrokeOptions uncutPen(const Path& shape, const StrokeStyle&);

// The stroke along closed outlines, filled by the even-odd rule. Worked out anew each time. Throws
// PathTooComplex.
Path shapeStroke(const Path& shape, const StrokeStyle&);

}  // namespace zerafin
