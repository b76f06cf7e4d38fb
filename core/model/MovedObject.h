#pragma once

#include "core/geometry/Coordinates.h"
#include "core/model/DrawingObject.h"

namespace zerafin {

// Moved without a loss: whole offsets go into the geometry, others into the transform until they
// add up to a whole one.
inline DrawingObject moved(const DrawingObject& object, Point offset) {
    if (isWhole(offset)) return object.translated(offset.x, offset.y);
    DrawingObject result = object;
    result.transform.tx += offset.x;
    result.transform.ty += offset.y;
    const Point place{result.transform.tx, result.transform.ty};
    if (result.transform.isTranslation() && isWhole(place)) {
        result.geometry = result.geometry.translated(place.x, place.y);
        result.transform = {};
    }
    return result;
}

}  // namespace zerafin
