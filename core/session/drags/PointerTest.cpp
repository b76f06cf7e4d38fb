/*
 * Checks what pointer gestures do when the view is zoomed and panned and the artboard is away from
 * the origin. PointerSession sets up a fixed scene, and expectDrag() runs one gesture in it,
 * compares status, geometry and undo action, and then undoes the change so that the next drag
 * starts from the same document. Other tests cover snapping messages, the reach of handles on
 * small objects and the state at the press. The last one mixes random steps and drags and demands
 * that cancelling or undoing restores the document.
 */
#include <gtest/gtest.h>

#include "core/session/TestSession.h"

namespace zerafin::test {
namespace {

constexpr GestureModifiers none;
// Rounding to pixels is the only snapping here. The two functions below each add a single kind to
// it, so that a test knows what attracted the drag.
constexpr SnapSettings wholePixels{.pixel = true,
                                   .smart = false,
                                   .point = false,
                                   .edge = false,
                                   .glyph = false,
                                   .guide = false,
                                   .grid = false,
                                   .scale = {.enabled = false}};

SnapSettings snappingTo(SnapKind kind) {
    SnapSettings settings = wholePixels;
    settings[kind] = true;
    return settings;
}

SnapSettings snappingToLevels() {
    SnapSettings settings = wholePixels;
    settings.scale = {.enabled = true, .base = 32, .ratio = 2};
    return settings;
}

// Two rectangles and a guide at 200, on an artboard at (40, 10).
struct PointerSession : TestSession {
    // The object with id 1 comes second and so lies on top. It is the one the tests drag, and the
    // other serves as something to snap to.
    PointerSession(const SnapSettings& snapping, double zoom, Point pan)
        : TestSession({rectangle(2, {300, 30, 60, 60}), rectangle(1, {20, 30, 100, 50})}) {
        setArtboardGeometry(ArtboardField::x, 40);
        setArtboardGeometry(ArtboardField::y, 10);
        addGuide(GuideOrientation::vertical, 200);
        guideEditingEnabled = true;
        setSnapSettings(snapping);
        setTool(EditorTool::selection);
        select({id(1)});
        setZoom(zoom, {});
        // Panning itself needs no test here, but every other drag has to cope with it.
        beginGesture({}, GestureModifiers::pan);
        // The pan is read again here, after the zoom was set. Dragging by the difference ends
        // exactly at the wanted pan.
        endGesture(pan - this->pan(), GestureModifiers::pan);
    }
};

struct Expected {
    DrawingGeometry top;  // of the object on top
    std::string action, status;
    // By default the guide must still be where the constructor put it.
    double guide = 200;
};

// A drag between two points of the view.
void expectDrag(PointerSession& session, Point from, Point to, GestureModifiers modifiers,
                const Expected& expected) {
    SCOPED_TRACE(expected.action + ", " + expected.status);
    const auto before = session.documentContent();
    session.beginGesture(from, modifiers);
    session.updateGesture((from + to) * 0.5, modifiers);
    session.updateGesture(to, modifiers);
    // Read before the release, while the drag still reports what it does.
    EXPECT_EQ(session.status(), expected.status);
    session.endGesture(to, modifiers);
    EXPECT_EQ(session.objects().back().geometry, expected.top);
    // The object below must never change. A copy goes on top, so it does not shift this index.
    EXPECT_EQ(session.objects()[0], before.objects[0]);
    EXPECT_EQ(session.artboard().layout.guides[0].position, expected.guide);
    EXPECT_EQ(session.undoManager().undoActionName(), expected.action);
    // A marquee changes nothing in the document. To undo after it would take back a step of the
    // setup instead.
    if (session.documentContent() != before) session.undo();
    EXPECT_EQ(session.documentContent(), before);
    // The drag may have changed the selection, and the next one expects the top object to be
    // selected.
    session.select({id(1)});
}

DrawingGeometry box(double x, double y, double width, double height) {
    return RectangleGeometry{{x, y, width, height}};
}

// (x, y) on the artboard is seen at (2x + 180, 2y + 70).
TEST(Pointer, dragsWhatIsSeenTwiceAsLarge) {
    PointerSession session(wholePixels, 2, {100, 50});
    const auto drag = [&](Point from, Point to, GestureModifiers modifiers, Expected expected) {
        expectDrag(session, from, to, modifiers, expected);
    };
    // The press is at (60, 50) on the artboard. The way of (21, 1) counts as (10.5, 0.5) and
    // rounds to (11, 1).
    drag({300, 170}, {321, 171}, none, {box(31, 31, 100, 50), "Move", "Selection"});
    drag({300, 170}, {320, 170}, GestureModifiers::option,
         {box(30, 30, 100, 50), "Duplicate", "Drag to duplicate selection"});
    drag({408, 142}, {388, 146}, none,
         {box(20, 30, 100, 50).withCornerRadius(6), "Set Corner Radius", "Corner radius 6 px"});
    // A press at (200, 150) hits the guide. The 20 in x move it by 10, and the 5 in y do not
    // matter.
    drag({580, 370}, {600, 375}, none,
         {box(20, 30, 100, 50), "Move Guide", "Vertical guide · 210 px", 210});
    // Nothing is committed, so the last action is still the one from the setup.
    drag({200, 270}, {800, 100}, none,
         {box(20, 30, 100, 50), "Snapping Settings", "Marquee selection"});

    session.setSnapSettings(snappingTo(SnapKind::guide));
    // A way of 77 puts the right side at 197, and the guide at 200 draws it 3 further. With
    // Control, in the next drag, it stays at 77.
    drag({300, 170}, {454, 170}, none,
         {box(100, 30, 100, 50), "Move", "Guide snap · stable tie"});  // by three points at once
    drag({300, 170}, {454, 170}, GestureModifiers::control,
         {box(97, 30, 100, 50), "Move", "Control: attraction and scale snapping bypassed"});
    // The right handle at 120 goes to 197.5 and then to the guide, which makes the width 180.
    drag({420, 180}, {575, 180}, none, {box(20, 30, 180, 50), "Resize", "Guide snap"});
    session.setSnapSettings(snappingTo(SnapKind::point));
    // The top right corner would come to (302, 31) and snaps to the corner of the other rectangle
    // at (300, 30).
    drag({300, 170}, {664, 172}, none, {box(200, 30, 100, 50), "Move", "Point snap"});
    session.setSnapSettings(snappingToLevels());
    // The drag asks for 130 × 60. The nearby levels 128 and 64 come from the base of 32, doubled
    // again and again.
    drag({420, 230}, {480, 250}, none,
         {box(20, 30, 128, 64), "Resize",
          "Scale Snap: 128 × 64 px · whole-pixel levels take priority"});

    session.setSnapSettings(wholePixels);
    session.setTool(EditorTool::ellipse);
    // From (10, 100) to (40.5, 115.5) is 30.5 × 15.5, which rounds to 31 × 16.
    drag({200, 270}, {261, 301}, none,
         {EllipseGeometry{{10, 100, 31, 16}}, "Create Ellipse", "Creating ellipse"});
}

// It is seen at (x / 2 - 10, y / 2 + 25).
TEST(Pointer, dragsWhatIsSeenHalfAsLarge) {
    PointerSession session(wholePixels, 0.5, {-30, 20});
    // Here (5, -10) in the view is (10, -20) on the artboard.
    expectDrag(session, {20, 50}, {25, 40}, none, {box(30, 10, 100, 50), "Move", "Selection"});
    session.setSnapSettings(snappingTo(SnapKind::guide));
    // The handle comes to 192, and the guide takes it the last 8.
    expectDrag(session, {50, 52.5}, {86, 52.5}, none,
               {box(20, 30, 180, 50), "Resize", "Guide snap"});
}

TEST(Pointer, leavesWholePixelsForLinesThatMeetSomething) {
    PointerSession session(snappingTo(SnapKind::guide), 2, {});
    // A guide between two pixels makes the two tools differ. The line ends exactly at 200.5, while
    // the rectangle rounds its right side to 201 and thus gets a width of 51.
    session.setGuidePosition(session.artboard().layout.guides[0].id, 200.5);
    for (const EditorTool tool : {EditorTool::line, EditorTool::rectangle}) {
        session.setTool(tool);
        session.beginGesture(session.viewPoint({150, 100}), none);
        session.updateGesture(session.viewPoint({199, 130}), none);
        const bool isLine = tool == EditorTool::line;
        EXPECT_EQ(session.status(), isLine ? "Guide snap" : "Guide snap · rounded 0.5 px");
        session.endGesture(session.viewPoint({199, 130}), none);
        const DrawingGeometry& drawn = session.objects().back().geometry;
        if (isLine)
            EXPECT_EQ(drawn.as<LineGeometry>()->end.position, (Point{200.5, 130}));
        else
            EXPECT_EQ(drawn.bounds(), (Rect{150, 100, 51, 30}));
    }
}

TEST(Pointer, tellsWhatHoldsADragOnlyAsLongAsItDoes) {
    PointerSession session(snappingTo(SnapKind::guide), 1, {});
    session.beginGesture(session.viewPoint({70, 50}), none);
    const auto moved = [&](double x, GestureModifiers modifiers) {
        session.updateGesture(session.viewPoint({x, 50}), modifiers);
        return session.status();
    };
    // From 70 to 148 is 78, so the right side is at 198, close to the guide. At 110 it is only at
    // 160, and the message has to go.
    EXPECT_EQ(moved(148, none), "Guide snap · stable tie");
    EXPECT_EQ(moved(148, GestureModifiers::control),
              "Control: attraction and scale snapping bypassed");
    EXPECT_EQ(moved(110, none), "Selection");

    session.cancelGesture();
    // This leaves a snap message without a drag. The artboard move that follows must not show it.
    session.snappedCircularCenter({198, 50}, none);
    EXPECT_EQ(session.snapMessage(), "Guide snap");
    session.beginArtboardMove(session.activeArtboardID(), {}, false);
    EXPECT_EQ(session.status(), "Moving artboard");
}

// However small a box is seen, its middle moves it. Where there is room, handles reach 6 points.
TEST(Pointer, movesSmallBoxesByTheirMiddles) {
    auto turned = rectangle(1, {0, 0, 120, 40});
    // The turned box covers x from 40 to 80 and y from -40 to 80, so its own right side is at the
    // bottom.
    turned.transform = ObjectTransform{}.rotated(90, {60, 20});
    using enum ResizeHandle;
    // No handle means that a press moves the box. At a zoom of 0.1 it is seen as 12 × 4, and the
    // handles take only the outer quarter on each side: above y = 10 and beyond x = 90. For the
    // turned box the right quarter starts at y = 50, between the two points tested. At a zoom of 1
    // the limit is 6 points from the side.
    const struct {
        const char* name;
        DrawingObject object;
        double zoom;
        Point point;
        std::optional<ResizeHandle> handle;
    } cases[] = {
        {"middle", rectangle(1, {0, 0, 120, 40}), 0.1, {60, 20}, {}},
        {"near the middle", rectangle(1, {0, 0, 120, 40}), 0.1, {35, 12}, {}},
        {"top quarter", rectangle(1, {0, 0, 120, 40}), 0.1, {60, 9}, top},
        {"right quarter", rectangle(1, {0, 0, 120, 40}), 0.1, {95, 20}, right},
        {"outside", rectangle(1, {0, 0, 120, 40}), 0.1, {-50, -50}, topLeft},
        {"turned, middle", turned, 0.1, {60, 45}, {}},
        {"turned, beyond it", turned, 0.1, {60, 55}, right},
        {"large, on the handle", rectangle(1, {0, 0, 120, 40}), 1, {60, 5.9}, top},
        {"large, inside", rectangle(1, {0, 0, 120, 40}), 1, {60, 6.1}, {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        TestSession session({c.object});
        session.setTool(EditorTool::selection);
        session.selectAll();
        session.setZoom(c.zoom, {});
        EXPECT_EQ(session.resizeHandle(c.point), c.handle);
    }
}

TEST(Pointer, movesShortLinesByTheirMiddles) {
    TestSession session({object(1, line({100, 100}, {220, 100}))});
    session.setSnapSettings(wholePixels);
    session.setTool(EditorTool::selection);
    session.selectAll();
    session.setZoom(0.1, {});
    const auto drag = [&](Point from) {
        session.beginGesture(session.viewPoint(from), none);
        // There is no update in between, so the release alone has to make the move.
        session.endGesture(session.viewPoint(from + Point{0, 200}), none);
        return session.undoManager().undoActionName();
    };
    EXPECT_EQ(drag({160, 100}), "Move");
    // The first drag has put the line at y = 300. Pulling its right end down by 200 then makes its
    // middle (160, 400), which is where the last drag takes hold, now with point editing active.
    EXPECT_EQ(drag({220, 300}), "Move Vertices");
    ASSERT_TRUE(session.pointEditing());
    EXPECT_EQ(drag({160, 400}), "Move");
}

TEST(Pointer, tellsWhereThePenWasPutDown) {
    PointerSession session(wholePixels, 2, {});
    session.setTool(EditorTool::pen);
    // There is no update after the press, so the position must be known from the press alone.
    session.beginGesture(session.viewPoint({70, 90}), none);
    EXPECT_EQ(session.geometryValue(GeometryField::x), 70);
    EXPECT_EQ(session.geometryValue(GeometryField::y), 90);
}

// Whatever is dragged where: what is cancelled or undone has never been.
TEST(Pointer, leavesNoTraceOfDragsThatAreTakenBack) {
    std::vector<WalkStep> preparations = pointerSteps();
    // Each entry is a function that returns a list of steps. All of the lists go into one pool.
    for (const auto steps : {selectionSteps, placingSteps, shapeSteps, artboardSteps})
        for (auto& step : steps()) preparations.push_back(std::move(step));
    const auto anywhere = [](Random& random) {
        return Point{pick(random, 6000) / 10.0 - 50, pick(random, 4000) / 10.0 - 50};
    };
    for (int seed = 0; seed < 20; ++seed) {
        Random random(seed);
        PointerSession session({}, 1, {});
        for (int i = 0; i < 40; ++i) {
            pickFrom(random, preparations).take(session, random);
            // The step may have left a gesture open, and the drag below must start without one.
            session.cancelGesture();
            if (pick(random, 3)) session.setTool(EditorTool::selection);
            SCOPED_TRACE("seed " + std::to_string(seed) + ", drag " + std::to_string(i));
            const GestureModifiers modifiers{pick(random, 2) ? 0 : pick(random, 32)};
            // Compares the encoded document, so that anything saved with it counts and not just
            // the objects.
            const Data before = NativeDocumentFormat::encode(session.documentContent());
            const UUID board = session.activeArtboardID();
            const IDSet selected = session.selectedIDs();
            const auto revision = session.revision();

            session.beginGesture(anywhere(random), modifiers);
            // Asked right after the press, because a press need not start a drag, and an update
            // can cancel one.
            const bool isDragging = session.isInteracting();
            for (int moves = pick(random, 4); moves > 0; --moves)
                session.updateGesture(anywhere(random), modifiers);
            if (isDragging && pick(random, 2)) {
                session.cancelGesture();
                // Unless the press has selected another artboard or a guide.
                if (session.activeArtboardID() == board && !session.selectedGuideID()) {
                    ASSERT_EQ(session.selectedIDs(), selected);
                }
                ASSERT_EQ(session.displayedObjects(), session.objects());
                // Cancelling must not even touch the revision. After an undo, only the content is
                // compared.
                ASSERT_EQ(session.revision(), revision);
            } else {
                session.endGesture(anywhere(random), modifiers);
                // Without a change there is nothing of this drag to undo, and undo() would take
                // back the preparation.
                if (session.revision() != revision) session.undo();
            }
            ASSERT_EQ(NativeDocumentFormat::encode(session.documentContent()), before);
        }
    }
}

}  // namespace
}  // namespace zerafin::test
