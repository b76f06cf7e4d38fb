/*
 * Feeds polygons to zm_triangulate and checks the filled area, the vertex count and the result
 * code. A Mesh receives the buffers and frees them at the end of its scope, also when an assertion
 * leaves the test early. Its area() checks direction too: one clockwise or flat triangle turns the
 * whole sum into -1, which matches no expected area.
 */
#include "native/Triangulation.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

namespace {

struct Mesh : zm_mesh {
    // Starts with null buffers and zero counts, so that the destructor has something defined to
    // free even if nothing was triangulated.
    Mesh() : zm_mesh{} {}
    // A copy would hold the same pointers, and both destructors would free them.
    Mesh(const Mesh&) = delete;
    ~Mesh() { zm_mesh_free(this); }

    // Negative as soon as one triangle is clockwise or without area.
    double area() const {
        double sum = 0;
        for (std::uint32_t i = 0; i < index_count; i += 3) {
            const double *a = vertices + 2 * indices[i], *b = vertices + 2 * indices[i + 1],
                         *c = vertices + 2 * indices[i + 2];
            const double doubled = (b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0]);
            // Written as a negation so that NaN, which compares false with everything, fails as
            // well.
            if (!(doubled > 0)) return -1;
            sum += doubled / 2;
        }
        return sum;
    }
};

int triangulate(const std::vector<double>& points, const std::vector<std::uint32_t>& ends,
                Mesh& mesh, std::uint32_t maximum = 1000, int (*isCancelled)() = nullptr) {
    // Two doubles make one point, so the point count is half the size of the vector.
    return zm_triangulate(points.data(), std::uint32_t(points.size() / 2), ends.data(),
                          std::uint32_t(ends.size()), maximum, isCancelled, &mesh);
}

}  // namespace

TEST(Triangulation, coversWhatTheEvenOddRuleFills) {
    // Both squares run the same way round. Even-odd still leaves the inner one empty, 100 - 36 =
    // 64, where a nonzero winding rule would fill it.
    const std::vector<double> squares = {0, 0, 10, 0, 10, 10, 0, 10, 2, 2, 8, 2, 8, 8, 2, 8};
    std::vector<double> star;
    for (int i = 0; i < 5; i++) {
        // Steps of 144 degrees visit every second corner of a pentagon. The five edges cross five
        // times, which makes 5 + 5 = 10 vertices.
        const double angle = i * 4 * M_PI / 5;
        star.insert(star.end(), {std::cos(angle), std::sin(angle)});
    }
    const struct {
        const char* name;
        std::vector<double> points;
        std::vector<std::uint32_t> ends;
        double area;
        std::uint32_t vertexCount;
    } cases[] = {
        {"clockwise square", {0, 0, 0, 1, 1, 1, 1, 0}, {4}, 1, 4},
        {"square with a hole", squares, {4, 8}, 64, 8},
        {"star", star, {5}, 0.775677, 10},  // without its middle, with a vertex at every crossing
        {"no area", {0, 0, 1, 1, 2, 2}, {3}, 0, 3},
        {"too thin for single precision", {0, 1e5, 1e3, 1e5, 1e3, 1e5 + 1e-6}, {3}, 0, 3},
    };
    // The thin triangle has an area of 1000 * 1e-6 / 2 = 0.0005, far more than the tolerance of
    // 1e-6, so the expected 0 means that it must be left out although its three vertices stay.
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Mesh mesh;
        ASSERT_EQ(triangulate(c.points, c.ends, mesh), zm_success);
        EXPECT_NEAR(mesh.area(), c.area, 1e-6);
        EXPECT_EQ(mesh.vertex_count, c.vertexCount);
    }
}

// Upright boxes around slanted bars overlap by the million, though nothing touches.
TEST(Triangulation, takesDenseHatches) {
    std::vector<double> points;
    std::vector<std::uint32_t> ends;
    for (int i = 0; i < 4000; i++) {
        // Bars start 0.25 apart and are 0.1 high, which leaves gaps of 0.15. Their boxes are 600.1
        // high, so each overlaps those of up to 2400 later bars.
        const double y = i * 0.25;
        points.insert(points.end(), {0, y, 1000, y + 600, 1000, y + 600.1, 0, y + 0.1});
        // Ends are running totals: 4, 8, 12 and so on.
        ends.push_back(std::uint32_t(points.size() / 2));
    }
    Mesh mesh;
    // 4000 bars of four points use up the limit of 16,000 exactly, so a single added vertex would
    // be too many.
    ASSERT_EQ(triangulate(points, ends, mesh, 16'000), zm_success);
    EXPECT_NEAR(mesh.area(), 4000 * 100, 1e-3);
}

TEST(Triangulation, refusesWhatItCannotDo) {
    const std::vector<double> square = {0, 0, 1, 0, 1, 1, 0, 1};
    std::vector<double> tangle;
    for (int i = 0; i < 501; i++) {
        // Each step is just short of half a turn, so any two edges without a common end cross: 501
        // * 498 / 2 = 124,749 crossings, more than the 100,000 vertices allowed.
        const double angle = i * 250 * 2 * M_PI / 501;
        tangle.insert(tangle.end(), {std::cos(angle), std::sin(angle)});
    }
    const struct {
        const char* name;
        std::vector<double> points;
        std::vector<std::uint32_t> ends;
        std::uint32_t maximum;
        int (*isCancelled)();
        int result;
    } cases[] = {
        {"not a number", {0, 0, 1, NAN, 1, 1}, {3}, 100, nullptr, zm_invalid_input},
        {"contour of two points", square, {2, 4}, 100, nullptr, zm_invalid_input},
        {"points left over", square, {3}, 100, nullptr, zm_invalid_input},
        {"end beyond the points", square, {5}, 100, nullptr, zm_invalid_input},
        {"too few vertices allowed", square, {4}, 3, nullptr, zm_limit},
        {"too many vertices allowed", square, {4}, 100'001, nullptr, zm_limit},
        {"a hundred thousand crossings", tangle, {501}, 100'000, nullptr, zm_limit},
        {"cancelled", square, {4}, 100, [] { return 1; }, zm_cancelled},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Mesh mesh;
        EXPECT_EQ(triangulate(c.points, c.ends, mesh, c.maximum, c.isCancelled), c.result);
        // A failure must leave the mesh cleared, without a partial result.
        EXPECT_EQ(mesh.vertices, nullptr);
        EXPECT_EQ(mesh.index_count, 0u);
    }
}
