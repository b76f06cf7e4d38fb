/*
 * Turns closed contours into a triangle mesh with the GLU tessellator, filling by the odd winding
 * rule. zm_triangulate checks the arguments, runs a Triangulation and copies its points and
 * corners into arrays that the caller releases with zm_mesh_free. A run validates the input,
 * counts the crossings of edges, tessellates and finally orients and sifts the triangles. One
 * budget of steps, also used to ask for cancellation, spans the counting and the tessellator's
 * callbacks. Failures travel as thrown zm_result values, except in the callbacks, which store them
 * until the tessellator has returned.
 */
#include "native/Triangulation.h"

#include <GL/glu.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <new>
#include <tuple>
#include <vector>

#include "platform/base/Geometry.h"
#include "platform/path/region/BoxPairs.h"

namespace {

using zerafin::cross, zerafin::Point;

constexpr std::uint32_t greatestVertexCount = 100'000;

class Triangulation {
  public:
    // 200 steps for each permitted vertex: a maximum of 1,000 vertices allows 200,000 steps.
    Triangulation(std::uint32_t maximumVertexCount, int (*isCancelled)())
        : maximumVertexCount(maximumVertexCount),
          isCancelled(isCancelled),
          stepsLeft(200L * maximumVertexCount) {}

    // The work ends by throwing one of the results, but never from within the tessellator.
    void run(const double* coordinates, std::uint32_t pointCount, const std::uint32_t* ends,
             std::uint32_t contourCount) {
        for (std::uint32_t i = 0; i < pointCount; i++) {
            const Point p{coordinates[2 * i], coordinates[2 * i + 1]};
            if (!p.isFinite()) throw zm_invalid_input;
            points.push_back(p);
        }
        // Each contour needs at least three points of its own: with ends 4 and 6 the second has
        // only two, as 6 < 4 + 3, and is refused. The sum is made in 64 bits so that a large start
        // can't wrap around.
        for (std::uint32_t i = 0, start = 0; i < contourCount; start = ends[i++])
            if (ends[i] > pointCount || ends[i] < start + 3ull) throw zm_invalid_input;
        // Points after the last contour would belong to none. Reading this element needs at least
        // one contour, which zm_triangulate ensures.
        if (ends[contourCount - 1] != pointCount) throw zm_invalid_input;

        countCrossings(ends, contourCount);
        tessellate(ends, contourCount);
        // Asked before the stored failure is looked at, so a cancellation takes precedence over
        // it.
        if (isCancelled && isCancelled()) throw zm_cancelled;
        if (failure != zm_success) throw failure;
        orientTriangles();
    }

    // The input points come first and keep their indices; crossings are appended behind them.
    std::vector<Point> points;
    std::vector<std::uint32_t> corners;

  private:
    void step() {
        if (--stepsLeft < 0) throw zm_limit;
        // Asks only every 256 steps, which keeps the callback's cost low.
        if (stepsLeft % 256 == 0 && isCancelled && isCancelled()) throw zm_cancelled;
    }

    // The tessellator can't be stopped, so what would keep it busy for too long must not get there.
    void countCrossings(const std::uint32_t* ends, std::uint32_t contourCount) {
        std::vector<std::array<Point, 2>> edges;
        zerafin::region::MainDirection direction;
        for (std::uint32_t i = 0, start = 0; i < contourCount; start = ends[i++]) {
            for (std::uint32_t k = start; k < ends[i]; k++) {
                // The last point of a contour is joined to its first one.
                const Point a = points[k], b = points[k + 1 < ends[i] ? k + 1 : start];
                edges.push_back({a, b});
                direction.add(b - a);
            }
        }
        // The direction must have taken in all edges before the first box is made, hence a second
        // loop.
        std::vector<zerafin::region::Box> boxes;
        for (const auto& edge : edges)
            boxes.push_back(zerafin::region::boxAlong(direction.get(), edge));
        std::size_t crossings = 0;
        zerafin::region::forEachOverlap(boxes, [&](int i, int j) {
            // Pairs whose boxes overlap cost a step even if the edges don't cross, which bounds
            // the work for dense input.
            step();
            const auto [a, b] = edges[i];
            const auto [c, d] = edges[j];
            // Two edges cross when the ends of each lie strictly on opposite sides of the other.
            // For (0,0)-(2,2) and (0,2)-(2,0) both products are -16, so they count; edges that
            // merely share an end give 0 and don't. The counter stands last so that it rises only
            // for real crossings, each of which may need a vertex of its own.
            if (cross(b - a, c - a) * cross(b - a, d - a) < 0 &&
                cross(d - c, a - c) * cross(d - c, b - c) < 0 &&
                points.size() + ++crossings > maximumVertexCount)
                throw zm_limit;
        });
    }

