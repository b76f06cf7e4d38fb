/*
 * Tests point editing through the session, mostly with gestures, as a user would do it. The first
 * function offers random steps for walks through the session's commands; these check nothing
 * themselves and must cope with whatever state they find. The tests after it use PointSession,
 * which turns snapping off except for whole pixels, so the places they expect can be worked out.
 * They then compare points, selections, names of undo steps and the kind of geometry that is left.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <numbers>

#include "core/session/TestSession.h"

namespace zerafin::test {

// The steps may run in any order, with nothing selected or no points shown, so each either checks
// for what it needs or leaves that to the command.
std::vector<WalkStep> pointEditingSteps() {
    // A point of the edited object, or one that doesn't exist.
    const auto vertex = [](auto& session, auto& random) -> const UUID& {
        if (session.pointEditing() && pick(random, 2))
            return anyID(random, session.pointEditing()->selectedVertexIDs);
        // A reference is returned, but the vertices are a temporary list. The id is copied to
        // where it outlives the call, until the next one overwrites it.
        static UUID other;
        return other = anyID(random, session.editingVertices());
    };
    const auto object = [](auto& session, auto& random) -> const UUID& {
        return pick(random, 2) ? anyID(random, session.selectedIDs())
                               : anyID(random, session.objects());
    };
    const auto onOutline = [](auto& session, auto& random) {
        // Halfway between two points that follow each other in the list. That is on the outline
        // where a straight side joins them, and may be off it for curves or where a new contour
        // begins, which is fine for a random click.
        const auto vertices = session.editingVertices();
        if (vertices.size() < 2) return Point{pick(random, 400) * 1.0, pick(random, 400) * 1.0};
        // One less than the size, so that `i + 1` is still in the list.
        const auto i = pick(random, static_cast<int>(vertices.size()) - 1);
        return session.viewPoint((vertices[i].position + vertices[i + 1].position) * 0.5);
    };
    // beginPointEditing is listed twice, as the steps with points and handles find little to do
    // before it has succeeded.
    return {
        {"beginPointEditing", [=](auto& s, auto& r) { s.beginPointEditing(object(s, r)); }},
        {"beginPointEditing", [=](auto& s, auto& r) { s.beginPointEditing(object(s, r)); }},
        {"endPointEditing", [](auto& s, auto&) { s.endPointEditing(); }},
        {"doubleClick", [=](auto& s, auto& r) { s.doubleClick(onOutline(s, r)); }},
        {"selectVertices",
         [](auto& s, auto& r) {
             // Now and then the session gets its own selection back, which has to survive being
             // read and replaced in one call.
             if (s.pointEditing() && !pick(r, 4))
                 return s.selectVertices(s.pointEditing()->selectedVertexIDs);
             std::vector<UUID> ids;
             for (const auto& vertex : s.editingVertices())
                 if (pick(r, 2)) ids.push_back(vertex.id);
             s.selectVertices(ids);
         }},
        {"addPoint", [=](auto& s, auto& r) { s.addPoint(onOutline(s, r)); }},
        {"setPointSmooth", [=](auto& s, auto& r) { s.setPointSmooth(pick(r, 2), vertex(s, r)); }},
        {"separatePointHandles", [=](auto& s, auto& r) { s.separatePointHandles(vertex(s, r)); }},
        {"smoothObject", [=](auto& s, auto& r) { s.smoothObject(object(s, r)); }},
        {"separateSelected",
         [](auto& s, auto& r) { s.separateSelected(static_cast<PathSeparationMode>(pick(r, 2))); }},
        {"dragVertex",
         [](auto& s, auto& r) {
             const auto vertices = s.editingVertices();
             if (vertices.empty()) return;
             // Often onto another one, which may weld them.
             const Point from = s.viewPoint(pickFrom(r, vertices).position);
             const Point to = pick(r, 2) ? s.viewPoint(pickFrom(r, vertices).position)
                                         : from + Point{pick(r, 99) - 50.0, pick(r, 99) - 50.0};
             // Plain drags are the most frequent, with some combination of modifiers in between.
             const GestureModifiers modifiers{pick(r, 3) ? 0 : pick(r, 4) * 2};
             s.beginGesture(from, modifiers);
             s.updateGesture((from + to) * 0.5, modifiers);
             s.endGesture(to, modifiers);
         }},
        {"dragHandle",
         [](auto& s, auto& r) {
             // Handles show only for selected points, so this often has nothing to drag.
             const auto handles = s.bezierHandles();
             if (handles.empty()) return;
             const Point from = s.viewPoint(pickFrom(r, handles).position);
             const GestureModifiers modifiers{pick(r, 4) * 2};
             s.beginGesture(from, modifiers);
             s.endGesture(from + Point{pick(r, 99) - 50.0, pick(r, 99) - 50.0}, modifiers);
         }},
    };
}

namespace {

constexpr GestureModifiers none, shift = GestureModifiers::shift, option = GestureModifiers::option;

struct PointSession : TestSession {
    // Whole pixels remain as the only snapping. Tests that need points to attract each other
    // switch that on themselves.
    PointSession(std::vector<DrawingObject> objects) : TestSession(std::move(objects)) {
        setSnapSettings(SnapSettings::unsnapped);
        setPixelSnap(true);
        setTool(EditorTool::selection);
    }
    // The stop halfway makes the session show a preview before the end. With equal places the
    // whole is a click.
    void drag(Point from, Point to, GestureModifiers modifiers = none) {
        beginGesture(from, modifiers);
        updateGesture((from + to) * 0.5, modifiers);
        endGesture(to, modifiers);
    }
    std::vector<Point> points() const {
        std::vector<Point> all;
        for (const auto& vertex : editingVertices()) all.push_back(vertex.position);
        return all;
    }
    // In the order of the outline and not in that of selecting, so the expected lists don't depend
    // on how the points were picked.
    std::vector<Point> selectedPoints() const {
        std::vector<Point> selected;
        for (const auto& vertex : editingVertices())
            if (pointEditing()->selectedVertexIDs.contains(vertex.id))
                selected.push_back(vertex.position);
        return selected;
    }
};

TEST(PointEditing, beginsOnShapesThatAllowIt) {
    std::vector<DrawingObject> objects{rectangle(1, {0, 0, 50, 50}), rectangle(2, {60, 0, 50, 50}),
                                       rectangle(3, {120, 0, 50, 50}), blackText("A"),
                                       rectangle(5, {180, 0, 50, 50})};
    // Each of the objects from the second on fails for another reason: a group, padding, being
    // text, a lock. The case with 9 has no object at all.
    objects[1].groupPath = {id(90)};
    objects[2].padding = ObjectPadding{};
    objects[3].id = id(4);
    objects[4].isLocked = true;
    PointSession session(objects);
    const struct {
        int object;
        bool begins;
        std::string_view reason;
    } cases[] = {
        {1, true, "Point editing · Drag/nudge vertices · Double-click outside to exit"},
        {2, false, ""},
        {3, false, "Clear padding before converting a layout box to editable vertices."},
        {4, false, ""},
        {5, false, ""},
        {9, false, ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.object);
        // Leaves the points of the case before, or they would still be shown where this one is
        // refused.
        session.endPointEditing();
        session.beginPointEditing(id(c.object));
        EXPECT_EQ(session.pointEditing().has_value(), c.begins);
        if (!c.reason.empty()) {
            EXPECT_EQ(session.status(), c.reason);
        }
    }
}

TEST(PointEditing, isEnteredAndLeftByDoubleClicks) {
    PointSession session({rectangle(1, {10, 10, 50, 50}), rectangle(2, {100, 10, 50, 50})});
    // Between the two rectangles, where there is nothing to enter.
    EXPECT_FALSE(session.doubleClick({80, 80}));
    EXPECT_TRUE(session.doubleClick({30, 30}));
    ASSERT_TRUE(session.pointEditing());
    EXPECT_EQ(session.pointEditing()->objectID, id(1));
    const std::string hint = session.status();
    // The rectangle is 50 wide already. A field that hands in its old value must neither count as
    // an edit nor replace the hint.
    EXPECT_FALSE(session.setGeometry(GeometryField::width, 50));  // its field has lost the focus
    EXPECT_FALSE(session.setOpacity(100));
    EXPECT_EQ(session.status(), hint);
    // The second place is outside of the rectangle, but near enough to its corner at 10, 10 to
    // count as a click on that.
    for (const Point kept : {Point{30, 30}, Point{8, 8}}) {
        EXPECT_TRUE(session.doubleClick(kept));
        EXPECT_TRUE(session.pointEditing());
    }
    // Only leaves. The second rectangle, which is under the click, is neither entered nor
    // selected.
    EXPECT_TRUE(session.doubleClick({120, 30}));
    EXPECT_FALSE(session.pointEditing());
    EXPECT_EQ(session.selectedIDs(), IDSet{id(1)});
}

TEST(PointEditing, dragsWhatIsSelected) {
    PointSession session({rectangle(1, {100, 100, 100, 50})});
    session.beginPointEditing(id(1));
    // Starts on a corner that isn't selected yet, which the drag selects. The way of 10.4, -8 ends
    // on whole pixels at 210, 92.
    session.drag({200, 100}, {210.4, 92});
    const std::vector<Point> moved{{100, 100}, {210, 92}, {200, 150}, {100, 150}};
    EXPECT_EQ(session.points(), moved);
    EXPECT_EQ(session.undoManager().undoActionName(), "Move Vertices");

    session.drag({200, 150}, {200, 150}, shift);  // a click adds to the selection
    EXPECT_EQ(session.selectedPoints(), (std::vector<Point>{{210, 92}, {200, 150}}));
    // The way is 30, 10, so Shift keeps the 30 and drops the 10. Both selected points move by it.
    session.drag({200, 150}, {230, 160}, shift);  // along the longer way
    EXPECT_EQ(session.selectedPoints(), (std::vector<Point>{{240, 92}, {230, 150}}));
    session.drag({230, 150}, {230, 150}, shift);  // another click takes it out
    EXPECT_EQ(session.selectedPoints(), (std::vector<Point>{{240, 92}}));

    // Begins where there is no point, and the frame takes in the two corners on the left.
    session.drag({90, 90}, {110, 160});  // a marquee
    EXPECT_EQ(session.selectedPoints(), (std::vector<Point>{{100, 100}, {100, 150}}));
    // Takes back the move with Shift. The clicks and the marquee since then have left no undo
    // steps of their own.
    session.undo();
    EXPECT_EQ(session.points(), moved);
}

// Their places on the artboard change by what the hand does, whatever unit the object has.
TEST(PointEditing, movesPointsOfScaledAndTurnedArtworkByWholePixels) {
    const struct {
        const char* name;
        ObjectTransform transform;
    } cases[] = {
        {"enlarged", {8, 0, 0, 8, 100, 100}},
        {"shrunk", {0.125, 0, 0, 0.125, 100.25, 100}},
        {"turned", ObjectTransform{}.rotated(30, {-200, 100})},
        {"mirrored and slanted", {-3, 0, 1.3, 0.7, 300, 100}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        auto square = rectangle(1, {0, 0, 240, 240});
        square.transform = c.transform;
        PointSession session({square});
        session.beginPointEditing(id(1));
        // Without a selected point there is nothing to nudge, and the object itself must not move
        // instead.
        EXPECT_FALSE(session.nudge(1, 0));  // no point is selected
        const Point first = session.points()[0];
        // Measured from where the point began. The shrunk square starts at 100.25, so it is the
        // way that has to be whole and not the place. The small tolerance allows for rounding on
        // the way through the transform and back.
        const auto expectMoved = [&](Point way) {
            ASSERT_EQ(session.selectedPoints().size(), 1u);
            EXPECT_LT(length(session.selectedPoints()[0] - first - way), 1e-9);
        };
        // The way of 3.3, 1.8 becomes 3, 2.
        session.drag(first, first + Point{3.3, 1.8});
        expectMoved({3, 2});
        for (int i = 0; i < 10; ++i) EXPECT_TRUE(session.nudge(1, 0));
        expectMoved({13, 2});
        // With Option a copy is dragged, and it is the copy that is selected afterwards.
        session.drag(first + Point{13, 2}, first + Point{20, 5}, option);
        expectMoved({20, 5});
    }
}

// A stretched object and the same shape without a transform.
TEST(PointEditing, bendsWhatIsSeen) {
    // Different scales for both directions and a slant change angles and lengths. An edit that
    // worked in the object's own coordinates would give another result than one on the shape as
    // seen.
    const ObjectTransform stretched{8, 0, 0.5, 2, 100, 100};
    ClosedCurve curve{{{vertex(11, {0, 0}), {-3, 1}, {3, 1}, false},
                       {vertex(12, {24, 2}), {0, -4}, {0, 5}, true},
                       {vertex(13, {20, 24})},
                       {vertex(14, {10, 24.05})},
                       {vertex(15, {1, 24})}}};
    auto scaled = object(1, curve);
    scaled.transform = stretched;
    // Handles are offsets from their anchor, so only the linear part applies to them. The
    // translation would push them away.
    const auto placed = [](std::vector<CurveNode> nodes, const AffineTransform& transform) {
        for (auto& node : nodes) {
            node.anchor.position = transform.apply(node.anchor.position);
            node.incoming = transform.applyLinear(node.incoming);
            node.outgoing = transform.applyLinear(node.outgoing);
        }
        return nodes;
    };
    // Only now, after `scaled` has got its copy of the curve. Before that, the transform would
    // count twice there.
    curve.nodes = placed(curve.nodes.vector(), stretched.affine());

    const struct {
        const char* name;
        std::function<bool(PointSession&)> edit;
    } cases[] = {
        {"smooth point", [](auto& s) { return s.setPointSmooth(true, id(11)); }},
        {"smooth shape", [](auto& s) { return s.smoothObject(id(1)); }},
        {"handle",
         [](auto& s) {
             s.selectVertices({id(12)});
             // Both handles of this node have a length, so the second in the list is the outgoing
             // one.
             const Point end = s.bezierHandles()[1].position;
             s.drag(end, end + Point{30, 20});
             return true;
         }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        std::vector<CurveNode> results[2];
        for (const bool isScaled : {false, true}) {
            PointSession session({isScaled ? scaled : object(1, curve)});
            session.beginPointEditing(id(1));
            EXPECT_TRUE(c.edit(session));
            const auto& edited = session.objects()[0];
            // Each result is brought to the artboard by the transform that its object has after
            // the edit, so the two can be compared even if an edit should change the transform.
            results[isScaled] = placed(edited.geometry.as<ClosedCurve>()->nodes.vector(),
                                       edited.transform.affine());
        }
        ASSERT_EQ(results[0].size(), results[1].size());
        for (std::size_t i = 0; i < results[0].size(); ++i) {
            const CurveNode &plain = results[0][i], &node = results[1][i];
            EXPECT_LT(length(node.anchor.position - plain.anchor.position), 1e-9);
            EXPECT_LT(length(node.incoming - plain.incoming), 1e-9);
            EXPECT_LT(length(node.outgoing - plain.outgoing), 1e-9);
        }
    }
}

TEST(PointEditing, weldsPointsThatAreDroppedOnOthers) {
    const CompoundPath zigzag{.openContours = {{{{vertex(11, {100, 100})},
                                                 {vertex(12, {200.5, 100})},
                                                 {vertex(13, {200, 200})},
                                                 {vertex(14, {150, 250})}}}}};
    PointSession session({object(1, zigzag)});
    session.setSnap(SnapKind::point, true);
    session.beginPointEditing(id(1));
    // The drop is about 3.9 from the point at 200.5, 100. The dragged one goes exactly there, off
    // the pixels, and the two are welded.
    session.drag({150, 250}, {203, 103});
    const auto& welded = *session.objects()[0].geometry.as<CompoundPath>();
    EXPECT_EQ(welded.welds, (SharedList<CompoundPath::Weld>{{id(12), id(14)}}));
    // Welded points show as a single one.
    EXPECT_EQ(session.selectedPoints(), (std::vector<Point>{{200.5, 100}}));
    session.drag({200.5, 100}, {200.5, 50});  // together from now on
    EXPECT_EQ(session.points(), (std::vector<Point>{{100, 100}, {200.5, 50}, {200, 200}}));
    // The geometry still stores both, and the last one has moved along with the other.
    EXPECT_EQ(session.objects()[0].geometry.vertices().back().position, (Point{200.5, 50}));

    PointSession repeat({rectangle(1, {100, 100, 100, 50})});
    repeat.setSnap(SnapKind::point, true);
    repeat.select({id(1)});
    // The second copy is turned by 180° around 150, 200, so its corners include 200, 300 and 100,
    // 300.
    repeat.setCircularRepeat({150, 200}, 2, 360, false);
    repeat.beginPointEditing(repeat.objects()[1].id);
    // Drops one corner of the copy beside the next, which leaves three points. The original takes
    // the same edit in its own direction: its corner at 100, 100 has gone onto the one at 200,
    // 100.
    repeat.drag({200, 300}, {102, 302});
    EXPECT_EQ(repeat.points().size(), 3u);
    repeat.beginPointEditing(id(1));
    EXPECT_EQ(repeat.points(), (std::vector<Point>{{200, 100}, {200, 150}, {100, 150}}));
}

TEST(PointEditing, keepsPointsApartInSmallShapes) {
    const struct {
        Point way;
        // The corners are 6 apart, so a short drag is soon within reach of another one. Only the
        // way 5, 0 gets really close, 1 from the corner at 106, 100, and welds. After 0, 2 the
        // nearest other corner is still 4 away.
        std::size_t pointCount;
    } cases[] = {{{-3, 0}, 4}, {{0, 2}, 4}, {{-2, -3}, 4}, {{5, 0}, 3}};
    for (const auto& c : cases) {
        PointSession session({rectangle(1, {100, 100, 6, 6})});
        session.setSnap(SnapKind::point, true);
        session.beginPointEditing(id(1));
        session.drag({100, 100}, Point{100, 100} + c.way);
        EXPECT_EQ(session.points().size(), c.pointCount);
    }
}

TEST(PointEditing, dragsCopiesOut) {
    PointSession session({rectangle(1, {100, 100, 100, 50})});
    const auto before = session.objects();
    session.beginPointEditing(id(1));
    // The two corners on the right, at 200, 100 and 200, 150.
    session.selectVertices({session.editingVertices()[1].id, session.editingVertices()[2].id});
    // Dragging one of them takes both along. The originals stay, so four points become six, and
    // the copies are selected.
    session.drag({200, 100}, {220, 100}, option);
    EXPECT_EQ(session.points().size(), 6u);
    EXPECT_EQ(session.selectedPoints(), (std::vector<Point>{{220, 100}, {220, 150}}));
    EXPECT_EQ(session.undoManager().undoActionName(), "Duplicate Vertices");
    session.undo();
    // The whole object has to be back, not only the number of its points.
    EXPECT_EQ(session.objects(), before);
}

TEST(PointEditing, turnsLinesAroundTheirOtherEnd) {
    PointSession session({object(1, line({100, 100}, {200, 100}))});
    // The ends of a selected line can be dragged without entering point editing.
    session.select({id(1)});
    // The way from the other end is 95, 90, which is nearly 45°. On that diagonal it comes to
    // about 92.5 in each direction, and the pixels make that 93.
    session.drag({200, 100}, {195, 190}, shift);
    const auto& moved = *session.objects()[0].geometry.as<LineGeometry>();
    EXPECT_EQ(moved.start.position, (Point{100, 100}));
    EXPECT_EQ(moved.end.position, (Point{193, 193}));

    PointSession offPixels({object(1, line({100.5, 100.3}, {200, 140}))});
    offPixels.select({id(1)});
    // From the other end this is 109.5, 4.7, so the line becomes level. It takes over the 100.3 of
    // that end, as rounding it to 100 would tilt the line again.
    offPixels.drag({200, 140}, {210, 105}, shift);
    EXPECT_EQ(offPixels.points()[1], (Point{210, 100.3}));  // level, if not on a pixel
}

TEST(PointEditing, keepsTheLastPossiblePlace) {
    const DrawingGeometry curve =
        CompoundPath{.openContours = {{{{vertex(11, {100, 100}), {}, {16, 0}, true},
                                        {vertex(12, {200, 100}), {-16, 0}, {}, true}}}}};
    const DrawingGeometry box = ClosedCurve{{{vertex(11, {100, 100})},
                                             {vertex(12, {200, 100})},
                                             {vertex(13, {200, 150})},
                                             {vertex(14, {100, 150})}}};
    const struct {
        const char* name;
        DrawingGeometry geometry;
        std::vector<int> dragged;  // positions among the points
        GestureModifiers modifiers;
        // `from` is where the drag takes hold and `possible` a place near the limit. At
        // `impossible` the line or box would lose its extent, and `beyond` lies on the other side,
        // where it has one again.
        Point from, possible, impossible, beyond;
    } cases[] = {
        {"a line's end",
         line({100, 100}, {200, 100}),
         {1},
         none,
         {200, 100},
         {103, 100},
         {100, 100},
         {60, 100}},
        {"the same with Shift",
         line({100, 100}, {200, 100}),
         {1},
         shift,
         {200, 100},
         {103, 100},
         {100, 100},
         {97, 100}},
        {"a box's top", box, {0, 1}, none, {200, 100}, {200, 147}, {200, 150}, {200, 180}},
        {"a curve's end", curve, {1}, none, {200, 100}, {103, 100}, {100, 100}, {60, 100}},
        {"a line in a path",
         CompoundPath{.lines = {line({30.1, 100}, {101.5, 100})}},
         {1},
         none,
         {101.5, 100},
         {33.5, 100},
         {30.1, 100},
         {0.5, 100}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        PointSession session({object(1, c.geometry)});
        // Points attract each other here, but the possible places, some 3 from the opposite end,
        // must still be reached exactly.
        session.setSnap(SnapKind::point, true);
        session.beginPointEditing(id(1));
        std::vector<UUID> dragged;
        // The ids are looked up by position, since shapes that store no corners get random ones.
        // The last of them is the point that the drag takes hold of.
        for (const int i : c.dragged) dragged.push_back(session.editingVertices()[i].id);
        session.selectVertices(dragged);
        session.beginGesture(c.from, c.modifiers);
        session.updateGesture(c.possible, c.modifiers);
        EXPECT_EQ(session.points()[c.dragged.back()], c.possible);
        session.updateGesture(c.impossible, c.modifiers);
        // The preview stays at the last place that worked, instead of vanishing or showing a flat
        // shape.
        EXPECT_EQ(session.points()[c.dragged.back()], c.possible);
        // An impossible place on the way must not end the gesture, so the drag can still finish
        // beyond it.
        session.endGesture(c.beyond, c.modifiers);
        EXPECT_EQ(session.points()[c.dragged.back()], c.beyond);
    }
}

TEST(PointEditing, dragsHandles) {
    PointSession session({object(1, EllipseGeometry{{100, 100, 100, 100}})});
    session.beginPointEditing(id(1));
    EXPECT_TRUE(session.bezierHandles().empty());
    session.selectVertices({session.editingVertices()[0].id});
    ASSERT_EQ(session.bezierHandles().size(), 2u);
    // The first point of the ellipse is the one at the top.
    const Point anchor{150, 100}, end = session.bezierHandles()[1].position;

    // A click on a handle moves nothing, so the ellipse must not be turned into a curve.
    session.drag(end, end);
    EXPECT_TRUE(session.objects()[0].geometry.is<EllipseGeometry>());
    session.drag(end, {150, 70});
    EXPECT_EQ(session.bezierHandles()[1].position, (Point{150, 70}));
    // The opposite handle turns to stay in line, straight down, but keeps the length it had. Both
    // were equally long at first, so the old end gives that length.
    EXPECT_NEAR(session.bezierHandles()[0].position.y, 100 + length(end - anchor), 1e-9);
    // From the anchor this is 30, -8, at about -14.9°. Shift turns the handle to the nearest
    // multiple of 10°, which is -10°.
    session.drag({150, 70}, {180, 92}, shift);
    const Point turned = session.bezierHandles()[1].position - anchor;
    EXPECT_NEAR(std::atan2(turned.y, turned.x), -std::numbers::pi / 18, 1e-9);  // 10°
    EXPECT_EQ(session.undoManager().undoActionName(), "Edit Bézier Handle");
}

TEST(PointEditing, leavesHandlesThatComeBackToTheirPlace) {
    PointSession session({object(1, EllipseGeometry{{101, 103, 77, 53}})});
    // The uneven zoom and offset make the way from view to document and back inexact, so comparing
    // the places for equality by chance wouldn't do.
    session.setZoom(1.7, {31, 17});
    session.beginPointEditing(id(1));
    session.selectVertices({session.editingVertices()[1].id});
    const auto revision = session.revision();
    const Point end = session.viewPoint(session.bezierHandles()[1].position);
    // The second time the pointer takes hold a little beside the handle. That distance must not
    // count as movement.
    for (const Point missed : {Point{}, Point{1.3, -2.1}}) {
        session.beginGesture(end + missed, none);
        session.updateGesture(end + Point{20, 30}, none);
        // Something was shown in between, so it really is the return that leaves the ellipse
        // alone.
        EXPECT_TRUE(session.transformPreview());
        session.endGesture(end + missed, none);
        EXPECT_TRUE(session.objects()[0].geometry.is<EllipseGeometry>());
        EXPECT_EQ(session.revision(), revision);
    }
}

TEST(PointEditing, findsHandlesOverOtherArtboards) {
    PointSession session({object(1, EllipseGeometry{{100, 10, 100, 100}})});
    const UUID board = session.activeArtboardID();
    // The new artboard lies directly above the first one. Negative heights of the first are
    // therefore places on the other.
    session.addArtboard(Point{0, -session.artboard().bounds.height});
    // Brings back the artboard of the object as the active one.
    session.beginPointEditing(id(1));
    session.selectVertices({session.editingVertices()[0].id});
    session.drag(session.bezierHandles()[1].position, {150, -40});
    // Starts over the other artboard. The handle has to be found before the artboard under the
    // pointer, or the click would activate that one and leave the points.
    session.drag({150, -40}, {150, -70});
    EXPECT_EQ(session.activeArtboardID(), board);
    ASSERT_EQ(session.bezierHandles().size(), 2u);
    EXPECT_EQ(session.bezierHandles()[1].position, (Point{150, -70}));
}

TEST(PointEditing, addsPointsWhereThePenClicks) {
    const DrawingGeometry box = RectangleGeometry{{100, 100, 100, 50}};
    const struct {
        const char* name;
        DrawingGeometry geometry;
        Point click;
        std::size_t count;  // 0 where nothing happens
        Point added;
    } cases[] = {
        {"rectangle", box, {150, 105}, 5, {150, 100}},
        {"too far away", box, {150, 107}, 0, {}},
        {"at a corner", box, {99, 99}, 0, {}},
        {"ellipse", EllipseGeometry{{100, 100, 200, 200}}, {270.7, 129.3}, 5, {270.7, 129.3}},
        {"line", line({100, 100}, {200, 100}, 4), {140, 104}, 3, {140, 102}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // The rectangle below has the same outline as the box, so both are equally near.
        PointSession session({rectangle(2, {100, 100, 100, 50}), object(1, c.geometry)});
        session.setTool(EditorTool::pen);
        const auto before = session.objects();
        session.drag(c.click, c.click);
        if (c.count == 0) {
            EXPECT_EQ(session.objects(), before);
            continue;
        }
        EXPECT_EQ(session.undoManager().undoActionName(), "Add Point");
        ASSERT_TRUE(session.pointEditing());
        EXPECT_EQ(session.pointEditing()->objectID, id(1));  // the upper one
        EXPECT_EQ(session.points().size(), c.count);
        ASSERT_EQ(session.selectedPoints().size(), 1u);
        // Places on curves are found by approximation.
        EXPECT_LT(length(session.selectedPoints()[0] - c.added), 0.1);
        session.undo();
        EXPECT_EQ(session.objects(), before);
        // The undo also takes back that the object was entered, since the snapshot was made
        // before.
        EXPECT_FALSE(session.pointEditing());
    }
}

TEST(PointEditing, putsSeparatedPartsAboveTheRest) {
    PointSession session({rectangle(1, {0, 0, 100, 50}), rectangle(2, {300, 300, 10, 10})});
    session.beginPointEditing(id(1));
    // Entering selects no points, so there is nothing to separate yet.
    EXPECT_FALSE(session.canSeparateSelectedContours());
    const auto vertices = session.editingVertices();
    session.selectVertices({vertices[0].id, vertices[1].id, vertices[2].id});
    ASSERT_TRUE(session.separateSelected(PathSeparationMode::shape));
    ASSERT_EQ(session.objects().size(), 3u);
    // What remains keeps the id and the place. The new part comes directly after it and before the
    // rectangle that was above, so the order of the others doesn't change.
    EXPECT_EQ(session.objects()[0].id, id(1));
    EXPECT_EQ(session.objects()[2].id, id(2));
    EXPECT_EQ(session.selectedIDs(), IDSet{session.objects()[1].id});
    EXPECT_EQ(session.undoManager().undoActionName(), "Separate Selected To Shape");
}

TEST(PointEditing, showsTheCurvesThatAFilledShapeIsCutInto) {
    const Paint red = SourceColor::rgb(1, 0, 0), blue = SourceColor::rgb(0, 0, 1);
    // The first time there is no stroke. Open curves without one would hardly be seen, so the
    // parts take the colour of the fill. A stroke that exists is kept.
    for (const Paint& stroke : {Paint(), blue}) {
        auto shape = rectangle(1, {0, 0, 100, 50});
        shape.appearance.fill = red;
        shape.appearance.stroke = stroke;
        PointSession session({shape});
        session.beginPointEditing(id(1));
        const auto vertices = session.editingVertices();
        session.selectVertices({vertices[0].id, vertices[1].id});
        ASSERT_TRUE(session.separateSelected(PathSeparationMode::curve));
        // Goes through both objects, as what remains has been cut open as well.
        for (const auto& part : session.objects())
            EXPECT_EQ(part.appearance.stroke, stroke.isNone() ? red : blue);
    }
}

TEST(PointEditing, smoothsWholeShapes) {
    PointSession session({rectangle(1, {0, 0, 100, 50}), object(2, line({0, 0}, {9, 9}))});
    // A line has two points, and smoothing needs a contour of three.
    EXPECT_FALSE(session.canSmoothObject(id(2)));
    ASSERT_TRUE(session.smoothObject(id(1)));
    // A rectangle can't hold handles, so the smoothed shape is stored as a curve.
    EXPECT_TRUE(session.objects()[0].geometry.is<ClosedCurve>());
    EXPECT_EQ(session.undoManager().undoActionName(), "Smooth Shape");
}

}  // namespace
}  // namespace zerafin::test
