/*
 * Checks moving, copying and merging of outline vertices on small outlines whose results can be
 * worked out by hand. The moving tests pass an object, a point-editing state and vertex ids to
 * withVerticesMoved and read positions, kinds or gradients back. The copying test works on a bare
 * compound path and a map from old to new ids. The merging tests look at the welds left behind and
 * at the selection, which the merge updates in the state passed to it. Vertices are known by small
 * numbers throughout, so an expected id can be read off the case table.
 */
#include "core/session/points/MovingVertices.h"

#include <gtest/gtest.h>

#include <numbers>

#include "core/model/TestObjects.h"
#include "core/session/points/EditableOutline.h"
#include "core/session/points/MergedVertices.h"
#include "core/session/points/TestVertices.h"

namespace zerafin::test {
namespace {

// Both handles stay zero, so the segments between such nodes are straight.
CurveNode corner(int number, Point position) {
    return {vertex(number, position)};
}
OpenCurve openCurve(std::vector<CurveNode> nodes) {
    return {std::move(nodes)};
}

TEST(MovingVertices, makesFreeShapesOfPrimitiveOnes) {
    // Vertex 0 is moved in each case. It lies at (0, 0) on the rectangle, at (5, 0) on the ellipse
    // and at (8, 0) on the rounded rectangle, where the radius of 2 is taken off the right end of
    // the top side. An offset of (1, -2) thus gives (6, -2) and (9, -2).
    const DrawingGeometry box = RectangleGeometry{{0, 0, 10, 10}},
                          ellipse = EllipseGeometry{{0, 0, 10, 10}};
    // Without fractions 2.4 is rounded to 2, and (0.4, -0.4) to no move at all, which leaves the
    // rectangle a rectangle. With fractions kept the kind depends on where the vertex lands: whole
    // pixels still give a polygon, 2.5 gives a curve.
    const struct {
        const char* name;
        DrawingGeometry geometry;
        bool keepsFractions;
        Point offset;
        std::string_view kind;
        Point first;
    } cases[] = {
        {"rectangle", box, false, {2.4, 3}, "Polygon", {2, 3}},
        {"rectangle, off the pixels", box, true, {2.5, 3}, "Curve", {2.5, 3}},
        {"rectangle, exactly on them", box, true, {2, 3}, "Polygon", {2, 3}},
        {"by less than a pixel", box, false, {0.4, -0.4}, "Rectangle", {0, 0}},
        {"ellipse", ellipse, false, {1, -2}, "Curve", {6, -2}},
        {"rounded rectangle",
         RoundedRectangleGeometry{{0, 0, 10, 10}, 2},
         false,
         {1, -2},
         "Curve",
         {9, -2}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto shape = object(1, c.geometry);
        // Primitive shapes hold no vertex ids of their own here; the state supplies them. The
        // outline is read with the same state before and after the move, so the ids can be
        // compared.
        const PointEditingState state(shape.id);
        const IDSet first{state.primitiveVertexIDs[0]};
        const auto moved = withVerticesMoved(shape, state, first, c.keepsFractions, c.offset);
        ASSERT_TRUE(moved);
        EXPECT_EQ(moved->kind(), c.kind);
        const auto before = editableVertices(shape, state), after = editableVertices(*moved, state);
        EXPECT_EQ(after[0], (PathVertex{state.primitiveVertexIDs[0], c.first}));
        // With both ends given, std::equal compares the lengths too, so a vertex gained or lost
        // fails as well as one that moved.
        EXPECT_TRUE(std::equal(after.begin() + 1, after.end(), before.begin() + 1, before.end()));
    }
}

TEST(MovingVertices, followsThePointerOnTurnedObjects) {
    auto shape = rectangle(1, {0, 0, 10, 10});
    // A quarter turn that takes a local (x, y) to (-y, x). The offset is given on the artboard, so
    // (0, 5) there is (5, 0) in the object, and the first corner goes from (0, 0) to (5, 0).
    shape.transform = {0, 1, -1, 0, 0, 0};
    const PointEditingState state(shape.id);
    const auto moved =
        withVerticesMoved(shape, state, {state.primitiveVertexIDs[0]}, false, {0, 5});
    EXPECT_EQ(editableVertices(*moved, state)[0].position, (Point{5, 0}));
}

TEST(MovingVertices, makesNoFlatShapesWhateverTheirDirection) {
    // At slanted angles the offset passes through sines and cosines, so the moved vertices may
    // miss the opposite side by a rounding error. The shape has to count as flat even then.
    for (int degrees = 0; degrees < 180; degrees += 15) {
        SCOPED_TRACE(degrees);
        auto shape = object(1, ClosedCurve{{corner(11, {3, 7}), corner(12, {90, 7}),
                                            corner(13, {90, 50}), corner(14, {3, 50})}});
        shape.transform = ObjectTransform{}.rotated(degrees, {40, 20});
        // The box is 43 high, from 7 to 50. Moving its lower corners, 13 and 14, by -43 lays them
        // on the upper ones. Turning the offset with the object keeps this true at every angle,
        // and keeping fractions stops it from being rounded to pixels.
        const Point way = shape.transform.affine().applyLinear({0, -43});
        EXPECT_FALSE(
            withVerticesMoved(shape, PointEditingState(shape.id), {id(13), id(14)}, true, way));

        auto stroke = object(1, line({3, 7}, {90, 7}));
        stroke.transform = shape.transform;
        // The line is 87 long, from 3 to 90, so this brings its end back onto its start.
        const Point back = shape.transform.affine().applyLinear({-87, 0});
        EXPECT_FALSE(
            withVerticesMoved(stroke, PointEditingState(stroke.id), {id(1002)}, true, back));
    }
}

TEST(MovingVertices, takesWeldPartnersAlong) {
    const auto path = object(
        1, CompoundPath{.openContours = {openCurve({corner(11, {0, 0}), corner(12, {9, 0})}),
                                         openCurve({corner(13, {9, 0}), corner(14, {9, 9})})},
                        .welds = {{id(12), id(13)}}});
    // Only 12 is named, but 13 is welded to it, so both go from (9, 0) to (10, 1).
    const auto moved = withVerticesMoved(path, PointEditingState(path.id), {id(12)}, false, {1, 1});
    EXPECT_EQ(positions(moved->geometry.vertices()),
              (std::vector<Point>{{0, 0}, {10, 1}, {10, 1}, {9, 9}}));
}

TEST(MovingVertices, leavesGradientsInPlaceUnlessAllMoves) {
    auto shape = rectangle(1, {0, 0, 100, 100});
    // Gradient points are fractions of the bounds: (1, 0.5) is the local point (100, 50) in this
    // box.
    shape.appearance.fill = GradientPaint::linear(
        {1, 0.5}, {{id(1), 0, SourceColor::rgb(0, 0, 0)}, {id(2), 1, SourceColor::rgb(1, 1, 1)}});
    const PointEditingState state(shape.id);
    const auto& ids = state.primitiveVertexIDs;
    // Gives the end of the gradient in local coordinates. The stored fraction alone would not tell
    // whether it stayed, as the bounds change with the move.
    const auto end = [&](const IDSet& moving) {
        const auto moved = withVerticesMoved(shape, state, moving, false, {100, 0});
        return GradientPaint::localPoint(moved->appearance.fill.gradient()->end,
                                         moved->geometry.bounds());
    };
    // The right side goes to x = 200 and doubles the width, so the fraction has to become 0.5 for
    // the end to stay at (100, 50). When all four corners move, it goes along to (200, 50).
    EXPECT_EQ(end({ids[1], ids[2]}), (Point{100, 50}));
    EXPECT_EQ(end({ids[0], ids[1], ids[2], ids[3]}), (Point{200, 50}));

    // The line has the same object number as the rectangle, so the state made above fits it too.
    // Its stroke gradient keeps its fractions and stretches with the line.
    auto stroke = object(1, line({0, 0}, {100, 0}));
    stroke.appearance.stroke = shape.appearance.fill;
    const auto longer = withVerticesMoved(
        stroke, state, {stroke.geometry.as<LineGeometry>()->end.id}, false, {100, 0});
    EXPECT_EQ(longer->appearance, stroke.appearance);
}

TEST(CopyingVertices, copiesWhatJoinsThem) {
    std::vector<CurveNode> hexagon;
    for (int i = 0; i < 6; ++i)
        hexagon.push_back(corner(
            i,
            Point{std::cos(i * std::numbers::pi / 3), std::sin(i * std::numbers::pi / 3)} * 100));
    CompoundPath path{.contours = {{hexagon}},
                      .openContours = {openCurve({corner(10, {0, 0}), corner(11, {9, 0})})},
                      .lines = {{vertex(20, {0, 50}), vertex(21, {9, 50}), 3}},
                      .welds = {{id(10), id(20)}, {id(11), id(21), id(5)}}};
    // The counts are of copies only. A whole line is copied as a line, but one end of it becomes a
    // curve of a single node. A weld is copied when at least two of its vertices are: 11 and 21
    // share one, while 10 and 11 belong to different welds.
    const struct {
        const char* name;
        std::vector<int> copied;
        std::size_t contours, lines, welds;
        std::vector<std::vector<int>> curves;
    } cases[] = {
        {"nothing", {}, 0, 0, 0, {}},
        {"a whole contour", {0, 1, 2, 3, 4, 5}, 1, 0, 0, {}},
        {"past its beginning", {5, 0, 1}, 0, 0, 0, {{5, 0, 1}}},
        {"two parts", {1, 3, 4}, 0, 0, 0, {{1}, {3, 4}}},
        {"an open curve", {10, 11}, 0, 0, 0, {{10, 11}}},
        {"a line", {20, 21}, 0, 1, 0, {}},
        {"the end of a line", {21}, 0, 0, 0, {{21}}},
        {"welded ones", {11, 21}, 0, 0, 1, {{11}, {21}}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        std::unordered_map<UUID, UUID> copyIDs;
        for (const int number : c.copied) copyIDs.emplace(id(number), id(number + 100));
        const auto result = movingVertices(copyIDs, path, {5, 7});
        // The originals stay in the result, hence the 1 and the 2 that are added to the expected
        // counts.
        EXPECT_EQ(result.contours.size(), 1 + c.contours);
        EXPECT_EQ(result.lines.size(), 1 + c.lines);
        EXPECT_EQ(result.welds.size(), 2 + c.welds);
        std::vector<std::vector<int>> curves;
        for (const auto& curve : result.openContours) {
            curves.emplace_back();
            // The number of a test id is read from its last byte. The highest copy is 121, which
            // still fits.
            for (const auto& node : curve.nodes) curves.back().push_back(node.anchor.id.bytes[15]);
        }
        auto expected = c.curves;
        for (auto& curve : expected)
            for (int& number : curve) number += 100;
        // The original open curve comes before the copies.
        expected.insert(expected.begin(), {10, 11});
        EXPECT_EQ(curves, expected);
        if (c.contours) {
            // Node 0 of the hexagon is at (100, 0), and the offset is (5, 7).
            EXPECT_EQ(result.contours[1].nodes[0].anchor.position, (Point{105, 7}));
        }
    }
}

// The last node of an open curve is dropped on the first.
TEST(MergingVertices, weldsWhatMeetsAndBendsItAlike) {
    // The dropped node takes over the bend of its target: smooth on a smooth one, without handles
    // on a bare corner. A gap of 1e-9 still counts as meeting, 1e-7 does not, and then the path
    // has to come back unchanged.
    const Point handle{3, 0};
    const struct {
        const char* name;
        CurveNode target;
        double distance;
        bool merges, isSmooth, keepsHandles;
    } cases[] = {
        {"on a corner", corner(11, {0, 0}), 1e-9, true, false, false},
        {"on a smooth one", {vertex(11, {0, 0}), -handle, handle}, 0, true, true, true},
        {"on a corner with a handle", {vertex(11, {0, 0}), {}, handle}, 0, true, false, true},
        {"beside it", corner(11, {0, 0}), 1e-7, false, true, true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // Its handles are opposite, so it is smooth before the merge; whatever differs afterwards
        // comes from the target.
        const CurveNode dropped{vertex(5, {c.distance, 0}), {0, 4}, {0, -4}};
        const auto path =
            object(1, CompoundPath{.openContours = {openCurve({c.target, corner(12, {50, 0}),
                                                               corner(13, {50, 50}), dropped})}});
        PointEditingState state(path.id, {id(5)});
        const auto merged = mergingDroppedVertices(path, {id(5)}, state);
        const auto& compound = *merged.geometry.as<CompoundPath>();
        const CurveNode& last = compound.openContours[0].nodes.back();
        EXPECT_EQ(last.isSmooth(), c.isSmooth);
        EXPECT_EQ(last.incoming != Point{}, c.keepsHandles);
        EXPECT_TRUE(merged.isValid());
        if (!c.merges) {
            EXPECT_EQ(merged, path);
            continue;
        }
        EXPECT_EQ(last.anchor.position, c.target.anchor.position);
        EXPECT_EQ(compound.welds, (SharedList<CompoundPath::Weld>{{id(11), id(5)}}));
        // The state began with 5 selected. The weld lists the target first, and the selection
        // passes to that vertex.
        EXPECT_EQ(state.selectedVertexIDs, IDSet{id(11)});
    }
}

TEST(MergingVertices, weldsAllThatLieOnEachOther) {
    const CompoundPath plain{
        .contours = {{{corner(1, {0, 0}), corner(2, {9, 0}), corner(3, {9, 9})}}}};
    EXPECT_FALSE(mergingOverlappingVertices(plain));
    CompoundPath twice = plain;
    twice.contours.edit()[0].nodes.push_back(corner(4, {9, 9}));
    const auto merged = mergingOverlappingVertices(twice);
    // Nodes 3 and 4 both lie at (9, 9). Once they are welded, a second pass finds nothing to do
    // and returns nothing.
    ASSERT_TRUE(merged);
    EXPECT_EQ(merged->welds, (SharedList<CompoundPath::Weld>{{id(3), id(4)}}));
    EXPECT_FALSE(mergingOverlappingVertices(*merged));
}

}  // namespace
}  // namespace zerafin::test
