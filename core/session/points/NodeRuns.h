#pragma once

#include <cstddef>
#include <vector>

#include "core/geometry/CurveNode.h"

namespace zerafin {

// Neighbouring nodes, by the positions of the first and the last.
struct NodeRun {
    std::size_t first, last;
};

// The longest runs of nodes that the test accepts.
template <class Test>
std::vector<NodeRun> nodeRuns(const std::vector<CurveNode>& nodes, Test accepts) {
    std::vector<NodeRun> runs;
    for (std::size_t i = 0; i < nodes.size(); ++i) {
        if (!accepts(nodes[i])) continue;
        if (!runs.empty() && runs.back().last + 1 == i)
            runs.back().last = i;
        else
            runs.push_back({i, i});
    }
    return runs;
}

}  // namespace zerafin
