// Corner radii, alone and of linked rectangles.

#include <gmock/gmock.h>

#include <cmath>

#include "core/session/TestSession.h"

namespace zerafin::test {

namespace {

using testing::ElementsAre;

// Geometry without a corner radius shows up as -1, so that positions in the list still match those
// of the objects.
std::vector<double> radii(const DocumentSession& session) {
    std::vector<double> all;
    for (const auto& object : session.objects())
        all.push_back(object.geometry.cornerRadius().value_or(-1));
    return all;
}

// A padded parent (1) and two rectangles (2, 3) that it can hold, all selected.
std::vector<DrawingObject> paddedFamily() {
    // The children have sizes and places that don't suit the padding, so that fitting them has
    // something to change.
    std::vector<DrawingObject> objects{rectangle(1, {0, 0, 200, 100}),
                                       rectangle(2, {300, 0, 10, 10}), rectangle(3, {5, 5, 5, 5})};
    objects[0].padding = ObjectPadding::uniform(10);
    return objects;
}

}  // namespace

TEST(CornerRadius, isSetAsFarAsItFits) {
    // The largest radii are 20 and 50, half of the shorter sides. The ellipse has none.
    const std::vector<DrawingObject> shapes{rectangle(1, {0, 0, 100, 40}, 8),
                                            rectangle(2, {0, 50, 100, 100}, 8),
                                            object(3, EllipseGeometry{{0, 0, 9, 9}})};
    TestSession session(shapes);
    session.select({id(1), id(2)});
    EXPECT_EQ(session.commonCornerRadius(), 8);
    // One that isn't whole, one below 0, one that is no number and one that is too large.
    for (const double refused : {2.5, -1.0, std::nan(""), 2e12})
        EXPECT_FALSE(session.setCornerRadius(refused));
    EXPECT_TRUE(session.setCornerRadius(30));
    // The first rectangle stops at its limit of 20, so the two no longer have a radius in common.
    EXPECT_THAT(radii(session), ElementsAre(20, 30, -1));
    EXPECT_EQ(session.undoManager().undoActionName(), "Set Corner Radius");
    EXPECT_EQ(session.commonCornerRadius(), std::nullopt);
    EXPECT_TRUE(session.setCornerRadius(0));
    // Without a radius, a rounded rectangle turns back into a plain one.
    EXPECT_TRUE(session.objects()[1].geometry.is<RectangleGeometry>());

    // This brings in the ellipse, and one object without corners is enough to refuse.
    session.selectAll();
    EXPECT_FALSE(session.setCornerRadius(1));
    session.select({});
    EXPECT_FALSE(session.canEditCornerRadius());
}

TEST(CornerRadius, hasAHandleWhereThereIsRoom) {
    TestSession session({rectangle(1, {0, 0, 200, 100}, 10)});
    session.setTool(EditorTool::selection);
    session.select({id(1)});
    EXPECT_EQ(session.cornerRadiusHandlePosition(), (Point{178, 22}));
    // The height of 100 now takes 50 view points, less than the 60 a handle needs.
    session.setZoom(0.5, {});
    EXPECT_FALSE(session.cornerRadiusHandlePosition());
    // At twice the size the inset shrinks to 6 in the document: 200 - 10 - 6 = 184 and 10 + 6 =
    // 16.
    session.setZoom(2, {});
    EXPECT_EQ(session.cornerRadiusHandlePosition(), (Point{184, 16}));
    session.setTool(EditorTool::rectangle);
    EXPECT_FALSE(session.cornerRadiusHandlePosition());
}

// In a rectangle that is four times as wide as it was made, the handle moves by (-4, 1) for each
// point of the radius.
TEST(CornerRadius, followsThePointerInStretchedArtwork) {
    auto wide = rectangle(1, {0, 0, 100, 100}, 10);
    wide.transform.a = 4;
    // The change in radius is the dot product of the way with (-4, 1), divided by 17, the square
    // of its length. (-40, 10) gives 170 / 17 = 10, (0, 17) gives 1 and (17, 0) gives -68 / 17 =
    // -4, each added to the 10 it starts from.
    const struct {
        Point way;
        double radius;
    } cases[] = {{{-40, 10}, 20}, {{0, 17}, 11}, {{17, 0}, 6}};
    for (const auto& c : cases) {
        // A fresh session for each case, so that no drag starts from the radius another one left.
        TestSession session({wide});
        session.setTool(EditorTool::selection);
        session.select({id(1)});
        const Point handle = session.cornerRadiusHandlePosition().value();
        // Gestures are given in view points, the expected ways in document points.
        session.beginGesture(session.viewPoint(handle), {});
        session.endGesture(session.viewPoint(handle + c.way), {});
        EXPECT_EQ(session.commonCornerRadius(), c.radius);
    }
}

TEST(LinkedRectangles, keepTheirCornersConcentric) {
    TestSession session(paddedFamily());
    session.selectAll();
    ASSERT_TRUE(session.fitAndLinkObjects());
    // The parent's radius is the child's plus the padding: 0 + 10. Both children now fill the
    // parent up to its padding.
    EXPECT_THAT(radii(session), ElementsAre(10, 0, 0));
    for (const int child : {1, 2})
        EXPECT_EQ(session.objects()[child].geometry.bounds(), (Rect{10, 10, 180, 80}));

    ASSERT_TRUE(session.setConcentricInnerRadius(12));
    // 12 + 10 = 22, and the child that isn't named by the selected pair follows too.
    EXPECT_THAT(radii(session), ElementsAre(22, 12, 12));
    ASSERT_TRUE(session.setConcentricPadding(5));
    // A new padding keeps the inner radius and moves the outer one, 12 + 5 = 17.
    EXPECT_THAT(radii(session), ElementsAre(17, 12, 12));
    EXPECT_EQ(session.objects()[2].geometry.bounds(), (Rect{5, 5, 190, 90}));
    ASSERT_TRUE(session.setCornerRadius(20));  // the parent's: its children are selected, too
    // Setting the parent's radius works inwards, 20 - 5 = 15. Had the children been set to 20 as
    // well, the corners would not be concentric.
    EXPECT_THAT(radii(session), ElementsAre(20, 15, 15));

    const auto linked = session.objects();
    // The parent is 200 by 100 and its children 190 by 90, so the radii end at 50 and 45. A
    // padding of 51 on both sides needs 102 of the 100 there are.
    const struct {
        std::string status;
        std::function<bool()> edit;
    } refusals[] = {
        {"The linked radius must fit without clamping.",
         [&] { return session.setCornerRadius(51); }},
        {"The inner radius must fit without clamping.",
         [&] { return session.setConcentricInnerRadius(46); }},
        {"The inner radius must fit without clamping.",
         [&] { return session.setConcentricInnerRadius(2.5); }},
        {"Use whole nonnegative padding that leaves room for the inner rectangle and radius.",
         [&] { return session.setConcentricPadding(51); }},
    };
    for (const auto& refusal : refusals) {
        EXPECT_FALSE(refusal.edit());
        EXPECT_EQ(session.status(), refusal.status);
    }
    // A refused edit must leave nothing behind, neither in the parent nor in the children.
    EXPECT_EQ(session.objects(), linked);

    // One child is enough to name the group. Unlinking leaves the shapes as they are, and one undo
    // brings the links back.
    session.select({id(3)});
    ASSERT_TRUE(session.unlinkObjects());  // the whole group
    EXPECT_TRUE(session.concentricPairs().empty());
    EXPECT_THAT(radii(session), ElementsAre(20, 15, 15));
    EXPECT_FALSE(session.unlinkObjects());
    EXPECT_EQ(session.status(), "Select a linked object to unlink its group.");
    session.undo();
    EXPECT_EQ(session.objects(), linked);
}

TEST(LinkedRectangles, canBeLinkedWhereTheyAre) {
    auto objects = paddedFamily();
    // This child already lies where the padding puts it, so linking only has to raise the parent's
    // radius to 7 + 10. The third rectangle takes no part.
    objects[1] = rectangle(2, {10, 10, 180, 80}, 7);
    TestSession session(objects);
    session.select({id(1), id(2)});
    // The order of the IDs matters: as a parent, rectangle 2 lacks the padding.
    EXPECT_FALSE(session.linkConcentricCorners(id(2), id(1)));
    EXPECT_EQ(session.status(), "Give the parent rectangle uniform padding on all four sides.");
    ASSERT_TRUE(session.linkConcentricCorners(id(1), id(2)));
    EXPECT_THAT(radii(session), ElementsAre(17, 7, 0));
    EXPECT_EQ(session.selectedConcentricPair()->innerID, id(2));
}

}  // namespace zerafin::test
