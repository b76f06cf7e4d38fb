/*
 * Compares a list before and after an edit and returns the later one with its linked groups made
 * consistent, or throws ConcentricFailure if the edit cannot be reconciled. validateLinkedGroups
 * gathers the children under their parents, pairs each object with its earlier state in a Member,
 * and passes over groups whose linked properties did not change. LinkedGroup then derives one
 * outer box and one inner radius and refits the parent and children to them. Members point into
 * the two input lists, while the fitted objects are written to a separate copy.
 */
#include <algorithm>
#include <unordered_map>

#include "core/model/ConcentricCorners.h"
#include "core/model/ConcentricRules.h"
#include "core/model/ObjectChanges.h"

namespace zerafin {

namespace {

// One object of a linked group, as it is now and as it was.
struct Member {
    std::size_t position;
    const DrawingObject* after;
    const DrawingObject* before;        // null for a new object
    bool wasLinked;                     // to this group
    DrawingObject::Placement placed{};  // once it is known to be linkable
    // Stays empty for members that were not linked before, and then changedSize, changedRadius and
    // movement all report no change.
    std::optional<DrawingObject::Placement> wasPlaced{};

    // A new object counts as unchanged, as it has nothing to compare with. Comparing the pointers
    // first saves the field checks when both are the same object.
    bool changedLinkedProperty() const {
        return before && before != after &&
               !(before->geometry == after->geometry && before->transform == after->transform &&
                 before->padding == after->padding &&
                 before->appearance.opacity == after->appearance.opacity &&
                 before->artboardID == after->artboardID &&
                 before->concentricOuterID == after->concentricOuterID);
    }
    bool changedSize() const {
        return wasPlaced && wasPlaced->bounds.size() != placed.bounds.size();
    }
    bool changedRadius() const {
        return wasPlaced && wasPlaced->cornerRadius != placed.cornerRadius;
    }
    Point movement() const {
        return wasPlaced ? placed.bounds.origin() - wasPlaced->bounds.origin() : Point{};
    }
};

// Makes one group consistent after an edit. The steps refuse in the order in which they stand.
class LinkedGroup {
  public:
    LinkedGroup(Member parent, std::vector<Member> children)
        : parent(std::move(parent)), children(std::move(children)) {}

    void follow(const std::function<bool(const DrawingObject&)>& wasEditable,
                DrawingObjects& objects) {
        checkMembers(wasEditable);
        const Rect outer = newOuterBounds();
        // Comes after the new outer box is known, because the padding has to suit the size the
        // parent will have, not the one it had.
        const double padding = requireUniformParentPadding(*parent.after, outer);
        const double radius = newInnerRadius(padding);
        const Rect inner = parent.after->padding->contentBounds(outer);
        // The outer radius is the inner one plus the padding. An outer box of 100 by 80 with
        // padding 10 leaves 80 by 60 inside, and an inner radius of 10 asks for 20 outside. Both
        // must fit, and the message blames the room after a change of size or padding, otherwise
        // the radii.
        if (!concentric::fits(radius, inner) || !concentric::fits(radius + padding, outer))
            throw ConcentricFailure(parent.changedSize() || changedPadding()
                                        ? concentric::noRoom
                                        : concentric::radiiMustFit);
        checkOpacity();
        // A refit can still throw after other members were written. That leaves no half-fitted
        // group behind, as the list is a local copy of validateLinkedGroups that is lost with the
        // exception.
        refit(parent, outer, radius + padding, objects);
        for (const auto& child : children) refit(child, inner, radius, objects);
    }

  private:
    template <class Action>
    void forEachMember(Action action) {
        action(parent);
        for (auto& child : children) action(child);
    }

    // Runs three full passes, so that a locked member is reported before a rotated one wherever
    // they stand in the group. The last pass fills placed and wasPlaced, which the later steps
    // read, so it must come before them. New objects have no earlier state and skip the first two.
    void checkMembers(const std::function<bool(const DrawingObject&)>& wasEditable) {
        forEachMember([&](const Member& member) {
            if (member.before && !wasEditable(*member.before))
                throw ConcentricFailure(
                    "All linked objects must be visible and unlocked for this edit.");
        });
        forEachMember([&](const Member& member) {
            if (!member.wasLinked) return;
            // Only the linear part of the transform is compared, so a plain move passes. The
            // earlier object exists here, because wasLinked is false without one.
            const auto &now = member.after->transform, &then = member.before->transform;
            if (now.a != then.a || now.b != then.b || now.c != then.c || now.d != then.d)
                throw ConcentricFailure(
                    "Unlink objects before rotating, reflecting or scaling their placement.");
        });
        forEachMember([&](Member& member) {
            const auto placement = concentric::linkablePlacement(*member.after);
            if (!placement || member.after->artboardID != parent.after->artboardID)
                throw ConcentricFailure(concentric::differentRectangles);
            member.placed = *placement;
            if (member.wasLinked) member.wasPlaced = member.before->placedRectangle();
        });
    }

    // The group goes where those of its members went that were moved.
    Rect newOuterBounds() const {
        // A resized parent alone decides the box. Moves and sizes of the children are then
        // ignored, as they are refitted anyway.
        if (parent.changedSize()) return parent.placed.bounds;
        Point movement = parent.movement();
        for (const auto& child : children) {
            if (child.changedSize())
                throw ConcentricFailure(
                    "Child size follows the parent padding. Resize the parent or unlink objects.");
            // Members that stayed put have no say. If one child moved by (5, 0) and the parent and
            // another child did not, the group moves by (5, 0); a second child moved by (3, 0) is
            // refused.
            if (child.movement() == Point{} || child.movement() == movement) continue;
            if (movement != Point{})
                throw ConcentricFailure("Linked objects must move together by the same amount.");
            movement = child.movement();
        }
        // The parent's placement already contains its own movement, so only what is missing is
        // added: nothing if the parent moved along, all of it if only a child did.
        const Point rest = movement - parent.movement();
        return parent.placed.bounds.translated(rest.x, rest.y);
    }

