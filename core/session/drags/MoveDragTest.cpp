/*
 * Supplies random pointer steps for tests that walk through a session, and checks how moving,
 * resizing and rotating behave from press to release. The tests drive a whole session by points in
 * the view, so they cover the way from the gesture calls to the commit as well as the drags
 * themselves. Most of them go through drag(), then look at the bounds, the selection and the name
 * of the undo action.
 */
#include <gtest/gtest.h>

#include "core/session/TestSession.h"

namespace zerafin::test {

std::vector<WalkStep> pointerSteps() {
    // Mostly where the objects are, sometimes far off.
    const auto anywhere = [](auto& random) {
        // Only a pick of 0 gives a far point, which can be negative, too.
        return pick(random, 10) ? Point{pick(random, 4000) / 10.0, pick(random, 4000) / 10.0}
                                : Point{pick(random, 5000) - 2000.0, pick(random, 5000) - 2000.0};
    };
    const auto modifiers = [](auto& random) {
        // Half of the time there are no modifiers. Otherwise the picked number sets them as bits,
        // so that several can be held at once.
        return GestureModifiers{pick(random, 2) ? 0 : pick(random, 32)};
    };
    // The steps are independent of each other. A press may come without a release, and a move or a
    // release without a press, so the session has to cope with gestures out of order. The zoom
    // that is picked can even be 0.
    return {
        {"setTool",
         [](auto& s, auto& r) {
             s.setTool(pick(r, 2) ? EditorTool::selection : static_cast<EditorTool>(pick(r, 7)));
         }},
        {"press", [=](auto& s, auto& r) { s.beginGesture(anywhere(r), modifiers(r)); }},
        {"move", [=](auto& s, auto& r) { s.updateGesture(anywhere(r), modifiers(r)); }},
        {"release", [=](auto& s, auto& r) { s.endGesture(anywhere(r), modifiers(r)); }},
        {"drag",
         [=](auto& s, auto& r) {
             s.beginGesture(anywhere(r), modifiers(r));
             // There may be no update at all between the press and the release.
             for (int i = pick(r, 4); i > 0; --i) s.updateGesture(anywhere(r), modifiers(r));
             s.endGesture(anywhere(r), modifiers(r));
         }},
        {"pressCanvas",
         [=](auto& s, auto& r) {
             // The title of an artboard and a new guide can both be asked for in one press.
             CanvasPress press{.modifiers = modifiers(r), .clickCount = 1 + pick(r, 2)};
             if (!pick(r, 5)) press.titleArtboardID = pickFrom(r, s.artboards()).id;
             if (!pick(r, 5)) press.guideCreation = GuideOrientation::vertical;
             s.pressCanvas(anywhere(r), press);
         }},
        {"updateModifiers", [=](auto& s, auto& r) { s.updateModifiers(modifiers(r)); }},
        {"setZoom",
         [=](auto& s, auto& r) { s.setZoom(pick(r, 4) ? 1 : pick(r, 300) / 30.0, anywhere(r)); }},
    };
}

namespace {

constexpr GestureModifiers none;

// The only update is halfway. The tests thus rely on endGesture() to carry the drag to its last
// point, which MoveDrag::end() itself does not read.
void drag(DocumentSession& session, Point from, Point to, GestureModifiers modifiers = none) {
    session.beginGesture(from, modifiers);
    session.updateGesture((from + to) * 0.5, modifiers);
    session.endGesture(to, modifiers);
}

// The way is given in the view. At a zoom of 4, (10, 6) is (2.5, 1.5) on the canvas, which rounds
// to (3, 2).
TEST(MoveDrag, movesBySoMuchAsThePointerSays) {
    const struct {
        const char* name;
        double zoom;
        Point way;
        GestureModifiers modifiers;
        Point moved;
        const char* action;
    } cases[] = {
        {"whole pixels", 1, {10.4, -3.6}, none, {10, -4}, "Move"},
        {"zoomed in", 4, {10, 6}, none, {3, 2}, "Move"},
        {"along the longer way", 1, {9, 10}, GestureModifiers::shift, {0, 10}, "Move"},
        {"a copy", 1, {20, 0}, GestureModifiers::option, {20, 0}, "Duplicate"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        TestSession session({rectangle(1, {10, 10, 100, 50})});
        session.setSnapSettings(SnapSettings::unsnapped);
        session.setPixelSnap(true);
        session.setTool(EditorTool::selection);
        session.setZoom(c.zoom, {});
        // Computed after the zoom is set, so that the press hits the rectangle in every case.
        const Point press = session.viewPoint({50, 30});
        drag(session, press, press + c.way, c.modifiers);
        const bool copies = c.modifiers == GestureModifiers::option;
        ASSERT_EQ(session.objects().size(), copies ? 2u : 1u);
        // The last object is the copy if there is one, because copies are appended. Otherwise it
        // is the only object.
        EXPECT_EQ(session.objects().back().bounds(),
                  (Rect{10 + c.moved.x, 10 + c.moved.y, 100, 50}));
        EXPECT_EQ(session.selectedIDs(), IDSet{session.objects().back().id});
        EXPECT_EQ(session.undoManager().undoActionName(), c.action);
    }
}

// The press lands on the first object while the second is selected. Cancelling must therefore
// bring back the selection as well as the objects.
TEST(MoveDrag, leavesNoTraceWhenCancelled) {
    TestSession session({rectangle(1, {0, 0, 50, 50}), rectangle(2, {100, 0, 50, 50})});
    session.setTool(EditorTool::selection);
    session.select({id(2)});
    const auto content = session.documentContent();
    session.beginGesture({20, 20}, GestureModifiers::option);
    session.updateGesture({90, 90}, GestureModifiers::option);
    // The two originals and the copy in the preview.
    EXPECT_EQ(session.displayedObjects().size(), 3u);
    session.cancelGesture();
    EXPECT_EQ(session.displayedObjects(), content.objects);
    EXPECT_EQ(session.selectedIDs(), IDSet{id(2)});

    session.beginGesture({20, 20}, none);
    session.updateGesture({1e13, 20}, none);  // further than documents reach
    // The update itself has cancelled the drag, without a call to cancelGesture().
    EXPECT_FALSE(session.isInteracting());
    EXPECT_EQ(session.displayedObjects(), content.objects);
    EXPECT_FALSE(session.canUndo());
}

TEST(MoveDrag, isAClickWithoutAMove) {
    TestSession session({rectangle(1, {0, 0, 50, 50}), rectangle(2, {100, 0, 50, 50})});
    session.setTool(EditorTool::selection);
    drag(session, {20, 20}, {20, 20});
    drag(session, {120, 20}, {120, 20}, GestureModifiers::shift);
    EXPECT_EQ(session.selectedIDs(), (IDSet{id(1), id(2)}));
    // A second click with Shift on a selected object takes it out again. That is the `clicked`
    // case of MoveDrag::end().
    drag(session, {20, 20}, {20, 20}, GestureModifiers::shift);
    EXPECT_EQ(session.selectedIDs(), IDSet{id(2)});
    // A marquee that meets nothing clears the selection.
    drag(session, {300, 300}, {310, 310});
    EXPECT_TRUE(session.selectedIDs().empty());
    drag(session, {300, 300}, {30, 30});  // a marquee over a corner of the second one
    EXPECT_EQ(session.selectedIDs(), (IDSet{id(1), id(2)}));
    EXPECT_FALSE(session.canUndo());
}

// Drags a handle of a rectangle of 100 × 50 at (10, 10), on an artboard at (300, 0).
TEST(ResizeDrag, followsTheHandle) {
    // From the centre, 20 to the right also moves the left side by 20, so the width grows by 40
    // and x becomes -10. In proportion, 120 / 100 makes the height 60. At a zoom of 2, a way of 20
    // counts as 10.
    const struct {
        const char* name;
        ResizeHandle handle;
        Point way;
        GestureModifiers modifiers;
        double zoom;
        Rect result;
    } cases[] = {
        {"a corner", ResizeHandle::bottomRight, {20, 10}, none, 1, {10, 10, 120, 60}},
        {"zoomed in", ResizeHandle::right, {20, 0}, none, 2, {10, 10, 110, 50}},
        {"from the centre",
         ResizeHandle::right,
         {20, 0},
         GestureModifiers::option,
         1,
         {-10, 10, 140, 50}},
        {"in proportion",
         ResizeHandle::right,
         {20, 0},
         GestureModifiers::shift,
         1,
         {10, 10, 120, 60}},
        {"a click", ResizeHandle::right, {0.2, 0}, none, 1, {10, 10, 100, 50}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        TestSession session({rectangle(1, {10, 10, 100, 50})});
        session.setSnapSettings(SnapSettings::unsnapped);
        session.setPixelSnap(true);
        // With the artboard away from the origin, its coordinates differ from those of the canvas,
        // so mixing them up shows in the results.
        session.setArtboardGeometry(ArtboardField::x, 300);
        session.setTool(EditorTool::selection);
        session.select({id(1)});
        session.setZoom(c.zoom, {});
        const Point press = session.viewPoint(position(c.handle, {10, 10, 100, 50}));
        const auto revision = session.revision();
        drag(session, press, press + c.way, c.modifiers);
        EXPECT_EQ(session.objects()[0].bounds(), c.result);
        // A way of 0.2 rounds to nothing, and then not even the revision may change.
        if (c.result == Rect{10, 10, 100, 50}) {
            EXPECT_EQ(session.revision(), revision);
        } else {
            EXPECT_EQ(session.undoManager().undoActionName(), "Resize");
        }
    }
}

// Turned by 90°, the object covers x from -50 to 0 and y from 0 to 100, and its right handle is at
// the bottom. Of the way (7, 20) only the 20 lies along its own width, which becomes 120. The 7
// has no effect.
TEST(ResizeDrag, keepsToTheDirectionsOfATurnedObject) {
    auto turned = rectangle(1, {0, 0, 100, 50});
    turned.transform = ObjectTransform{}.rotated(90, {0, 0});  // it lies left of the origin
    TestSession session({turned});
    session.setSnapSettings(SnapSettings::unsnapped);
    session.setTool(EditorTool::selection);
    session.select({id(1)});
    const Point press = session.viewPoint(*session.selectionHandlePosition(ResizeHandle::right));
    drag(session, press, press + Point{7, 20});
    EXPECT_EQ(session.objects()[0].path().boundingBox(), (Rect{-50, 0, 50, 120}));
}

TEST(RotateDrag, turnsAboutTheMiddle) {
    TestSession session({rectangle(1, {0, 0, 100, 100})});
    session.setTool(EditorTool::selection);
    session.select({id(1)});
    const Point outside = session.viewPoint({110, -10});
    session.beginGesture(outside, none);
    ASSERT_TRUE(session.isRotating());
    // Seen from the middle at (50, 50), the pointer goes from -45° to about 43°. That is a turn of
    // about 88°, which Shift rounds to 90°.
    session.updateGesture(session.viewPoint({112, 108}), GestureModifiers::shift);
    EXPECT_EQ(session.status(), "Rotate 90° · Shift snaps 10°");
    session.endGesture(session.viewPoint({112, 108}), GestureModifiers::shift);
    EXPECT_EQ(session.objects()[0].transform, ObjectTransform{}.rotated(90, {50, 50}));
}

}  // namespace
}  // namespace zerafin::test
