/*
 * Checks that kept answers about the selection are found anew when the selection, the artwork or
 * the chosen vertices change, and that undo brings the earlier answer back.
 */
#include <gtest/gtest.h>

#include "core/session/TestSession.h"

namespace zerafin::test {
namespace {

TEST(KeptAnswers, followTheSelectionTheArtworkAndRunningDrags) {
    auto text = blackText("A");
    text.id = id(1);
    TestSession session({text, rectangle(2, {200, 200, 50, 50})});
    session.setTool(EditorTool::selection);
    const auto canOutline = [&] { return !session.createOutlinesUnavailableReason(); };

    session.select({id(1)});
    EXPECT_TRUE(canOutline());
    bool isTold = false;
    // The answer is already kept from the line before, so the tracked call may not need to work it
    // out, yet it must still be told of changes.
    const auto watch = session.track([&] { EXPECT_TRUE(canOutline()); }, [&] { isTold = true; });
    session.select({id(2)});
    EXPECT_TRUE(isTold);  // although the answer was known
    EXPECT_FALSE(canOutline());

    session.select({id(1)});
    EXPECT_TRUE(canOutline());
    // A drag is no part of KeptAnswers::Subject, so a kept yes must not be handed out while one is
    // running.
    session.beginGesture({20, 20}, {});
    EXPECT_FALSE(canOutline());
    session.cancelGesture();
    EXPECT_TRUE(canOutline());

    EXPECT_TRUE(session.createOutlines());
    EXPECT_FALSE(canOutline());
    session.undo();
    EXPECT_TRUE(canOutline());
}

TEST(KeptAnswers, followTheSelectedVertices) {
    const Point corners[] = {{0, 0}, {50, 0}, {50, 50}, {0, 50}};
    std::vector<PathVertex> vertices;
    for (int i = 0; i < 4; ++i) vertices.push_back(vertex(10 + i, corners[i]));
    TestSession session({object(1, PolygonGeometry{vertices})});
    session.beginPointEditing(id(1));
    const auto canCut = [&] { return session.canSeparateSelected(PathSeparationMode::curve); };

    // Vertices 10 and 11 are neighbours on the polygon; one alone can be deleted but not cut.
    session.selectVertices({id(10), id(11)});
    EXPECT_TRUE(canCut());
    session.selectVertices({id(10)});
    EXPECT_FALSE(canCut());
    EXPECT_TRUE(session.canDeleteSelection());
    session.selectVertices({});
    EXPECT_FALSE(session.canDeleteSelection());
}

}  // namespace
}  // namespace zerafin::test
