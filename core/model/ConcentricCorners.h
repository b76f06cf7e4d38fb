#pragma once

#include <functional>
#include <stdexcept>
#include <vector>

#include "core/model/DrawingObject.h"

// Rectangles within rectangles whose corners share their centres. The children of a parent fill its
// box inside a uniform padding; its radius is theirs plus the padding, and all have one opacity.
namespace zerafin {

// `what()` is a sentence for the user.
class ConcentricFailure : public std::runtime_error {
    using std::runtime_error::runtime_error;
};

// A parent and one of its children, in document coordinates.
struct ResolvedConcentricCorners {
    UUID outerID, innerID;
    Rect outerBounds, innerBounds;
    double padding = 0;
    double outerRadius = 0, innerRadius = 0;

    bool operator==(const ResolvedConcentricCorners&) const = default;
};

// The inset that all four sides of the parent have in common. Throws ConcentricFailure.
double requireUniformParentPadding(const DrawingObject& parent, const Rect& placed);

// One for each child, in the order of the children. Throws ConcentricFailure for a link that
// doesn't hold.
std::vector<ResolvedConcentricCorners> resolveConcentricPairs(const DrawingObjects&);

// The parent and its new children as they must become, in this order. Throws ConcentricFailure.
DrawingObjects fitAndLinkRectangles(const DrawingObject& parent, const DrawingObjects& children);

struct ConcentricPair {
    DrawingObject parent, child;
};
// Links a child that already fills its parent; only the parent's radius follows. Throws
// ConcentricFailure.
ConcentricPair fitConcentricPair(const DrawingObject& parent, const DrawingObject& child);

// The rule of older documents and clipboards, which linked single pairs.
bool concentricLinksAreValid(const DrawingObjects&);

// The objects after an edit, with every linked group made consistent again: children follow their
// parent's box, padding and radius, and the parent follows its children. Throws ConcentricFailure
// for an edit that a group can't follow. The predicate tells whether an object could be edited
// before.
DrawingObjects validateLinkedGroups(const DrawingObjects& before, const DrawingObjects& after,
                                    const std::function<bool(const DrawingObject&)>& wasEditable);

}  // namespace zerafin
