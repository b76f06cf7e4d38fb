/*
 * Supplies steps for random walks through the layer, guide and grid commands, and tests their
 * fixed rules. The steps ignore what the commands return, so refused calls are part of a walk. The
 * tests check the stacking order after moves between layers, what undo brings back, which names
 * are refused and how guides depend on the state of their artboard.
 */
#include <gtest/gtest.h>

#include "core/session/TestSession.h"

namespace zerafin::test {

std::vector<WalkStep> layerSteps() {
    // The active layer is used when pick gives zero, and otherwise one drawn from the list.
    const auto anyLayer = [](auto& session, auto& random) -> const UUID& {
        return pick(random, 3) ? anyID(random, session.layers()) : session.activeLayerID();
    };
    // Prefers the selected guide part of the time, so that a walk also changes or deletes the
    // guide that is selected.
    const auto anyGuide = [](auto& session, auto& random) -> const UUID& {
        return session.selectedGuideID() && pick(random, 2)
                   ? *session.selectedGuideID()
                   : anyID(random, session.artboard().layout.guides);
    };
    // Hiding, locking and keeping the contents on deletion each need a zero from pick, so the
    // opposite is asked for more often. Reordering may get an index beyond the list, which has to
    // be refused.
    return {
        {"addLayer", [](auto& s, auto&) { s.addLayer(); }},
        {"activateLayer", [=](auto& s, auto& r) { s.activateLayer(anyLayer(s, r)); }},
        {"renameLayer", [=](auto& s, auto& r) { s.renameLayer(anyLayer(s, r), " Ink\n"); }},
        {"setLayerVisibility",
         [=](auto& s, auto& r) { s.setLayerVisibility(anyLayer(s, r), pick(r, 3)); }},
        {"setLayerLocked",
         [=](auto& s, auto& r) { s.setLayerLocked(anyLayer(s, r), !pick(r, 3)); }},
        {"reorderLayer", [=](auto& s, auto& r) { s.reorderLayer(anyLayer(s, r), pick(r, 4)); }},
        {"deleteLayer", [=](auto& s, auto& r) { s.deleteLayer(anyLayer(s, r), !pick(r, 5)); }},
        {"assignSelectionToLayer",
         [=](auto& s, auto& r) { s.assignSelectionToLayer(anyLayer(s, r)); }},
        {"assignObjects",
         [=](auto& s, auto& r) { s.assignObjects(s.selectedIDs(), anyLayer(s, r)); }},
        {"addGuide",
         [](auto& s, auto& r) {
             // Halves give positions between whole pixels too.
             s.addGuide(pick(r, 2) ? GuideOrientation::vertical : GuideOrientation::horizontal,
                        pick(r, 1000) / 2.0);
         }},
        {"setGuidePosition",
         [=](auto& s, auto& r) { s.setGuidePosition(anyGuide(s, r), pick(r, 2000) - 500); }},
        {"selectGuide", [=](auto& s, auto& r) { s.selectGuide(anyGuide(s, r)); }},
        {"deleteGuide", [=](auto& s, auto& r) { s.deleteGuide(anyGuide(s, r)); }},
        {"clearGuides", [](auto& s, auto&) { s.clearGuides(); }},
        {"setGuidesVisible", [](auto& s, auto& r) { s.setGuidesVisible(pick(r, 2)); }},
        {"setGridVisible", [](auto& s, auto& r) { s.setGridVisible(pick(r, 2)); }},
        {"setGrid", [](auto& s, auto& r) { s.setGrid(GridField::spacingX, pick(r, 30)); }},
    };
}

namespace {

TEST(Layers, moveObjectsToTheFrontOfAnother) {
    TestSession session(
        {rectangle(1, {0, 0, 10, 10}), rectangle(2, {0, 0, 10, 10}), rectangle(3, {0, 0, 10, 10})});
    const UUID bottom = session.activeLayerID();
    const UUID top = session.addLayer().value();
    EXPECT_EQ(session.layer().name, "Layer 2");
    // Each assignment appends what it moves. From 1, 2, 3 the stored order becomes 3, 1, 2, then
    // 1, 2, 3, and finally 2, 3, 1. Rendering goes by layer first, so 1 on the bottom layer still
    // comes before 2 and 3.
    ASSERT_TRUE(session.assignObjects({id(1), id(2)}, top));
    ASSERT_TRUE(session.assignObjects({id(3)}, top));
    ASSERT_TRUE(session.assignObjects({id(1)}, bottom));
    std::vector<UUID> order;
    for (const auto& object : session.renderedObjects()) order.push_back(object.id);
    EXPECT_EQ(order, (std::vector{id(1), id(2), id(3)}));

    EXPECT_FALSE(session.deleteLayer(top, false));  // not empty
    // Objects 2 and 3 go with their layer, in one step that a single undo reverses.
    ASSERT_TRUE(session.deleteLayer(top, true));
    EXPECT_EQ(session.objects().size(), 1u);
    EXPECT_EQ(session.undoManager().undoActionName(), "Delete Layer");
    session.undo();
    EXPECT_EQ(session.objects().size(), 3u);
}

TEST(Layers, hideWhatIsSelected) {
    TestSession session({rectangle(1, {0, 0, 10, 10})});
    session.select({id(1)});
    ASSERT_TRUE(session.setLayerVisibility(session.activeLayerID(), false));
    // Hidden objects can't stay selected, but undo brings the selection back along with the layer.
    EXPECT_TRUE(session.selectedIDs().empty());
    EXPECT_FALSE(session.canDraw());
    session.setTool(EditorTool::pen);
    EXPECT_EQ(session.status(),
              "Active layer is hidden or locked · choose an editable layer to draw");
    session.undo();
    EXPECT_EQ(session.selectedIDs(), IDSet{id(1)});
}

TEST(Layers, refuseBlankAndLongNames) {
    TestSession session;
    const UUID layer = session.activeLayerID();
    EXPECT_FALSE(session.renameLayer(layer, " \n\t"));
    // One of these is blank once trimmed, the other too long.
    EXPECT_FALSE(session.renameLayer(layer, std::string(4097, 'x')));
    EXPECT_TRUE(session.renameLayer(layer, " Ink\n"));
    EXPECT_EQ(session.layer().name, "Ink");
    // The same name succeeds without a change. The one undo below therefore takes back the first
    // renaming and leaves nothing to undo.
    EXPECT_TRUE(session.renameLayer(layer, "Ink"));
    session.undo();
    EXPECT_FALSE(session.canUndo());  // a name that stays is no step
}

TEST(Guides, appearSelectedAndGoWithTheirArtboardsState) {
    TestSession session;
    session.setShowLayout(true);
    // Hidden first, to show that adding a guide makes them visible again.
    ASSERT_TRUE(session.setGuidesVisible(false));
    ASSERT_TRUE(session.addGuide(GuideOrientation::vertical, 12.25));
    EXPECT_TRUE(session.artboard().layout.guidesVisible);
    EXPECT_EQ(session.status(), "Vertical guide · 12.25 px · arrows nudge · Delete removes");
    // Beyond the limit for coordinates, so no guide is added.
    EXPECT_FALSE(session.addGuide(GuideOrientation::vertical, 2e12));
    // Locking the artboard drops the selected guide and prevents new ones.
    session.setArtboardLocked(session.activeArtboardID(), true);
    EXPECT_FALSE(session.selectedGuideID());
    EXPECT_FALSE(session.addGuide(GuideOrientation::vertical));
}

}  // namespace
}  // namespace zerafin::test
