/*
 * Checks the triangulation by the area it covers and by the errors it throws. The helper mesh
 * clips to a board of 100 × 100, and area adds up the triangles while making sure that each has
 * the same orientation.
 */
#include "core/export/glb/GLBPlanarMesh.h"

#include <gtest/gtest.h>

#include <cmath>

#include "core/export/glb/GLBExportError.h"

namespace zerafin {
namespace {

constexpr Rect board{0, 0, 100, 100};

GLBPlanarMesh mesh(const Path& outline, double precision = 0.25, const Task& task = Task()) {
    return GLBPlanarMesh::triangulate(outline, Path::rectangle(board), FillRule::evenOdd, false,
                                      precision, task);
}

double area(const GLBPlanarMesh& mesh) {
    double sum = 0;
    for (std::size_t i = 0; i < mesh.indices.size(); i += 3) {
        const Point a = mesh.points[mesh.indices[i]];
        const double doubled =
            cross(mesh.points[mesh.indices[i + 1]] - a, mesh.points[mesh.indices[i + 2]] - a);
        EXPECT_GT(doubled, 0);
        sum += doubled / 2;
    }
    return sum;
}

// Between two points, along curves that bulge by so much.
Path lens(Point start, Point end, double bulge) {
    // A quadratic curve rises to half the height of its control point, so each side adds a third
    // of chord × bulge. For 80 and 0.1 both sides make about 5.33.
    const Point middle = (start + end) * 0.5, up{0, bulge};
    PathBuilder builder;
    builder.move(start);
    builder.quadratic(middle + up, end);
    builder.quadratic(middle - up, start);
    builder.close();
    return builder.build();
}

TEST(GLBPlanarMesh, coversWhatTheBoardShows) {
    PathBuilder ring;
    ring.append(Path::ellipse({10, 10, 80, 80}));
    ring.append(Path::ellipse({30, 30, 40, 40}));
    // The ring leaves π × (40² − 20²) = 1200π. With a tolerance of 0.1875 the flat lens first
    // collapses to a line there and back, and one halving to 0.09375 brings it out. The sliver
    // needs eleven, down to about 0.00009.
    const struct {
        const char* name;
        Path outline;
        double area, tolerance;
    } cases[] = {
        {"inside", Path::rectangle({10, 20, 30, 40}), 1200, 1e-9},
        {"half outside", Path::rectangle({-10, 20, 20, 40}), 400, 1e-9},
        {"outside", Path::rectangle({100, 0, 20, 40}), 0, 0},
        {"ring", ring.build(), M_PI * 1200, 20},
        {"flatter than the tolerance", lens({10, 50}, {90, 50}, 0.1), 80 * 0.1 * 2 / 3, 3},
        {"sliver", lens({10, 50}, {90, 50}, 1e-4), 80 * 1e-4 * 2 / 3, 0.01},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_NEAR(area(mesh(c.outline)), c.area, c.tolerance);
    }
    EXPECT_GT(area(mesh(cases[4].outline)), 0);
}

TEST(GLBPlanarMesh, followsCurvesAsCloselyAsAsked) {
    const Path circle = Path::ellipse({10, 10, 80, 80});
    for (const double precision : {0.25, 0.01}) {
        const auto found = mesh(circle, precision);
        // Points at which curves are split lie on the curve itself, so they stay near the circle
        // even at the coarse precision.
        for (const Point p : found.points) EXPECT_NEAR(length(p - Point{50, 50}), 40, 0.02);
        // The allowance is a band along the circumference as wide as the precision, about 63 at
        // 0.25.
        EXPECT_NEAR(area(found), M_PI * 1600, 2 * M_PI * 40 * precision);
    }
}

TEST(GLBPlanarMesh, refusesWhatHasNoReliableArea) {
    const Point a{0, 0}, b{10, 10}, c{20, 20}, d{5, 0};
    // The first two are closed but have no area at any tolerance; the others would have one but
    // are never closed.
    const struct {
        const char* name;
        std::vector<PathElement> elements;
    } cases[] = {
        {"a point", {{PathElement::move, {a}}, {PathElement::close, {}}}},
        {"on one line",
         {{PathElement::move, {a}},
          {PathElement::line, {b}},
          {PathElement::line, {c}},
          {PathElement::close, {}}}},
        {"open at the end",
         {{PathElement::move, {a}}, {PathElement::line, {b}}, {PathElement::line, {d}}}},
        {"open before another",
         {{PathElement::move, {a}},
          {PathElement::line, {b}},
          {PathElement::line, {d}},
          {PathElement::move, {c}}}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        try {
            mesh(Path(c.elements));
            ADD_FAILURE();
        } catch (const GLBExportError& error) {
            EXPECT_EQ(error.reason, GLBExportError::geometry);
        }
    }
}

TEST(GLBPlanarMesh, stopsWhenCancelled) {
    Task task;
    // Cancelled before the start, so the first check while flattening must already throw.
    task.cancel();
    EXPECT_THROW(mesh(Path::rectangle(board), 0.25, task), Cancelled);
}

}  // namespace
}  // namespace zerafin
