/*
 * Checks compound paths: bounds and cached paths after edits, validity, conversion from plain
 * paths, welds, cleaning, fitting and JSON. The tests start mostly from triangle() or from nodes
 * made by corner(), whose small numbered ids make welds and merged nodes easy to name. Larger
 * groups of inputs sit in tables, and SCOPED_TRACE names the row that failed. Several tests apply
 * steps to one path in sequence, so their later expectations depend on the earlier calls.
 */
#include "core/geometry/CompoundPath.h"

#include <gmock/gmock.h>

#include <thread>

namespace zerafin {

namespace {

using testing::ElementsAre;

UUID id(int number) {
    UUID id;
    // Only the low eight bits survive: 257 gives the same id as 1.
    id.bytes[15] = static_cast<std::uint8_t>(number);
    return id;
}

CurveNode corner(int number, Point at) {
    // No handles and no stored smoothness, so the sides between such nodes are straight.
    return {{id(number), at}, {}, {}, {}};
}

CompoundPath triangle() {
    return {.contours = {ClosedCurve{{corner(1, {0, 0}), corner(2, {10, 0}), corner(3, {0, 10})}}}};
}

}  // namespace

TEST(CompoundPath, followsItsListsAndLeavesCopiesAlone) {
    CompoundPath original = triangle();
    EXPECT_EQ(original.bounds(), (Rect{0, 0, 10, 10}));
    // A copy hands out the very storage of the original's fill path, not just an equal one.
    EXPECT_TRUE(
        original.cachedPaths().fill.sharesStorage(CompoundPath(original).cachedPaths().fill));

    CompoundPath edited = original;
    // Both lists go through edit(), the outer one for the contour and the inner one for its node.
    // The original must keep its width of 10 afterwards.
    edited.contours.edit()[0].nodes.edit()[1].anchor.position = {20, 0};
    EXPECT_EQ(edited.bounds(), (Rect{0, 0, 20, 10}));
    EXPECT_EQ(edited.bounds(AffineTransform::scale(2, 1)), (Rect{0, 0, 40, 10}));
    EXPECT_EQ(original.bounds(), (Rect{0, 0, 10, 10}));

    // The line has width 4, so painted reaches 2 above y = -5, to -7, and down to the triangle's
    // 10: a height of 17. The outline ignores the width and starts at -5, open holds just the
    // line, and fill just the triangle.
    edited.lines = {LineGeometry{{id(4), {0, -5}}, {id(5), {20, -5}}, 4}};
    EXPECT_EQ(edited.cachedPaths().painted.boundingBox(), (Rect{0, -7, 20, 17}));
    EXPECT_EQ(edited.cachedPaths().outline.boundingBox(), (Rect{0, -5, 20, 15}));
    EXPECT_EQ(edited.cachedPaths().open.boundingBox(), (Rect{0, -5, 20, 0}));
    EXPECT_EQ(edited.cachedPaths().fill.boundingBox(), (Rect{0, 0, 20, 10}));
}

TEST(CompoundPath, isReadFromManyThreads) {
    for (int round = 0; round < 50; ++round) {
        // A new path in each round, so nobody has asked it for bounds or cached paths before the
        // threads start.
        const CompoundPath path = triangle();
        std::vector<std::thread> readers;
        for (int i = 0; i < 4; ++i)
            readers.emplace_back([copy = path, &path, i] {
                // Half of the readings go to the shared path and half to a copy of it. The scale
                // differs by thread, with widths of 10, 20, 30 and 40, so a result mixed up
                // between threads would show.
                EXPECT_EQ(path.bounds(AffineTransform::scale(i + 1, 1)).width, 10 * (i + 1));
                // ClosedCurve::path() gives a triangle one move, three cubics and a close.
                EXPECT_EQ(copy.cachedPaths().fill.elements().size(), 5u);
            });
        // The threads hold a reference to path, so they must end before the round does.
        for (auto& reader : readers) reader.join();
    }
}

TEST(CompoundPath, validity) {
    // Each case changes a triangle of its own, so no change carries over to the next one.
    const auto changed = [](auto change) {
        CompoundPath path = triangle();
        change(path);
        return path.isValid();
    };
    const auto flat = [](CompoundPath& path) {
        // Replaces the whole path, triangle included: an open curve may be flat and stand alone,
        // while a closed one needs an area.
        path = {.openContours = {OpenCurve{{corner(1, {0, 5}), corner(2, {10, 5})}}}};
    };
    const struct {
        const char* name;
        bool valid;
        std::function<void(CompoundPath&)> change;
    } cases[] = {
        {"as it is", true, [](CompoundPath&) {}},
        {"nothing in it", false, [](CompoundPath& path) { path = {}; }},
        {"a flat open curve", true, flat},
        {"a single point", true,
         [](CompoundPath& path) {
             path.openContours = {OpenCurve{{corner(7, {0, 0})}}};
         }},
        {"an open curve without nodes", false,
         [](CompoundPath& path) { path.openContours = {OpenCurve{}}; }},
        {"an id used twice", false,
         [](CompoundPath& path) {
             // Id 1 already belongs to a corner of the triangle; ids must differ across all
             // curves, not just within one.
             path.openContours = {OpenCurve{{corner(1, {0, 0})}}};
         }},
        {"a weld", true,
         [](CompoundPath& path) {
             // Node 7 lies on the triangle's corner 2 at (10, 0), so the two may be welded. In the
             // next case corners 1 and 2 are 10 apart and may not.
             path.openContours = {OpenCurve{{corner(7, {10, 0})}}};
             path.welds = {{id(2), id(7)}};
         }},
        {"a weld of two places", false,
         [](CompoundPath& path) {
             path.welds = {{id(1), id(2)}};
         }},
        {"a weld of one", false, [](CompoundPath& path) { path.welds = {{id(1)}}; }},
        {"a weld of strangers", false,
         [](CompoundPath& path) {
             // No node has the id 99.
             path.welds = {{id(1), id(99)}};
         }},
        {"256 components", true,
         [](CompoundPath& path) {
             // 255 open curves and the triangle make 256 components.
             for (int i = 1; i < 256; ++i) path.openContours.push_back({{corner(i + 3, {0, 0})}});
             // The numbered ids wrap at 256, so i = 254 would bring back the triangle's id 1 and
             // fail for the wrong reason. Random ids replace them.
             for (int i = 0; i < 255; ++i)
                 path.openContours.edit()[i].nodes.edit()[0].anchor.id = UUID::random();
         }},
        {"257 components", false,
         [](CompoundPath& path) {
             // One curve more than above: 256 and the triangle.
             for (int i = 1; i < 257; ++i)
                 path.openContours.push_back({{{{UUID::random(), {}}, {}, {}, {}}}});
         }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(changed(c.change), c.valid);
    }
}

TEST(CompoundPath, fromPathKeepsCurvesAndGivesLensesAThirdNode) {
    PathBuilder lens, quadratic, flat;
    // The control polygon of the first cubic is about 32.4 long and that of the second about 24.1,
    // so the first one is halved and the third node lies at (10, 7.5).
    lens.move({0, 0}), lens.cubic({5, 10}, {15, 10}, {20, 0}),
        lens.cubic({15, -5}, {5, -5}, {0, 0}), lens.close();
    // Has three sides with the closing one, so nothing needs to be halved.
    quadratic.move({0, 0}), quadratic.quadratic({5, 10}, {10, 0}), quadratic.line({5, -9}),
        quadratic.close();
    flat.move({0, 0}), flat.line({2, 2}), flat.line({4, 4}), flat.close();
    PathBuilder withFlat = quadratic;
    // The flat part spans 0 to 4 in y and lies within the -9 to 5 of the rest, so leaving it out
    // doesn't change the expected box.
    withFlat.append(flat.build());

    const struct {
        const char* name;
        Path path;
        std::vector<std::size_t> nodes;
    } cases[] = {
        {"rectangle", Path::rectangle({0, 0, 5, 5}), {4}},
        {"ellipse", Path::ellipse({0, 0, 5, 8}), {4}},
        {"lens", lens.build(), {3}},
        {"quadratic", quadratic.build(), {3}},
        {"a part without area", withFlat.build(), {3}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto compound = CompoundPath::fromPath(c.path);
        ASSERT_TRUE(compound);
        std::vector<std::size_t> nodes;
        for (const auto& contour : compound->contours) nodes.push_back(contour.nodes.size());
        EXPECT_EQ(nodes, c.nodes);
        const Rect box = compound->bounds(), expected = c.path.boundingBox();
        EXPECT_NEAR(box.y, expected.y, 1e-12);
        EXPECT_NEAR(box.maxY(), expected.maxY(), 1e-12);
    }
}

TEST(CompoundPath, fromPathSaysWhatWasTooMuch) {
    using enum CompoundPath::Refusal;
    // Each contour has pointCount nodes: a start at the foot of its row, then points 2 and 1 above
    // it in turn. Rows are 3 apart and don't touch. With two points the contour runs along a line
    // and back, which has no area.
    const auto comb = [](int contourCount, int pointCount) {
        PathBuilder builder;
        for (int i = 0; i < contourCount; ++i) {
            builder.move({0, i * 3.0});
            for (int k = 1; k < pointCount; ++k) builder.line({k * 0.1, i * 3.0 + k % 2 + 1});
            builder.close();
        }
        return builder.build();
    };
    // The limits are met exactly by 256 contours and by 100 × 100 nodes, while 100 × 101 gives
    // 10,100. The last rectangle starts at the largest coordinate allowed, and its width takes the
    // right edge beyond.
    const struct {
        const char* name;
        Path path;
        std::optional<CompoundPath::Refusal> refusal;
    } cases[] = {
        {"nothing", Path(), noArea},
        {"a straight line", comb(1, 2), noArea},
        {"256 contours", comb(256, 3), std::nullopt},
        {"257 contours", comb(257, 3), tooManyContours},
        {"10,000 nodes", comb(100, 100), std::nullopt},
        {"more nodes", comb(100, 101), tooManyVertices},
        {"too far away", Path::rectangle({1e12, 0, 10, 10}), outOfBounds},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        std::optional<CompoundPath::Refusal> refusal;
        // The optional must hold a value before its address can be passed on. Since fromPath()
        // leaves the value alone on success, it is reset then to mean no refusal.
        refusal.emplace();
        if (CompoundPath::fromPath(c.path, &*refusal)) refusal.reset();
        EXPECT_EQ(refusal, c.refusal);
    }
}

TEST(CompoundPath, weldsWhatLiesAtOnePoint) {
    CompoundPath path = triangle();
    // Nodes 9 and 7 lie on the triangle's corner 2, and 8 lies alone. The curve lists 9 before 7,
    // yet the weld is expected in the order of the ids.
    path.openContours = {OpenCurve{{corner(9, {10, 0}), corner(8, {3, 3}), corner(7, {10, 0})}}};
    path.weldOverlappingVertices();
    EXPECT_THAT(path.welds.vector(), ElementsAre(ElementsAre(id(2), id(7), id(9))));

    // Id 7 brings in its partners 2 and 9; id 8 has none and just stays.
    EXPECT_THAT(CompoundPath::includingWeldPartners({id(7), id(8)}, path.welds),
                ElementsAre(id(2), id(7), id(8), id(9)));
}

TEST(CompoundPath, collapsesWeldedNeighbours) {
    CompoundPath path = triangle();
    path.contours = {ClosedCurve{{corner(1, {0, 0}), corner(2, {10, 0}), corner(3, {10, 0}),
                                  corner(4, {0, 10}), corner(5, {0, 0})}}};
    // A handle on the second of the two coincident nodes shows which parts the merged node takes
    // from which.
    path.contours.edit()[0].nodes.edit()[2].outgoing = {0, 4};
    path.weldOverlappingVertices();

    CompoundPath untouched = path;
    // Node 4 is in no weld, so nothing may collapse, though 2 and 3 are coincident neighbours.
    untouched.collapseCoincidentWelds({id(4)});
    EXPECT_EQ(untouched, path);

    path.collapseCoincidentWelds({id(3)});
    ASSERT_EQ(path.contours[0].nodes.size(), 4u);
    // The merged node has the id of the first and the outgoing handle of the second. The weld of 2
    // and 3 is gone with it, and that of 1 and 5 remains.
    EXPECT_EQ(path.contours[0].nodes[1], (CurveNode{{id(2), {10, 0}}, {}, {0, 4}, {}}));
    EXPECT_THAT(path.welds.vector(), ElementsAre(ElementsAre(id(1), id(5))));

    path.collapseCoincidentWelds({id(1)});  // across the closing segment
    EXPECT_EQ(path.contours[0].nodes.size(), 3u);
    EXPECT_TRUE(path.welds.empty());
    EXPECT_TRUE(path.isValid());
}

TEST(CompoundPath, cleansSegmentsThatAreAllButAPoint) {
    const std::vector<UUID> ids{id(1), id(2), id(3), id(4)};
    CompoundPath ellipse{.contours = {ClosedCurve::ellipse({0, 0, 50, 20}, ids)}};
    EXPECT_FALSE(ellipse.cleanOverlappingVertices());

    auto nodes = ellipse.contours[0].nodes.vector();
    CurveNode twin = nodes[1];
    // The twin lies 1e-8 from the node it copies but keeps handles about 5.5 long, so the tiny
    // segment between them would bulge out and back.
    twin.anchor = {id(9), nodes[1].anchor.position + Point{0, 1e-8}};
    nodes.insert(nodes.begin() + 2, twin);
    ellipse.contours = {ClosedCurve{nodes}};

    const IDSet elsewhere{id(4)}, here{id(9)};
    // Given ids limit the cleaning: node 4 is on the far side of the ellipse, node 9 is an end of
    // the tiny segment.
    EXPECT_FALSE(ellipse.cleanOverlappingVertices(&elsewhere));
    EXPECT_TRUE(ellipse.cleanOverlappingVertices(&here));
    EXPECT_EQ(ellipse.contours[0].nodes[1].outgoing, Point{});
    EXPECT_EQ(ellipse.contours[0].nodes[2].incoming, Point{});
    // Without an outgoing handle the handles alone would say no, so this holds only if the
    // smoothness is now stored in the node.
    EXPECT_TRUE(ellipse.contours[0].nodes[1].isSmooth());
    EXPECT_FALSE(ellipse.cleanOverlappingVertices());
}

TEST(CompoundPath, fittingMovesAnAxisWithoutExtent) {
    CompoundPath path{.openContours = {OpenCurve{{corner(1, {0, 5}), corner(2, {10, 5})}}}};
    // The flat axis is given one pixel here, but bounds() below keeps its height of 0.
    EXPECT_EQ(path.integralBounds(), (Rect{0, 5, 10, 1}));
    // Width 10 becomes 20. Height 0 can't be scaled, so y just moves from 5 to 50 and the target's
    // height of 8 goes unused.
    EXPECT_EQ(path.fitted(path.bounds(), {100, 50, 20, 8}).bounds(), (Rect{100, 50, 20, 0}));
}

TEST(CompoundPath, writesEmptyListsOnlyForContours) {
    CompoundPath open{.openContours = {OpenCurve{{corner(1, {0, 5})}}}};
    const std::string text = json::write(open);
    // Empty lines and welds and the absent smooth leave no trace in the text, while contours is
    // written even when empty.
    EXPECT_EQ(text, R"({"contours":[],"openContours":[{"nodes":[{"anchor":)"
                    R"({"id":"00000000-0000-0000-0000-000000000001","position":[0,5]},)"
                    R"("incoming":[0,0],"outgoing":[0,0]}]}]})");
    EXPECT_EQ(json::read<CompoundPath>(text), open);
}

}  // namespace zerafin
