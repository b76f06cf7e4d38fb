/*
 * Puts questions about linked groups and padding to one small scene and compares the answers, down
 * to the exact sentences for the user. A Session is made from the numbers of the selected objects
 * and may be altered before it is asked. Numbers start at 1 but list positions at 0, so edit(2)
 * changes object 3. The context and pairs are built anew for each question, so late changes count.
 */
#include "core/model/LinkedSelection.h"

#include <gmock/gmock.h>

#include "core/model/PaddingSelection.h"
#include "core/model/TestObjects.h"

namespace zerafin {

namespace {

using namespace test;
using testing::ElementsAre;

// A parent (1) with two children (2, 3), a rectangle that would fit into the free parent (4, 5), an
// ellipse (6) and a locked rectangle (7).
struct Session {
    // The sizes fit exactly. Parent 1 is 100 by 80 with padding 10, which leaves 80 by 60 at (10,
    // 10) for its children, and its radius of 20 less 10 gives their 10. Rectangle 5 likewise
    // fills the 30 by 30 that the padding of 4 leaves free.
    DrawingObjects objects{
        rectangle(1, {0, 0, 100, 80}, 20),  rectangle(2, {10, 10, 80, 60}, 10),
        rectangle(3, {10, 10, 80, 60}, 10), rectangle(4, {200, 0, 50, 50}),
        rectangle(5, {210, 10, 30, 30}),    object(6, EllipseGeometry{{0, 0, 5, 5}}),
        rectangle(7, {0, 200, 50, 50})};
    IDSet selection;
    bool isInteracting = false, isPointEditing = false;

    Session(std::initializer_list<int> selected) {
        // The number need not belong to an object in the scene; one case below selects 99.
        for (const int number : selected) selection.insert(id(number));
        objects.edit(0).padding = objects.edit(3).padding = ObjectPadding::uniform(10);
        objects.edit(1).concentricOuterID = objects.edit(2).concentricOuterID = id(1);
        objects.edit(6).isLocked = true;
    }

