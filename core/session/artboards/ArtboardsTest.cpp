#include <gtest/gtest.h>

#include "core/session/TestSession.h"

namespace zerafin::test {

std::vector<WalkStep> artboardSteps() {
    const auto any = [](auto& session, auto& random) {
        return pickFrom(random, session.artboards()).id;
    };
    const auto somewhere = [](auto& r) { return Point{pick(r, 900) / 3.0, pick(r, 900) / 3.0}; };
    return {
        {"addArtboard", [](auto& s, auto&) { s.addArtboard(); }},
        {"activateArtboard", [=](auto& s, auto& r) { s.activateArtboard(any(s, r)); }},
        {"setArtboardGeometry",
         [](auto& s, auto& r) {
             s.setArtboardGeometry(static_cast<ArtboardField>(pick(r, 4)), pick(r, 900) - 20.5);
         }},
        {"renameArtboard", [=](auto& s, auto& r) { s.renameArtboard(any(s, r), ""); }},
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
             s.beginArtboardMove(any(s, r), somewhere(r), s.artboards().size() < 5 && pick(r, 2));
         }},
        {"beginArtboardResize",
         [=](auto& s, auto& r) {
             s.beginArtboardResize({any(s, r), pickFrom(r, allResizeHandles)}, somewhere(r));
         }},
    };
}

namespace {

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
