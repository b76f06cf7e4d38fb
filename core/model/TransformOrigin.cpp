/*
 * Works with the nine origins of a box as fractions of its extent, and resizes a box so that the
 * point at such a fraction stays. fixedFraction goes the other way and finds the point from two
 * boxes.
 */
#include "core/model/TransformOrigin.h"

#include "core/geometry/Coordinates.h"

namespace zerafin {

namespace {

constexpr std::string_view originLabels[] = {"Top Left",    "Top",    "Top Right",
                                             "Left",        "Center", "Right",
                                             "Bottom Left", "Bottom", "Bottom Right"};

}  // namespace

std::string_view label(TransformOrigin origin) {
    return originLabels[static_cast<int>(origin)];
}

Point fraction(TransformOrigin origin) {
    // Bottom is 7: column 1 and row 2 give {0.5, 1}.
    const int index = static_cast<int>(origin);  // the cases run along the rows of a grid
    return {index % 3 * 0.5, index / 3 * 0.5};
}

Point position(TransformOrigin origin, const Rect& box) {
    const Point at = fraction(origin);
    return {box.minX() + box.extentX() * at.x, box.minY() + box.extentY() * at.y};
}

Rect resized(const Rect& box, Size size, Point at, bool toWhole) {
    // The top left corner moves by the point's share of the lost size, and outwards when the box
    // grows.
    Point offset{(box.extentX() - size.width) * at.x, (box.extentY() - size.height) * at.y};
    if (toWhole) offset = rounded(offset);
    return {box.minX() + offset.x, box.minY() + offset.y, size.width, size.height};
}

Point fixedFraction(const Rect& from, const Rect& to) {
    const auto fixed = [](double before, double after, double way) {
        // From 0 to 100 into 25 to 75, the edge moved by 25 and the size shrank by 50: 0.5. An
        // unchanged size has no such point and gives 0 instead of a division by zero.
        return before == after ? 0 : way / (before - after);
    };
    return {fixed(from.extentX(), to.extentX(), to.minX() - from.minX()),
            fixed(from.extentY(), to.extentY(), to.minY() - from.minY())};
}

}  // namespace zerafin