    // The context refers to this session's objects and selection, so the session must outlive it.
    EditingContext context() const {
        return {objects,
                selection,
                {},
                isInteracting,
                isPointEditing,
                [](const DrawingObject& object) { return !object.isLocked; }};
    }
    template <class Ask>
    auto ask(Ask question) const {
        // LinkedSelection keeps only a reference and a span, so the context and pairs live in
        // variables beside it.
        const auto now = context();
        const auto pairs = resolveConcentricPairs(objects);
        return (LinkedSelection(now, pairs).*question)();
    }
};

}  // namespace

TEST(LinkedSelection, reachesTheWholeGroup) {
    EXPECT_THAT(Session({3}).ask(&LinkedSelection::selectedLinkedObjectIDs),
                ElementsAre(id(1), id(2), id(3)));
    // Padding alone does not make a group: object 4 has some, but no child names it.
    EXPECT_THAT(Session({4}).ask(&LinkedSelection::selectedLinkedObjectIDs), ElementsAre());
    // The answer is the first pair of the group, 1-2, although 2 is not selected.
    EXPECT_EQ(Session({1, 3}).ask(&LinkedSelection::selectedConcentricPair)->innerID, id(2));
    // Object 4 lies outside the group of 1, so no single group holds the selection.
    EXPECT_FALSE(Session({1, 4}).ask(&LinkedSelection::selectedConcentricPair));
    EXPECT_FALSE(Session({}).ask(&LinkedSelection::selectedConcentricPair));
}

TEST(LinkedSelection, saysWhatIsInTheWay) {
    using Question = std::optional<std::string> (LinkedSelection::*)() const;
    const Question edit = &LinkedSelection::linkedObjectEditUnavailableReason;
    const Question geometry = &LinkedSelection::concentricGeometryUnavailableReason;
    const Question fit = &LinkedSelection::fitAndLinkObjectsUnavailableReason;
    const Question unlink = &LinkedSelection::unlinkObjectsUnavailableReason;
    const Question pairEdit = &LinkedSelection::concentricPairEditUnavailableReason;

    Session locked{1}, busy{1}, grouped{4, 5};
    // Locks object 3, a sibling that is not selected, to show that the whole group is checked.
    locked.objects.edit(2).isLocked = true;
    busy.isPointEditing = true;
    grouped.objects.edit(4).groupPath = {id(50)};

    // The cases for fitting follow the order of the checks. The locked 7 fails as a candidate, the
    // linked 1 in the check for existing groups, and the ellipse 6 gets as far as the trial, whose
    // own message comes back.
    const struct {
        Session session;
        Question question;
        std::optional<std::string> reason;
    } cases[] = {
        {{3}, edit, {}},
        {locked, edit, "All linked objects must be visible and unlocked."},
        {{3},
         geometry,
         "Child size follows the parent padding. Resize the parent or unlink objects."},
        {{1, 2, 3}, geometry, {}},
        {{4, 5}, fit, {}},
        {{4}, fit, "Select at least two editable rectangles on the active artboard."},
        {{4, 7}, fit, "Select at least two editable rectangles on the active artboard."},
        {grouped, fit, "Ungroup the artwork before fitting and linking rectangles."},
        {{1, 4}, fit, "Unlink the existing group before fitting these objects."},
        {{4, 6},
         fit,
         "Use different axis-aligned rectangles on the same artboard without rotation, reflection, "
         "scale or shear."},
        {{}, unlink, "Select a linked object to unlink its group."},
        {{2}, unlink, {}},
        {busy, unlink, "Finish the current edit first."},
        {{4}, pairEdit, "Select one linked group or any of its members."},
        {locked, pairEdit, "All linked objects must be visible and unlocked."},
    };
    for (const auto& c : cases) EXPECT_EQ(c.session.ask(c.question), c.reason);
}

TEST(LinkedSelection, linksTwoChosenRectangles) {
    const auto reason = [](const Session& session, int outer, int inner) {
        // Kept in a variable because LinkedSelection refers to it. No pairs are passed, as the
        // objects asked about here are not linked.
        const auto context = session.context();
        return LinkedSelection(context, {}).concentricLinkUnavailableReason(id(outer), id(inner));
    };
    EXPECT_EQ(reason({4, 5}, 4, 5), std::nullopt);
    // The roles matter: 4 has padding and can be the parent, 5 has none.
    EXPECT_EQ(reason({4, 5}, 5, 4), "Give the parent rectangle uniform padding on all four sides.");
    // The three refusals are an extra selected object, the same rectangle in both roles, and a
    // locked rectangle.
    for (const auto& [session, outer, inner] :
         {std::tuple(Session{4, 5, 6}, 4, 5), {Session{4}, 4, 4}, {Session{4, 7}, 4, 7}})
        EXPECT_EQ(reason(session, outer, inner),
                  "Select two editable rectangles on the active artboard and choose their roles.");
}

TEST(PaddingSelection, showsWhatTheBoxesHaveInCommon) {
    Session dragging{4}, pointEditing{4};
    dragging.isInteracting = pointEditing.isPointEditing = true;
    // A common value needs agreement: 4 has 10 and 5 has no padding, which counts as 0, so
    // together they show nothing. A linked child is reported before an ellipse, as 2 with 6 shows.
    // During a gesture the value 10 stays visible although editing is refused, while point editing
    // hides it.
    const struct {
        Session session;
        std::optional<std::string_view> reason;
        std::optional<double> top;
    } cases[] = {
        {{4}, {}, 10},
        {{4, 5}, {}, {}},
        {{5}, {}, 0},
        {{}, "Select rectangle layout boxes to edit padding.", {}},
        {{4, 99}, "Select rectangle layout boxes to edit padding.", {}},
        {{2, 6}, "Select the parent to edit linked object padding, or unlink objects.", {}},
        {{4, 6}, "Padding is available for rectangles and rounded rectangles.", {}},
        {{7}, "Use visible, unlocked boxes on the active artboard.", {}},
        {pointEditing, "Exit point editing to edit rectangle padding.", {}},
        {dragging, "Finish the current gesture before editing padding.", 10},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(paddingUnavailableReason(c.session.context()), c.reason);
        EXPECT_EQ(commonPaddingValue(c.session.context(), PaddingField::top), c.top);
    }
}

}  // namespace zerafin
