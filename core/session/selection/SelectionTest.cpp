/*
 * Checks which objects a selection ends up with and how its frame follows a turned or stretched
 * object. Five rectangles in a row, two of them grouped and one locked, serve the tests of
 * selecting and stepping. The steps at the top are actions for random walks over a session, which
 * may start from whatever state the session is in.
 */
#include <gtest/gtest.h>

#include "core/session/TestSession.h"

namespace zerafin::test {

std::vector<WalkStep> selectionSteps() {
    return {
        {"select",
         [](auto& session, auto& random) {
             // Selecting what is selected already must work too. select() takes its ids by value,
             // so the session's own set can be passed.
             if (!pick(random, 4)) return session.select(session.selectedIDs());
             std::vector<UUID> ids;
             for (const auto& object : session.objects())
                 if (pick(random, 3) == 0) ids.push_back(object.id);
             session.select(ids);
         }},
        {"selectAll", [](auto& session, auto&) { session.selectAll(); }},
        {"cycleSelection",
         [](auto& session, auto& random) { session.cycleSelection(pick(random, 2)); }},
    };
}

namespace {

std::vector<DrawingObject> shapes() {
    std::vector<DrawingObject> objects{rectangle(1, {0, 0, 10, 10}), rectangle(2, {20, 0, 10, 10}),
                                       rectangle(3, {40, 0, 10, 10}), rectangle(4, {60, 0, 10, 10}),
                                       rectangle(5, {80, 0, 10, 10})};
    // Objects 2 and 3 are in different groups, 50 and 51, and meet only in group 60. They count as
    // one unit through that shared one.
    objects[1].groupPath = {id(50), id(60)};
    objects[2].groupPath = {id(51), id(60)};
    objects[4].isLocked = true;
    return objects;
}

// An id in a group brings the whole group, the locked object 5 drops out, and an id that no object
// has is passed over.
TEST(Selection, takesGroupsWholeAndLeavesLockedObjects) {
    TestSession session(shapes());
    const struct {
        IDSet wanted, selected;
    } cases[] = {
        {{id(2)}, {id(2), id(3)}},
        {{id(1), id(5)}, {id(1)}},
        {{id(5), id(99)}, {}},
    };
    for (const auto& c : cases) {
        session.select(c.wanted);
        EXPECT_EQ(session.selectedIDs(), c.selected);
    }
}

TEST(Selection, stepsFromUnitToUnit) {
    TestSession session(shapes());
    const IDSet group{id(2), id(3)};
    // Nothing is selected at first, so the walk begins at object 1. The locked object 5 is no
    // step, so 4 is followed by 1 again, and one step back from there leads to 4.
    for (const IDSet& expected : {IDSet{id(1)}, group, IDSet{id(4)}, IDSet{id(1)}}) {
        session.cycleSelection(false);
        EXPECT_EQ(session.selectedIDs(), expected);
    }
    session.cycleSelection(true);
    EXPECT_EQ(session.selectedIDs(), IDSet{id(4)});
}

TEST(Selection, goesToTheArtboardOfItsFirstObject) {
    TestSession session(shapes());
    const UUID first = session.activeArtboardID();
    session.addArtboard();
    ASSERT_NE(session.activeArtboardID(), first);
    // The object lies on the first artboard, so select() has to go back there before it filters by
    // artboard.
    session.select({id(4)});
    EXPECT_EQ(session.activeArtboardID(), first);
    EXPECT_EQ(session.selectedIDs(), IDSet{id(4)});
}

// A rectangle of 100 × 50 at (10, 20), turned by 90° about its corner.
TEST(SelectionFrame, turnsWithASingleObject) {
    auto turned = rectangle(1, {10, 20, 100, 50});
    turned.transform = ObjectTransform{}.rotated(90, {10, 20});
    TestSession session({turned, rectangle(2, {0, 0, 10, 10})});
    session.select({id(1)});
    EXPECT_EQ(session.selectionRotation(), 90);
    // The corner (110, 20) lies 100 to the right of the pivot (10, 20), and so 100 below it after
    // the turn.
    EXPECT_EQ(session.selectionHandlePosition(ResizeHandle::topRight), (Point{10, 120}));
    EXPECT_EQ(session.resizeCursorHandle(ResizeHandle::right), ResizeHandle::bottom);
    EXPECT_EQ(session.resizeCursorHandle(ResizeHandle::top), ResizeHandle::right);

    session.selectAll();
    // The turned rectangle covers x from -40 to 10 and y from 20 to 120. The small one at the
    // origin extends that up to y = 0.
    EXPECT_EQ(session.selectionFramePath()->boundingBox(), (Rect{-40, 0, 50, 120}));
    EXPECT_EQ(session.resizeCursorHandle(ResizeHandle::right), ResizeHandle::right);
}

TEST(SelectionFrame, keepsTheCursorsOfAStretchedObject) {
    auto wide = rectangle(1, {0, 0, 10, 10});
    // Stretches without turning. The transform isn't the identity, so the handles go through the
    // whole calculation and not through the early return.
    wide.transform.a = 8;
    TestSession session({wide});
    session.select({id(1)});
    for (const auto handle : allResizeHandles)
        EXPECT_EQ(session.resizeCursorHandle(handle), handle);
}

}  // namespace
}  // namespace zerafin::test
