#pragma once

#include "core/geometry/Coordinates.h"
#include "core/model/DrawingObject.h"

namespace zerafin {

// Moved without a loss: whole offsets go into the geometry, others into the transform.
inline DrawingObject moved(const DrawingObject& object, Point offset) {
    if (isWhole(offset)) return object.translated(offset.x, offset.y);
    DrawingObject result = object;
    result.transform.tx += offset.x;
    result.transform.ty += offset.y;
    return result;
}

}  // namespace zerafin
