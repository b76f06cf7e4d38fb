/*
 * Checks the geometry kinds through their public methods: the stored form, boxes, snap points,
 * resizing, corner radii and fresh vertex ids. Most tests run a table of cases through one loop,
 * with a trace or message that names the failing case. The shapes declared first are shared by
 * several tests and never changed; a test that needs another variant copies one.
 */
#include "core/model/DrawingGeometry.h"

#include <gmock/gmock.h>

#include "core/model/TestObjects.h"

namespace zerafin {

namespace {

using namespace test;

CurveNode node(int number, Point at, Point outgoing = {}) {
    return {vertex(number, at), {}, outgoing, {}};
}

const PolygonGeometry polygon{{vertex(1, {0, 0}), vertex(2, {10, 0}), vertex(3, {0, 20})}};
// The last anchor lies at x = 0.5 on purpose: the curve still must not count as fractional,
// because freeform shapes are exempt.
const ClosedCurve curve{{node(1, {0, 0}, {5, 5}), node(2, {10, 0}), node(3, {0.5, 20})}};
CompoundPath openPath(Point from, Point to) {
    CompoundPath path;
    path.openContours.push_back({{node(4, from), node(5, to)}});
    return path;
}
// A level line without height. Its box is nevertheless 1 high, which gives resizing something to
// divide by.
const CompoundPath flat = openPath({0, 7}, {30, 7});
const NativeText text{{5, 5, 40, 20}, {TextRun{"Hello", {"Helvetica", "Helvetica"}, {}}}};

}  // namespace

TEST(DrawingGeometry, everyKindComesBackFromItsStoredForm) {
    const struct {
        const char* name;
        DrawingGeometry geometry;
    } cases[] = {
        {"image", ReferenceImage{{0, 0, 5, 5}, Data(std::string_view("png"))}},
        {"pdf", PreservedPDF{{0, 0, 5, 5}, Data(std::string_view("%PDF-"))}},
        {"text", text},
        {"rectangle", RectangleGeometry{{1, 2, 3, 4}}},
        {"roundedRectangle", RoundedRectangleGeometry{{1, 2, 30, 40}, 5}},
        {"ellipse", EllipseGeometry{{1, 2, 3, 4}}},
        {"line", line({0, 0}, {5, 5}, 2)},
        {"curve", curve},
        {"compound", flat},
        {"polygon", polygon},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const std::string stored = json::write(c.geometry);
        EXPECT_THAT(stored, testing::StartsWith(std::string("{\"") + c.name + "\":{\"_0\":"));
        // Comparing the value read back covers each field that takes part in equality, while the
        // prefix above pins the name and the wrapper.
        EXPECT_EQ(json::read<DrawingGeometry>(stored), c.geometry);
    }
    // Spelled out in full, because a round trip alone would also pass if reading and writing
    // changed together and existing documents became unreadable.
    EXPECT_EQ(json::write(DrawingGeometry(RectangleGeometry{{1, 2, 3, 4}})),
              R"({"rectangle":{"_0":[[1,2],[3,4]]}})");
}

TEST(DrawingGeometry, readsExactlyOneKind) {
    const struct {
        const char* stored;
        const char* failure;
    } cases[] = {
        {R"({"rectangle":{"_0":[[1,2],[3,4]]},"note":1})", ""},
        {R"({})", "Invalid number of keys found, expected one."},
        {R"({"Rectangle":{"_0":[[1,2],[3,4]]}})", "Invalid number of keys found, expected one."},
        {R"({"rectangle":{},"line":{}})", "Invalid number of keys found, expected one."},
        {R"({"line":{}})", "At line: The member \"_0\" is missing."},
    };
    for (const auto& c : cases) {
        // Stays empty if reading succeeds, which the first case expects: unknown keys beside the
        // kind are ignored. Names are case-sensitive, so "Rectangle" counts as no kind at all.
        std::string failure;
        try {
            json::read<DrawingGeometry>(std::string_view(c.stored));
        } catch (const json::DecodingError& error) {
            failure = error.what();
        }
        EXPECT_EQ(failure, c.failure) << c.stored;
    }
}

TEST(DrawingGeometry, boxes) {
    const struct {
        const char* name;
        DrawingGeometry geometry;
        Rect bounds;
        bool fractional;
    } cases[] = {
        {"rectangle", RectangleGeometry{{1, 2, 3.5, 4}}, {1, 2, 3.5, 4}, true},
        {"text", text, {5, 5, 40, 20}, false},
        {"line", line({0, 10}, {10, 10}, 3), {0, 9, 10, 3}, false},
        {"fractional line", line({0.5, 10}, {10, 10}, 2), {0, 9, 10, 2}, true},
        {"curve", curve, {0, 0, 10, 20}, false},
        {"flat compound", flat, {0, 7, 30, 1}, false},
        {"polygon", polygon, {0, 0, 10, 20}, false},
        {"empty polygon", PolygonGeometry{}, {}, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // The fractional line shows why both are tested: its box is whole although one end lies at
        // 0.5. An empty polygon has a zero box, not a null one.
        EXPECT_EQ(c.geometry.bounds(), c.bounds);
        EXPECT_EQ(c.geometry.hasFractionalCoordinates(), c.fractional);
    }
}

TEST(DrawingGeometry, snapPoints) {
    // Both describe the same area, the second from its lower right corner with negative sizes.
    const Rect box{10, 20, 40, 30}, flipped{50, 50, -40, -30};
    const std::vector<Point> corners{{10, 20}, {50, 20}, {50, 50}, {10, 50}};
    EXPECT_EQ(DrawingGeometry(RectangleGeometry{box}).snapPoints(), corners);
    EXPECT_EQ(DrawingGeometry(RectangleGeometry{flipped}).snapPoints(), corners);
    EXPECT_EQ(DrawingGeometry(EllipseGeometry{box}).snapPoints(),
              (std::vector<Point>{{30, 20}, {50, 35}, {30, 50}, {10, 35}}));
    EXPECT_EQ(DrawingGeometry(line({1, 2}, {3, 4})).snapPoints(),
              (std::vector<Point>{{1, 2}, {3, 4}}));
    const auto rounded = DrawingGeometry(RoundedRectangleGeometry{box, 5}).snapPoints();
    EXPECT_EQ(rounded.size(), 8u);
    // The outline starts on the upper edge where the right corner begins: 50 - 5 = 45.
    EXPECT_EQ(rounded[0], (Point{45, 20}));
    EXPECT_TRUE(DrawingGeometry(NativeText{box, {}}).snapPoints().empty());
}

TEST(DrawingGeometry, fitsIntoABox) {
    // Only 7 high, so a radius of at most 3 fits and the 9 asked for below is cut down to it.
    const Rect target{100, 200, 21, 7};
    const struct {
        const char* name;
        DrawingGeometry geometry, fitted;
    } cases[] = {
        {"ellipse", EllipseGeometry{{1, 2, 3, 4}}, EllipseGeometry{target}},
        {"a radius that no longer fits", RoundedRectangleGeometry{{0, 0, 40, 40}, 9},
         RoundedRectangleGeometry{target, 3}},
        {"polygon on whole pixels", polygon,
         PolygonGeometry{{vertex(1, {100, 200}), vertex(2, {121, 200}), vertex(3, {100, 207})}}},
        {"flat compound", flat, openPath({100, 200}, {121, 200})},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // Each shape is resized from its own box, so it should fill the target. The flat path goes
        // from the top of its box, y = 7, to the top of the target, y = 200.
        EXPECT_EQ(c.geometry.fitted(true, c.geometry.bounds(), target), c.fitted);
    }
    // At a width of 1 no whole radius is left, so the kind itself has to change to a plain
    // rectangle.
    const Rect square{0, 0, 40, 40};
    EXPECT_EQ(
        DrawingGeometry(RoundedRectangleGeometry{square, 9}).fitted(true, square, {0, 0, 1, 40}),
        DrawingGeometry(RectangleGeometry{{0, 0, 1, 40}}));
}

TEST(DrawingGeometry, cornerRadiusIsWholeAndFits) {
    // The shorter side is 25, which leaves 12 as the largest whole radius.
    const DrawingGeometry box = RectangleGeometry{{0, 0, 40, 25}};
    const struct {
        double asked;
        std::optional<double> radius;
    } cases[] = {{2.5, 3}, {0.4, 0}, {-5, 0}, {99, 12}, {INFINITY, 12}, {NAN, 0}};
    for (const auto& c : cases)
        EXPECT_EQ(box.withCornerRadius(c.asked).cornerRadius(), c.radius) << c.asked;
    // Shapes without a corner radius come back unchanged instead of failing.
    EXPECT_EQ(DrawingGeometry(polygon).withCornerRadius(5), DrawingGeometry(polygon));
}

TEST(DrawingGeometry, freshVertexIDsKeepWelds) {
    CompoundPath welded = flat;
    // Starts at (30, 7), where the flat path ends, so that welding finds two vertices at one
    // place, one from each contour.
    welded.openContours.push_back(OpenCurve{{node(6, {30, 7}), node(7, {40, 0})}});
    welded.weldOverlappingVertices();
    const DrawingGeometry copy = DrawingGeometry(welded).withFreshVertexIDs();
    // Stops here on failure, since what follows reaches into the welds and contours by index.
    ASSERT_TRUE(copy.isValid());
    const auto& compound = *copy.as<CompoundPath>();
    // The weld must name the new ids of the two vertices that met, in whichever order.
    EXPECT_THAT(compound.welds[0],
                testing::UnorderedElementsAre(compound.openContours[0].nodes[1].anchor.id,
                                              compound.openContours[1].nodes[0].anchor.id));
    // Compares every new id with every old one, so a single vertex that kept its id is found.
    for (const auto& vertex : copy.vertices())
        for (const auto& old : welded.vertices()) EXPECT_NE(vertex.id, old.id);
}

}  // namespace zerafin
