/*
 * Follows circular repeats through a session: growing and shrinking, limits, previews, locking,
 * alignment and snapping. Most tests put a source straight above the centre, so that quarter and
 * half turns give boxes with whole numbers. Positions in the object list are used as well: sources
 * come first, then the copies turn by turn.
 */
#include <gmock/gmock.h>

#include "core/geometry/Coordinates.h"
#include "core/session/TestSession.h"

namespace zerafin::test {

namespace {

// The selection has to lie within one repeat, or there is nothing to take the copies from.
std::vector<UUID> copies(const DocumentSession& session) {
    return session.selectedCircularRepeat()->copies.vector();
}

}  // namespace

TEST(CircularRepeats, growAndShrinkAroundTheirSources) {
    TestSession session({rectangle(1, {90, 0, 20, 20}), rectangle(2, {95, 30, 10, 10}),
                         rectangle(3, {0, 0, 5, 5})});
    session.select({id(1), id(2)});
    ASSERT_TRUE(session.setCircularRepeat({100, 100}, 4, 360, false));
    EXPECT_EQ(session.selectedIDs(), (IDSet{id(1), id(2)}));
    // Three objects and 2 · 3 copies.
    ASSERT_EQ(session.objects().size(), 9u);
    EXPECT_EQ(session.objects().back().id, id(3));  // the copies lie right above their sources
    // The first copy of object 1. Its centre (100, 10) is 90 above the centre of the repeat, so a
    // quarter turn takes it to (190, 100).
    EXPECT_EQ(session.objects()[2].selectionBounds(), (Rect{180, 90, 20, 20}));
    // The second copy of object 2, half a turn on: from 65 above the centre to 65 below it, at
    // (100, 165).
    EXPECT_EQ(session.objects()[5].selectionBounds(), (Rect{95, 160, 10, 10}));
    const auto first = copies(session);

    ASSERT_TRUE(session.setCircularRepeat({100, 100}, 3, 180, false));
    // Two copies fewer, and the ids that remain are the first four in their old order.
    EXPECT_THAT(copies(session), testing::ElementsAreArray(first.begin(), first.begin() + 4));
    EXPECT_EQ(session.objects().size(), 7u);
    // Three turns over 180° are 90° apart, with the last one at the end of the arc. The second
    // copy of object 1 is therefore opposite its source.
    EXPECT_EQ(session.objects()[4].selectionBounds(), (Rect{90, 180, 20, 20}));

    ASSERT_TRUE(session.setCircularRepeat({100, 100}, 4, 360, false));
    // The two copies that were removed come back as new objects with other ids. Only undoing both
    // later changes brings the old ids back.
    EXPECT_NE(copies(session), first);
    session.undo();
    session.undo();
    EXPECT_EQ(copies(session), first);

    // One copy is enough to find the repeat: 2 sources in 4 turns are 8 members.
    session.select({first.back()});
    session.selectWholeCircularRepeat();
    EXPECT_EQ(session.selectedIDs().size(), 8u);
    const auto placed = session.objects();
    ASSERT_TRUE(session.expandCircularRepeat());
    EXPECT_EQ(session.selectedIDs().size(), 8u);
    EXPECT_FALSE(session.selectedCircularRepeat());
    // The last copy is compared, as the owner at position 0 does change when it loses its repeat.
    EXPECT_EQ(session.objects()[7], placed[7]);
    EXPECT_FALSE(session.expandCircularRepeat());
}

TEST(CircularRepeats, stayWithinTheirLimits) {
    std::vector<DrawingObject> many;
    // Leaves room for exactly 999 more objects: 9001 + 999 = 10,000, which a single source with a
    // count of 1000 needs.
    for (int i = 1; i <= 9001; ++i) many.push_back(rectangle(i, {i * 1.0, 0, 5, 5}));
    TestSession session(many);
    session.select({id(1)});
    // One below and one above the counts that are allowed.
    for (const int count : {1, 1001})
        EXPECT_FALSE(session.setCircularRepeat({0, 0}, count, 360, false));
    EXPECT_FALSE(session.setCircularRepeat({0, 0}, 5, 361, false));
    EXPECT_TRUE(session.setCircularRepeat({0, 0}, 1000, 360, false));
    EXPECT_EQ(session.objects().size(), 10'000u);
    EXPECT_TRUE(session.setCircularRepeat({0, 0}, 1000, 180, true));  // the old copies make room
    session.select({id(2)});
    // The drawing is full, and even one more copy would make 10,001 objects.
    EXPECT_FALSE(session.setCircularRepeat({0, 0}, 2, 360, false));
}

TEST(CircularRepeats, takeIndependentObjectsOfOneLayer) {
    std::vector<DrawingObject> objects{rectangle(1, {0, 0, 20, 20}), rectangle(2, {9, 0, 9, 9}),
                                       rectangle(3, {0, 50, 20, 20}), rectangle(4, {9, 0, 9, 9})};
    objects[1].groupPath = {id(90)};
    TestSession session(objects);
    // Asks after selecting, since the answer depends on the selection.
    const auto canCreate = [&](const IDSet& ids) {
        session.select(ids);
        return session.canCreateCircularRepeat();
    };
    EXPECT_FALSE(canCreate({}));
    EXPECT_FALSE(canCreate({id(2)}));  // in a group
    ASSERT_TRUE(canCreate({id(1)}));
    ASSERT_TRUE(session.setCircularRepeat({0, 0}, 2, 360, false));
    // Object 1 is now the source of a repeat, and no object can be in two of them.
    EXPECT_FALSE(canCreate({id(1), id(3)}));  // of another repeat
    EXPECT_TRUE(canCreate({id(3), id(4)}));
    session.select({id(4)});
    // Moves object 4 alone, so the pair that was accepted before is now on two layers.
    session.assignSelectionToLayer(*session.addLayer());
    EXPECT_FALSE(canCreate({id(3), id(4)}));
}

TEST(CircularRepeats, showAPreviewUntilItIsCommitted) {
    TestSession session({rectangle(1, {0, 0, 20, 20})});
    session.selectAll();
    session.previewCircularRepeat({50, 50}, 90);
    // There is no repeat yet whose copies could be shown.
    EXPECT_FALSE(session.circularPreview());
    ASSERT_TRUE(session.setCircularRepeat({100, 100}, 2, 360, false));
    const auto before = session.objects();
    session.previewCircularRepeat({50, 50}, 180);
    // Half a turn about (50, 50) takes the centre of the source from (10, 10) to (90, 90). The
    // committed objects still have the old centre.
    EXPECT_EQ(session.displayedObjects()[1].selectionBounds(), (Rect{80, 80, 20, 20}));
    EXPECT_EQ(session.objects(), before);
    ASSERT_TRUE(session.setCircularRepeat({50, 50}, 2, 180, false));
    EXPECT_FALSE(session.circularPreview());
}

TEST(CircularRepeats, areUnlockedWithAnyOfTheirObjects) {
    TestSession session({rectangle(1, {0, 0, 20, 20})});
    session.selectAll();
    ASSERT_TRUE(session.setCircularRepeat({100, 100}, 3, 360, false));
    const UUID copy = copies(session).back();
    // Only the source is selected after the repeat was made. Unlocking one of its copies has to
    // free it as well, so that nothing locked is left.
    ASSERT_TRUE(session.lockSelection());
    ASSERT_TRUE(session.unlockObject(copy));
    EXPECT_FALSE(session.canUnlockAllObjects(session.activeArtboardID()));
}

TEST(CircularRepeats, areAlignedAsOne) {
    TestSession session({rectangle(1, {95, 60, 10, 10}), rectangle(2, {300, 0, 20, 20})});
    session.select({id(1)});
    ASSERT_TRUE(session.setCircularRepeat({100, 100}, 8, 360, false));
    session.selectWholeCircularRepeat();
    const IDSet gear = session.selectedIDs();
    const Rect box = *session.selectionDisplayBounds();
    const AlignmentTarget selection{AlignmentTarget::selection};
    // All 8 members are selected, but they move as one unit, and there is nothing to align it
    // with.
    EXPECT_FALSE(session.align(ArtworkAlignment::right, selection));  // one unit alone
    // One of the teeth can't stay where it is while the others move.
    EXPECT_FALSE(session.align(ArtworkAlignment::left,
                               AlignmentTarget{AlignmentTarget::object, copies(session).front()}));
    session.select(gear.united({id(2)}));
    ASSERT_TRUE(session.align(ArtworkAlignment::right, selection));
    session.select(gear);
    // Object 2 reaches to x = 320 and the gear to 140, as its teeth extend 40 from the centre. It
    // moves by 180, and the stored centre moves along from 100 to 280.
    EXPECT_EQ(*session.selectionDisplayBounds(), box.translated(320 - box.maxX(), 0));
    EXPECT_EQ(session.selectedCircularRepeat()->center, (Point{280, 100}));
}

// Wherever the copies were, they go elsewhere.
TEST(CircularRepeats, attractNothingThatChangesThem) {
    // The centre of the ellipse is (300, 210), which is 90 above the centre of the repeat. It is
    // dragged by this point below.
    TestSession session({object(1, EllipseGeometry{{285, 180, 30, 60}})});
    session.setScaleSnap(false, {}, {});
    session.setTool(EditorTool::selection);
    session.select({id(1)});
    ASSERT_TRUE(session.setCircularRepeat({300, 300}, 12, 360, false));
    const auto drag = [&](Point from, Point way) {
        session.beginGesture(from, {});
        session.endGesture(from + way, {});
        return session.objects()[0].bounds();
    };
    // Each drag must end exactly where the pointer does. Pulled towards a copy, the box would be
    // off by the offset of the snap.
    EXPECT_EQ(drag({300, 210}, {0, -10}), (Rect{285, 170, 30, 60}));
    // The bottom stays at 230 while the top goes from 170 to 175, so the height is 55.
    EXPECT_EQ(drag(*session.selectionHandlePosition(ResizeHandle::top), {0, 5}),
              (Rect{285, 175, 30, 55}));
    session.beginPointEditing(id(1));
    // Now the topmost vertex is dragged, from 175 to 180, and the height becomes 50.
    EXPECT_EQ(drag({300, 175}, {0, 5}), (Rect{285, 180, 30, 50}));
    session.endPointEditing();

    session.select({id(1)});
    // Position 3 is a copy, behind the source and two others. A centre placed near one of its snap
    // points must stay put.
    const Point corner = session.objects()[3].snapPoints().front();
    EXPECT_EQ(session.snappedCircularCenter(rounded(corner) + Point{3, 2}, {}),
              rounded(corner) + Point(3, 2));
}

TEST(CircularRepeats, haveACentreOnWholePixels) {
    TestSession session({rectangle(1, {0, 0, 20, 20})});
    session.promptForCircularCenter();
    EXPECT_EQ(session.status(), "Click the circular repeat center. Press Escape to cancel.");
    // Control turns attraction off, but the rounding to whole pixels comes before it and still
    // applies.
    EXPECT_EQ(session.snappedCircularCenter({21.4, 21.2}, GestureModifiers::control),
              (Point{21, 21}));
    EXPECT_EQ(session.snapMessage(), "Control: attraction and scale snapping bypassed");
    ASSERT_TRUE(session.setSnapSettings(SnapSettings::unsnapped));
    // The same holds for settings without snapping: the point is rounded, and there is no message
    // as nothing was bypassed.
    EXPECT_EQ(session.snappedCircularCenter({21.4, 21.2}, {}), (Point{21, 21}));
    EXPECT_EQ(session.snapMessage(), "");
}

}  // namespace zerafin::test
