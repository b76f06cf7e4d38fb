#pragma once

#include <cstdint>
#include <vector>

#include "platform/base/Geometry.h"

namespace zerafin {

// Finds rectangles by where they are, without looking at most of the others.
class BoxTree {
  public:
    BoxTree() = default;
    explicit BoxTree(std::vector<Rect> boxes);  // null ones are never found

    const Rect& box(std::size_t i) const { return boxes[i]; }

    // Calls visit(index) for the boxes that pass test(const Rect&). The test must also pass every
    // rectangle that surrounds such a box. It may become stricter on the way.
    template <class Test, class Visit>
    void visit(Test test, Visit visit) const {
        for (std::size_t i = 0; i < nodes.size();) {
            const Node& node = nodes[i];
            if (!test(node.box)) {
                i = node.next;
                continue;
            }
            for (auto k = node.first; k < node.last; ++k)
                if (test(boxes[order[k]])) visit(order[k]);
            ++i;
        }
    }

  private:
    // Parents stand before their children, and only the leaves hold boxes.
    struct Node {
        Rect box;
        std::uint32_t next = 0;             // the first node behind this one's children
        std::uint32_t first = 0, last = 0;  // in the order
    };
    void build(std::uint32_t first, std::uint32_t last);

    std::vector<Rect> boxes;
    std::vector<std::uint32_t> order;
    std::vector<Node> nodes;
};

}  // namespace zerafin