    bool changedPadding() const {
        return parent.wasLinked && parent.before->padding != parent.after->padding;
    }

    double newInnerRadius(double padding) const {
        const auto linkedBefore =
            std::find_if(children.begin(), children.end(),
                         [](const Member& child) { return child.wasPlaced.has_value(); });
        // A new size or padding keeps the old inner radius and lets the outer one follow. With an
        // inner radius of 10, changing the padding from 10 to 15 makes the outer radius 25.
        if (linkedBefore != children.end() && (parent.changedSize() || changedPadding()))
            return linkedBefore->wasPlaced->cornerRadius;

        // Only newly linked children and those with a new radius count, and they must agree. If
        // one of two children goes from 10 to 6, the 6 wins, and the unchanged sibling is refitted
        // to it.
        std::optional<double> changed;
        for (const auto& child : children) {
            if (child.wasLinked && !child.changedRadius()) continue;
            if (changed && *changed != child.placed.cornerRadius)
                throw ConcentricFailure("Linked children must use the same corner radius.");
            changed = child.placed.cornerRadius;
        }
        // With no such child the parent's radius leads: 24 with padding 10 gives 14 inside. A
        // parent radius of 8 would give -2 and is refused.
        const double radius = changed.value_or(parent.placed.cornerRadius - padding);
        if (radius < 0) throw ConcentricFailure(concentric::radiiMustFit);
        return radius;
    }

    // Copies and pasted groups stay as they are: older ones may differ.
    void checkOpacity() {
        bool isSet = false, isCommon = true;
        forEachMember([&](const Member& member) {
            const double opacity = member.after->appearance.opacity;
            // Set when an existing object joins the group or changes its opacity. Only then must
            // all members agree, so changing one member from 1 to 0.5 is refused, while changing
            // them all together passes.
            isSet |= member.before &&
                     (!member.wasLinked || member.before->appearance.opacity != opacity);
            isCommon &= opacity == parent.after->appearance.opacity;
        });
        if (isSet && !isCommon)
            throw ConcentricFailure("Linked objects must use the same opacity.");
    }

    static void refit(const Member& member, const Rect& box, double radius,
                      DrawingObjects& objects) {
        DrawingObject fitted = concentric::covering(*member.after, box, radius);
        if (!fitted.isValid()) throw ConcentricFailure(concentric::invalidFit);
        // An object whose geometry already fits is not written, so its entry in the list stays
        // untouched.
        if (fitted.geometry != member.after->geometry)
            objects.edit(member.position) = std::move(fitted);
    }

    Member parent;
    std::vector<Member> children;
};

}  // namespace

DrawingObjects validateLinkedGroups(const DrawingObjects& before, const DrawingObjects& after,
                                    const std::function<bool(const DrawingObject&)>& wasEditable) {
    if (!ObjectChanges(before, after).touchLinkedGroups()) return after;

    const auto positions = positionsByID(after), oldPositions = positionsByID(before);
    // The table has one entry per ID, so fewer entries than objects means that an ID occurs twice.
    if (positions.size() != after.size())
        throw ConcentricFailure("Rectangle identities must be unique.");

    // A parent does not record that it is one. It was linked if some earlier object named it as
    // its outer rectangle.
    IDTable oldParents;
    for (const auto& object : before)
        if (object.concentricOuterID) oldParents.insert(*object.concentricOuterID);

    const auto member = [&](std::size_t position, auto wasLinked) {
        const DrawingObject& now = after[position];
        const auto found = oldPositions.find(now.id);
        const DrawingObject* then = found ? &before[*found] : nullptr;
        return Member{position, &now, then, then && wasLinked(*then)};
    };

    // The map has no dependable order. This list makes the groups, and thus the first failure
    // reported, follow the order of the objects.
    std::vector<UUID> parentIDs;  // in the order of their first child
    std::unordered_map<UUID, std::vector<Member>> children;
    for (std::size_t i = 0; i < after.size(); ++i) {
        if (!after[i].concentricOuterID) continue;
        const UUID parentID = *after[i].concentricOuterID;
        auto& group = children[parentID];
        if (group.empty()) parentIDs.push_back(parentID);
        group.push_back(
            member(i, [&](const auto& then) { return then.concentricOuterID == parentID; }));
    }

    DrawingObjects result = after;
    for (const auto& parentID : parentIDs) {
        const auto found = positions.find(parentID);
        if (!found) throw ConcentricFailure(concentric::missingParent);
        const Member parent =
            member(*found, [&](const auto& then) { return oldParents.contains(then.id); });
        auto& group = children[parentID];
        // Passes over a group that the edit left alone, even if it would not pass the checks, so
        // that it cannot block unrelated edits. Groups made only of new objects are passed over
        // too.
        if (!parent.changedLinkedProperty() &&
            std::none_of(group.begin(), group.end(),
                         [](const auto& m) { return m.changedLinkedProperty(); }))
            continue;
        // Links are one level deep: a parent may not be the child of another rectangle.
        if (parent.after->concentricOuterID) throw ConcentricFailure(concentric::missingParent);
        LinkedGroup(parent, std::move(group)).follow(wasEditable, result);
    }
    return result;
}

}  // namespace zerafin
