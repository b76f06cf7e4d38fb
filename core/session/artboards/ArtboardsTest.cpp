/*
 * Tests adding, naming, moving, resizing, deleting and stacking artboards through the public
 * commands of a session, and supplies steps for random walks over the same commands. The steps
 * draw their input from the random source handed to them and ignore what the commands return, so
 * refused input is a normal part of a walk. The tests below them check exact results instead,
 * mostly from a fresh session with one board of 1000 by 1000 at the origin.
 */
#include <gtest/gtest.h>

#include <limits>

#include "core/session/TestSession.h"

namespace zerafin::test {

std::vector<WalkStep> artboardSteps() {
    // Mixes boards from the whole list with the active one, so that commands also meet boards that
    // aren't active.
    const auto any = [](auto& session, auto& random) -> const UUID& {
        return pick(random, 3) ? anyID(random, session.artboards()) : session.activeArtboardID();
    };
    // Dividing by three gives points that mostly don't lie on whole coordinates, which puts the
    // rounding to work.
    const auto somewhere = [](auto& r) { return Point{pick(r, 900) / 3.0, pick(r, 900) / 3.0}; };
    return {
        {"addArtboard", [](auto& s, auto&) { s.addArtboard(); }},
        {"activateArtboard", [=](auto& s, auto& r) { s.activateArtboard(any(s, r)); }},
        {"setArtboardGeometry",
         [](auto& s, auto& r) {
             // Subtracting 20.5 makes some values negative, and others too small for a width or
             // height, so both accepted and refused values turn up.
             s.setArtboardGeometry(static_cast<ArtboardField>(pick(r, 4)), pick(r, 900) - 20.5);
         }},
        {"renameArtboard",
         [=](auto& s, auto& r) {
             // Either asks for a free name or gives a board the name that the active one already
             // has; equal names are allowed.
             s.renameArtboard(any(s, r), pick(r, 2) ? "" : s.artboard().name);
         }},
        {"setArtboardVisibility",
         [=](auto& s, auto& r) { s.setArtboardVisibility(any(s, r), pick(r, 3)); }},
        {"setArtboardLocked",
         [=](auto& s, auto& r) { s.setArtboardLocked(any(s, r), !pick(r, 3)); }},
        {"reorderArtboard", [=](auto& s, auto& r) { s.reorderArtboard(any(s, r), pick(r, 3)); }},
        {"deleteArtboard", [=](auto& s, auto& r) { s.deleteArtboard(any(s, r), !pick(r, 6)); }},
        {"useArtboardSizeAsDefault",
         [=](auto& s, auto& r) { s.useArtboardSizeAsDefault(any(s, r)); }},
        {"beginArtboardMove",
         [=](auto& s, auto& r) {
             // Copies are asked for while there are fewer than five boards, so that this step
             // doesn't make the list grow without end.
             s.beginArtboardMove(any(s, r), somewhere(r), s.artboards().size() < 5 && pick(r, 2));
         }},
        {"beginArtboardResize",
         [=](auto& s, auto& r) {
             s.beginArtboardResize({any(s, r), pickFrom(r, allResizeHandles)}, somewhere(r));
         }},
    };
}

namespace {

// The first board ends at 1000, so the second starts at 1100 after a distance of 100. Renaming it
// frees "Artboard 2", which the fourth board takes, as the third is already "Artboard 3". Halves
// round away from zero: 10.5 to 11 and -10.5 to -11.
TEST(Artboards, standSideBySideAndTakeTheFirstFreeName) {
    TestSession session;
    const UUID second = session.addArtboard().value();
    EXPECT_EQ(session.artboard().position, (Point{1100, 0}));
    session.addArtboard();
    ASSERT_TRUE(session.renameArtboard(second, "Back"));
    session.addArtboard(Point{10.5, -10.5});
    EXPECT_EQ(session.artboard().name, "Artboard 2");
    EXPECT_EQ(session.artboard().position, (Point{11, -11}));
}

TEST(Artboards, moveToTheirFinalPlace) {
    // An empty order stands for a refusal. Index 4 lies past the end of four boards, whereas
    // moving a board to its own place succeeds and changes nothing.
    const struct {
        int moved, to;
        std::string order;
    } cases[] = {{0, 2, "BCAD"}, {3, 0, "DABC"}, {1, 1, "ABCD"}, {0, 4, ""}};
    for (const auto& c : cases) {
        TestSession session;
        for (int i = 0; i < 3; ++i) session.addArtboard();
        for (int i = 0; i < 4; ++i)
            session.renameArtboard(session.artboards()[i].id, std::string(1, 'A' + i));
        EXPECT_EQ(session.reorderArtboard(session.artboards()[c.moved].id, c.to), !c.order.empty());
        std::string order;
        for (const auto& board : session.artboards()) order += board.name;
        EXPECT_EQ(order, c.order.empty() ? "ABCD" : c.order);
    }
}

// A frame in the table means that the value is accepted; without one, the board must keep its
// first frame. A height of 7.9 is too small while a width of 8 is just enough, and infinity and
// 2e12 are beyond the limit.
TEST(Artboards, takeOnlySensibleValues) {
    const double infinity = std::numeric_limits<double>::infinity();
    const struct {
        ArtboardField field;
        double value;
        std::optional<Rect> frame;
    } cases[] = {
        {ArtboardField::x, 10.5, Rect{11, 0, 1000, 1000}},
        {ArtboardField::y, -10.5, Rect{0, -11, 1000, 1000}},
        {ArtboardField::width, 8, Rect{0, 0, 8, 1000}},
        {ArtboardField::height, 7.9, {}},
        {ArtboardField::width, infinity, {}},
        {ArtboardField::x, 2e12, {}},
    };
    for (const auto& c : cases) {
        // Each case gets its own session, so one accepted value can't shift the frame that the
        // next case expects.
        TestSession session;
        EXPECT_EQ(session.setArtboardGeometry(c.field, c.value), c.frame.has_value()) << c.value;
        EXPECT_EQ(session.artboard().frame(), c.frame.value_or(Rect{0, 0, 1000, 1000})) << c.value;
    }

    TestSession session({rectangle(1, {0, 0, 9, 9})});
    const UUID board = session.activeArtboardID();
    session.select({id(1)});
    EXPECT_TRUE(session.renameArtboard(board, " \nCover "));
    EXPECT_EQ(session.artboard().name, "Cover");
    // The board doesn't have this set, so asking for false changes nothing and reports false.
    EXPECT_FALSE(session.setPaletteOnly(false, board));
    // Locking the board also empties the selection, and from then on its geometry can't be set.
    EXPECT_TRUE(session.setArtboardLocked(board, true));
    EXPECT_TRUE(session.selectedIDs().empty());
    EXPECT_FALSE(session.setArtboardGeometry(ArtboardField::x, 5));
}

// Covers both refusals, the last board and a board that still holds an object, and then a deletion
// that undo takes back.
TEST(Artboards, goWithWhatLiesOnThem) {
    TestSession session({rectangle(1, {0, 0, 9, 9})});
    const UUID first = session.activeArtboardID();
    EXPECT_FALSE(session.deleteArtboard(first, true));  // the last one
    const UUID second = session.addArtboard().value();
    session.activateArtboard(first);
    session.select({id(1)});
    // Recorded after the first board is active again and its object selected, since this is the
    // state that undo must bring back.
    const auto before = session.documentContent();

    EXPECT_FALSE(session.deleteArtboard(first, false));
    EXPECT_EQ(session.documentContent(), before);
    EXPECT_TRUE(session.deleteArtboard(first, true));
    EXPECT_EQ(session.activeArtboardID(), second);
    // The active layer must be one of the remaining board; the old one went with its board.
    EXPECT_EQ(session.layer().id, session.artboards()[0].layers[0].id);
    EXPECT_TRUE(session.objects().empty());
    session.undo();
    EXPECT_EQ(session.documentContent(), before);
    // Undo brings back the active board and the selection too, not just boards and objects.
    EXPECT_EQ(session.activeArtboardID(), first);
    EXPECT_EQ(session.selectedIDs(), IDSet{id(1)});
}

// The status has to follow the active board: it changes when that board is locked and returns to
// the first hint when an unlocked one becomes active, be it by adding a board or by deleting the
// locked one.
TEST(Artboards, giveTheHintOfTheActiveOne) {
    TestSession session;
    const std::string hint = session.status();
    const UUID first = session.activeArtboardID();
    session.setArtboardLocked(first, true);
    EXPECT_NE(session.status(), hint);
    const UUID second = session.addArtboard().value();
    EXPECT_EQ(session.status(), hint);
    // The first board is unlocked while it isn't active, so that it gives the usual hint once the
    // second is gone.
    session.setArtboardLocked(first, false);
    session.setArtboardLocked(second, true);
    session.deleteArtboard(second, false);
    EXPECT_EQ(session.status(), hint);
}

// The list runs from bottom to top, so the board activated last stands at its end, and must still
// do so after another board was deleted and brought back.
TEST(Artboards, stackWithTheLastActiveOneOnTop) {
    TestSession session;
    const UUID first = session.activeArtboardID();
    const UUID second = session.addArtboard().value();
    const UUID third = session.addArtboard().value();
    session.activateArtboard(first);
    session.deleteArtboard(third, false);
    session.undo();  // it comes back below the others
    std::vector<UUID> stack;
    for (const auto& board : session.stackedArtboards()) stack.push_back(board.id);
    EXPECT_EQ(stack, (std::vector{second, third, first}));
}

}  // namespace
}  // namespace zerafin::test
