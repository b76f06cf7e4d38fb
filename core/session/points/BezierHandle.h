#pragma once

#include "platform/base/Geometry.h"
#include "platform/base/UUID.h"

namespace zerafin {

// The end of a curve's handle, in document coordinates.
struct BezierHandle {
    UUID vertexID;
    bool incoming = false;
    Point anchor, position;

    bool operator==(const BezierHandle&) const = default;
};

}  // namespace zerafin
