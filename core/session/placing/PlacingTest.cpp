/*
 * Drives an editing session through its commands for placing artwork, and checks the numbers it
 * reports against the objects it holds. The tests share one pattern: build a few objects, choose
 * snapping, tool and selection, edit by a field or a simulated drag, then compare boxes, often
 * after an undo, a repeat or a way back. Drags are given in artboard coordinates and pass through
 * viewPoint, so they don't depend on the zoom. Apart from these tests, a list of randomised steps
 * is offered to callers outside.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "core/session/TestSession.h"

namespace zerafin::test {

// Stands outside the unnamed namespace, so that other test code can link to it. Each step with
// arguments draws them from the generator it is handed, and results are ignored, since a refusal
// is as good an outcome as an edit in a random walk.
std::vector<WalkStep> placingSteps() {
    return {
        {"setGeometry",
         [](auto& s, auto& r) {
             // Quarters rather than whole numbers, so that the rounding to whole pixels gets
             // something to do.
             s.setGeometry(static_cast<GeometryField>(pick(r, 5)), pick(r, 400) / 4.0);
         }},
        {"setLineGeometry",
         [](auto& s, auto& r) {
             s.setLineGeometry(static_cast<LineField>(pick(r, 5)), pick(r, 400) / 4.0);
         }},
        {"nudge", [](auto& s, auto& r) { s.nudge(pick(r, 21) - 10, pick(r, 5) - 2); }},
        {"setRotation", [](auto& s, auto& r) { s.setRotation(pick(r, 48) * 15 - 360); }},
        {"flipSelection",
         [](auto& s, auto& r) { s.flipSelection(static_cast<ObjectFlipAxis>(pick(r, 2))); }},
        {"resetBoundingBox", [](auto& s, auto&) { s.resetBoundingBox(); }},
        {"repeatTransform", [](auto& s, auto& r) { s.repeatTransform(pick(r, 3), pick(r, 2)); }},
        {"align",
         [](auto& s, auto& r) {
             s.align(static_cast<ArtworkAlignment>(pick(r, 6)),
                     AlignmentTarget{pick(r, 2) ? AlignmentTarget::selection
                                                : AlignmentTarget::artboard});
         }},
    };
}

namespace {

// Compared exactly by the default operator, which suits the check after an undo. After an edit the
// tests compare the members with a tolerance instead.
struct Fields {
    double x, y, width, height;
    bool operator==(const Fields&) const = default;
};

Fields fieldsOf(const DocumentSession& session) {
    // A field without a value makes value() throw, which fails the test at once instead of
    // comparing a made-up number.
    const auto value = [&](GeometryField field) { return session.geometryValue(field).value(); };
    return {value(GeometryField::x), value(GeometryField::y), value(GeometryField::width),
            value(GeometryField::height)};
}

// Whatever is typed reads back, and the origin point stays while the size changes.
TEST(GeometryFields, readBackWhatWasTyped) {
    auto turned = rectangle(1, {10, 20, 100, 50});
    // The turn is about the middle of the rectangle: 10 + 100 / 2 and 20 + 50 / 2.
    turned.transform = ObjectTransform{}.rotated(30, {60, 45});
    auto upright = turned;
    upright.frameBasis = ObjectTransform::from(turned.transform.affine().inverted());
    // Keeps just the turning part of the inverse. It cancels the 30 degrees of the transform,
    // while the offset that came with turning about {60, 45} is dropped.
    upright.frameBasis->tx = upright.frameBasis->ty = 0;
    const struct {
        const char* name;
        std::vector<DrawingObject> objects;
    } cases[] = {
        {"plain", {rectangle(1, {10, 20, 100, 50})}},
        {"turned", {turned}},
        {"turned, with an upright frame", {upright}},
        {"several", {rectangle(1, {10, 20, 100, 50}), turned}},
    };
    // Taken by value, since the second object's id is changed below.
    for (auto c : cases)
        for (const auto origin :
             {TransformOrigin::topLeft, TransformOrigin::center, TransformOrigin::bottomRight}) {
            SCOPED_TRACE(std::string(c.name) + " " + std::string(rawValue(origin)));
            // Both objects of the last case were made with number 1, and ids have to differ within
            // a session.
            if (c.objects.size() == 2) c.objects[1].id = id(2);
            TestSession session(c.objects);
            session.setPixelSnap(false);
            session.transformOrigin = origin;
            session.selectAll();
            const Fields before = fieldsOf(session);
            // Each of the two edits is one undo step, so the two undos below have to bring back
            // exactly the first numbers.
            ASSERT_TRUE(session.setGeometry(GeometryField::width, 70));
            const Fields after = fieldsOf(session);
            EXPECT_NEAR(after.width, 70, 1e-9);
            EXPECT_NEAR(after.height, before.height, 1e-9);
            EXPECT_NEAR(after.x, before.x, 1e-9);
            EXPECT_NEAR(after.y, before.y, 1e-9);
            ASSERT_TRUE(session.setGeometry(GeometryField::x, -3.5));
            EXPECT_NEAR(fieldsOf(session).x, -3.5, 1e-9);
            session.undo();
            session.undo();
            EXPECT_EQ(fieldsOf(session), before);
        }
}

// Of 24 × 24 as it was made.
TEST(GeometryFields, measureStretchedArtworkAsItIsSeen) {
    const ObjectTransform enlarged{8, 0, 0, 8, 3, 5};
    const struct {
        const char* name;
        // The sizes are the lengths of the transformed sides. For the slanted one the side along x
        // becomes (3, 4) for each unit, which is 5 long, so 24 turns into 120; the other becomes
        // (0, 2), so 24 turns into 48. Mirroring changes a sign but no length.
        ObjectTransform transform;
        Size size;
    } cases[] = {
        {"enlarged", enlarged, {192, 192}},
        {"shrunk", {0.5, 0, 0, 0.25, 0, 0}, {12, 6}},
        {"mirrored", {-8, 0, 0, 2, 200, 0}, {192, 48}},
        {"turned", enlarged.rotated(30, {60, 45}), {192, 192}},
        {"slanted", {3, 4, 0, 2, 0, 0}, {120, 48}},
    };
    for (const auto& c : cases)
        for (const bool pixelSnap : {false, true}) {
            SCOPED_TRACE(std::string(c.name) + (pixelSnap ? ", whole pixels" : ""));
            auto shape = rectangle(1, {10, 20, 24, 24});
            shape.transform = c.transform;
            TestSession session({shape});
            session.setSnapSettings(SnapSettings::unsnapped);
            session.setPixelSnap(pixelSnap);
            session.setTool(EditorTool::selection);
            session.setZoom(8, {});
            session.select({id(1)});
            // Measures the artwork itself, independently of the fields, so that both the shape and
            // the number shown for it are checked.
            const auto sides = [&] {  // from corner to corner
                const auto corners = session.objects()[0].snapPoints();
                return Size{length(corners[1] - corners[0]), length(corners[3] - corners[0])};
            };
            const auto expectSize = [&](Size size) {
                EXPECT_NEAR(sides().width, size.width, 1e-9);
                EXPECT_NEAR(sides().height, size.height, 1e-9);
                EXPECT_NEAR(fieldsOf(session).width, size.width, 1e-9);
                EXPECT_NEAR(fieldsOf(session).height, size.height, 1e-9);
            };
            expectSize(c.size);
            for (const double typed : {160, 3}) {  // the second is less than the unit of some
                ASSERT_TRUE(session.setGeometry(GeometryField::width, typed));
                expectSize({typed, c.size.height});
            }
            // Takes back the 3, which leaves a width of 160 for the drag.
            session.undo();

            const Point right = *session.selectionHandlePosition(ResizeHandle::right),
                        left = *session.selectionHandlePosition(ResizeHandle::left);
            // Three units along the side of the artwork, whichever way it is turned. A plain step
            // to the right would change a turned shape by less than its length. From 160 the drag
            // has to reach 163.
            const Point way = (right - left) * (3 / length(right - left));
            session.beginGesture(session.viewPoint(right), {});
            session.endGesture(session.viewPoint(right + way), {});
            expectSize({163, c.size.height});
        }
}

TEST(GeometryFields, keepWholePixelsAndProportions) {
    TestSession session({rectangle(1, {0, 0, 100, 30})});
    session.select({id(1)});
    // Fails with whole pixels or without: rounded it is 0, and as typed it is still less than 1.
    EXPECT_FALSE(session.setGeometry(GeometryField::width, 0.4));
    EXPECT_EQ(session.status(), "This size is too small.");
    session.aspectLocked = true;
    // The width is rounded to 50 first, and the height follows by the locked proportion: 30 × 50 /
    // 100 = 15.
    ASSERT_TRUE(session.setGeometry(GeometryField::width, 50.4));
    EXPECT_EQ(session.objects()[0].bounds(), (Rect{0, 0, 50, 15}));
    EXPECT_TRUE(session.setGeometry(GeometryField::x, 0));  // as it is
    // The last undo step is still the width, as typing the coordinate that was already there has
    // added none.
    EXPECT_EQ(session.undoManager().undoActionName(), "Set W");
}

// The ways to make a selection larger or smaller by a factor, in proportion.
const struct {
    const char* name;
    std::function<bool(DocumentSession&, double)> resize;
} waysToResize[] = {
    {"field",
     [](auto& session, double factor) {
         // Reads the shown width anew at each call, so factors add up: 2 and then 0.25 give half
         // the first width.
         return session.setGeometry(GeometryField::width,
                                    *session.geometryValue(GeometryField::width) * factor);
     }},
    {"handle",
     [](auto& session, double factor) {
         const Point corner = *session.selectionHandlePosition(ResizeHandle::bottomRight);
         const Rect box = *session.selectionDisplayBounds();
         // The corner goes by what the box has to gain: for a factor of 2 by one whole box, for
         // 0.25 back by three quarters of it.
         const Point to = corner + Point{box.width, box.height} * (factor - 1);
         session.beginGesture(session.viewPoint(corner), {});
         session.endGesture(session.viewPoint(to), {});
         // Tells that there is a step to undo, not how large the selection became. Callers compare
         // the boxes themselves.
         return session.canUndo();
     }},
};

// A rule of 100 × 0.25 and an oval whose box isn't on whole pixels.
std::vector<DrawingObject> freeformArtwork() {
    // Nodes with nothing but a vertex, which leaves the edges between them straight. The numbers
    // become vertex ids and must not occur twice in the artwork: 10 to 13 here, 20 to 23 for the
    // oval.
    const auto corner = [](int number, Point place) {
        return CurveNode{vertex(number, place), {}, {}, {}};
    };
    const UUID ids[] = {id(20), id(21), id(22), id(23)};
    return {object(1, CompoundPath{.contours = {ClosedCurve{
                                       {corner(10, {10, 20.4}), corner(11, {110, 20.4}),
                                        corner(12, {110, 20.65}), corner(13, {10, 20.65})}}}}),
            object(2, ClosedCurve::ellipse({20.3, 30.3, 30.2, 8.1}, ids))};
}

TEST(Resizing, keepsTheProportionsOfFreeformArtworkAndComesBack) {
    // Every way runs with and without whole pixels, on the rule alone and with the oval. Rounding
    // the sides would show up at once, since the rule is just a quarter of a unit high.
    for (const auto& way : waysToResize)
        for (const bool pixelSnap : {false, true})
            for (const IDSet& selection : {IDSet{id(1)}, IDSet{id(1), id(2)}}) {
                SCOPED_TRACE(std::string(way.name) + (pixelSnap ? ", whole pixels, " : ", ") +
                             std::to_string(selection.size()));
                TestSession session(freeformArtwork());
                session.setSnapSettings(SnapSettings::unsnapped);
                session.setPixelSnap(pixelSnap);
                session.setTool(EditorTool::selection);
                session.select(selection);
                session.aspectLocked = true;
                const auto boxOf = [&](int i) {
                    return session.objects()[i].geometry.path().boundingBox();
                };
                // Copies of the boxes before the edits, to compare with at the end.
                const Rect rule = boxOf(0), oval = boxOf(1);

                ASSERT_TRUE(way.resize(session, 2));
                // Twice 100 × 0.25, and for the oval twice its height of 8.1.
                EXPECT_NEAR(boxOf(0).width, 200, 1e-9);
                EXPECT_NEAR(boxOf(0).height, 0.5, 1e-9);
                if (selection.size() == 2) {
                    EXPECT_NEAR(boxOf(1).height, 16.2, 1e-9);
                }
                ASSERT_TRUE(session.repeatLastTransform());
                // The repeat doubles once more, from 0.5 to 1. That makes the artwork four times
                // as large as at first, so the factor of 0.25 below has to lead back to the start.
                EXPECT_NEAR(boxOf(0).height, 1, 1e-9);

                ASSERT_TRUE(way.resize(session, 0.25));
                EXPECT_NEAR(boxOf(0).y, rule.y, 1e-9);
                EXPECT_NEAR(boxOf(0).height, rule.height, 1e-9);
                // Holds in both selections: an oval that isn't selected must not have moved at
                // all.
                EXPECT_NEAR(boxOf(1).x, oval.x, 1e-9);
                EXPECT_NEAR(boxOf(1).width, oval.width, 1e-9);
            }
}

TEST(Resizing, leavesTheThicknessOfALongerRule) {
    TestSession session(freeformArtwork());
    session.select({id(1)});
    // The proportions aren't locked here, so the height of 0.25 has to survive a change of the
    // width, without being rounded up to a whole pixel.
    ASSERT_TRUE(session.setGeometry(GeometryField::width, 110));
    EXPECT_NEAR(session.objects()[0].geometry.path().boundingBox().height, 0.25, 1e-9);
}

DrawingObject lineObject(int number, Point start, Point end, double thickness) {
    // Two vertex ids for each number, 10 and 11 for the first line, 12 and 13 for the second, so
    // that lines with different numbers don't share any.
    return object(number, LineGeometry{vertex(8 + 2 * number, start), vertex(9 + 2 * number, end),
                                       thickness});
}

// A box around lines grows at another rate than they do, since they keep their thickness.
TEST(Resizing, givesSelectionsWithLinesTheSizeThatIsAskedFor) {
    // Turned about its own start, which therefore stays at {20, 60}.
    auto turned = lineObject(3, {20, 60}, {50, 60}, 6);
    turned.transform = ObjectTransform{}.rotated(30, {20, 60});
    const struct {
        const char* name;
        std::vector<DrawingObject> objects;
        double width;
    } cases[] = {
        {"menu icon",
         {lineObject(1, {0, 0}, {24, 0}, 4), lineObject(2, {0, 8}, {24, 8}, 4),
          lineObject(3, {0, 16}, {24, 16}, 4)},
         60},
        {"upright lines",
         {lineObject(1, {0, 0}, {0, 24}, 4), lineObject(2, {10, 0}, {10, 24}, 4)},
         41},
        {"circle with a slanted line",
         {object(1, EllipseGeometry{{0, 0, 48, 48}}), lineObject(2, {0, 48}, {48, 0}, 8)},
         256},
        {"rectangle with a turned line", {rectangle(1, {0, 0, 40, 30}), turned}, 90},
        {"slanted lines",
         {lineObject(1, {0, 0}, {30, 40}, 12), lineObject(2, {9, 50}, {60, 0}, 5)},
         90},
    };
    for (const auto& c : cases)
        for (const auto& way : waysToResize)
            for (const bool pixelSnap : {false, true}) {
                SCOPED_TRACE(std::string(c.name) + ", " + way.name +
                             (pixelSnap ? ", snapped" : ""));
                TestSession session(c.objects);
                session.setSnapSettings(SnapSettings::unsnapped);
                session.setPixelSnap(pixelSnap);
                session.setTool(EditorTool::selection);
                session.selectAll();
                // The ends of the last object, to see below whether the way back leads exactly
                // there.
                const auto ends = session.objects().back().geometry.vertices();
                const Rect box = *session.selectionDisplayBounds();
                const auto width = [&] { return session.selectionDisplayBounds()->width; };

                ASSERT_TRUE(way.resize(session, c.width / box.width));
                // A handle goes by whole steps then.
                const double reached = pixelSnap && way.name == std::string("handle")
                                           ? box.width + std::round(c.width - box.width)
                                           : c.width;
                EXPECT_NEAR(width(), reached, 1e-9);
                ASSERT_TRUE(session.repeatLastTransform());
                // A repeat applies the same factor to the new width: 14 to 41 goes on to 41 × 41 /
                // 14, about 120.07. The tolerance leaves room for a result on whole pixels.
                EXPECT_NEAR(width(), reached * reached / box.width, 0.5);

                // Takes back the repeat alone. Typing the first width then has to undo the resize
                // itself by calculation, not from the history.
                session.undo();
                ASSERT_TRUE(session.setGeometry(GeometryField::width, box.width));
                if (way.name == std::string("handle")) continue;  // it has changed the height, too
                const auto back = session.objects().back().geometry.vertices();
                for (std::size_t i = 0; i < ends.size(); ++i)
                    EXPECT_NEAR(length(back[i].position - ends[i].position), 0, 1e-9);
            }
}

DrawingObject straightPath(int number, Point start, Point end) {
    // Numbered as in lineObject, so a path and a line with the same number can't be in one
    // session.
    const int first = 8 + 2 * number;  // of the ids of its vertices
    return object(
        number,
        CompoundPath{.openContours = {OpenCurve{{CurveNode{vertex(first, start), {}, {}, {}},
                                                 CurveNode{vertex(first + 1, end), {}, {}, {}}}}}});
}

TEST(Resizing, changesStraightPathsAlongThemOnly) {
    const auto drag = [](ResizeHandle handle, Point way, GestureModifiers modifiers) {
        // Captures by value, because the returned function runs after the parameters of this one
        // are gone.
        return [=](DocumentSession& s) {
            const Point from = *s.selectionHandlePosition(handle);
            s.beginGesture(s.viewPoint(from), modifiers);
            s.endGesture(s.viewPoint(from + way), modifiers);
        };
    };
    // Ends for a path that starts at {20, 30}: one 100 long and level, the other 100 long and
    // upright.
    const Point across{120, 30}, down{20, 130};
    const struct {
        const char* name;
        Point end;
        std::function<void(DocumentSession&)> edit;
        // The box afterwards, with locked proportions or without. Along the path the edit counts
        // in full: a drag by {50, 10} makes the level one 150 long and the upright one 110. Across
        // it the extent stays 0, even with shift held. The handle in the middle of the top has
        // nothing to resize, so it carries the whole path up by 10.
        Rect result;
    } cases[] = {
        {"height",
         across,
         [](auto& s) { s.setGeometry(GeometryField::height, 2); },
         {20, 30, 100, 0}},
        {"width",
         across,
         [](auto& s) { s.setGeometry(GeometryField::width, 50); },
         {20, 30, 50, 0}},
        {"corner",
         across,
         drag(ResizeHandle::bottomRight, {50, 10}, GestureModifiers::shift),
         {20, 30, 150, 0}},
        {"corner of an upright one",
         down,
         drag(ResizeHandle::bottomRight, {50, 10}, GestureModifiers::shift),
         {20, 30, 0, 110}},
        {"middle", across, drag(ResizeHandle::top, {0, -10}, {}), {20, 20, 100, 0}},
    };
    for (const bool locked : {false, true})
        for (const auto& c : cases) {
            SCOPED_TRACE(c.name);
            TestSession session({straightPath(1, {20, 30}, c.end)});
            session.setSnapSettings(SnapSettings::unsnapped);
            session.setTool(EditorTool::selection);
            session.selectAll();
            session.aspectLocked = locked;
            c.edit(session);
            EXPECT_EQ(session.objects()[0].path().boundingBox(), c.result);
        }
}

// They have one height, and the centre of their repeat lies below.
TEST(Resizing, changesARepeatOfStraightPathsAlongThemOnly) {
    TestSession session({straightPath(1, {20, 30}, {60, 30})});
    session.selectAll();
    ASSERT_TRUE(session.setCircularRepeat({100, 90}, 2, 90, true));
    // Selects again, so that the copy made by the repeat belongs to the selection, too.
    session.selectAll();
    const auto before = session.objects();
    const auto boxes = [&] {
        return std::pair(session.objects()[0].path().boundingBox(),
                         session.objects()[1].path().boundingBox());
    };
    // The centre lying 60 below the paths must not count as height. A refusal has to leave both
    // the objects and the repeat as they were.
    EXPECT_FALSE(session.setGeometry(GeometryField::height, 300));
    EXPECT_EQ(session.status(), "A straight path has no height to change.");
    EXPECT_EQ(session.objects(), before);

    session.transformOrigin = TransformOrigin::bottomRight;
    ASSERT_TRUE(session.setGeometry(GeometryField::width, 320));
    // The paths reach from 20 to 180, so 320 is twice the width. The right edge stays at 180
    // because of the origin, which puts the left one at -140 and makes each path 80 long.
    EXPECT_EQ(boxes(), std::pair(Rect{-140, 30, 80, 0}, Rect{100, 30, 80, 0}));
    // The centre is scaled with the paths, or the copies would no longer lie on its circle: 80
    // from the right edge becomes 160, and 60 below the paths becomes 120, so {100, 90} goes to
    // {20, 150}.
    EXPECT_EQ(session.objects()[0].circularRepeat->center, (Point{20, 150}));
    session.undo();
    EXPECT_EQ(session.objects(), before);
}

TEST(Selection, ofLevelPathsIsAsFlatAsASingleOne) {
    const std::vector paths{straightPath(1, {20, 30}, {120, 30}),
                            straightPath(2, {40, 30}, {140, 30})};
    // The second path is in both selections, so the checks below can look at it in either case.
    for (const IDSet& selection : {IDSet{id(2)}, IDSet{id(1), id(2)}}) {
        SCOPED_TRACE(selection.size());
        TestSession session(paths);
        session.setSnapSettings(SnapSettings::unsnapped);
        session.setTool(EditorTool::selection);
        session.select(selection);
        // Turning a flat box upside down changes nothing, but it has to succeed and leave the path
        // at its height.
        ASSERT_TRUE(session.flipSelection(ObjectFlipAxis::vertical));
        EXPECT_EQ(session.objects()[1].path().boundingBox(), (Rect{40, 30, 100, 0}));

        const Point middle = *session.selectionHandlePosition(ResizeHandle::bottom);
        // The box has no height, so the handle lies on the paths themselves. Dragging it moves
        // them by the full way, sideways as well, and must not be taken for a click that selects
        // something else.
        EXPECT_EQ(middle.y, 30);
        session.beginGesture(session.viewPoint(middle), {});
        session.endGesture(session.viewPoint(middle + Point{5, 10}), {});
        EXPECT_EQ(session.selectedIDs(), selection);
        EXPECT_EQ(session.objects()[1].path().boundingBox(), (Rect{45, 40, 100, 0}));
    }
}

// Lines of the same height have a thickness, but nothing that could be resized across.
TEST(Selection, ofLevelLinesIsResizedAlongThemOnly) {
    auto other = line({40, 30}, {140, 30}, 2);
    // The line() helper is given no number to build ids from, as lineObject is, so the second line
    // gets its ids by hand.
    other.start.id = id(1003), other.end.id = id(1004);
    const std::vector lines{object(1, line({20, 30}, {120, 30}, 2)), object(2, other)};
    for (const bool repeated : {false, true}) {
        SCOPED_TRACE(repeated);
        // The same arrangement made in two ways: from two separate lines, or from one line and its
        // repeated copy.
        TestSession session(repeated ? std::vector{lines[0]} : lines);
        session.setSnapSettings(SnapSettings::unsnapped);
        session.setTool(EditorTool::selection);
        session.selectAll();
        if (repeated) {  // the copy lies a little lower
            ASSERT_TRUE(session.setCircularRepeat({100, 30.5}, 2, 180, false));
        }
        session.selectAll();
        const auto before = session.objects();
        EXPECT_FALSE(session.setGeometry(GeometryField::height, 300));
        EXPECT_EQ(session.objects(), before);

        const Rect box = *session.selectionDisplayBounds();
        const Point top = *session.selectionHandlePosition(ResizeHandle::top);
        session.beginGesture(session.viewPoint(top), {});
        session.endGesture(session.viewPoint(top + Point{0, 40}), {});
        // The box has come down as a whole. Had the handle resized it, its height would differ,
        // too.
        EXPECT_EQ(session.selectionDisplayBounds(), box.translated(0, 40));
    }
}

TEST(Repeat, leavesStraightPathsInPlace) {
    TestSession session({rectangle(1, {0, 0, 10, 10}), straightPath(2, {20, 30}, {120, 30})});
    session.transformOrigin = TransformOrigin::center;
    session.aspectLocked = true;
    session.select({id(1)});
    // From 10 to 20 with locked proportions, so the step to repeat is a factor of 2 on both sides.
    ASSERT_TRUE(session.setGeometry(GeometryField::width, 20));
    session.select({id(2)});
    ASSERT_TRUE(session.repeatLastTransform());
    // Doubled about its middle at x = 70, the path reaches from -30 to 170. The factor for the
    // height finds nothing to enlarge, and must not shift the path away from y = 30.
    EXPECT_EQ(session.objects()[1].path().boundingBox(), (Rect{-30, 30, 200, 0}));
}

TEST(Resizing, bringsGroupsBackExactly) {
    TestSession session({rectangle(1, {20, 10, 30, 50}), rectangle(2, {150, 30, 30, 20})});
    session.selectAll();
    ASSERT_TRUE(session.groupSelection());
    // Together the rectangles are 50 high, from 10 to 60, so the second height is the one they
    // started with. The scaling has to end up in their geometry, not in a transform that stays
    // behind.
    for (const double height : {60, 50})
        ASSERT_TRUE(session.setGeometry(GeometryField::height, height));
    for (const auto& object : session.objects()) EXPECT_TRUE(object.transform.isIdentity());
}

// Their strokes and corners would be distorted by a transform.
TEST(Resizing, givesRectanglesBesideFreeformArtworkWholeEdges) {
    auto objects = freeformArtwork();
    objects.push_back(rectangle(3, {20, 40, 60, 40}, 8));
    TestSession session(objects);
    session.setPixelSnap(true);
    session.selectAll();
    ASSERT_TRUE(session.setGeometry(GeometryField::width, 150));
    // The artwork spans 10 to 110, so 150 is a factor of 1.5 from the left edge at 10. The
    // rectangle goes from 20 to 25 and from 60 wide to 90, while its height and its corners of 8
    // stay as they are.
    EXPECT_EQ(session.objects()[2].geometry,
              DrawingGeometry(RoundedRectangleGeometry{{25, 40, 90, 40}, 8}));
    EXPECT_TRUE(session.objects()[2].transform.isIdentity());
}

TEST(Resizing, givesASelectionWithTiltedArtworkTheTypedSize) {
    auto tilted = rectangle(2, {100, 0, 50, 30});
    // Turned about its middle, the rectangle reaches to about 154.15 on the right, so the
    // selection starts with a width that isn't whole, although whole pixels are on.
    tilted.transform = ObjectTransform{}.rotated(30, {125, 15});
    TestSession session({rectangle(1, {10, 20, 40, 40}, 8), tilted});
    session.setPixelSnap(true);
    session.selectAll();
    const double width = fieldsOf(session).width;
    for (const double typed : {150., 99., width}) {
        ASSERT_TRUE(session.setGeometry(GeometryField::width, typed));
        EXPECT_NEAR(fieldsOf(session).width, typed, 1e-9);
        EXPECT_TRUE(session.objects()[0].transform.isIdentity());  // or its corners get distorted
    }
    // The last width typed was the first one shown, and it has to restore the upright rectangle
    // exactly, not nearly.
    EXPECT_EQ(session.objects()[0].geometry, rectangle(1, {10, 20, 40, 40}, 8).geometry);
}

// A disc and eight teeth, 84 wide.
TEST(Resizing, keepsACircularRepeatRound) {
    for (const auto& way : waysToResize)
        for (const bool pixelSnap : {false, true})
            for (const double factor : {100 / 84., 16 / 84.}) {
                SCOPED_TRACE(way.name + std::to_string(factor));
                TestSession session(
                    {object(1, EllipseGeometry{{66, 66, 68, 68}}), rectangle(2, {96, 58, 8, 8})});
                session.select({id(2)});
                ASSERT_TRUE(session.setCircularRepeat({100, 100}, 8, 360, false));
                session.setSnapSettings(SnapSettings::unsnapped);
                session.setPixelSnap(pixelSnap);
                session.setTool(EditorTool::selection);
                session.selectAll();
                const auto before = session.objects();
                const Rect box = *session.selectionDisplayBounds();
                ASSERT_NEAR(box.width, 84, 1e-9);

                ASSERT_TRUE(way.resize(session, factor));
                // Each object has to keep its share of the box on both axes, though the field is
                // given a width alone and the proportions aren't locked. Otherwise the teeth would
                // leave their circle.
                for (std::size_t i = 0; i < before.size(); ++i) {
                    const Rect was = before[i].selectionBounds(),
                               is = session.objects()[i].selectionBounds();
                    EXPECT_NEAR(is.x, box.x + (was.x - box.x) * factor, 1e-6);
                    EXPECT_NEAR(is.y, box.y + (was.y - box.y) * factor, 1e-6);
                    EXPECT_NEAR(is.width, was.width * factor, 1e-6);
                    EXPECT_NEAR(is.height, was.height * factor, 1e-6);
                }
                const auto& repeat = session.objects()[1].circularRepeat;
                ASSERT_TRUE(repeat);
                // The centre moves with the artwork. For a width of 100 it goes from 100 to 58 +
                // 42 × 100 / 84 = 108.
                EXPECT_NEAR(repeat->center.x, box.x + (100 - box.x) * factor, 1e-6);
            }
}

TEST(Resizing, leavesLinesTheRoomOfTheirThickness) {
    TestSession session({lineObject(1, {0, 0}, {24, 0}, 4), lineObject(2, {0, 8}, {24, 8}, 4)});
    session.setSnapSettings(SnapSettings::unsnapped);
    session.setTool(EditorTool::selection);
    session.selectAll();
    ASSERT_TRUE(session.setGeometry(GeometryField::height, 3));
    // The 3 that was typed is less than the lines themselves need. What comes out is their
    // thickness of 4 and a distance of 1 between them.
    EXPECT_EQ(session.selectionDisplayBounds(), (Rect{0, 0, 24, 5}));
    session.undo();
    const Point bottom = *session.selectionHandlePosition(ResizeHandle::bottom);
    session.beginGesture(session.viewPoint(bottom), {});
    // Goes far beyond the upper edge. The box stops at the same smallest height instead of turning
    // over.
    session.endGesture(session.viewPoint(bottom - Point{0, 50}), {});
    EXPECT_EQ(session.selectionDisplayBounds(), (Rect{0, 0, 24, 5}));
}

// A hairline beside a large shape, in a document without whole pixels.
TEST(Resizing, letsRectanglesGetSmallerThanAPixel) {
    const std::vector start{rectangle(1, {0, 0, 100, 100}), rectangle(2, {10, 10, 2, 50})};
    TestSession session(start);
    session.setPixelSnap(false);
    session.selectAll();
    ASSERT_TRUE(session.setGeometry(GeometryField::width, 20));
    // The factor is 20 / 100, so the hairline goes from 2 to 0.4 and isn't held at 1.
    EXPECT_NEAR(session.objects()[1].selectionBounds().width, 0.4, 1e-9);
    ASSERT_TRUE(session.setGeometry(GeometryField::width, 100));
    for (int i : {0, 1}) {
        // Exact equality: the way back must leave neither a rounding error in the geometry nor a
        // transform.
        EXPECT_EQ(session.objects()[i].geometry, start[i].geometry);
        EXPECT_TRUE(session.objects()[i].transform.isIdentity());
    }
}

TEST(Resizing, growsARepeatOfLevelLinesFromItsOrigin) {
    TestSession session({lineObject(1, {20, 30}, {60, 30}, 4)});
    session.selectAll();
    ASSERT_TRUE(session.setCircularRepeat({100, 30}, 2, 180, false));
    session.selectAll();
    const Rect box = *session.selectionDisplayBounds();
    ASSERT_TRUE(session.setGeometry(GeometryField::width, 2 * box.width));
    // A repeat grows in proportion, so the typed width doubles the height of the box as well. Its
    // upper left corner stays where it was.
    EXPECT_EQ(session.selectionDisplayBounds(),
              (Rect{box.x, box.y, 2 * box.width, 2 * box.height}));
}

TEST(GeometryFields, changeOneSideAlone) {
    const std::function<void(DocumentSession&)> ways[] = {
        [](auto& session) { session.setGeometry(GeometryField::height, 40); },
        [](auto& session) {
            const Point bottom = *session.selectionHandlePosition(ResizeHandle::bottom);
            session.beginGesture(session.viewPoint(bottom), {});
            session.endGesture(session.viewPoint(bottom + Point{0, 10}), {});
        },
    };
    for (const auto& resize : ways) {
        // The width of 20.5 is the point here: with whole pixels on, changing the height must not
        // round the side that nobody touched.
        TestSession session({rectangle(1, {0, 0, 20.5, 30})});
        session.setSnapSettings(SnapSettings::unsnapped);
        session.setPixelSnap(true);
        session.setTool(EditorTool::selection);
        session.select({id(1)});
        resize(session);
        EXPECT_EQ(session.objects()[0].bounds(), (Rect{0, 0, 20.5, 40}));
    }
}

TEST(GeometryFields, restackWithinALayer) {
    TestSession session(
        {rectangle(1, {0, 0, 9, 9}), rectangle(2, {0, 0, 9, 9}), rectangle(3, {0, 0, 9, 9})});
    session.select({id(3)});
    // There are three objects in the layer, so 3 is the highest position and 4 is refused.
    EXPECT_FALSE(session.setGeometry(GeometryField::z, 4));
    ASSERT_TRUE(session.setGeometry(GeometryField::z, 1));
    // The first object of the list is the one at the bottom.
    EXPECT_EQ(session.objects()[0].id, id(3));
    EXPECT_EQ(session.geometryValue(GeometryField::z), 1);
}

TEST(GeometryFields, placeTheEndsOfALineWhereTheyAreSeen) {
    auto moved = object(1, line({0, 0}, {10, 0}, 2));
    moved.transform.tx = 0.5;
    TestSession session({moved});
    session.select({id(1)});
    ASSERT_TRUE(session.setLineGeometry(LineField::endX, 20));
    session.setTool(EditorTool::selection);
    // The typed 20 is a place on the artboard. With the line shifted by 0.5, its end has to lie at
    // 19.5 in its own geometry to be seen there.
    EXPECT_EQ(session.lineHandles()[1].position, (Point{20, 0}));
}

TEST(Nudge, landsOnWholePixels) {
    // With a step along y the x still goes to the nearest pixel, from 10.3 to 10. 10.999999999999
    // counts as 11, so it goes on to 12 instead of stopping there. A step of 0.5 rounds to 1, and
    // one of 0.4 to nothing, which leaves the object alone.
    const struct {
        double x;
        Point step;
        double result;
    } cases[] = {{10.3, {1, 0}, 11}, {10.3, {-1, 0}, 10},
                 {10.3, {0, 1}, 10}, {10.999999999999, {1, 0}, 12},
                 {10, {0.5, 0}, 11}, {10, {0.4, 0}, 10}};
    for (const auto& c : cases) {
        auto shape = rectangle(1, {0, 0, 10, 10});
        shape.transform.tx = c.x;
        TestSession session({shape});
        session.select({id(1)});
        session.nudge(c.step.x, c.step.y);
        EXPECT_NEAR(*session.geometryValue(GeometryField::x), c.result, 1e-9);
    }
}

TEST(Rotation, takesTheShortWayToAnAngle) {
    const struct {
        // The turn is the short way, in degrees: from 170 to -170 it is 20 forward, not 340 back.
        double from, to, turn;
    } cases[] = {{30, 45, 15}, {170, -170, 20}, {10, 190, 180}};
    for (const auto& c : cases) {
        auto shape = rectangle(1, {0, 0, 40, 20});
        shape.transform = ObjectTransform{}.rotated(c.from, {20, 10});
        TestSession session({shape});
        session.select({id(1)});
        ASSERT_TRUE(session.setRotation(c.to));
        ASSERT_TRUE(session.repeatLastTransform());
        // The repeat shows which way was taken, as it adds the same turn again: 170 to -170 ends
        // at -150, not at 170 - 680. The remainder makes angles equal that differ by full turns.
        EXPECT_NEAR(std::remainder(*session.selectionRotation() - c.to - c.turn, 360), 0, 1e-9);
    }
}

TEST(Rotation, bringsSeveralObjectsBackToTheirPlaces) {
    TestSession session({rectangle(1, {0, 0, 200, 20}), rectangle(2, {0, 20, 20, 80})});
    session.selectAll();
    // The box around the two has another centre after each turn. If that centre were taken anew
    // each time, the objects would wander, and the last turn to 0 would not bring them home.
    for (const double degrees : {25, 50, 110, 0}) ASSERT_TRUE(session.setRotation(degrees));
    EXPECT_LT(length(session.objects()[1].path().boundingBox().origin() - Point{0, 20}), 1e-9);
}

TEST(Rotation, isNotForReferenceOrLinkedArtwork) {
    const Image picture(1, 1, ColorSpace::sRGB(), {0, 0, 0, 255});
    auto parent = rectangle(2, {0, 0, 40, 20}, 5), child = rectangle(3, {5, 5, 30, 10});
    parent.padding = ObjectPadding::uniform(5);
    // This link makes the two rectangles depend on each other: the child lies inside its parent by
    // the padding of 5 on each side.
    child.concentricOuterID = parent.id;
    const struct {
        IDSet selection;
        const char* reason;
    } cases[] = {
        {{}, "Select visible, unlocked artwork on the active artboard."},
        {{id(1)}, "Reference images cannot be rotated."},
        {{id(3)}, "Unlink objects before rotating."},
    };
    TestSession session({object(1, ReferenceImage{{0, 0, 5, 5}, picture.png()}), parent, child});
    for (const auto& c : cases) {
        // Each selection has its own reason, and the status has to name the one that applies.
        session.select(c.selection);
        EXPECT_FALSE(session.setRotation(20));
        EXPECT_EQ(session.status(), c.reason);
    }
}

TEST(BoundingBox, canBecomeUprightWithoutMovingAnything) {
    auto shape = rectangle(1, {0, 0, 40, 20});
    // A quarter turn makes the 40 × 20 shape 20 wide and 40 high as it is seen, while its own
    // frame still has a width of 40.
    shape.transform = ObjectTransform{}.rotated(90, {0, 0});
    TestSession session({shape});
    session.select({id(1)});
    const Rect seen = session.objects()[0].path().boundingBox();
    ASSERT_TRUE(session.resetBoundingBox());
    EXPECT_EQ(session.objects()[0].path().boundingBox(), seen);
    EXPECT_EQ(session.geometryValue(GeometryField::width), 20);
    // There is nothing left to reset the second time. The reset isn't a transform that could be
    // repeated either, as nothing has moved.
    EXPECT_FALSE(session.resetBoundingBox());
    EXPECT_FALSE(session.canRepeatTransform());
}

TEST(Repeat, buildsAFanOfCopies) {
    TestSession session({rectangle(1, {0, 0, 40, 20})});
    session.select({id(1)});
    ASSERT_TRUE(session.setRotation(30));
    ASSERT_TRUE(session.repeatTransform(5, true));
    ASSERT_EQ(session.objects().size(), 6u);
    for (int i = 0; i < 6; ++i) {
        const auto& copy = session.objects()[i];
        // The first object was turned by 30 degrees and each copy goes 30 further than the one
        // before, up to 180 for the sixth.
        EXPECT_NEAR(std::remainder(copy.transform.angle() - 30 * (i + 1), 360), 0, 1e-9);
        const Point middle = copy.transform.applying({20, 10});
        // They all turn about the middle of the rectangle, so that point is the same for every
        // copy.
        EXPECT_NEAR(length(middle - Point{20, 10}), 0, 1e-9);
    }
    EXPECT_FALSE(session.repeatTransform(0, false));
    EXPECT_FALSE(session.repeatTransform(1001, false));
}

TEST(Repeat, takesLinkedRectanglesAlong) {
    auto parent = rectangle(1, {0, 0, 40, 20}, 5), child = rectangle(2, {5, 5, 30, 10});
    parent.padding = ObjectPadding::uniform(5);
    child.concentricOuterID = parent.id;
    TestSession session({parent, child, rectangle(3, {0, 50, 5, 5})});
    session.select({child.id});
    // Nudging the child takes its parent along, since the two are linked.
    session.nudge(7, 0);
    ASSERT_TRUE(session.repeatTransform(2, false));
    // One nudge and two repeats without copies: 3 × 7 = 21.
    EXPECT_EQ(session.objects()[0].bounds(), (Rect{21, 0, 40, 20}));
    EXPECT_EQ(session.objects()[1].bounds(), (Rect{26, 5, 30, 10}));

    session.select({parent.id, child.id});
    ASSERT_TRUE(session.repeatTransform(2, true));
    // Two copies of a pair add four objects to the three. The second copy lies 14 further right,
    // at 35.
    ASSERT_EQ(session.objects().size(), 7u);
    EXPECT_EQ(session.objects()[5].bounds(), (Rect{35, 0, 40, 20}));
    // The copied child has to refer to the copied parent, not to the one it was made from.
    EXPECT_EQ(session.objects()[6].concentricOuterID, session.objects()[5].id);

    ASSERT_TRUE(session.setGeometry(GeometryField::width, 50));
    ASSERT_TRUE(session.repeatTransform(1, true)) << session.status();
    // The width went from 40 to 50, a factor of 1.25. Repeated on 50 that gives 62.5, and linked
    // rectangles take whole edges, hence 63. The child follows with the padding of 5 on each side:
    // 53.
    EXPECT_EQ(session.objects()[7].bounds(), (Rect{35, 0, 63, 20}));
    EXPECT_EQ(session.objects()[8].bounds(), (Rect{40, 5, 53, 10}));
}

// Others may have fractions when whole pixels aren't asked for.
TEST(LinkedRectangles, keepWholeEdges) {
    auto parent = rectangle(1, {0, 0, 80, 60}, 5), child = rectangle(2, {5, 5, 70, 50});
    parent.padding = ObjectPadding::uniform(5);
    child.concentricOuterID = parent.id;
    const auto drag = [](Point from, Point way, GestureModifiers modifiers = {}) {
        return [=](DocumentSession& session) {
            session.beginGesture(session.viewPoint(from), modifiers);
            // Stops halfway, so that the drag passes through a preview before it ends.
            session.updateGesture(session.viewPoint(from + way * 0.5), modifiers);
            session.endGesture(session.viewPoint(from + way), modifiers);
        };
    };
    const struct {
        const char* name;
        std::function<void(DocumentSession&)> edit;
        Rect result;  // of the last parent
    } cases[] = {
        {"move", drag({40, 30}, {10.4, 0}), {10, 0, 80, 60}},
        {"copy", drag({40, 30}, {10.4, 0}, GestureModifiers::option), {10, 0, 80, 60}},
        {"resize", drag({80, 60}, {10.4, 20.6}), {0, 0, 90, 81}},
        {"x", [](auto& s) { s.setGeometry(GeometryField::x, 7.4); }, {7, 0, 80, 60}},
        {"width", [](auto& s) { s.setGeometry(GeometryField::width, 90.4); }, {0, 0, 90, 60}},
    };
    // Runs once as made and once shifted by a transform, which must not change how edges are
    // rounded.
    for (const double shift : {0, 3})
        for (const auto& c : cases) {
            SCOPED_TRACE(c.name);
            for (auto* object : {&parent, &child}) object->transform.tx = shift;
            TestSession session({parent, child});
            session.setSnapSettings(SnapSettings::unsnapped);
            session.setPixelSnap(false);
            session.setTool(EditorTool::selection);
            session.select({parent.id, child.id});
            c.edit(session);
            const auto& objects = session.objects();
            // The x field sets an absolute place, so the shift doesn't add to it: from 3 the way
            // to 7.4 is 4.4, rounded to 4, which ends at 7 just as from 0.
            const double shifted = std::string(c.name) == "x" ? 0 : shift;
            // The parent and child in question are the last two of the list, also when the drag
            // has made copies of them.
            EXPECT_EQ(objects[objects.size() - 2].bounds(), c.result.translated(shifted, 0));
            EXPECT_EQ(objects.back().bounds(), c.result.translated(shifted, 0).inset(5, 5));
        }
}

TEST(LinkedRectangles, followACopyOfTheirRepeat) {
    auto parent = rectangle(1, {0, 0, 80, 60}, 5), child = rectangle(2, {5, 5, 70, 50});
    parent.padding = ObjectPadding::uniform(5);
    child.concentricOuterID = parent.id;
    TestSession session({parent, child});
    session.setSnapSettings(SnapSettings::unsnapped);
    session.setTool(EditorTool::selection);
    session.select({parent.id});
    ASSERT_TRUE(session.setCircularRepeat({200, 30}, 2, 360, false));
    // The ids are copied out, so they stay valid while the session's objects change.
    const auto copies = session.objects()[0].circularRepeat->copies;
    session.select({copies.front()});
    const Point corner = *session.selectionHandlePosition(ResizeHandle::bottomRight);
    session.beginGesture(session.viewPoint(corner), {});
    session.updateGesture(session.viewPoint(corner + Point{-10, -10}), {});
    const auto shown = session.displayedObjects();
    session.endGesture(session.viewPoint(corner + Point{-10, -10}), {});
    EXPECT_TRUE(session.canUndo());
    EXPECT_NE(session.objects().back(), child);
    // What was shown before the button was let go has to be what is committed, including the child
    // that follows its parent from a change to the copy.
    EXPECT_EQ(session.objects(), shown);

    // The copy stands on its head, so that its source goes the other way.
    const Rect before = session.objects().back().bounds();
    ASSERT_TRUE(session.nudge(5, 0));
    ASSERT_TRUE(session.repeatLastTransform()) << session.status();
    // Moving the copy by 5 moves its source by -5, and the repeat does the same once more: -10 in
    // all.
    EXPECT_EQ(session.objects().back().bounds(), before.translated(-10, 0));
}

TEST(Alignment, movesOnWholePixels) {
    auto second = rectangle(2, {0, 20, 10, 10});
    // A fraction that moves by whole pixels can't remove. To the selection the object goes by -5
    // and keeps 0.7; to the artboard it goes by -6 and ends at -0.3. The message names what
    // remains.
    second.transform.tx = 5.7;
    const struct {
        AlignmentTarget::Kind target;
        double x;
        const char* message;
    } cases[] = {
        {AlignmentTarget::selection, 0.7,
         "Aligned 1 object. Whole-pixel moves; visual offset up to 0.7 px."},
        {AlignmentTarget::artboard, -0.3,
         "Aligned 1 object. Whole-pixel moves; visual offset up to 0.3 px."},
    };
    for (const auto& c : cases) {
        TestSession session({rectangle(1, {0, 0, 10, 10}), second});
        EXPECT_EQ(session.alignmentMessage(), "Select artwork to align.");
        session.selectAll();
        session.setAlignmentTarget({c.target});
        ASSERT_TRUE(session.align(ArtworkAlignment::left));
        EXPECT_NEAR(session.objects()[1].path().boundingBox().x, c.x, 1e-9);
        EXPECT_EQ(session.alignmentMessage(), c.message);
        session.select({id(1)});
        // The report belongs to the selection that was aligned, and is gone with another one.
        EXPECT_FALSE(session.alignmentReport());
    }
}

TEST(Alignment, takesAFixedObjectFromAnotherArtboard) {
    TestSession session({rectangle(1, {0, 0, 10, 10})});
    const UUID board = session.addArtboard(Point{2000, 0}).value();
    // Makes the board with the rectangle the active one, so that the target is picked on a board
    // that isn't active.
    session.activateArtboard(session.artboards()[0].id);
    session.select({id(1)});
    session.setTool(EditorTool::selection);
    // The point lies on the second board, which begins at x = 2000. Picking it sets the target and
    // leaves the rectangle selected, which the alignment then moves to that board's left edge.
    ASSERT_TRUE(session.pickAlignmentTarget({2500, 10}));
    EXPECT_EQ(session.alignmentTarget(),
              (AlignmentTarget{AlignmentTarget::artboardReference, board}));
    ASSERT_TRUE(session.align(ArtworkAlignment::left));
    EXPECT_EQ(session.objects()[0].bounds().x, 2000);
}

}  // namespace
}  // namespace zerafin::test
