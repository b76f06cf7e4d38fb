#include <gtest/gtest.h>

#include "core/session/TestSession.h"
#include "platform/base/FindByID.h"

namespace zerafin::test {
namespace {

std::vector<WalkStep> allSteps() {
    std::vector<WalkStep> all{
        {"undo", [](auto& session, auto&) { session.undo(); }},
        {"redo", [](auto& session, auto&) { session.redo(); }},
        {"cancelGesture", [](auto& session, auto&) { session.cancelGesture(); }},
    };
    for (const auto steps : {viewSteps, selectionSteps, layerSteps, artboardSteps, arrangeSteps,
                             clipboardSteps, pointerSteps, placingSteps, pointEditingSteps,
                             appearanceSteps, gradientSteps, textSteps, paletteSteps, shapeSteps})
        for (auto& step : steps()) all.push_back(std::move(step));
    return all;
}

std::vector<DrawingObject> startingObjects() {
    std::vector<DrawingObject> objects{
        rectangle(1, {10, 10, 100, 60}),
        rectangle(2, {60, 40, 120, 80}, 12),
        object(3, EllipseGeometry{{200, 50, 80, 40}}),
        object(4, line({20, 200}, {180, 260}, 5)),
        rectangle(5, {300, 300, 50, 50}),
        rectangle(6, {340, 320, 50, 50}),
    };
    objects[0].padding = ObjectPadding::uniform(5);
    objects[4].groupPath = objects[5].groupPath = {id(90)};
    return objects;
}

void expectPromises(const DocumentSession& session) {
    const auto content = session.documentContent();
    ASSERT_NO_THROW(content.validate());
    ASSERT_EQ(NativeDocumentFormat::decode(session.nativeDocumentData().span()), content);

    const auto& boards = session.artboards();
    const auto* board = findByID(boards, session.activeArtboardID());
    ASSERT_TRUE(board);
    ASSERT_TRUE(findByID(board->layers, session.activeLayerID()));
    std::size_t selected = 0;
    for (const auto& object : content.objects)
        if (session.selectedIDs().contains(object.id)) {
            ++selected;
            ASSERT_TRUE(session.isEditable(object));
        }
    if (!session.isCopyDragging()) {  // dragged copies are selected before they exist
        ASSERT_EQ(selected, session.selectedIDs().size());
    }
    if (session.pointEditing()) {
        ASSERT_TRUE(session.selectedIDs().contains(session.pointEditing()->objectID));
    }
    ASSERT_EQ(session.canUndo(), session.undoManager().canUndo());
    ASSERT_EQ(session.canRedo(), session.undoManager().canRedo());
}

TEST(SessionWalk, keepsItsPromisesAndFindsItsWayBack) {
    const auto steps = allSteps();
    for (int seed = 0; seed < 40; ++seed) {
        Random random(seed);
        TestSession session(startingObjects());
        const auto first = session.documentContent();
        std::string path;
        for (int i = 0; i < 100; ++i) {
            const auto& step = pickFrom(random, steps);
            path += step.name + " ";
            SCOPED_TRACE("seed " + std::to_string(seed) + ": " + path);
            step.take(session, random);
            expectPromises(session);
            if (testing::Test::HasFatalFailure()) return;
        }
        SCOPED_TRACE("seed " + std::to_string(seed) + ": " + path);
        session.cancelGesture();
        while (session.canRedo()) session.redo();
        const auto last = session.documentContent();
        while (session.canUndo()) session.undo();
        ASSERT_EQ(session.documentContent(), first);
        while (session.canRedo()) session.redo();
        ASSERT_EQ(session.documentContent(), last);
    }
}

// A drag ends in what it found at the press. What a command did meanwhile would be lost.
TEST(SessionWalk, changesNothingUnderARunningDrag) {
    const auto steps = allSteps();
    for (int seed = 0; seed < 10; ++seed)
        for (const auto& step : steps) {
            SCOPED_TRACE("seed " + std::to_string(seed) + ": " + step.name);
            Random random(seed);
            TestSession session(startingObjects());
            session.setTool(EditorTool::selection);
            if (seed % 2) session.beginPointEditing(id(3));
            session.beginGesture({240, 50}, {});  // on the ellipse, at its uppermost point
            session.updateGesture({260, 90}, {});
            ASSERT_TRUE(session.isInteracting());
            const auto before = session.documentContent();
            step.take(session, random);
            if (session.isInteracting()) {
                ASSERT_EQ(session.documentContent(), before);
            }
        }
}

}  // namespace
}  // namespace zerafin::test
