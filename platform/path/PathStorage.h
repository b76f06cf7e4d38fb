#pragma once

#include <atomic>
#include <utility>
#include <vector>

#include "platform/path/Path.h"

namespace zerafin {

struct Path::Storage {
    explicit Storage(std::vector<PathElement> elements, bool isNormalized = false)
        : elements(std::move(elements)), isNormalized(isNormalized) {}
    ~Storage() { delete contours.load(); }

    const std::vector<PathElement> elements;
    bool isNormalized;  // the result of a region operation

    // Worked out when first asked for. Threads that ask at once may all do so; the first counts.
    mutable std::atomic<const std::vector<PathContour>*> contours = nullptr;
};

}  // namespace zerafin
