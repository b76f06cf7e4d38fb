#pragma once

#include "core/model/stroke/StrokeStyle.h"
#include "core/text/NativeText.h"
#include "platform/path/PlacedPath.h"

namespace zerafin {

// The stroke of a text, letter by letter: they may overlap, so it is filled by the non-zero rule.
// After an edit, only what changed is worked out. Throws PathTooComplex.
std::vector<PlacedPath> letterStrokes(const NativeText&, const StrokeStyle&);

}  // namespace zerafin