    void tessellate(const std::uint32_t* ends, std::uint32_t contourCount) {
        const std::unique_ptr<GLUtesselator, decltype(&gluDeleteTess)> tessellator(gluNewTess(),
                                                                                   gluDeleteTess);
        if (!tessellator) throw zm_limit;
        GLUtesselator* const tess = tessellator.get();
        const auto on = [&](GLenum event, auto callback) {
            gluTessCallback(tess, event, reinterpret_cast<_GLUfuncptr>(callback));
        };
        // The variants ending in DATA pass on the pointer given to gluTessBeginPolygon, through
        // which the static callbacks reach this object.
        on(GLU_TESS_VERTEX_DATA, &Triangulation::addCorner);
        on(GLU_TESS_COMBINE_DATA, &Triangulation::addCrossing);
        on(GLU_TESS_ERROR_DATA, &Triangulation::fail);
        on(GLU_TESS_EDGE_FLAG_DATA, &Triangulation::ignoreEdgeFlag);
        // A contour inside another one leaves a hole, whichever way either of them runs.
        gluTessProperty(tess, GLU_TESS_WINDING_RULE, GLU_TESS_WINDING_ODD);
        gluTessNormal(tess, 0, 0, 1);

        gluTessBeginPolygon(tess, this);
        for (std::uint32_t i = 0, k = 0; i < contourCount; i++) {
            gluTessBeginContour(tess);
            for (; k < ends[i]; k++) {
                GLdouble place[3] = {points[k].x, points[k].y, 0};
                // An index and not an address, because addCrossing can make the vector of points
                // grow and move.
                gluTessVertex(tess, place, asData(k));
            }
            gluTessEndContour(tess);
        }
        gluTessEndPolygon(tess);
    }

    // The tessellator hands back a pointer for every vertex: its index plus one.
    static void* asData(std::size_t index) { return reinterpret_cast<void*>(index + 1); }

    static void addCorner(void* vertex, void* self) {
        static_cast<Triangulation*>(self)->guarded([&](Triangulation& t) {
            t.step();
            t.corners.push_back(std::uint32_t(reinterpret_cast<std::size_t>(vertex) - 1));
        });
    }

    static void addCrossing(const GLdouble place[3], void* vertices[4], const GLfloat*,
                            void** result, void* self) {
        *result = vertices[0];
        // The result already names an existing vertex here, so the tessellator gets a valid one
        // even if the new point is refused or an earlier failure skips the action.
        static_cast<Triangulation*>(self)->guarded([&](Triangulation& t) {
            t.step();
            if (t.points.size() >= t.maximumVertexCount) throw zm_limit;
            t.points.push_back({place[0], place[1]});
            *result = asData(t.points.size() - 1);
        });
    }

    static void fail(GLenum, void* self) {
        static_cast<Triangulation*>(self)->guarded([](Triangulation&) { throw zm_limit; });
    }

    static void ignoreEdgeFlag(GLboolean, void*) {}  // being asked for, it makes plain triangles

    // No exception may cross the tessellator: the first failure is kept, and the rest passed over.
    template <class Action>
    void guarded(Action action) noexcept {
        if (failure != zm_success) return;
        try {
            action(*this);
        } catch (zm_result result) {
            failure = result;
        } catch (const std::bad_alloc&) {
            failure = zm_limit;
        }
    }

