/*
 * Tests gradient editing through a whole session, from the calls behind the fields to drags on the
 * canvas. A test selects an object, gives it a solid paint and turns that into a gradient, which
 * also opens its handles. It then works on those handles or stops and reads the result back from
 * the session. gradientSteps() offers the same operations with varying arguments, as steps that
 * expect no particular result.
 */
#include <gtest/gtest.h>

#include "core/session/TestSession.h"

namespace zerafin::test {

std::vector<WalkStep> gradientSteps() {
    const auto channel = [](auto& r) {
        return pick(r, 2) ? PaintChannel::fill : PaintChannel::stroke;
    };
    // Without a common gradient there is no stop to pick, so a fixed id keeps the call going. The
    // session then has to turn the edit down.
    const auto anyStop = [](auto& s, auto channel, auto& r) {
        const auto paint = s.commonPaint(channel);
        const auto* gradient = paint ? paint->gradient() : nullptr;
        return gradient ? pickFrom(r, gradient->stops).id : id(99);
    };
    return {
        {"useGradient",
         [=](auto& s, auto& r) {
             s.useGradient(channel(r),
                           pick(r, 2) ? GradientPaint::Kind::linear : GradientPaint::Kind::radial);
         }},
        {"editGradient",
         [=](auto& s, auto& r) {
             const auto edited = channel(r);
             s.addGradientStop(edited, pick(r, 11) / 10.0);
             // The stop is picked anew for each call, because the call before may have added one
             // or replaced the gradient.
             s.setGradientStop(edited, anyStop(s, edited, r), SourceColor::rgb(0, 0, 1));
             s.setGradientStopLocation(edited, anyStop(s, edited, r), pick(r, 11) / 10.0);
             s.deleteGradientStop(edited, anyStop(s, edited, r));
         }},
        {"nudgeGradientHandle",
         [](auto& s, auto& r) {
             s.cycleGradientHandle(pick(r, 2));
             s.nudgeGradientHandle(pick(r, 5) / 10.0 - 0.2, 0.1);
         }},
        {"dragGradientHandle",
         [](auto& s, auto& r) {
             const auto handles = s.gradientHandles();
             // pickFrom() needs something to pick from, and the list is empty whenever no gradient
             // is open on the canvas.
             if (handles.empty()) return;
             // Handles are placed in document coordinates while gestures take view points, so the
             // position is converted first.
             const Point from = s.viewPoint(pickFrom(r, handles).position);
             s.beginGesture(from, {});
             s.endGesture(from + Point{pick(r, 60) - 30.0, pick(r, 60) - 30.0}, {});
         }},
    };
}

namespace {

TEST(Gradients, areEditedOnTheCanvas) {
    TestSession session({rectangle(1, {0, 0, 100, 50})});
    session.select({id(1)});
    session.setPaint(PaintChannel::fill, SourceColor::rgb(1, 0, 0));
    ASSERT_TRUE(session.useGradient(PaintChannel::fill, GradientPaint::Kind::linear));
    EXPECT_EQ(session.gradientChannel(), PaintChannel::fill);
    const auto handles = session.gradientHandles();
    ASSERT_EQ(handles.size(), 5u);  // start, end, two stops and the middle between them
    EXPECT_EQ(handles[1].position, (Point{100, 25}));
    // The axis starts at {0, 25}, and the first row lies 14 further down at zoom 1: 25 + 14 = 39.
    EXPECT_EQ(handles[2].position, (Point{0, 39}));  // beside the axis

    // A stop keeps to the axis, the end goes where the pointer goes.
    const auto gradient = [&] { return *session.objects()[0].appearance.fill.gradient(); };
    session.beginGesture(handles[2].position, {});
    ASSERT_TRUE(session.isDraggingGradient());
    // Of the drag by {25, 30} only the part along the axis counts: 25 of 100 makes 0.25.
    session.endGesture(handles[2].position + Point{25, 30}, {});
    EXPECT_EQ(gradient().stops[0].location, 0.25);
    session.beginGesture({100, 25}, {});
    // The end is stored relative to the bounds: 50 of 100 across and 50 of 50 down give {0.5, 1}.
    session.endGesture({50, 50}, {});
    EXPECT_EQ(gradient().end, (Point{0.5, 1}));
    EXPECT_EQ(session.undoManager().undoActionName(), "Edit Fill Gradient");
    // The gradient channel isn't cleared here; leaving the selection tool is enough to hide the
    // handles.
    session.setTool(EditorTool::rectangle);
    EXPECT_TRUE(session.gradientHandles().empty());
}

TEST(Gradients, keepToTheAxisOfThinArtwork) {
    TestSession session({object(1, line({100, 100}, {200, 100}, 5))});
    session.select({id(1)});
    session.setPaint(PaintChannel::stroke, SourceColor::rgb(1, 0, 0));
    ASSERT_TRUE(session.useGradient(PaintChannel::stroke, GradientPaint::Kind::linear));
    const Point end = session.gradientHandles()[1].position;
    session.beginGesture(end, {});
    // The 2 across the line is dropped and the 40 along it is kept, so the axis stays level.
    session.endGesture(end - Point{40, 2}, {});
    EXPECT_EQ(session.gradientHandles()[0].position.y, end.y);
    EXPECT_EQ(session.gradientHandles()[1].position, end - (Point{40, 0}));
}

// The end goes to the whole pixel under the pointer, but a tremble across turned lines is none.
TEST(Gradients, followThePointerOnScaledAndTurnedArtwork) {
    const ObjectTransform enlarged{8, 0, 0, 8, 100, 100},
        turned = ObjectTransform{}.rotated(30, {100, 100});
    // These are distances, not places, so they are turned without the shift that turning about
    // {100, 100} brings.
    const Point along = turned.affine().applyLinear({-40, 0}),
                across = turned.affine().applyLinear({0, 2});
    // In the first two cases 5.2 to the left becomes 5, as the end lands on a whole pixel. They
    // differ across the axis: a move of 10 is followed, while one of 1 is taken for a tremble and
    // gives 0. The turned line allows a distance of up to 1, since rounding to pixels doesn't
    // follow its slant.
    const struct {
        const char* name;
        DrawingGeometry geometry;
        ObjectTransform transform;
        Point way, expected;
        double tolerance;
    } cases[] = {
        {"enlarged", RectangleGeometry{{0, 0, 24, 24}}, enlarged, {-5.2, 10}, {-5, 10}, 1e-9},
        {"along one axis", RectangleGeometry{{0, 0, 24, 23}}, enlarged, {-5.2, 1}, {-5, 0}, 1e-9},
        {"a turned line", line({100, 100}, {200, 100}, 5), turned, along + across, along, 1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        auto artwork = object(1, c.geometry);
        artwork.transform = c.transform;
        TestSession session({artwork});
        session.select({id(1)});
        session.setPaint(PaintChannel::stroke, SourceColor::rgb(1, 0, 0));
        ASSERT_TRUE(session.useGradient(PaintChannel::stroke, GradientPaint::Kind::linear));
        const Point end = session.gradientHandles()[1].position;
        session.beginGesture(end, {});
        session.endGesture(end + c.way, {});
        const Point moved = session.gradientHandles()[1].position - end;
        EXPECT_LT(length(moved - c.expected), c.tolerance);
        if (c.geometry.is<LineGeometry>()) {
            EXPECT_NEAR(c.transform.localPoint(moved).y, 0, 1e-9);
        }
    }
}

TEST(Gradients, gainAndLoseStops) {
    TestSession session({rectangle(1, {0, 0, 100, 50})});
    session.select({id(1)});
    session.setPaint(PaintChannel::stroke, SourceColor::rgb(0, 0, 0));
    // A solid paint has no stops to add to.
    EXPECT_FALSE(session.addGradientStop(PaintChannel::stroke, 0.5));
    session.useGradient(PaintChannel::stroke, GradientPaint::Kind::radial);
    const auto added = session.addGradientStop(PaintChannel::stroke, 0.5);
    ASSERT_TRUE(added);
    EXPECT_EQ(session.gradientStopID(PaintChannel::stroke), added);
    EXPECT_FALSE(session.addGradientStop(PaintChannel::stroke, 1.5));
    // The moved stop now shares location 1 with the last one. There are still three stops, so the
    // next deletion is allowed.
    ASSERT_TRUE(session.setGradientStopLocation(PaintChannel::stroke, *added, 1));
    ASSERT_TRUE(session.deleteGradientStop(PaintChannel::stroke, *added));
    // The remembered stop has just been deleted, so this falls back to the first of the two left.
    const auto first = session.gradientStopID(PaintChannel::stroke).value();
    EXPECT_FALSE(session.deleteGradientStop(PaintChannel::stroke, first));  // two must stay
}

}  // namespace
}  // namespace zerafin::test
