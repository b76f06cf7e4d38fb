/*
 * Checks what a drag lands on and what the user is told about it, by running queries against small
 * scenes whose distances can be worked out by hand. Most tests switch on just the kinds they are
 * about, add the answered offset to the pointer and compare the matches as short text. One test
 * feeds each answer into the next query to see that snapping holds, and the last compares a
 * crowded scene with its objects taken one at a time.
 */
#include "core/snapping/SnapScene.h"

#include <gtest/gtest.h>

#include <random>

#include "core/model/TestObjects.h"
#include "platform/base/NumberText.h"

namespace zerafin {

namespace {

using namespace test;

const Artboard board{.bounds = {0, 0, 1000, 1000}};

// Starts from settings with nothing switched on, so that a kind which isn't named can't win a
// case. Whole pixels are off unless asked for, which lets the landings be exact.
SnapSettings only(std::initializer_list<SnapKind> kinds, bool pixel = false) {
    SnapSettings settings = SnapSettings::unsnapped;
    settings.pixel = pixel;
    for (const SnapKind kind : kinds) settings[kind] = true;
    return settings;
}

LayoutGuide column(int number, double x) {
    return {id(number), GuideOrientation::vertical, x};
}
LayoutGuide row(int number, double y) {
    return {id(number), GuideOrientation::horizontal, y};
}

// "Edge x + Guide y tied": what a user is told, and on which axes.
std::string described(const SnapResult& result) {
    // Indexed by SnapAxes. A match on both axes gets no suffix, just as one on none.
    constexpr const char* axes[] = {"", " x", " y", ""};
    std::string text;
    for (const SnapMatch& match : result.matches) {
        if (!text.empty()) text += " + ";
        text += std::string(rawValue(match.kind)) + axes[match.axes];
        if (match.feature) text += " " + std::string(rawValue(*match.feature));
        // Leaves out residuals that are mere rounding noise, so that only a landing visibly off
        // its target is reported.
        if (match.residual > 1e-6) text += " off " + shortNumberText(match.residual);
        if (match.tied) text += " tied";
    }
    return text;
}

void expectNear(Point actual, Point expected, double tolerance = 1e-9) {
    EXPECT_NEAR(actual.x, expected.x, tolerance);
    EXPECT_NEAR(actual.y, expected.y, tolerance);
}

DrawingObject transformed(DrawingObject object, ObjectTransform transform) {
    object.transform = transform;
    return object;
}

}  // namespace

// Runs a table of pointers through one scene. Distances are multiplied by the zoom before they
// meet the radius of 8: the corner at (100, 100) is 6.4 from (95, 96), which snaps at zoom 1 but
// counts as 12.8 at zoom 2. The radius itself still counts, so 92 snaps to 100 and 91.99 doesn't.
TEST(SnapScene, pointsLandOnWhatTheySee) {
    using enum SnapKind;
    Artboard lined = board;
    // The two columns are 10 apart, so that a pointer at 205 is 5 from either. Of equal candidates
    // the smaller key wins, here that of the column at 200.
    lined.layout.guides = {column(1, 200), column(2, 210), row(3, 60)};
    // Grid lines fall on multiples of 50 and 40: (247, 434) is nearest to 5 * 50 = 250 and 11 * 40
    // = 440.
    lined.layout.grid = {.isVisible = true, .spacingX = 50, .spacingY = 40};
    const SnapScene scene(
        {rectangle(1, {100, 100, 50, 30}), rectangle(2, {300.25, 100.5, 50, 30}),
         // A quarter turn about the origin, then away from it; and a mirrored one.
         transformed(rectangle(3, {0, 0, 40, 20}), {0, 1, -1, 0, 520, 100}),
         transformed(rectangle(4, {0, 0, 40, 20}), {-1, 0, 0, 1, 640, 100}),
         object(5, EllipseGeometry{{500, 500, 100, 100}}), object(6, line({700, 100}, {760, 180})),
         // Far beyond the artboard, and almost nothing.
         rectangle(7, {1e9, 1e9, 1e6, 1e6}), rectangle(8, {800, 800, 1, 1})},
        lined);

    // With whole pixels the offset is rounded, not the target. From (296, 101) to the corner
    // (300.25, 100.5) it is (4.25, -0.5), which becomes (4, -1), and the point lands on (300,
    // 100). What is left, 0.25 and 0.5, makes the residual of 0.559. Where two matches are told,
    // the nearer comes first: at (196, 57) the row is 3 away and the column 4.
    const struct {
        const char* name;
        SnapSettings settings;
        Point pointer;
        double zoom;
        Point landing;
        const char* told;
    } cases[] = {
        {"corner", only({point}), {95, 96}, 1, {100, 100}, "Point"},
        {"corner, seen from too near", only({point}), {95, 96}, 2, {95, 96}, ""},
        {"just within the radius", only({point}), {92, 100}, 1, {100, 100}, "Point"},
        {"just outside", only({point}), {91.99, 100}, 1, {91.99, 100}, ""},
        {"side", only({edge}), {97, 115}, 1, {100, 115}, "Edge x"},
        {"two sides", only({edge}), {103, 104}, 1, {100, 100}, "Edge x + Edge y"},
        {"corner rather than side", only({point, edge}), {97, 96}, 1, {100, 100}, "Point tied"},
        {"smart finds both", only({smart}), {97, 115}, 1, {100, 115}, "Edge x"},
        {"whole pixels", only({edge}, true), {298, 115}, 1, {300, 115}, "Edge x off 0.25"},
        {"halves go away from zero",
         only({point}, true),
         {296, 101},
         1,
         {300, 100},
         "Point off 0.5590169943749475"},
        {"turned", only({point}), {523, 143}, 1, {520, 140}, "Point"},
        {"turned side", only({edge}), {497, 120}, 1, {500, 120}, "Edge x"},
        {"mirrored", only({point}), {597, 123}, 1, {600, 120}, "Point"},
        {"slanted line", only({edge}), {726, 143}, 1, {730, 140}, "Edge"},
        {"extreme of a curve", only({edge}), {550, 494}, 1, {550, 500}, "Edge tied"},
        {"the same at 64000 %", only({edge}), {550, 499.99}, 640, {550, 500}, "Edge tied"},
        {"large, at 1 %", only({point}), {1e9 - 500, 1e9 + 300}, 0.01, {1e9, 1e9}, "Point"},
        {"small, at 64000 %", only({point}), {801.01, 801.005}, 640, {801, 801}, "Point"},
        {"tied guides", only({guide}), {205, 300}, 1, {200, 300}, "Guide x tied"},
        {"guides cross", only({guide}), {196, 57}, 1, {200, 60}, "Guide y + Guide x"},
        {"no guide off the artboard", only({guide}), {200, -3}, 1, {200, -3}, ""},
        {"grid", only({grid}), {247, 434}, 1, {250, 440}, "Grid x + Grid y"},
        {"nothing near", only({smart, guide, grid}), {925, 20}, 1, {925, 20}, ""},
        {"no zoom", only({point}), {95, 96}, 0, {95, 96}, ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto result =
            scene.snapPoint({.points = {c.pointer}, .zoom = c.zoom, .settings = c.settings});
        // Where nothing snaps the offset is (0, 0), so the landing in the table is the pointer
        // itself.
        expectNear(c.pointer + result.offset, c.landing);
        EXPECT_EQ(described(result), c.told);
    }
}

// The drag has moved the point by whole pixels; what is left of the way decides what is near.
TEST(SnapScene, theRestOfTheWayCountsButIsReplaced) {
    // The left side at x = 100 is the only one in reach of the points below; the top at y = 100 is
    // 15 away.
    const SnapScene scene({rectangle(1, {100, 100, 50, 30})}, board);
    SnapQuery query{.points = {{92, 115}}, .settings = only({SnapKind::edge}, true)};
    // Exactly 8 away, which is still near enough.
    EXPECT_EQ(scene.snapPoint(query).offset, (Point{8, 0}));
    query.offset = {-0.25, 0.375};
    EXPECT_EQ(scene.snapPoint(query), SnapResult{}) << "8.25 away, and the point stays whole";

    // With the offset the pointer is at 96.75, thus 3.25 away, but the answer counts from the
    // point at 97 and is 3.
    query.points = {{97, 115}};
    // The side holds x alone, so the drag is free to put whatever it likes into y.
    query.adjust = [](Point offset) { return Point{offset.x, 7}; };
    EXPECT_EQ(scene.snapPoint(query).offset, (Point{3, 7}));
    // Changes the very axis that snaps, from 3 to 4, which would miss the side.
    query.adjust = [](Point offset) { return Point{offset.x + 1, 0}; };
    EXPECT_EQ(scene.snapPoint(query), SnapResult{}) << "the drag can't get there";
}

// A target is caught within 8 and held within 12. At 211 the column at 200 is kept, 11 away,
// although the one at 215 is only 4 away. At 212.5 it is lost, and then the other is held back as
// far as 203, which is 12 from it.
TEST(SnapScene, whatHasSnappedIsHeldOnTo) {
    Artboard lined = board;
    lined.layout.guides = {column(1, 200), column(2, 215)};
    const SnapScene scene({}, lined);
    SnapQuery query{.settings = only({SnapKind::guide})};
    const struct {
        double pointer, landing;
    } steps[] = {{207, 200}, {211, 200}, {212, 200}, {212.5, 215}, {203, 215}, {202, 200}};
    for (const auto& step : steps) {
        query.points = {{step.pointer, 500}};
        const auto result = scene.snapPoint(query);
        EXPECT_EQ(step.pointer + result.offset.x, step.landing) << step.pointer;
        // Without this each step would stand alone, and 211 would go to 215.
        query.previous = result.matches;
    }
}

// Alignment takes a single coordinate from a target, however far away it is on the other axis. The
// first point is 3 right of the column of corners at x = 100, the second 2 above the row at y =
// 300, and the two matches together make the offset.
TEST(SnapScene, movingThingsLineUp) {
    const SnapScene scene({rectangle(1, {100, 100, 50, 30}), rectangle(2, {400, 300, 20, 20})},
                          board);
    // Two corners of something that moves: one comes near a column, the other near a row.
    SnapQuery query{.points = {{103, 700}, {603, 298}}, .settings = only({SnapKind::smart})};
    const auto both = scene.snapMovingBounds(query, {});
    EXPECT_EQ(both.offset, (Point{-3, 2}));
    // The row is nearer than the column and so comes first. Both are tied, since each holds two
    // corners of its rectangle.
    EXPECT_EQ(described(both), "Point y tied + Point x tied");
    EXPECT_EQ(both.matches.at(0).target, (Point{420, 300})) << "the nearest in the row";

    // With one axis locked, the match on the other must still be found by itself.
    EXPECT_EQ(scene.snapMovingBounds(query, {}, xAxis).offset, (Point{-3, 0}));
    EXPECT_EQ(scene.snapMovingBounds(query, {}, yAxis).offset, (Point{0, 2}));
    // The points are neither moving bounds nor part of a resize, so no axis takes part in
    // alignment.
    EXPECT_EQ(scene.snapPoint(query), SnapResult{}) << "single points don't line up";
}

// The first half brings a point to the outline of a letter, the second moves a text whose baseline
// should settle on a guide.
TEST(SnapScene, textSnapsByItsLettersAndStandsOnLines) {
    const auto text =
        NativeText::placed({100, 100}, {{"Hx", {"Helvetica", "Helvetica", 0, 100}}}, true);
    DrawingObject shown = object(1, text), faded = shown;
    // An object that can't be seen must not attract, though its geometry is the same.
    faded.appearance.opacity = 0;
    const Rect ink = text.inkBounds();
    // The point is 3 left of the ink and 20 above its bottom, beside the upright stem of the H.
    const SnapQuery query{.points = {{ink.minX() - 3, ink.maxY() - 20}},
                          .settings = only({SnapKind::glyph})};
    const auto stem = SnapScene({shown}, board).snapPoint(query);
    EXPECT_NEAR(stem.offset.x, 3, 1e-6);
    EXPECT_EQ(described(stem), "Glyph x Contour");
    EXPECT_EQ(SnapScene({faded}, board).snapPoint(query), SnapResult{});

    Artboard lined = board;
    lined.layout.guides = {row(1, 507)};
    SnapScene scene({rectangle(1, {300, 300, 10, 10})}, lined);
    // The shift passed below is 500 minus this, so the moved baseline is at 500, 7 above the guide
    // at 507.
    const double baseline = text.baselineGuide({})->a.y;
    // Given as it was before the drag; the search gets the way moved so far separately, as
    // baselineShift.
    scene.movingBaselines = {*text.baselineGuide({})};
    // The corner would lie on the other one, but the text is there to stand.
    const auto standing = scene.snapMovingBounds(
        {.points = {{300, 300}}, .settings = only({SnapKind::point, SnapKind::guide})},
        {0, 500 - baseline});
    EXPECT_EQ(described(standing), "Guide y Baseline");
    // The dragged point is already on the rectangle's corner, at distance 0, and still the
    // baseline decides y.
    EXPECT_NEAR(standing.offset.y, 7, 1e-9);
}

// In a resize the whole dragged edge can meet a point, not just the handle. The right edge is at x
// = 296 from y = 50 to 250, and the corner at (300, 100) is 4 from it but more than 50 from the
// handle.
TEST(SnapScene, draggedEdgesMeetPoints) {
    const SnapScene scene({rectangle(1, {300, 100, 50, 30})}, board);
    const Rect box{100, 50, 196, 200};
    SnapQuery query{.points = {{296, 150}}, .settings = only({SnapKind::point})};
    EXPECT_EQ(scene.snapPoint(query), SnapResult{}) << "the handle itself is far from the corners";
    const auto resized = [&](Point way) {
        return Rect{box.x, box.y, box.width + way.x, box.height};
    };
    query.resize = {ResizeHandle::right, box, {}, resized};
    const auto result = scene.snapPoint(query);
    EXPECT_EQ(result.offset, (Point{4, 0}));
    // The match is told at the place on the edge that meets the corner, not at the handle.
    EXPECT_EQ(result.matches.at(0).actual, (Point{300, 100}));

    // Corners that the edge passes by.
    query.resize->bounds.height = 40;
    // The function has to agree with the shortened bounds, and box is still 200 high. The edge now
    // ends at y = 90, above the corners at 100 and 130.
    query.resize->resized = [&](Point way) { return Rect{box.x, box.y, box.width + way.x, 40}; };
    query.points = {{296, 70}};
    EXPECT_EQ(scene.snapPoint(query), SnapResult{});
    query.settings = only({SnapKind::smart});
    // The edge is upright, so it lines up on x, where both left corners are equally near.
    EXPECT_EQ(described(scene.snapPoint(query)), "Point x tied") << "but it may line up with them";
}

// A guide's target must itself be on the artboard. The side at 503 is 5 from the guide at 498, but
// the board ends at 500, so nothing is found.
TEST(SnapScene, guidesStayOnTheArtboard) {
    Artboard small = board;
    small.bounds = {0, 0, 500, 500};
    const SnapScene scene({rectangle(1, {503, 50, 50, 30}), rectangle(2, {300, 496.5, 50, 30})},
                          small);
    SnapQuery query{.points = {{498, 400}}, .settings = only({SnapKind::edge}, true)};
    EXPECT_EQ(scene.snapGuidePosition(query, GuideOrientation::vertical), SnapResult{});
    EXPECT_EQ(scene
                  .snapGuidePosition({.points = {{20, 498}}, .settings = query.settings},
                                     GuideOrientation::horizontal)
                  .offset,
              (Point{0, -1.5}))
        << "however far along the guide, and not on whole pixels";
    // The same side is 2.5 away, and here whole pixels count: -2.5 is rounded away from zero to
    // -3.
    EXPECT_EQ(
        scene.snapPoint({.points = {{20, 499}}, .settings = query.settings, .axes = yAxis}).offset,
        (Point{0, -3}))
        << "so do other things that move along one axis";
}

// Each case drags one end of a line whose second point stays where it is. The angle is caught
// within 8 of the line, and then the end may be drawn along it: from (196, 122) to (196, 125) on
// the level line, and on to the side at x = 200.
TEST(SnapScene, lineEndsKeepTheirAngle) {
    using enum SnapKind;
    SnapScene scene({rectangle(1, {200, 100, 50, 50}), rectangle(2, {10, 70, 90, 90})}, board);
    // Lies on the fixed end of the case without smart snapping, where it must not attract although
    // it is only 3.2 away.
    scene.extraPoints = {vertex(1, {400, 300})};
    const struct {
        const char* name;
        SnapSettings settings;
        SnapSegment line;
        Point pointer, landing;
        const char* told;
    } cases[] = {
        {"level", only({smart, point}), {{0, 500}, {90, 500}}, {40, 493}, {40, 500}, "Smart"},
        {"far from it", only({smart, point}), {{0, 500}, {90, 500}}, {40, 491}, {40, 491}, ""},
        {"along it to a side",
         only({smart, edge}),
         {{0, 125}, {90, 125}},
         {196, 122},
         {200, 125},
         "Smart + Edge"},
        {"slanted, to a corner",
         only({smart, point}),
         {{0, -100}, {100, 0}},
         {198, 102},
         {200, 100},
         "Smart + Point"},
        {"never to the other end",
         only({smart, point}),
         {{0, 20}, {10, 70}},
         {10, 71},
         {10.192307692307693, 70.96153846153846},
         "Smart"},
        {"nor straight opposite it",
         only({smart, point}),
         {{0, 20}, {90, 20}},
         {90, 23},
         {90, 23},
         ""},
        {"nor without an angle to keep",
         only({point}),
         {{300, 300}, {400, 300}},
         {397, 301},
         {397, 301},
         ""},
        {"nor by two sides at once",
         only({edge}),
         {{500, 500}, {200, 100}},
         {202, 103},
         {200, 103},
         "Edge x"},
    };
    // In the last case the sides at x = 200 and y = 100 are both near, but they cross in the fixed
    // end, so only the nearer one is kept.
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto result = scene.snapOriginalAngle(
            {.points = {c.pointer}, .settings = c.settings, .originalAngleLine = c.line});
        expectNear(c.pointer + result.offset, c.landing);
        EXPECT_EQ(described(result), c.told);
    }
    // Without a zoom nothing can be judged as near, not even a pointer that is right on the line.
    EXPECT_EQ(
        scene.snapOriginalAngle({.points = {{40, 500}},
                                 .zoom = 0,
                                 .originalAngleLine = SnapSegment{{0, 500}, {90, 500}, {}, {}}}),
        SnapResult{});
}

// The sides at x = 200 and y = 100 would again put the end on the fixed one. The second rectangle
// offers its top at y = 108, 5 away, so the nearest side is kept and joined by that one instead of
// staying alone.
TEST(SnapScene, lineEndsTakeTheNextBestSide) {
    const SnapScene scene({rectangle(1, {200, 100, 50, 50}), rectangle(2, {150, 108, 90, 90})},
                          board);
    const auto result =
        scene.snapOriginalAngle({.points = {{202, 103}},
                                 .settings = only({SnapKind::edge}),
                                 .originalAngleLine = SnapSegment{{500, 500}, {200, 100}}});
    EXPECT_EQ(result.offset, (Point{-2, 5}));
    EXPECT_EQ(described(result), "Edge x + Edge y");
}

// Every object alone is searched without any help of an index.
TEST(SnapScene, findsTheBestOfManyObjects) {
    // The fixed seed, and a plain remainder instead of a library distribution, give the same scene
    // on every platform.
    std::mt19937 random(5);
    const auto pick = [&](int count) { return static_cast<int>(random() % count); };
    // Places are multiples of 5, so that many objects share coordinates and ties are common.
    const auto anywhere = [&] { return Point{pick(100) * 5.0, pick(100) * 5.0}; };
    std::vector<DrawingObject> objects;
    for (int i = 0; i < 300; ++i) {
        std::vector<CurveNode> nodes;
        const Point center = anywhere();
        for (int k = 0; k < 4; ++k)
            nodes.push_back({vertex(4 * i + k, center + anywhere() * 0.1), {5, 0}, {0, 5}, {}});
        objects.push_back(i % 2 ? object(i, ClosedCurve{nodes})
                                : rectangle(i, {center.x, center.y, 10.0 + pick(50), 20}));
    }
    const SnapScene all(objects, board);
    for (int i = 0; i < 100; ++i) {
        // The added points keep the queries off that raster; otherwise many distances would be 0
        // and prove little.
        const SnapQuery query{.points = {anywhere() + Point{1, 2}, anywhere() + Point{3, 1}},
                              .zoom = i % 2 ? 1 : 0.2,
                              .settings = only({i % 3 ? SnapKind::smart : SnapKind::edge})};
        // Measures the better match alone, along its own axes, because the second one may come
        // from another object. No match counts as 1e9, so finding nothing on both sides is equal
        // too.
        const auto distance = [&](const SnapResult& result) {
            if (result.matches.empty()) return 1e9;
            const auto& best = result.matches[0];
            return std::hypot(best.axes & xAxis ? result.offset.x : 0,
                              best.axes & yAxis ? result.offset.y : 0);
        };
        double best = 1e9;
        for (const auto& object : objects)
            best = std::min(best, distance(SnapScene({object}, board).snapMovingBounds(query, {})));
        // Compares distances and not targets, since equally near objects may win in either scene.
        EXPECT_NEAR(distance(all.snapMovingBounds(query, {})), best, 1e-6);
    }
}

}  // namespace zerafin
