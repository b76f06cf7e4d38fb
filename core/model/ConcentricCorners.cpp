/*
 * Links rectangles to a padded parent and checks links that exist. `fitAndLinkRectangles` reshapes
 * the children to suit the parent, while `fitConcentricPair` takes a child that already fills it
 * and adapts the parent's radius. `resolveConcentricPairs` and `concentricLinksAreValid` read the
 * links back from a list, the first with an exception for a broken one and the second with a plain
 * answer. Boxes are compared in document coordinates, and a radius that is too large is refused,
 * not clamped.
 */
#include "core/model/ConcentricCorners.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "core/geometry/Coordinates.h"
#include "core/model/ConcentricRules.h"

namespace zerafin {

namespace concentric {

// Asks for more than `placedRectangle()`, with which `fitConcentricPair` is content: the bounds
// must pass `rectIsValid` too.
std::optional<DrawingObject::Placement> linkablePlacement(const DrawingObject& object) {
    const auto placement = object.placedRectangle();
    return placement && rectIsValid(placement->bounds, true) ? placement : std::nullopt;
}

// The size counts on its own, so a box that padding has used up fails even with a radius of 0.
bool fits(double cornerRadius, const Rect& box) {
    return box.width >= 1 && box.height >= 1 &&
           cornerRadius <= RoundedRectangleGeometry::maximumRadius(box);
}

DrawingObject covering(const DrawingObject& object, const Rect& box, double cornerRadius) {
    DrawingObject result = object;
    // The geometry is stored without the transform, so the shift is taken off first. With a `tx`
    // of 300, a box at x = 10 is stored at x = -290. Nothing but the shift is undone, so the
    // object must not be rotated or scaled.
    const Rect local = box.translated(-object.transform.tx, -object.transform.ty);
    result.geometry = DrawingGeometry(RectangleGeometry{local}).withCornerRadius(cornerRadius);
    return result;
}

}  // namespace concentric

double requireUniformParentPadding(const DrawingObject& parent, const Rect& placed) {
    // Without padding `inset` is empty as well, so the padding is asked for its validity only when
    // there is one. Callers build on that and use `parent.padding` unchecked after this call.
    const auto inset = parent.padding ? parent.padding->value(PaddingField::all) : std::nullopt;
    if (!inset || !parent.padding->isValid(placed))
        throw ConcentricFailure("Linked objects need uniform parent padding on all four sides.");
    return *inset;
}

std::vector<ResolvedConcentricCorners> resolveConcentricPairs(const DrawingObjects& objects) {
    std::vector<ResolvedConcentricCorners> pairs;
    std::unordered_map<UUID, const DrawingObject*> parents;  // filled by the first link
    for (const auto& child : objects) {
        if (!child.concentricOuterID) continue;
        // A list without links gets through without building the map. If an identity occurs twice,
        // the first object stands for it.
        if (parents.empty())
            for (const auto& object : objects) parents.emplace(object.id, &object);

        const auto found = parents.find(*child.concentricOuterID);
        // A parent can't have a parent itself, so links are one level deep. This also turns away
        // an object linked to itself.
        if (found == parents.end() || found->second->concentricOuterID)
            throw ConcentricFailure(concentric::missingParent);
        const DrawingObject& parent = *found->second;
        const auto outer = concentric::linkablePlacement(parent),
                   inner = concentric::linkablePlacement(child);
        if (parent.id == child.id || !outer || !inner || parent.artboardID != child.artboardID)
            throw ConcentricFailure(concentric::differentRectangles);

        const double padding = requireUniformParentPadding(parent, outer->bounds);
        // Compared without tolerance: an inner radius of 10 and a padding of 10 need an outer
        // radius of exactly 20.
        if (inner->bounds != parent.padding->contentBounds(outer->bounds) ||
            outer->cornerRadius != inner->cornerRadius + padding ||
            outer->cornerRadius > RoundedRectangleGeometry::maximumRadius(outer->bounds))
            throw ConcentricFailure(concentric::radiiMustFit);
        pairs.push_back({parent.id, child.id, outer->bounds, inner->bounds, padding,
                         outer->cornerRadius, inner->cornerRadius});
    }
    return pairs;
}

DrawingObjects fitAndLinkRectangles(const DrawingObject& parent, const DrawingObjects& children) {
    const auto placed = concentric::linkablePlacement(parent);
    if (children.empty() || !placed)
        throw ConcentricFailure("Select at least two independent axis-aligned rectangles.");
    if (parent.concentricOuterID ||
        std::any_of(children.begin(), children.end(),
                    [](const auto& child) { return child.concentricOuterID.has_value(); }))
        throw ConcentricFailure("Unlink the existing group before fitting these objects.");

    const double padding = requireUniformParentPadding(parent, placed->bounds);
    // A radius below the padding would leave the children a negative one. With a radius of 6 and a
    // padding of 10 the parent gets 10 and the children 10 - 10 = 0.
    const double radius = std::max(placed->cornerRadius, padding);
    if (radius > RoundedRectangleGeometry::maximumRadius(placed->bounds))
        throw ConcentricFailure("The parent radius and padding must fit without clamping.");

    DrawingObjects result{parent};
    result.edit(0).geometry = parent.geometry.withCornerRadius(radius);
    const Rect content = parent.padding->contentBounds(placed->bounds);
    // The children's former places, sizes and radii are given up, and they all end up on the same
    // content box.
    for (const auto& child : children) {
        if (!concentric::linkablePlacement(child) || child.id == parent.id ||
            child.artboardID != parent.artboardID)
            throw ConcentricFailure(concentric::differentRectangles);
        // This doesn't depend on the child, but it comes after the child's own test, so an
        // unsuitable child is reported before a lack of room.
        if (!concentric::fits(radius - padding, content))
            throw ConcentricFailure(concentric::noRoom);

        DrawingObject fitted = concentric::covering(child, content, radius - padding);
        fitted.appearance.opacity = parent.appearance.opacity;
        fitted.concentricOuterID = parent.id;
        result.push_back(std::move(fitted));
    }
    // A child can have padding of its own that its new box doesn't hold, which shows only after
    // fitting.
    if (!std::all_of(result.begin(), result.end(),
                     [](const auto& object) { return object.isValid(); }))
        throw ConcentricFailure(concentric::invalidFit);
    return result;
}

ConcentricPair fitConcentricPair(const DrawingObject& parent, const DrawingObject& child) {
    if (parent.id == child.id || parent.artboardID != child.artboardID)
        throw ConcentricFailure("Choose two different rectangles on the same artboard.");
    const auto outer = parent.placedRectangle(), inner = child.placedRectangle();
    if (!outer || !inner)
        throw ConcentricFailure(
            "Use axis-aligned rectangles without rotation, reflection, scale or shear. "
            "Unlink before transforming a group.");
    // Comes before `requireUniformParentPadding` to give a parent without any padding its own
    // message.
    if (!parent.padding)
        throw ConcentricFailure("Give the parent rectangle uniform padding on all four sides.");

    const double padding = requireUniformParentPadding(parent, outer->bounds);
    const Rect content = parent.padding->contentBounds(outer->bounds);
    if (content.width < 1 || content.height < 1 || inner->bounds != content)
        throw ConcentricFailure(
            "The child bounds must exactly match the parent rectangle's padded content box.");
    // The child's radius decides and the parent's former one is overwritten: a padding of 6 and a
    // radius of 4 make 10.
    const double radius = padding + inner->cornerRadius;
    if (*parent.geometry.maximumCornerRadius() < radius)
        throw ConcentricFailure(
            "The child radius plus padding must fit the parent without clamping.");

    ConcentricPair pair{parent, child};
    pair.parent.geometry = parent.geometry.withCornerRadius(radius);
    pair.child.concentricOuterID = parent.id;
    if (!pair.parent.isValid() || !pair.child.isValid())
        throw ConcentricFailure("The linked rectangles must retain valid geometry and padding.");
    return pair;
}

bool concentricLinksAreValid(const DrawingObjects& objects) {
    std::unordered_map<UUID, const DrawingObject*> byID;
    // Identities have to be unique even if nothing is linked.
    for (const auto& object : objects)
        if (!byID.emplace(object.id, &object).second) return false;

    // Parents and children of the pairs so far. An identity can enter once, so a second child of
    // the same parent fails here, though `resolveConcentricPairs` accepts it.
    std::unordered_set<UUID> linked;
    for (const auto& child : objects) {
        if (!child.concentricOuterID) continue;
        const auto parent = byID.find(*child.concentricOuterID);
        if (parent == byID.end() || parent->second->concentricOuterID ||
            !linked.insert(parent->first).second || !linked.insert(child.id).second)
            return false;
        try {
            // Fits the pair anew, whatever link it has. If the parent comes back with another
            // geometry, its stored radius wasn't the child's plus the padding.
            if (fitConcentricPair(*parent->second, child).parent.geometry !=
                parent->second->geometry)
                return false;
        } catch (const ConcentricFailure&) {
            return false;
        }
    }
    return true;
}

}  // namespace zerafin
