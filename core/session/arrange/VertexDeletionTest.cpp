/*
 * Checks which vertices survive a deletion, that a gradient keeps its place when the shape's box
 * shrinks, and when the object itself goes. The helper deleting puts the geometry under test in
 * object 1 beside an untouched rectangle, so a result of two objects means that the shape survived
 * and a result of one that it was removed.
 */
#include "core/session/arrange/VertexDeletion.h"

#include <gtest/gtest.h>

#include "core/model/TestObjects.h"

namespace zerafin::test {
namespace {

// Numbers the nodes upwards from firstID in the order of the points, so the tests can name a
// corner by its id.
ClosedCurve curve(int firstID, std::initializer_list<Point> points) {
    ClosedCurve result;
    for (const Point p : points) result.nodes.push_back({.anchor = vertex(firstID++, p)});
    return result;
}

// Vertices 12 and 30 both lie at (9, 9) and are welded, which ties the first square to the open
// contour. The second square and the line stand alone.
CompoundPath twoSquares() {
    return {.contours = {curve(10, {{0, 0}, {9, 0}, {9, 9}, {0, 9}}),
                         curve(20, {{20, 0}, {29, 0}, {29, 9}, {20, 9}})},
            .openContours = {OpenCurve{curve(30, {{9, 9}, {40, 40}}).nodes}},
            .lines = {{vertex(40, {0, 20}), vertex(41, {9, 20})}},
            .welds = {{id(12), id(30)}}};
}

// What is left of an object without some of its vertices. Those of shapes that store none have the
// ids 0 to 7.
std::optional<DrawingObjects> deleting(const DrawingGeometry& geometry,
                                       std::initializer_list<int> vertices) {
    std::vector<UUID> selected;
    for (const int number : vertices) selected.push_back(id(number));
    PointEditingState state(id(1), selected);
    // Eight ids are enough for the rounded rectangle, which has the most vertices of the simple
    // shapes used here; the others use the first ones.
    for (int i = 0; i < 8; ++i) state.primitiveVertexIDs[i] = id(i);
    return deletingVertices({object(1, geometry), rectangle(2, {0, 0, 5, 5})}, state);
}

// Deleting 12 takes its weld partner 30 too and leaves 31 as an open contour of one node. Deleting
// 20 to 22 leaves 23 alone, which is no valid closed contour, so 23 goes as well. Deleting 41
// removes the line with its other end, 40.
TEST(VertexDeletion, leavesTheOtherVertices) {
    const struct {
        const char* name;
        DrawingGeometry geometry;
        std::initializer_list<int> deleted;
        std::vector<int> left;
    } cases[] = {
        {"rectangle", RectangleGeometry{{0, 0, 10, 10}}, {1}, {0, 2, 3}},
        {"rounded", RoundedRectangleGeometry{{0, 0, 10, 10}, 2}, {0, 5}, {1, 2, 3, 4, 6, 7}},
        {"ellipse", EllipseGeometry{{0, 0, 10, 10}}, {2}, {0, 1, 3}},
        {"welded", twoSquares(), {12}, {10, 11, 13, 20, 21, 22, 23, 31, 40, 41}},
        {"whole contour", twoSquares(), {20, 21, 22}, {10, 11, 12, 13, 30, 31, 40, 41}},
        {"line of a path", twoSquares(), {41}, {10, 11, 12, 13, 20, 21, 22, 23, 30, 31}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto result = deleting(c.geometry, c.deleted);
        ASSERT_TRUE(result && result->size() == 2);
        std::vector<UUID> left, expected;
        // The comparison depends on order: closed contours come first, then open ones, then lines.
        for (const auto& vertex : (*result)[0].geometry.vertices()) left.push_back(vertex.id);
        for (const int number : c.left) expected.push_back(id(number));
        EXPECT_EQ(left, expected);
        EXPECT_TRUE((*result)[0].isValid());
    }
    // With 30 goes 12, so nothing remains of the weld.
    const auto unwelded = deleting(twoSquares(), {30});
    EXPECT_TRUE((*unwelded)[0].geometry.as<CompoundPath>()->welds.empty());
}

// Without its tip the house shrinks from a box of 100 by 200 at (0, 0) to one of 100 by 100 at (0,
// 100). Gradient ends are stored relative to the box, so they have to be converted for the new box
// to stay at the same points.
TEST(VertexDeletion, leavesGradientsInPlace) {
    DrawingObject house = object(
        1, PolygonGeometry{{vertex(10, {0, 100}), vertex(11, {50, 0}), vertex(12, {100, 100}),
                            vertex(13, {100, 200}), vertex(14, {0, 200})}});
    house.appearance.fill = GradientPaint::linear(
        {0, 1}, {{id(1), 0, SourceColor::rgb(0, 0, 0)}, {id(2), 1, SourceColor::rgb(1, 1, 1)}});
    const auto ends = [](const DrawingObject& object) {
        const auto& gradient = *object.appearance.fill.gradient();
        const Rect box = object.geometry.bounds();
        return std::pair(GradientPaint::localPoint(gradient.start, box),
                         GradientPaint::localPoint(gradient.end, box));
    };
    const auto result = deletingVertices({house}, PointEditingState(id(1), {id(11)}));
    EXPECT_EQ((*result)[0].geometry.bounds(), (Rect{0, 100, 100, 100}));
    EXPECT_EQ(ends((*result)[0]), ends(house));
}

// A rectangle with two corners left is no polygon, and a line can't lose an end, so both objects
// go. An id that the line doesn't have, or a text, which has no vertices to edit here, gives no
// result at all.
TEST(VertexDeletion, takesTheObjectWhenTooLittleIsLeft) {
    EXPECT_EQ(deleting(RectangleGeometry{{0, 0, 10, 10}}, {0, 1})->size(), 1u);
    EXPECT_EQ(deleting(line({0, 0}, {9, 9}), {1001})->size(), 1u);
    EXPECT_FALSE(deleting(line({0, 0}, {9, 9}), {7}));
    EXPECT_FALSE(deleting(blackText("A").geometry, {0}));
}

}  // namespace
}  // namespace zerafin::test
