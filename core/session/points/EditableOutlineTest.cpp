/*
 * Checks that shapes turned into editable outlines keep their look, and that the simplest geometry
 * comes back. Vertices are compared by place and id, dashed strokes by the area in which they
 * differ, and lines by the box around their stroked body. Most tests go through
 * editableCurveNodes() or a function built on it, with a fresh editing state that supplies ids to
 * shapes without their own.
 */
#include "core/session/points/EditableOutline.h"

#include <gtest/gtest.h>

#include "core/model/TestObjects.h"
#include "core/session/points/TestVertices.h"
#include "platform/path/TestPathMeasures.h"

namespace zerafin::test {
namespace {

TEST(EditableOutline, givesPrimitiveShapesTheVerticesOfTheState) {
    const struct {
        const char* name;
        DrawingGeometry geometry;
        // The order counts as well as the places. The rectangle is given by origin and size, so
        // {10, 20, 30, 40} reaches to {40, 60}. A rounded corner gives two points, where its arc
        // begins and ends, so there are eight in all, and the first is {18, 0} for a width of 20
        // and a radius of 2.
        std::vector<Point> points;
    } cases[] = {
        {"rectangle",
         RectangleGeometry{{10, 20, 30, 40}},
         {{10, 20}, {40, 20}, {40, 60}, {10, 60}}},
        {"ellipse", EllipseGeometry{{10, 20, 30, 40}}, {{25, 20}, {40, 40}, {25, 60}, {10, 40}}},
        {"rounded rectangle",
         RoundedRectangleGeometry{{0, 0, 20, 10}, 2},
         {{18, 0}, {20, 2}, {20, 8}, {18, 10}, {2, 10}, {0, 8}, {0, 2}, {2, 0}}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto shape = object(1, c.geometry);
        const PointEditingState state(shape.id);
        const auto vertices = editableVertices(shape, state);
        EXPECT_EQ(positions(vertices), c.points);
        // The ids are used from the front of the list without gaps, so vertex i must have id i of
        // the state.
        for (std::size_t i = 0; i < vertices.size(); ++i)
            EXPECT_EQ(vertices[i].id, state.primitiveVertexIDs[i]);
    }
}

// Or else its dashes would jump.
TEST(EditableOutline, startsWhereTheShapeDoes) {
    const DrawingGeometry shapes[] = {
        RectangleGeometry{{10, 20, 30, 40}}, RoundedRectangleGeometry{{10, 20, 30, 40}, 5},
        EllipseGeometry{{10, 20, 30, 40}},
        PolygonGeometry{{vertex(1, {5, 0}), vertex(2, {9, 9}), vertex(3, {0, 7})}}};
    for (const auto& geometry : shapes) {
        const auto shape = object(1, geometry);
        SCOPED_TRACE(shape.kind());
        const auto outline = *editableCurveNodes(shape, PointEditingState(shape.id));
        // Dashes show where a path begins and which way it runs. A solid stroke would look the
        // same from any start.
        const StrokeStyle dashed{.isDashed = true, .dash = 5, .gap = 3};
        auto before = shape, after = objectWithCompound(outline, shape);
        before.appearance.stroke = after.appearance.stroke = SourceColor::rgb(0, 0, 0);
        before.appearance.strokeStyle = after.appearance.strokeStyle = dashed;
        // What remains of the old dashes once the new ones are taken away. If the outline began
        // elsewhere, dashes would fall into gaps and leave some area.
        const Path moved =
            before.localStrokePath().subtracting(after.localStrokePath(), FillRule::nonZero);
        EXPECT_NEAR(area(moved), 0, 1e-6);
    }
}

TEST(EditableOutline, isAPlainCurveWhereThatSaysItAll) {
    const auto shape = rectangle(1, {0, 0, 10, 10});
    auto nodes = *editableCurveNodes(shape, PointEditingState(shape.id));
    EXPECT_TRUE(objectWithCompound(nodes, shape).geometry.is<ClosedCurve>());
    // One contour is still all there is, but a closed curve can't hold the weld.
    nodes.welds = {{nodes.vertices()[0].id, nodes.vertices()[1].id}};
    EXPECT_TRUE(objectWithCompound(nodes, shape).geometry.is<CompoundPath>());
}

TEST(EditableOutline, keepsTheColoursOfGradientsInPlace) {
    auto shape = rectangle(1, {0, 0, 100, 100});
    const SharedList<GradientStop> stops{{id(1), 0, SourceColor::rgb(0, 0, 0)},
                                         {id(2), 1, SourceColor::rgb(1, 1, 1)}};
    // The gradient ends at the full width of 100. In bounds twice as wide the same place on the
    // page is 0.5 of the width, while the height and so the 0.5 in y stay the same.
    shape.appearance.fill = GradientPaint::linear({1, 0.5}, stops);
    const auto wider = withOutline(shape, RectangleGeometry{{0, 0, 200, 100}});
    EXPECT_EQ(wider.appearance.fill, Paint(GradientPaint::linear({0.5, 0.5}, stops)));
}

// The curve covers what the line covered.
TEST(EditableOutline, turnsLinesIntoCurvesAlongTheMiddleOfTheirBodies) {
    const struct {
        const char* name;
        Point start, end;
        double thickness;
        StrokeStyle style;
        // A body 4 thick has its middle 2 from an inside line, -2 from an outside one and on a
        // centred one. The legacy placement puts it at 0.5 for a thickness of 3. Drawing the line
        // the other way changes neither the side nor the order of the nodes, which go by the
        // smaller x and then the smaller y.
        std::vector<Point> nodes;
    } cases[] = {
        {"inside", {0, 0}, {10, 0}, 4, {}, {{0, 2}, {10, 2}}},
        {"the other way", {10, 0}, {0, 0}, 4, {}, {{0, 2}, {10, 2}}},
        {"upright", {5, 10}, {5, 0}, 4, {}, {{7, 0}, {7, 10}}},
        {"centred", {0, 0}, {10, 0}, 4, {.alignment = StrokeAlignment::center}, {{0, 0}, {10, 0}}},
        {"outside",
         {0, 0},
         {10, 0},
         4,
         {.alignment = StrokeAlignment::outside},
         {{0, -2}, {10, -2}}},
        {"legacy", {0, 0}, {10, 0}, 3, {.usesLegacyLinePlacement = true}, {{0, 0.5}, {10, 0.5}}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        auto straight = object(1, line(c.start, c.end, c.thickness));
        straight.appearance.strokeStyle = c.style;
        const auto editable = curveEditableObject(straight, PointEditingState(straight.id));
        ASSERT_TRUE(editable);
        EXPECT_EQ(positions(editable->nodes.vertices()), c.nodes);
        // Equal boxes show that the thickness and placement of the line have passed into the
        // stroke of the curve.
        EXPECT_EQ(editable->object.localStrokePath().boundingBox(),
                  straight.localStrokePath().boundingBox());
    }
    // Both ends are at {3, 3}, so the line has no direction and nothing comes of it.
    EXPECT_FALSE(curveEditableObject(object(1, line({3, 3}, {3, 3})), PointEditingState(id(1))));
}

}  // namespace
}  // namespace zerafin::test
