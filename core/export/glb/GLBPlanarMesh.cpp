/*
 * Turns an outline into triangles, limited to a clip. The curves are first flattened to lines,
 * then the fill rule and the clip are applied to the polygon, and what is left is split into
 * contours again and handed to the native triangulation. FlatContour flattens one contour, and
 * flattened repeats it with finer tolerances until the contour has an area. The task is asked
 * between these steps and from within the triangulation.
 */
#include "core/export/glb/GLBPlanarMesh.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "core/export/glb/GLBExporter.h"
#include "native/Triangulation.h"

namespace zerafin {

namespace {

// Closed contours of straight lines, one after the other.
struct Polygons {
    std::vector<Point> points;
    // A triangle followed by a square gives 3 and 7.
    std::vector<std::uint32_t> ends;  // the number of points up to the end of each contour

    // k runs on through all contours. Each must have at least one point, which flattened ensures
    // by keeping only those with an area.
    Path path() const {
        PathBuilder builder;
        for (std::size_t i = 0, k = 0; i < ends.size(); i++) {
            builder.move(points[k++]);
            while (k < ends[i]) builder.line(points[k++]);
            builder.close();
        }
        return builder.build();
    }
};

// One contour of straight lines.
class FlatContour {
  public:
    // The tolerance is the distance that control points may have from the line that takes the place
    // of their curve.
    FlatContour(std::span<const PathElement> elements, double tolerance, std::size_t maximumCount)
        : tolerance(tolerance), maximumCount(maximumCount) {
        for (const auto& [kind, to] : elements) {
            // A move must come first and nowhere else; another one means that the contour before
            // it was left open.
            if (points.empty() != (kind == PathElement::move))
                throw GLBExportError(GLBExportError::geometry);
            if (kind == PathElement::quadratic)
                addCurve<3>({points.back(), to[0], to[1]}, 0);
            else if (kind == PathElement::cubic)
                addCurve<4>({points.back(), to[0], to[1], to[2]}, 0);
            else
                add(to[0]);
        }
        // Closing joins the last point to the first, so a line back to the start would leave an
        // edge without length.
        if (points.size() > 1 && points.back() == points.front()) points.pop_back();
    }

    // Adds up signed triangles that fan out from the first point; with fewer than three points the
    // sum stays 0.
    bool hasArea() const {
        double doubledArea = 0;
        for (std::size_t i = 2; i < points.size(); i++)
            doubledArea += cross(points[i - 1] - points[0], points[i] - points[0]);
        return doubledArea != 0;
    }

    std::vector<Point> points;  // the last is joined to the first

  private:
    void add(Point point) {
        if (!point.isFinite()) throw GLBExportError(GLBExportError::geometry);
        if (!points.empty() && points.back() == point) return;
        if (points.size() == maximumCount) throw GLBExportError(GLBExportError::tooComplex);
        points.push_back(point);
    }

    template <std::size_t count>
    void addCurve(const std::array<Point, count>& curve, int depth) {
        constexpr int maximumDepth = 23;
        if (depth > maximumDepth) throw GLBExportError(GLBExportError::tooComplex);
        // The start is already in the list, so only the end is added.
        if (isFlat(curve)) return add(curve.back());

        // Splits the curve at its middle by repeated averaging. For (0,0), (5,10), (10,0) the left
        // half is (0,0), (2.5,5), (5,5) and the right half (5,5), (7.5,5), (10,0). Going left
        // first keeps the points in order.
        std::array<Point, count> left, right, middle = curve;
        for (std::size_t i = 0; i < count; i++) {
            left[i] = middle.front();
            right[count - 1 - i] = middle[count - 1 - i];
            for (std::size_t k = 0; k + 1 < count - i; k++)
                middle[k] = (middle[k] + middle[k + 1]) * 0.5;
        }
        addCurve(left, depth + 1);
        addCurve(right, depth + 1);
    }