    // Leaves out what has no area, also when it has none only in meshes, which store metres (a
    // hundredth of a point's unit) in single precision.
    void orientTriangles() {
        std::size_t kept = 0;
        // Near x = 1,000,000 the stored value is about 10,000, where neighbouring floats are
        // 0.00098 apart, or 0.098 in the units of the points. A thin triangle there can have an
        // area in double precision and none once stored.
        const auto stored = [](Point p) { return Point{float(0.01 * p.x), float(0.01 * p.y)}; };
        for (std::size_t i = 0; i + 2 < corners.size(); i += 3) {
            std::uint32_t triangle[3] = {corners[i], corners[i + 1], corners[i + 2]};
            const auto area = [&](auto place) {
                const Point a = place(points[triangle[0]]);
                return cross(place(points[triangle[1]]) - a, place(points[triangle[2]]) - a);
            };
            // Swapping two corners changes the sign of the area, so all kept triangles turn the
            // same way.
            if (area([](Point p) { return p; }) < 0) std::swap(triangle[1], triangle[2]);
            // The negated form also drops an area that is NaN, as can result from overflow.
            if (!(area([](Point p) { return p; }) > 0 && area(stored) > 0)) continue;
            // Writing in place is possible because kept never gets ahead of i.
            std::copy_n(triangle, 3, corners.begin() + kept);
            kept += 3;
        }
        corners.resize(kept);
    }

    std::uint32_t maximumVertexCount;
    int (*isCancelled)();
    long stepsLeft;
    zm_result failure = zm_success;
};

template <class Value>
Value* copied(const void* source, std::size_t count) {
    // malloc may return null for zero bytes, which would look like a lack of memory. A mesh
    // without triangles thus succeeds with null indices.
    if (count == 0) return nullptr;
    void* const copy = std::malloc(count * sizeof(Value));
    if (!copy) throw zm_limit;
    return static_cast<Value*>(std::memcpy(copy, source, count * sizeof(Value)));
}

}  // namespace

int zm_triangulate(const double* coordinates, std::uint32_t point_count,
                   const std::uint32_t* contour_ends, std::uint32_t contour_count,
                   std::uint32_t maximum_vertex_count, int (*is_cancelled)(void), zm_mesh* mesh) {
    if (!mesh) return zm_limit;
    *mesh = {};
    // The maximum covers input points and crossings together, so it can't be smaller than the
    // number of points.
    if (!coordinates || !contour_ends || point_count < 3 || contour_count == 0 ||
        maximum_vertex_count < point_count || maximum_vertex_count > greatestVertexCount)
        return zm_limit;
    try {
        Triangulation triangulation(maximum_vertex_count, is_cancelled);
        triangulation.run(coordinates, point_count, contour_ends, contour_count);
        const auto& [points, corners] = std::tie(triangulation.points, triangulation.corners);
        // Lets the points be copied as one run of doubles, x and y in turn.
        static_assert(sizeof(Point) == 2 * sizeof(double));
        mesh->vertices = copied<double>(points.data(), 2 * points.size());
        mesh->vertex_count = std::uint32_t(points.size());
        mesh->indices = copied<std::uint32_t>(corners.data(), corners.size());
        mesh->index_count = std::uint32_t(corners.size());
        return zm_success;
    } catch (zm_result result) {
        // The vertices may already be in the mesh when copying the indices fails; this releases
        // them and leaves the mesh empty.
        zm_mesh_free(mesh);
        return result;
    } catch (const std::bad_alloc&) {
        zm_mesh_free(mesh);
        return zm_limit;
    }
}

// Accepts null and a mesh that is already empty. The fields are cleared at the end, so a second
// call has nothing left to free.
void zm_mesh_free(zm_mesh* mesh) {
    if (!mesh) return;
    std::free(mesh->vertices);
    std::free(mesh->indices);
    *mesh = {};
}
