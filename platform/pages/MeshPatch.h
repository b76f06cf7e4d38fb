#pragma once

#include <array>
#include <functional>

#include "platform/draw/Coverage.h"

namespace zerafin {

// A place in pixels, and where it is in its part of a mesh: from (0, 0) to (1, 1).
struct MeshCorner {
    Point place, share;
};

// The area between four curves, bent by the control points within.
struct MeshPatch {
    // points[i][k] belongs to the share (i / 3, k / 3).
    std::array<std::array<Point, 4>, 4> points;

    // Cuts what is in view into triangles small enough to be even, in the order in which they hide
    // each other. Patches whose edges have the same points meet without gaps.
    using Paint = std::function<void(const MeshCorner&, const MeshCorner&, const MeshCorner&)>;
    void cut(const PixelBox& view, const Paint&) const;
};

}  // namespace zerafin
