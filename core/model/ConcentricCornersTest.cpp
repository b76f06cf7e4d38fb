/*
 * Checks that linked rectangles stay consistent through edits, that impossible edits are refused
 * with the right sentence, and that new links are made properly. The tests on groups change a copy
 * of the list from `linked()` and give both states to `validateLinkedGroups`, along with a
 * predicate for what could be edited. Results are read back through `resolveConcentricPairs`,
 * which throws if a group doesn't hold together. Refusals are compared by their full text, so
 * rewording a message means changing it here too.
 */
#include "core/model/ConcentricCorners.h"

#include <gtest/gtest.h>

#include <functional>
#include <set>

#include "core/model/TestObjects.h"

namespace zerafin {

namespace {

using namespace test;

// A padded parent with two children, and a rectangle on its own.
DrawingObjects linked() {
    // The numbers agree with each other: 100 by 80 less 10 on each side is 80 by 60, and the outer
    // radius of 20 is 10 + 10.
    DrawingObjects objects{rectangle(1, {0, 0, 100, 80}, 20), rectangle(2, {10, 10, 80, 60}, 10),
                           rectangle(3, {10, 10, 80, 60}, 10), rectangle(4, {200, 0, 10, 10})};
    objects.edit(0).padding = ObjectPadding::uniform(10);
    objects.edit(1).concentricOuterID = objects.edit(2).concentricOuterID = id(1);
    return objects;
}

// Gives back the sentence meant for the user. An exception of another type passes through and
// fails the test.
std::string failure(const std::function<void()>& work) {
    try {
        work();
    } catch (const ConcentricFailure& error) {
        return error.what();
    }
    return "";
}

// The predicate for a document in which nothing is locked or hidden.
bool everyone(const DrawingObject&) {
    return true;
}
// The predicate keeps its own copy of the set, since the parameter is gone by the time it is
// called.
auto only(std::set<UUID> ids) {
    return [ids](const DrawingObject& object) { return ids.contains(object.id); };
}

// Starts from a new `linked()` each time, so edits don't add up from case to case.
DrawingObjects edited(const std::function<void(DrawingObjects&)>& edit) {
    auto after = linked();
    edit(after);
    return after;
}

}  // namespace

TEST(LinkedGroups, followAnEditOfOneMember) {
    // Both children have the same box and radius, so one expectation serves for the two pairs.
    struct Expected {
        Rect outer;
        double outerRadius;
        Rect inner;
        double innerRadius;
    };
    // What gives way depends on the edit. A padding of 4 keeps the inner radius of 10 and makes
    // the outer one 10 + 4 = 14. An outer radius of 15 keeps the padding of 10 and makes the inner
    // one 5. Moving one child takes the parent and the other child along.
    const struct {
        const char* name;
        std::function<void(DrawingObjects&)> edit;
        Expected expected;
    } cases[] = {
        {"parent moved",
         [](auto& o) { o.edit(0) = o[0].translated(5, 7); },
         {{5, 7, 100, 80}, 20, {15, 17, 80, 60}, 10}},
        {"child moved",
         [](auto& o) { o.edit(2) = o[2].translated(5, 7); },
         {{5, 7, 100, 80}, 20, {15, 17, 80, 60}, 10}},
        {"parent resized",
         [](auto& o) {
             // The new geometry names no radius, yet the group is to keep 20 and 10. The children
             // get 60 - 20 = 40 by 50 - 20 = 30.
             o.edit(0).geometry = RectangleGeometry{{0, 0, 60, 50}};
         },
         {{0, 0, 60, 50}, 20, {10, 10, 40, 30}, 10}},
        {"padding changed",
         [](auto& o) { o.edit(0).padding = ObjectPadding::uniform(4); },
         {{0, 0, 100, 80}, 14, {4, 4, 92, 72}, 10}},
        {"child radius changed",
         [](auto& o) { o.edit(2).geometry = o[2].geometry.withCornerRadius(0); },
         {{0, 0, 100, 80}, 10, {10, 10, 80, 60}, 0}},
        {"parent radius changed",
         [](auto& o) { o.edit(0).geometry = o[0].geometry.withCornerRadius(15); },
         {{0, 0, 100, 80}, 15, {10, 10, 80, 60}, 5}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto result = validateLinkedGroups(linked(), edited(c.edit), everyone);
        const auto pairs = resolveConcentricPairs(result);
        // Stops here if a link was lost, as the loop would otherwise pass with too few pairs.
        ASSERT_EQ(pairs.size(), 2u);
        for (const auto& pair : pairs) {
            EXPECT_EQ(pair.outerBounds, c.expected.outer);
            EXPECT_EQ(pair.outerRadius, c.expected.outerRadius);
            EXPECT_EQ(pair.innerBounds, c.expected.inner);
            EXPECT_EQ(pair.innerRadius, c.expected.innerRadius);
        }
        EXPECT_TRUE(result.sharesRecord(3, result, 3));
    }
}

TEST(LinkedGroups, refuseWhatTheyCantFollow) {
    // The edits start from a sound group, and each breaks one rule. A shift of 0.5 is enough to be
    // refused as a placement, although nothing is rotated or scaled.
    const struct {
        const char* reason;
        std::function<void(DrawingObjects&)> edit;
    } cases[] = {
        {"Rectangle identities must be unique.", [](auto& o) { o.edit(3).id = id(1); }},
        {"A linked group cannot reference a missing parent.",
         [](auto& o) { o = o.filtered([](const auto& object) { return object.id != id(1); }); }},
        {"Unlink objects before rotating, reflecting or scaling their placement.",
         [](auto& o) { o.edit(0).transform = o[0].transform.rotated(90, {}); }},
        {"Use different axis-aligned rectangles on the same artboard without rotation, reflection, "
         "scale or shear.",
         [](auto& o) { o.edit(1).artboardID = id(70); }},
        {"Use different axis-aligned rectangles on the same artboard without rotation, reflection, "
         "scale or shear.",
         [](auto& o) { o.edit(0).transform.tx = 0.5; }},
        {"Child size follows the parent padding. Resize the parent or unlink objects.",
         [](auto& o) {
             // Narrows one child from 80 to 70. A child can move its group but not resize it.
             o.edit(1).geometry = RectangleGeometry{{10, 10, 70, 60}};
         }},
        {"Linked objects must move together by the same amount.",
         [](auto& o) { o.edit(0) = o[0].translated(1, 0), o.edit(1) = o[1].translated(2, 0); }},
        {"Linked objects need uniform parent padding on all four sides.",
         [](auto& o) { o.edit(0).padding->top = 9; }},
        {"Linked children must use the same corner radius.",
         [](auto& o) {
             // The two children ask for different radii, so there is no single one for the parent
             // to follow.
             o.edit(1).geometry = o[1].geometry.withCornerRadius(3);
             o.edit(2).geometry = o[2].geometry.withCornerRadius(4);
         }},
        {"The parent radius must be at least its padding and all radii must fit without clamping.",
         [](auto& o) { o.edit(0).geometry = o[0].geometry.withCornerRadius(9); }},
        {"Resize rejected: preserve enough room for the child radius and padding without clamping.",
         [](auto& o) {
             // A height of 39 leaves 39 - 20 = 19 for the children, less than the 20 that two
             // corners with a radius of 10 take up.
             o.edit(0).geometry = RectangleGeometry{{0, 0, 100, 39}};
         }},
        {"Linked objects must use the same opacity.",
         [](auto& o) { o.edit(1).appearance.opacity = 0.5; }},
        {"The fitted child must retain valid geometry and padding.",
         [](auto& o) {
             // The child's own padding takes 50 of its height, which 60 can hold. The smaller
             // parent cuts the child down to 40 by 40, and the padding no longer fits.
             o.edit(1).padding = ObjectPadding::uniform(25);
             o.edit(0).geometry = RectangleGeometry{{0, 0, 60, 60}};
         }},
    };
    for (const auto& c : cases)
        EXPECT_EQ(failure([&] { validateLinkedGroups(linked(), edited(c.edit), everyone); }),
                  c.reason);

    // Only the parent is moved, but object 3 would have to follow and isn't among the editable
    // ones, so the whole edit is refused.
    const auto moveParent = edited([](auto& o) { o.edit(0) = o[0].translated(1, 0); });
    EXPECT_EQ(failure([&] {
                  validateLinkedGroups(linked(), moveParent, only({id(1), id(2)}));
              }),
              "All linked objects must be visible and unlocked for this edit.");
}

TEST(LinkedGroups, leaveTheRestAlone) {
    // A locked group doesn't stand in the way of other edits, nor does an older one with two
    // opacities.
    auto before = linked();
    // This group breaks the rule of one opacity before the edit already. As the edit doesn't touch
    // it, it is neither refused nor corrected.
    before.edit(2).appearance.opacity = 0.5;
    auto after = before;
    after.edit(3) = after[3].translated(1, 1);
    EXPECT_EQ(validateLinkedGroups(before, after, only({id(4)})), after);

    // Deleting one child passes even though nothing counts as editable, and the parent stays
    // linked with the other one.
    after = before.filtered([](const auto& object) { return object.id != id(2); });
    EXPECT_EQ(validateLinkedGroups(before, after, only({})), after);
    // Without links in the new list it comes back as it is, though the earlier list had some.
    const DrawingObjects plain{rectangle(1, {0, 0, 1, 1})};
    EXPECT_TRUE(validateLinkedGroups(before, plain, only({})).sharesStorage(plain));
}

TEST(ConcentricCorners, fitAndLink) {
    // The radius of 6 is below the padding of 10 on purpose: it has to be raised to 10, which
    // leaves 0 for the child.
    DrawingObject parent = rectangle(1, {0, 0, 100, 80}, 6);
    parent.padding = ObjectPadding::uniform(10);
    parent.appearance.opacity = 0.5;
    DrawingObject child = rectangle(2, {0, 0, 5, 5});
    // The shift stays in the transform, so the fitted geometry must make up for it to land at (10,
    // 10).
    child.transform = {1, 0, 0, 1, 300, 0};

    const auto fitted = fitAndLinkRectangles(parent, {child});
    ASSERT_EQ(fitted.size(), 2u);
    EXPECT_EQ(fitted[0].geometry.cornerRadius(), 10);
    EXPECT_EQ(fitted[1].placedRectangle(), (DrawingObject::Placement{{10, 10, 80, 60}, 0}));
    EXPECT_EQ(fitted[1].appearance.opacity, 0.5);
    // Getting a pair at all means that box, padding and radii agree, as a broken link would throw.
    EXPECT_EQ(resolveConcentricPairs(fitted).size(), 1u);
    // What was linked now passes as an edit of both.
    EXPECT_EQ(validateLinkedGroups({parent, child}, fitted, everyone), fitted);

    // Changes a copy, so `parent` and `child` stay usable for the other cases.
    const auto with = [](DrawingObject object, auto change) {
        change(object);
        return object;
    };
    // The parent given as its own child fails for having the same identity. A padding of 40 leaves
    // 100 - 80 = 20 by 80 - 80 = 0, which is no room. A child's padding of 31 needs 62 in height
    // where the content box has 60.
    const struct {
        const char* reason;
        DrawingObject parent;
        DrawingObjects children;
    } cases[] = {
        {"Select at least two independent axis-aligned rectangles.", parent, {}},
        {"Unlink the existing group before fitting these objects.",
         parent,
         {with(child, [](auto& o) { o.concentricOuterID = id(9); })}},
        {"Linked objects need uniform parent padding on all four sides.",
         with(parent, [](auto& o) { o.padding.reset(); }),
         {child}},
        {"Use different axis-aligned rectangles on the same artboard without rotation, reflection, "
         "scale or shear.",
         parent,
         {parent}},
        {"Resize rejected: preserve enough room for the child radius and padding without clamping.",
         with(parent, [](auto& o) { o.padding = ObjectPadding::uniform(40); }),
         {child}},
        {"The fitted child must retain valid geometry and padding.",
         parent,
         {with(child, [](auto& o) { o.padding = ObjectPadding::uniform(31); })}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(failure([&] { fitAndLinkRectangles(c.parent, c.children); }), c.reason);
}

TEST(ConcentricCorners, linkAPairThatFits) {
    // The padding of 6 leaves a box of 8 by 8 at (6, 6), just where the child lies. Its radius of
    // 4 and the parent's new one of 6 + 4 = 10 are half of their sides, so both are as round as
    // they can be.
    DrawingObject parent = rectangle(1, {0, 0, 20, 20});
    parent.padding = ObjectPadding::uniform(6);
    const DrawingObject child = rectangle(2, {6, 6, 8, 8}, 4);
    const auto pair = fitConcentricPair(parent, child);
    EXPECT_EQ(pair.parent.geometry.cornerRadius(), 10);
    EXPECT_EQ(pair.child.concentricOuterID, id(1));
    EXPECT_TRUE(concentricLinksAreValid({pair.parent, pair.child}));

    // The child's link is there, but the parent still has square corners where a radius of 10 is
    // needed.
    EXPECT_FALSE(concentricLinksAreValid({parent, pair.child}));  // without the parent's radius
    DrawingObject second = pair.child;
    // Has the same box and radius as the first child, so it is refused just for being the second
    // one.
    second.id = id(3);
    EXPECT_FALSE(concentricLinksAreValid({pair.parent, pair.child, second}));

    // A width of 7 misses the content box by 1, and this function doesn't resize the child. The
    // last case swaps the roles, so the outer object is the one without padding.
    const struct {
        const char* reason;
        DrawingObject parent, child;
    } cases[] = {
        {"Choose two different rectangles on the same artboard.", parent, parent},
        {"The child bounds must exactly match the parent rectangle's padded content box.", parent,
         rectangle(2, {6, 6, 7, 8})},
        {"Give the parent rectangle uniform padding on all four sides.", child, parent},
    };
    for (const auto& c : cases)
        EXPECT_EQ(failure([&] { fitConcentricPair(c.parent, c.child); }), c.reason);
}

}  // namespace zerafin
