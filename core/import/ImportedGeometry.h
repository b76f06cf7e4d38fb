#pragma once

#include "core/model/DrawingObject.h"
#include "platform/path/Path.h"

// What paths, shadings and text of a page have in common when they become objects.
namespace zerafin {

// Coordinates that are whole up to the noise of the page's transforms become whole.
Path snappedToWholeNumbers(const Path&);

// A filled object without a stroke, not yet on any layer.
DrawingObject importedObject(DrawingGeometry, Paint fill, ArtworkBlendMode);

// As PDF numbers them, 0 to 2.
LineCap lineCap(int);
LineJoin lineJoin(int);

// "color-burn" as "Color Burn".
std::string displayWords(ArtworkBlendMode);

}  // namespace zerafin
