#pragma once

#include <mutex>
#include <utility>
#include <vector>

#include "platform/path/Path.h"

namespace zerafin {

struct Path::Storage {
    explicit Storage(std::vector<PathElement> elements, bool isNormalized = false)
        : elements(std::move(elements)), isNormalized(isNormalized) {}

    const std::vector<PathElement> elements;
    bool isNormalized;  // the result of a region operation

    // Worked out when first asked for.
    mutable std::once_flag contoursFound;
    mutable std::vector<PathContour> contours;
};

}  // namespace zerafin
