#pragma once

#include <cstdint>

// Splitting polygons into triangles, as plain C functions.
extern "C" {

// Owns its buffers until zm_mesh_free.
struct zm_mesh {
    double* vertices;        // x and y in turn
    std::uint32_t* indices;  // three for every triangle, each anticlockwise (x to the right, y up)
    std::uint32_t vertex_count;
    std::uint32_t index_count;
};

enum zm_result {
    zm_success = 0,
    zm_invalid_input = 1,  // a coordinate that is not finite, or contour ends that don't fit
    zm_limit = 2,          // an argument out of range, too much work, or no memory
    zm_cancelled = 3,
};

// Triangulates closed contours as one polygon under the even-odd rule. `coordinates` holds x and y
// of `point_count` points; `contour_ends` the number of points up to the end of every contour, each
// of at least three. Vertices are added where edges cross. `is_cancelled` may be null; otherwise it
// is asked now and then and ends the work by an answer other than 0. `mesh` is cleared first and
// stays so unless all went well.
int zm_triangulate(const double* coordinates, std::uint32_t point_count,
                   const std::uint32_t* contour_ends, std::uint32_t contour_count,
                   std::uint32_t maximum_vertex_count, int (*is_cancelled)(void), zm_mesh* mesh);

void zm_mesh_free(zm_mesh* mesh);
}
