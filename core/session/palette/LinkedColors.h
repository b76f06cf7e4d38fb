#pragma once

#include "core/color/DocumentPalette.h"
#include "core/model/DrawingObject.h"

namespace zerafin {

// What is linked to a swatch takes the colour that it has in this palette. Where the swatch is gone
// the colour stays.
DrawingObjects resolvingSwatches(DrawingObjects, const DocumentPalette&);

}  // namespace zerafin