    // A Bézier curve stays within the hull of its control points, so it is as close to the chord
    // as they are. The clamp measures to the chord's ends and not to its endless line, so controls
    // beyond them count; without a chord the distance is to the start.
    bool isFlat(std::span<const Point> curve) const {
        const Point start = curve.front(), chord = curve.back() - start;
        const double squaredLength = dot(chord, chord);
        return std::ranges::all_of(curve.subspan(1, curve.size() - 2), [&](Point control) {
            const Point v = control - start;
            const double along =
                squaredLength > 0 ? std::clamp(dot(v, chord) / squaredLength, 0.0, 1.0) : 0;
            return length(v - chord * along) <= tolerance;
        });
    }

    const double tolerance;
    const std::size_t maximumCount;
};

Polygons flattened(const Path& path, double tolerance, const Task& task) {
    Polygons polygons;
    const auto elements = path.elements();
    for (auto start = elements.begin(); start != elements.end();) {
        const auto end =
            std::ranges::find(start, elements.end(), PathElement::close, &PathElement::kind);
        if (end == elements.end()) throw GLBExportError(GLBExportError::geometry);  // left open

        // Slivers collapse while their curves are flattened too much.
        constexpr int maximumAttempts = 32;
        // Each attempt halves the tolerance. A contour that is truly without area, such as a
        // single point, uses up all 32 and is refused.
        for (int attempt = 0;; attempt++) {
            task.check();
            if (attempt == maximumAttempts) throw GLBExportError(GLBExportError::geometry);
            // Each contour may use only the vertices that earlier ones have left.
            const FlatContour contour({start, end}, std::ldexp(tolerance, -attempt),
                                      GLBExporter::maximumVertices - polygons.points.size());
            if (!contour.hasArea()) continue;
            polygons.points.insert(polygons.points.end(), contour.points.begin(),
                                   contour.points.end());
            polygons.ends.push_back(std::uint32_t(polygons.points.size()));
            break;
        }
        start = end + 1;
    }
    return polygons;
}

// The triangulation asks a plain function whether to go on.
thread_local const Task* currentTask;

GLBPlanarMesh triangulated(const Polygons& polygons, const Task& task) {
    // Frees the native memory on every way out, including the throws below; without copies it is
    // freed only once.
    struct Triangles : zm_mesh {
        Triangles() : zm_mesh{} {}
        Triangles(const Triangles&) = delete;
        ~Triangles() { zm_mesh_free(this); }
    } mesh;
    // The points are passed on as plain pairs of doubles, and taking the first needs at least one
    // contour, which triangulate checks.
    static_assert(sizeof(Point) == 2 * sizeof(double));
    // Set before the call, as a function without captures can't carry the task. Each thread has
    // its own, so exports on several threads don't mix.
    currentTask = &task;
    const int result = zm_triangulate(
        &polygons.points.front().x, std::uint32_t(polygons.points.size()), polygons.ends.data(),
        std::uint32_t(polygons.ends.size()), GLBExporter::maximumVertices,
        [] { return int(currentTask->isCancelled()); }, &mesh);
    if (result == zm_cancelled) throw Cancelled();
    if (result != zm_success)
        throw GLBExportError(result == zm_limit ? GLBExportError::tooComplex
                                                : GLBExportError::geometry);
    if (mesh.index_count > 3 * GLBExporter::maximumTriangles)
        throw GLBExportError(GLBExportError::tooComplex);
    GLBPlanarMesh copy;
    for (std::uint32_t i = 0; i < mesh.vertex_count; i++)
        copy.points.push_back({mesh.vertices[2 * i], mesh.vertices[2 * i + 1]});
    copy.indices.assign(mesh.indices, mesh.indices + mesh.index_count);
    return copy;
}

}  // namespace

GLBPlanarMesh GLBPlanarMesh::triangulate(const Path& outline, const Path& clip, FillRule rule,
                                         bool isText, double precision, const Task& task) {
    const double tolerance = 0.75 * precision;
    // At a precision of 0.25, shapes may be off by 0.1875 and letters by 0.0625. The quarter that
    // shapes leave is what GLBWriter allows for rounding to floats.
    const Path polygon = flattened(outline, isText ? 0.25 * precision : tolerance, task).path();
    const Polygons visible =
        flattened(polygon.normalized(rule).intersection(clip, FillRule::evenOdd), tolerance, task);
    return visible.ends.empty() ? GLBPlanarMesh() : triangulated(visible, task);
}

}  // namespace zerafin
