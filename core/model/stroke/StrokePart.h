#pragma once

#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "platform/path/PlacedPath.h"

namespace zerafin {

// What a stroke covers, or one part of that.
struct StrokePart {
    StrokePart(std::vector<PlacedPath> area, FillRule rule) : area(std::move(area)), rule(rule) {}
    StrokePart(const Path& area, FillRule rule) : area{{area}}, rule(rule) {}

    std::vector<PlacedPath> area;  // as if they were one path
    FillRule rule;
    std::optional<Path> clip;  // under the even-odd rule; shows only what lies within

    Rect boundingBox(const AffineTransform& place) const;
    bool contains(Point) const;
};
Rect boundingBox(std::span<const StrokePart>, const AffineTransform& place = {});  // of all

Rect placedBox(const Path&, const AffineTransform& place);  // exact

}  // namespace zerafin
