/*
 * Covers grouping, locking, stack order, duplicating, copying to a new artboard, reference images
 * and padding, each through the public calls of a session. Most tests build a row of numbered
 * squares, select by number, run a command and compare the objects or their order. The list of
 * steps at the top serves random walks instead: each step is a name with a function that takes a
 * session and a source of random choices.
 */
#include <gtest/gtest.h>

#include "core/session/TestSession.h"
#include "platform/draw/Image.h"

namespace zerafin::test {

// Stands outside the unnamed namespace, so other files can link to it. The steps run in whatever
// state the session is in, so the commands must cope with being refused.
std::vector<WalkStep> arrangeSteps() {
    const auto any = [](auto& s, auto& r) -> const UUID& { return anyID(r, s.objects()); };
    const auto board = [](auto& s, auto& r) -> const UUID& { return anyID(r, s.artboards()); };
    // Keeps a walk from growing without end. It looks at the number before the step, so a large
    // selection can still be copied past 60 once.
    const auto hasRoom = [](auto& s) { return s.objects().size() < 60; };
    return {
        {"groupSelection", [](auto& s, auto&) { s.groupSelection(); }},
        {"ungroupSelection", [](auto& s, auto&) { s.ungroupSelection(); }},
        {"lockSelection", [](auto& s, auto&) { s.lockSelection(); }},
        {"unlockObject", [=](auto& s, auto& r) { s.unlockObject(any(s, r)); }},
        {"unlockAllObjects", [=](auto& s, auto& r) { s.unlockAllObjects(board(s, r)); }},
        {"reorderSelection",
         [](auto& s, auto& r) { s.reorderSelection(static_cast<StackDirection>(pick(r, 4))); }},
        {"deleteSelection",
         [](auto& s, auto& r) {
             // Deletes in about one of three possible cases, so that a walk doesn't soon run out
             // of objects.
             if (s.canDeleteSelection() && !pick(r, 3)) s.deleteSelection();
         }},
        {"duplicateSelection",
         [=](auto& s, auto&) {
             if (hasRoom(s)) s.duplicateSelection();
         }},
        {"createArtboardFromSelection",
         [=](auto& s, auto&) {
             if (hasRoom(s)) s.createArtboardFromSelection();
         }},
        {"importReferenceImage",
         [=](auto& s, auto&) {
             if (hasRoom(s)) s.importReferenceImage(picture());
         }},
        {"setPadding",
         [](auto& s, auto& r) {
             // The values run from -1 to 10, so a walk also tries a negative padding, which must
             // be refused.
             s.setPadding(static_cast<PaddingField>(pick(r, 7)), pick(r, 12) - 1);
         }},
        {"clearPadding", [](auto& s, auto&) { s.clearPadding(); }},
    };
}

namespace {

// The numbers of the objects in their order.
std::string order(const DocumentSession& session) {
    std::string text;
    // The number sits in the last byte of the id. The text can be read digit by digit only while
    // the numbers stay below 10.
    for (const auto& object : session.objects()) text += std::to_string(object.id.bytes[15]);
    return text;
}

std::vector<DrawingObject> squares(int count) {
    std::vector<DrawingObject> objects;
    // The squares start at x = 20, 40, 60 and so on and are 10 wide, so they never overlap.
    for (int i = 1; i <= count; ++i) objects.push_back(rectangle(i, {i * 20.0, 0, 10, 10}));
    return objects;
}

TEST(Groups, nestAndComeApartOneLevelAtATime) {
    TestSession session(squares(3));
    session.select({id(1)});
    EXPECT_EQ(session.groupUnavailableReason(), "Select two or more objects or groups.");
    session.select({id(1), id(2)});
    ASSERT_TRUE(session.groupSelection());
    EXPECT_EQ(session.tool(), EditorTool::selection);
    EXPECT_FALSE(session.groupSelection());  // one group is a single thing
    // Object 2 isn't named but belongs to the group of object 1, and the equal paths below show
    // that it came along.
    session.select({id(1), id(3)});
    ASSERT_TRUE(session.groupSelection());

    const auto path = [&](int i) { return session.objects()[i].groupPath; };
    // The innermost group comes first in a path and the outermost last. Objects 1 and 2 now have
    // two entries, and object 3 only the new outer group.
    ASSERT_EQ(path(0).size(), 2u);
    EXPECT_EQ(path(0), path(1));
    EXPECT_EQ(path(0).back(), path(2).front());
    const UUID inner = path(0).front();
    // Removes the outer group from all three. Objects 1 and 2 keep the inner one, and object 3 is
    // free.
    ASSERT_TRUE(session.ungroupSelection());
    EXPECT_EQ(path(1), SharedList<UUID>{inner});
    EXPECT_TRUE(path(2).empty());
}

TEST(Locks, coverWholeGroups) {
    TestSession session(squares(3));
    session.select({id(1), id(2)});
    session.groupSelection();
    ASSERT_TRUE(session.lockSelection());
    EXPECT_TRUE(session.selectedIDs().empty());
    EXPECT_FALSE(session.canUnlockObject(id(3)));
    // Naming object 1 also unlocks object 2 of the same group, so nothing is left for
    // unlockAllObjects until the undo brings the locks back.
    ASSERT_TRUE(session.unlockObject(id(1)));
    EXPECT_FALSE(session.objects()[1].isLocked);
    EXPECT_FALSE(session.unlockAllObjects(session.activeArtboardID()));
    session.undo();
    EXPECT_TRUE(session.unlockAllObjects(session.activeArtboardID()));
}

TEST(StackOrder, changesWithinTheLayer) {
    using enum StackDirection;
    // Orders are written bottom first, starting from 12345. Selected objects keep their order
    // among themselves, as 1 and 3 do in 24513. One that is already at the end stays, while the
    // others still move: with 3 and 5 forward, only 3 passes 4.
    const struct {
        std::vector<int> selected;
        StackDirection direction;
        std::string order;
    } cases[] = {
        {{1, 2}, forward, "31245"},  {{4, 5}, forward, "12345"}, {{3, 5}, forward, "12435"},
        {{2, 4}, backward, "21435"}, {{1, 3}, front, "24513"},   {{3, 5}, back, "35124"},
        {{1, 2}, backward, "12345"},
    };
    for (const auto& c : cases) {
        TestSession session(squares(5));
        std::vector<UUID> selected;
        for (const int number : c.selected) selected.push_back(id(number));
        session.select(selected);
        session.reorderSelection(c.direction);
        EXPECT_EQ(order(session), c.order);
    }
}

TEST(StackOrder, leavesOtherLayersInTheirPlaces) {
    TestSession session(squares(5));
    const UUID layer = session.layer().id;
    session.addLayer();
    session.assignObjects({id(4)}, session.layer().id);
    session.activateLayer(layer);
    // Adds no object here, as the five numbers in the order below show.
    session.duplicateSelection();
    session.select({id(1)});
    session.reorderSelection(StackDirection::front);
    // Object 1 rises above 2, 3 and 5 of its own layer but stays below 4, which is on the added
    // layer.
    EXPECT_EQ(order(session), "23514");
}

TEST(Duplicate, canBeRepeated) {
    TestSession session(squares(2));
    session.select({id(2)});
    session.duplicateSelection();
    ASSERT_TRUE(session.repeatLastTransform());
    ASSERT_EQ(session.objects().size(), 4u);
    // Object 2 starts at (40, 0), its copy is at (50, 10), and the repeat copies that copy to (60,
    // 20). Only the newest copy is selected afterwards.
    EXPECT_EQ(session.objects()[3].bounds(), (Rect{60, 20, 10, 10}));
    EXPECT_EQ(session.selectedIDs(), IDSet{session.objects()[3].id});
}

TEST(ArtboardFromSelection, fitsWhatIsCopied) {
    auto shape = rectangle(1, {10, 20, 240, 3}), other = rectangle(2, {0, 0, 5, 5});
    TestSession session({shape, other});
    const Artboard original = session.artboard();
    EXPECT_EQ(session.newArtboardFromSelectionUnavailableReason(),
              "Select objects to copy to a new artboard.");
    session.select({id(1)});
    const auto before = session.documentContent();
    const auto created = session.createArtboardFromSelection();
    ASSERT_TRUE(created);
    // The board takes the width of 240 from the shape, but its height is raised from 3 to 8.
    EXPECT_EQ(session.artboard().frame(), (Rect{1100, 0, 240, 8}));
    ASSERT_EQ(session.objects().size(), 3u);
    const DrawingObject& copy = session.objects()[2];
    // The copy moves from (10, 20) to the corner of the new board and keeps its size.
    EXPECT_EQ(copy.bounds(), (Rect{0, 0, 240, 3}));
    EXPECT_EQ(copy.layerID, session.artboard().layers[0].id);
    EXPECT_EQ(session.selectedIDs(), IDSet{copy.id});
    session.undo();
    EXPECT_EQ(session.documentContent(), before);
    EXPECT_EQ(session.activeArtboardID(), original.id);
}

TEST(ReferenceImages, standInTheMiddleAndFit) {
    // Large pictures shrink in proportion: 4000 × 3000 becomes 1000 × 750, with (1000 - 750) / 2 =
    // 125 above it. Small ones aren't enlarged. Results are whole and at least 1: 1 × 10000 would
    // be 0.01 wide on the last board but gets 1, and its x of 49.5 becomes 50.
    const struct {
        Size pixels, board;
        Rect place;
    } cases[] = {
        {{4000, 3000}, {1000, 1000}, {0, 125, 1000, 750}},
        {{200, 100}, {1000, 1000}, {400, 450, 200, 100}},
        {{3, 1}, {2, 2}, {0, 1, 2, 1}},
        {{1, 10000}, {100, 100}, {50, 0, 1, 100}},
    };
    for (const auto& c : cases) EXPECT_EQ(ReferenceImage::placement(c.pixels, c.board), c.place);

    TestSession session;
    std::string damaged(picture().view());
    // Overwrites the first bytes of the image data behind the chunk's name. The size can still be
    // read from the header, so only decoding can find the damage.
    damaged.replace(damaged.find("IDAT") + 4, 4, "----");
    EXPECT_TRUE(ReferenceImage::pixelSize(Data(damaged)));  // its header is fine
    const Image wide(16'385, 1, ColorSpace::sRGB(), std::vector<std::uint8_t>(16'385 * 4));
    // The last entry is one byte over 16 MiB and no picture at all. That it is called too large
    // shows that the file's size is checked before its content is read.
    const struct {
        Data data;
        std::string_view reason;
    } refused[] = {
        {Data(picture().view().substr(1)), "The picture can't be read"},
        {Data(damaged), "The picture can't be read"},
        {wide.png(), "The picture is too large: it can have"},
        {Data(std::string((16 << 20) + 1, 'a')), "The picture is too large: a file can have"},
    };
    for (const auto& c : refused) {
        EXPECT_FALSE(session.importReferenceImage(c.data));
        EXPECT_TRUE(session.status().starts_with(c.reason)) << session.status();
    }
    ASSERT_TRUE(session.importReferenceImage(picture()));
    EXPECT_EQ(session.selectedObject()->geometry.as<ReferenceImage>()->data, picture());
    session.setLayerLocked(session.layer().id, true);
    EXPECT_FALSE(session.importReferenceImage(picture()));
    EXPECT_TRUE(session.status().starts_with("Active layer is hidden or locked"));
}

TEST(Padding, isWholeAndFitsTheBox) {
    TestSession session({rectangle(1, {0, 0, 20, 10})});
    session.select({id(1)});
    const auto padding = [&] { return session.objects()[0].padding; };
    EXPECT_TRUE(session.setPadding(PaddingField::horizontal, 4));
    EXPECT_TRUE(session.setPadding(PaddingField::top, 2));
    EXPECT_EQ(padding(), (ObjectPadding{2, 4, 0, 4}));
    // 2.5 isn't whole, -1 is negative, and 6 at top and bottom would need 12 of a height of 10.
    for (const double value : {2.5, -1.0, 6.0}) {
        EXPECT_FALSE(session.setPadding(PaddingField::vertical, value));
        EXPECT_TRUE(session.status().starts_with("Padding must be whole"));
    }
    // Padding of nothing but zeros is stored as no padding.
    EXPECT_TRUE(session.setPadding(PaddingField::all, 0));
    EXPECT_FALSE(padding());
    session.undo();
    EXPECT_TRUE(session.clearPadding());
    EXPECT_FALSE(padding());
}

}  // namespace
}  // namespace zerafin::test
