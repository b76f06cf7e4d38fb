/*
 * Reduces path vertices to their positions, in the order given, so that tests can compare outlines
 * without ids.
 */
#pragma once

#include <span>
#include <vector>

#include "core/geometry/PathVertex.h"

namespace zerafin::test {

inline std::vector<Point> positions(std::span<const PathVertex> vertices) {
    std::vector<Point> points;
    for (const auto& vertex : vertices) points.push_back(vertex.position);
    return points;
}

}  // namespace zerafin::test
