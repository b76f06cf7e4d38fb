/*
 * Decides whether the numbers of a guide, a grid and the layout that holds them are acceptable,
 * and turns a guide's position into the text shown for it.
 */
#include "core/model/ArtboardLayout.h"

#include <algorithm>

#include "core/geometry/Coordinates.h"
#include "platform/base/NumberText.h"

namespace zerafin {

bool LayoutGuide::isValid() const {
    return isWithinLimit(position);
}

std::string LayoutGuide::positionText() const {
    return shortNumberText(position + 0.0);  // no negative zero
}

bool LayoutGrid::isValid() const {
    for (const double spacing : {spacingX, spacingY})
        if (!isWhole(spacing) || spacing < 1 || !isWithinLimit(spacing)) return false;
    const Point origin{originX, originY};
    return isWhole(origin) && isWithinLimit(origin);
}

bool ArtboardLayout::isValid() const {
    // A layout without guides passes this part, and their number is not looked at.
    return grid.isValid() && std::all_of(guides.begin(), guides.end(),
                                         [](const LayoutGuide& guide) { return guide.isValid(); });
}

}  // namespace zerafin
