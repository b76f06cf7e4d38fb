/*
 * Drives whole gestures through a session and checks the objects, selection, undo names and
 * previews they leave. Besides drawing shapes, the tests cover guides, presses on the canvas and
 * the tool that is selected while a key is held. Every test builds its own session, and those
 * about rounding turn other snapping off first.
 */
#include <gtest/gtest.h>

#include "core/session/TestSession.h"

namespace zerafin::test {
namespace {

constexpr GestureModifiers none, shift = GestureModifiers::shift, option = GestureModifiers::option;

// The release carries the end point itself, without an update in between, so a gesture must also
// work when no movement was reported.
void drag(DocumentSession& session, Point from, Point to, GestureModifiers modifiers) {
    session.beginGesture(from, modifiers);
    session.endGesture(to, modifiers);
}

TEST(ShapeDrag, drawsWhatIsDragged) {
    const struct {
        const char* name;
        EditorTool tool;
        Point from, to;
        GestureModifiers modifiers;
        // In the first case 10.5 and 3.4 round to 11 and 3, and the end to 30 and 20, which leaves
        // 19 by 17. The square takes the longer side, 30, and keeps the direction of each axis.
        // With Option the way of 10 and 20 counts on both sides of the start, hence 20 by 40.
        Rect bounds;
    } cases[] = {
        {"on whole pixels", EditorTool::rectangle, {10.5, 3.4}, {30.2, 20}, none, {11, 3, 19, 17}},
        {"a square to the left", EditorTool::rectangle, {0, 0}, {-30, 10}, shift, {-30, 0, 30, 30}},
        {"about the start", EditorTool::ellipse, {50, 50}, {60, 70}, option, {40, 30, 20, 40}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        TestSession session;
        session.setSnapSettings(SnapSettings::unsnapped);
        // Comes after the settings, as they carry a pixel flag of their own.
        session.setPixelSnap(true);
        session.setTool(c.tool);
        drag(session, c.from, c.to, c.modifiers);
        ASSERT_EQ(session.objects().size(), 1u);
        EXPECT_EQ(session.objects()[0].bounds(), c.bounds);
        EXPECT_EQ(session.selectedIDs(), IDSet{session.objects()[0].id});
        EXPECT_EQ(session.undoManager().undoActionName(),
                  "Create " + std::string(rawValue(c.tool)));
    }
}

TEST(ShapeDrag, keepsLinesToMultiplesOf45Degrees) {
    const struct {
        // The first end lies at about 22°, just short of the middle between 0° and 45°, and so
        // falls onto the axis.
        Point to, end;
    } cases[] = {{{10, 4}, {10, 0}}, {{4, 10}, {0, 10}}, {{10, -9}, {10, -10}}};
    for (const auto& c : cases) {
        TestSession session;
        session.setSnapSettings(SnapSettings::unsnapped);
        session.setPixelSnap(true);
        session.setTool(EditorTool::line);
        drag(session, {0, 0}, c.to, shift);
        ASSERT_EQ(session.objects().size(), 1u);
        EXPECT_EQ(session.objects()[0].geometry.as<LineGeometry>()->end.position, c.end);
    }
}

// All ends snap to the rectangle, but not where the shape would vanish.
TEST(ShapeDrag, drawsSmallShapesAcrossAnEdge) {
    // The rectangle's top edge is at 100 and its right one at 260. In the flat case the start goes
    // from 95 to 100; the end stays at 105, since meeting that edge too would leave no height,
    // while 255 goes on to 260. Ending at 99, 100 or 101 is nearer to the snapped start than the
    // press was, so the shape reaches back to 95 and is 5 high.
    const struct {
        const char* name;
        EditorTool tool;
        Point from, to;
        GestureModifiers modifiers;
        // Empty where nothing may be drawn: the last case moves by only about 1.4 and counts as a
        // click.
        std::optional<Rect> box;
    } cases[] = {
        {"flat", EditorTool::rectangle, {205, 95}, {255, 105}, none, Rect{205, 100, 55, 5}},
        {"about the start",
         EditorTool::ellipse,
         {205, 95},
         {255, 105},
         option,
         Rect{150, 95, 110, 10}},
        {"a square", EditorTool::ellipse, {203, 97}, {206, 105}, shift, Rect{203, 100, 5, 5}},
        {"onto the edge", EditorTool::rectangle, {205, 95}, {250, 100}, none, Rect{205, 95, 45, 5}},
        {"almost", EditorTool::rectangle, {205, 95}, {250, 99}, none, Rect{205, 95, 45, 5}},
        {"a bit beyond", EditorTool::rectangle, {205, 95}, {250, 101}, none, Rect{205, 95, 45, 5}},
        {"a line at a corner",
         EditorTool::line,
         {201, 101},
         {204, 105},
         none,
         Rect{200, 100, 1, 5}},
        {"a tick", EditorTool::line, {220, 100}, {221, 107}, none, Rect{219, 100, 2, 8}},
        {"a click", EditorTool::rectangle, {205, 95}, {206, 96}, none, std::nullopt},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        TestSession session({rectangle(1, {200, 100, 60, 60})});
        session.setTool(c.tool);
        drag(session, c.from, c.to, c.modifiers);
        ASSERT_EQ(session.objects().size(), c.box ? 2u : 1u);
        if (c.box) {
            EXPECT_EQ(session.objects()[1].bounds(), *c.box);
        }
    }
}

TEST(ShapeDrag, showsTheShapeBeforeItExists) {
    TestSession session;
    session.setTool(EditorTool::rectangle);
    session.beginGesture({0, 0}, none);
    session.updateGesture({20, 10}, none);
    EXPECT_TRUE(session.isDrawing());
    // The field already reads the preview's width while the document has no object.
    EXPECT_EQ(session.geometryValue(GeometryField::width), 20);
    ASSERT_TRUE(session.drawingPreview());
    EXPECT_TRUE(session.objects().empty());
    // Cancelling must drop the preview and leave no step to undo.
    session.cancelGesture();
    EXPECT_FALSE(session.drawingPreview());
    EXPECT_FALSE(session.canUndo());
}

TEST(GuideDrag, movesAGuideAndPullsNewOnesOutOfARuler) {
    TestSession session;
    session.setSnapSettings(SnapSettings::unsnapped);
    session.setPixelSnap(true);
    session.setTool(EditorTool::selection);
    session.setShowLayout(true);
    ASSERT_TRUE(session.beginGuideCreation(GuideOrientation::horizontal, {50, -20}));
    session.endGesture({50, 100.3}, none);
    ASSERT_EQ(session.artboard().layout.guides.size(), 1u);
    EXPECT_EQ(session.artboard().layout.guides[0].position, 100);

    // The press is 2 beside the guide and still takes hold of it. The guide moves by the way
    // dragged, 12.4, to 112.4 and then to 112; it doesn't jump to the pointer.
    drag(session, {400, 102}, {400, 114.4}, none);
    EXPECT_EQ(session.artboard().layout.guides[0].position, 112);
    EXPECT_EQ(session.undoManager().undoActionName(), "Move Guide");

    session.beginGuideCreation(GuideOrientation::vertical, {-20, 50});
    session.endGesture({-10, 50}, none);  // dropped beside the artboard
    EXPECT_EQ(session.artboard().layout.guides.size(), 1u);
    session.beginGuideCreation(GuideOrientation::vertical, {-20, 50});
    EXPECT_TRUE(session.isCreatingGuide());
    session.cancelGesture();
    // The last name is still that of the move, so neither the guide dropped outside nor the
    // cancelled one has left an undo step.
    EXPECT_EQ(session.undoManager().undoActionName(), "Move Guide");
}

TEST(Press, tellsTheHostWhatToDo) {
    TestSession session({rectangle(1, {100, 100, 50, 50})});
    session.setTool(EditorTool::selection);
    const auto press = [&](Point p, CanvasPress how) { return session.pressCanvas(p, how).action; };

    const auto blank = press({500, 500}, {});
    ASSERT_TRUE(std::holds_alternative<CanvasPressResult::BlankArtboardClick>(blank));
    session.endGesture({500, 500}, none);
    // With Option, a press on an object is reported to the host and must not select it.
    EXPECT_TRUE(std::holds_alternative<CanvasPressResult::AlignmentClick>(
        press({120, 120}, {.modifiers = option})));
    EXPECT_TRUE(session.selectedIDs().empty());
    // A double click far from the first artboard adds another one.
    press({3000, 3000}, {.clickCount = 2});
    EXPECT_EQ(session.artboards().size(), 2u);

    // A title that is only clicked makes its artboard the active one.
    const UUID first = session.artboards()[0].id;
    press({10, -20}, {.titleArtboardID = first});
    EXPECT_TRUE(session.isArtboardMovePending());
    // Two units from the press still count as a click, not as a move of the artboard.
    session.endGesture({12, -20}, none);
    EXPECT_EQ(session.activeArtboardID(), first);
}

TEST(TemporaryTool, selectsWhileItsKeyIsHeld) {
    TestSession session({rectangle(1, {100, 100, 50, 50})});
    session.setTool(EditorTool::ellipse);
    session.updateModifiers(GestureModifiers::temporarySelection);
    EXPECT_EQ(session.tool(), EditorTool::selection);
    session.beginGesture({120, 120}, GestureModifiers::temporarySelection);
    // Letting go of the key must not change the tool under a running drag; the ellipse tool comes
    // back only when the gesture ends.
    session.updateModifiers(none);  // during the drag
    EXPECT_EQ(session.tool(), EditorTool::selection);
    session.endGesture({120, 120}, none);
    EXPECT_EQ(session.tool(), EditorTool::ellipse);
    EXPECT_EQ(session.selectedIDs(), IDSet{id(1)});
}

// The key may be that of the shortcut for an undo, too.
TEST(TemporaryTool, bringsBackNoPointsThatCannotBeEditedAnyMore) {
    TestSession session({rectangle(1, {0, 0, 50, 50})});
    session.select({id(1)});
    // Setting and clearing the padding gives the undo below something to bring back: with its
    // padding restored, the object's points can't be edited, so releasing the key must not resume
    // that.
    session.setPadding(PaddingField::all, 5);
    session.clearPadding();
    session.beginPointEditing(id(1));
    session.updateModifiers(GestureModifiers::temporarySelection);
    session.undo();
    session.updateModifiers({});
    EXPECT_FALSE(session.pointEditing());

    session.clearPadding();
    session.beginPointEditing(id(1));
    session.addPoint({20, 0});
    session.updateModifiers(GestureModifiers::temporarySelection);
    // This time the undo takes away only the added point. Editing resumes, but the vanished point
    // must not remain selected.
    session.undo();
    session.updateModifiers({});
    ASSERT_TRUE(session.pointEditing());
    EXPECT_TRUE(session.pointEditing()->selectedVertexIDs.empty());
}

}  // namespace
}  // namespace zerafin::test
