#pragma once

#include <string_view>
#include <utility>

#include "platform/base/EnumText.h"
#include "platform/base/Geometry.h"

namespace zerafin {

// The point of a box that stays where it is while the box changes its size.
enum class TransformOrigin {
    topLeft,
    top,
    topRight,
    left,
    center,
    right,
    bottomLeft,
    bottom,
    bottomRight,
};

constexpr std::pair<TransformOrigin, std::string_view> transformOriginTexts[] = {
    {TransformOrigin::topLeft, "topLeft"},         {TransformOrigin::top, "top"},
    {TransformOrigin::topRight, "topRight"},       {TransformOrigin::left, "left"},
    {TransformOrigin::center, "center"},           {TransformOrigin::right, "right"},
    {TransformOrigin::bottomLeft, "bottomLeft"},   {TransformOrigin::bottom, "bottom"},
    {TransformOrigin::bottomRight, "bottomRight"},
};
constexpr const auto& enumTexts(TransformOrigin) {
    return transformOriginTexts;
}

std::string_view label(TransformOrigin);
Point fraction(TransformOrigin);  // (0, 0) at the top left, (1, 1) at the bottom right
Point position(TransformOrigin, const Rect& box);
// A box with another size and the point at a fraction of it in the same place, or within half a
// point of it when the offset is rounded.
Rect resized(const Rect& box, Size, Point fraction, bool rounded = false);
// The fraction of a box that has stayed in its place when it became another one.
Point fixedFraction(const Rect& from, const Rect& to);

enum class ObjectFlipAxis {
    horizontal,  // x is mirrored
    vertical,
};

}  // namespace zerafin
