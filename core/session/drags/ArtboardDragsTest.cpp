/*
 * Tests resizing and moving artboards by drags. Some cases call the geometry functions directly;
 * the others drive a session through press, update and end, and compare the frame, the objects and
 * the preview along the way. Positions of objects and guides are relative to their artboard, so an
 * object that keeps its place on the canvas changes its numbers when the top or left edge moves.
 */
#include <gtest/gtest.h>

#include "core/session/TestSession.h"
#include "core/session/artboards/ArtboardResize.h"

namespace zerafin::test {

namespace {

constexpr GestureModifiers none;

TEST(ArtboardResize, movesTheDraggedEdges) {
    const ScaleSnapSettings doubling{.base = 32, .ratio = 2};
    // A side stops at a size of 8 and the opposite edge stays: the left edge dragged past the
    // right ends at 92, as 100 - 8. With the scale, the top left corner dragged by -20 and -10
    // gives 120 by 60, which snaps to 128 by 64. The right and bottom edges stay at 100 and 50, so
    // the origin becomes -28 and -14. Dragging the bottom alone snaps the height and leaves the
    // width at 100.
    const struct {
        const char* name;
        ResizeHandle handle;
        Point way;
        const ScaleSnapSettings* scale;
        Rect box;
    } cases[] = {
        {"right", ResizeHandle::right, {20, 5}, nullptr, {0, 0, 120, 50}},
        {"right past the left", ResizeHandle::right, {-300, 0}, nullptr, {0, 0, 8, 50}},
        {"left past the right", ResizeHandle::left, {300, 0}, nullptr, {92, 0, 8, 50}},
        {"top", ResizeHandle::top, {5, -20}, nullptr, {0, -20, 100, 70}},
        {"scale", ResizeHandle::topLeft, {-20, -10}, &doubling, {-28, -14, 128, 64}},
        {"scale of one side", ResizeHandle::bottom, {-20, 10}, &doubling, {0, 0, 100, 64}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(draggedArtboardBox({100, 50}, c.handle, c.way, c.scale), c.box);
    }
    // A fractional size stays at the edge that does not move.
    EXPECT_EQ(draggedArtboardBox({100.5, 50}, ResizeHandle::left, {-10, 0}),
              (Rect{-10, 0, 110.5, 50}));
}

TEST(ArtboardResize, leavesThinArtworkAtTheEdgeToItsUser) {
    TestSession session({rectangle(1, {0, 0, 240, 6})});
    session.setSnapSettings(SnapSettings::unsnapped);
    session.setTool(EditorTool::selection);
    const Rect board = session.artboard().frame();
    const auto drag = [&](Point from, Point to) {
        session.pressCanvas(from, {});
        session.updateGesture(to, {});
        session.endGesture(to, {});
    };
    // Press and release in one place make a click. It must select the thin rectangle, although the
    // point is also close to the top edge of the artboard.
    drag({60, 2}, {60, 2});
    EXPECT_EQ(session.selectedIDs(), IDSet{id(1)});
    // The same press, now with a way of 30 and 40, moves the rectangle and leaves the artboard
    // alone.
    drag({60, 2}, {90, 42});
    EXPECT_EQ(session.artboard().frame(), board);
    EXPECT_EQ(session.objects()[0].bounds(), (Rect{30, 40, 240, 6}));
    drag({60, 2}, {60, 22});  // nothing is there any more
    EXPECT_EQ(session.artboard().frame().height, board.height - 20);
}

TEST(ArtboardResize, leavesEverythingInItsPlace) {
    TestSession session({rectangle(1, {20, 30, 40, 50})});
    session.setSnapSettings({.scale = {.enabled = false}});
    session.addGuide(GuideOrientation::horizontal, 70);
    session.setTool(EditorTool::selection);
    session.setZoom(2, {});
    const auto before = session.documentContent();

    const ArtboardResizeTarget target{session.activeArtboardID(), ResizeHandle::topLeft};
    session.beginArtboardResize(target, {0, 0});
    // A way this short is still a click and must not show a preview.
    session.updateGesture({2, 2}, none);
    EXPECT_FALSE(session.artboardPreview());
    session.endGesture({-20, 40}, GestureModifiers::control);
    // At zoom 2 the way of -20 and 40 is -10 and 20 in the document. The corner moves there, so
    // the width grows by 10 to 1010 and the height shrinks by 20 to 980.
    EXPECT_EQ(session.artboard().frame(), (Rect{-10, 20, 1010, 980}));
    // The rectangle stays where it was on the canvas: 20 + 10 is 30 and 30 - 20 is 10. The guide
    // goes from 70 to 50 for the same reason.
    EXPECT_EQ(session.objects()[0].bounds(), (Rect{30, 10, 40, 50}));
    EXPECT_EQ(session.artboard().layout.guides[0].position, 50);
    EXPECT_EQ(session.artboard().layout.grid.originX, 10);
    session.undo();
    EXPECT_EQ(session.documentContent(), before);
}

// Only what is turned or scaled needs its transform for that.
TEST(ArtboardResize, leavesShapesWithoutATransform) {
    // The second object is copied before the first gets its offset, so it has a rotation but no
    // half unit of translation.
    auto moved = rectangle(2, {20, 30, 40, 50}, 5), turned = moved;
    moved.transform.tx = 0.5;
    turned.id = id(3);
    turned.transform = ObjectTransform{}.rotated(90, {0, 0});
    const DrawingObjects objects{rectangle(1, {20, 30, 40, 50}, 5), moved, turned};
    for (const auto& object : objects) {
        const auto kept = keptInPlace(object, {-10, 4});
        EXPECT_EQ(kept.path().boundingBox(), object.path().boundingBox().translated(10, -4));
        // The shift must go into the geometry and leave the transform equal, except for the turned
        // object, whose transform has to change.
        EXPECT_EQ(kept.transform == object.transform, object.id != turned.id);
    }
}

TEST(ArtboardMove, carriesACopyWithAllThatLiesOnIt) {
    auto first = rectangle(1, {20, 30, 40, 50}), second = rectangle(2, {90, 30, 40, 50});
    first.groupPath = second.groupPath = {id(9)};
    TestSession session({first, second});
    session.addGuide(GuideOrientation::vertical, 70);
    session.setArtboardPreview(ArtboardPreview::dark);
    const Artboard original = session.artboard();
    const auto before = session.documentContent();

    session.beginArtboardMove(original.id, {10, 10}, true);
    session.updateGesture({60, 10.6}, none);
    // Until the drag ends, the copy exists only in what is displayed, and the document still has
    // one artboard.
    EXPECT_EQ(session.artboards().size(), 1u);
    const UUID copyID = session.displayedActiveArtboard().id;
    EXPECT_NE(copyID, original.id);
    EXPECT_EQ(session.previewMode(copyID), ArtboardPreview::dark);
    EXPECT_EQ(session.renderedObjects(session.displayedActiveArtboard()).size(), 2u);
    session.endGesture({60, 10.6}, none);

    const Artboard& copy = session.artboard();
    EXPECT_EQ(copy.id, copyID);
    // The way is 50 and 0.6, and the position is rounded to whole units, hence 50 and 1.
    EXPECT_EQ(copy.frame(), (Rect{50, 1, 1000, 1000}));
    EXPECT_EQ(copy.layout.guides[0].position, 70);
    EXPECT_NE(copy.layout.guides[0].id, original.layout.guides[0].id);
    EXPECT_EQ(session.previewMode(copyID), ArtboardPreview::dark);
    ASSERT_EQ(session.objects().size(), 4u);
    // The copied objects keep their numbers, because these are relative to the artboard that
    // moved.
    EXPECT_EQ(session.objects()[2].bounds(), first.bounds());
    EXPECT_EQ(session.objects()[2].groupPath, session.objects()[3].groupPath);
    EXPECT_NE(session.objects()[2].groupPath, session.objects()[0].groupPath);
    EXPECT_EQ(session.undoManager().undoActionName(), "Duplicate Artboard");
    session.undo();
    EXPECT_EQ(session.documentContent(), before);
}

TEST(ArtboardMove, beginsWhenThePointerLeavesThePlaceOfThePress) {
    TestSession session;
    int presented = 0;
    session.pressCanvas({10, 10}, {.titleArtboardID = session.activeArtboardID()});
    session.updateGesture({12, 10}, none, [&] { ++presented; });
    EXPECT_FALSE(session.artboardPreview());
    // A distance of 2 was not enough, 3 is. The callback runs only when the drag starts, so the
    // later update does not raise the count.
    session.updateGesture({13, 10}, none, [&] { ++presented; });
    session.updateGesture({15, 10}, none, [&] { ++presented; });
    session.endGesture({15, 10}, none);
    EXPECT_EQ(presented, 1);
    // The way counts from the press at 10, not from the point where the drag began.
    EXPECT_EQ(session.artboard().position, (Point{5, 0}));
}

TEST(ArtboardMove, isRefusedOrCancelledWithoutATrace) {
    TestSession session({rectangle(1, {20, 30, 40, 50})});
    const UUID board = session.activeArtboardID();
    session.setArtboardLocked(board, true);
    session.beginArtboardMove(board, {10, 10}, false);
    EXPECT_FALSE(session.isInteracting());

    const UUID other = session.addArtboard().value();
    const auto before = session.documentContent();
    session.setArtboardLocked(board, false);
    session.beginArtboardMove(board, {10, 10}, false);
    session.updateGesture({60, 10}, none);
    EXPECT_EQ(session.displayedActiveArtboard().position, (Point{50, 0}));
    session.cancelGesture();
    // Beginning the move made the dragged artboard active. Cancelling must bring back the one that
    // was active before, along with the old position.
    EXPECT_EQ(session.activeArtboardID(), other);
    EXPECT_EQ(session.displayedArtboards()[0].position, before.artboards[0].position);
}

}  // namespace
}  // namespace zerafin::test
