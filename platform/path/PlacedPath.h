#pragma once

#include <span>

#include "platform/path/Path.h"

namespace zerafin {

// A path moved to its place without a copy of it.
struct PlacedPath {
    Path path;
    Point place{};

    AffineTransform translation() const { return AffineTransform::translation(place.x, place.y); }
    // Exact; null when the path can't be transformed.
    Rect boundingBox(const AffineTransform& = {}) const;
};

// All as one path.
Path joined(std::span<const PlacedPath>);
// The area of normalised paths that all run the same way. Costs little where they lie apart. Throws
// PathTooComplex.
Path united(std::span<const PlacedPath>);

}  // namespace zerafin
