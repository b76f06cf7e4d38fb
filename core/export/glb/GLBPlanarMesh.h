#pragma once

#include <cstdint>
#include <vector>

#include "platform/base/Geometry.h"
#include "platform/files/Task.h"
#include "platform/path/Path.h"

namespace zerafin {

// A filled area in triangles.
struct GLBPlanarMesh {
    std::vector<Point> points;
    std::vector<std::uint32_t> indices;  // three for every triangle, of positive area

    // The part of the outline within the clip; empty when there is none. Precision is in the
    // outline's units; text gets finer curves. All contours must be closed and have an area. Throws
    // GLBExportError, PathTooComplex and Cancelled.
    static GLBPlanarMesh triangulate(const Path& outline, const Path& clip, FillRule, bool isText,
                                     double precision, const Task&);
};

}  // namespace zerafin
