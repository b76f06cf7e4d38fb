#pragma once

#include <cmath>

#include "platform/path/Segment.h"

// What tests and benchmarks ask of a normalised path.
namespace zerafin {

inline double area(const Path& path) {
    double doubled = 0;
    const Point origin = path.boundingBox().origin();
    forEachSegment(path.elements(), true,
                   [&](const Segment& side) { doubled += side.doubledArea(origin); });
    return std::abs(doubled) / 2;
}

inline int nodeCount(const Path& path) {
    int count = 0;
    forEachSegment(path.elements(), true, [&](const Segment&) { count++; });
    return count;
}

}  // namespace zerafin
