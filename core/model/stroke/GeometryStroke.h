#pragma once

#include <optional>
#include <vector>

#include "core/model/DrawingGeometry.h"
#include "core/model/stroke/StrokePart.h"
#include "core/model/stroke/StrokeStyle.h"

// The stroke of a geometry of any kind, put together from those of its closed outlines, its open
// ones and its lines.
namespace zerafin {

// What it covers, filled by the even-odd rule. This may take long and is remembered. Texts have
// LetterStrokes instead. Throws PathTooComplex.
Path strokeOutline(const DrawingGeometry&, const StrokeStyle&);

// The same if it needs no more working out.
std::optional<Path> knownStrokeOutline(const DrawingGeometry&, const StrokeStyle&);

// Known long before the outline is, and however tangled that would be: enough to paint it. Throws
// PathTooComplex for more than a million pieces.
std::vector<StrokePart> strokePieces(const DrawingGeometry&, const StrokeStyle&);

}  // namespace zerafin
