#include "core/export/glb/GLBPlanarMesh.h"

#include <algorithm>
#include <span>

#include "core/export/glb/GLBExporter.h"
#include "native/Triangulation.h"

namespace zerafin {

namespace {

// Closed contours of straight lines, one after the other.
struct Polygons {
    std::vector<Point> points;
    std::vector<std::uint32_t> ends;  // the number of points up to the end of each contour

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

// A contour without an area, perhaps because its curves were flattened too much.
struct CollapsedContour {};

class Flattening {
  public:
    // The tolerance is the distance that control points may have from the line that takes the place
    // of their curve.
    Flattening(double tolerance, const Task& task) : tolerance(tolerance), task(task) {}

    Polygons flatten(const Path& path) {
        for (const PathElement& element : path.elements()) {
            task.check();
            add(element);
        }
        if (isOpen()) throw GLBExportError(GLBExportError::geometry);
        return std::move(polygons);
    }

  private:
    std::size_t contourStart() const { return polygons.ends.empty() ? 0 : polygons.ends.back(); }
    bool isOpen() const { return polygons.points.size() > contourStart(); }

    void add(const PathElement& element) {
        const auto& [kind, points] = element;
        if (kind == PathElement::close) return close();
        if (isOpen() == (kind == PathElement::move)) throw GLBExportError(GLBExportError::geometry);
        if (kind == PathElement::quadratic)
            addCurve<3>({polygons.points.back(), points[0], points[1]}, 0);
        else if (kind == PathElement::cubic)
            addCurve<4>({polygons.points.back(), points[0], points[1], points[2]}, 0);
        else
            add(points[0]);
    }

    void add(Point point) {
        if (!point.isFinite()) throw GLBExportError(GLBExportError::geometry);
        if (isOpen() && polygons.points.back() == point) return;
        if (polygons.points.size() == GLBExporter::maximumVertices)
            throw GLBExportError(GLBExportError::tooComplex);
        polygons.points.push_back(point);
    }

    template <std::size_t count>
    void addCurve(const std::array<Point, count>& curve, int depth) {
        constexpr int maximumDepth = 23;
        if (depth > maximumDepth) throw GLBExportError(GLBExportError::tooComplex);
        if (isFlat(curve)) return add(curve.back());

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

    void close() {
        auto& points = polygons.points;
        const std::size_t start = contourStart();
        if (points.size() > start + 1 && points.back() == points[start]) points.pop_back();
        if (points.size() < start + 3) throw CollapsedContour();
        double doubledArea = 0;
        for (std::size_t i = start + 1; i + 1 < points.size(); i++)
            doubledArea += cross(points[i] - points[start], points[i + 1] - points[start]);
        if (doubledArea == 0) throw CollapsedContour();
        polygons.ends.push_back(std::uint32_t(points.size()));
    }

    double tolerance;
    const Task& task;
    Polygons polygons;
};

Polygons flattenedFinely(const Path& path, double tolerance, const Task& task) {
    constexpr int maximumAttempts = 10;
    for (int attempt = 1;; attempt++, tolerance /= 2) {
        try {
            return Flattening(tolerance, task).flatten(path);
        } catch (const CollapsedContour&) {
            if (attempt == maximumAttempts) throw GLBExportError(GLBExportError::geometry);
        }
    }
}

// The triangulation asks a plain function whether to go on.
thread_local const Task* currentTask;

GLBPlanarMesh triangulated(const Polygons& polygons, const Task& task) {
    struct Triangles : zm_mesh {
        Triangles() : zm_mesh{} {}
        Triangles(const Triangles&) = delete;
        ~Triangles() { zm_mesh_free(this); }
    } mesh;
    static_assert(sizeof(Point) == 2 * sizeof(double));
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
    try {
        const Path polygon =
            flattenedFinely(outline, isText ? 0.25 * precision : tolerance, task).path();
        const Polygons visible =
            Flattening(tolerance, task)
                .flatten(polygon.normalized(rule).intersection(clip, FillRule::evenOdd));
        return visible.ends.empty() ? GLBPlanarMesh() : triangulated(visible, task);
    } catch (const CollapsedContour&) {
        throw GLBExportError(GLBExportError::geometry);
    }
}

}  // namespace zerafin
