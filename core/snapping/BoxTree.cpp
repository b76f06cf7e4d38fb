/*
 * Builds a tree of rectangles as a flat list of nodes. build() adds a node, then splits its boxes
 * at the median centre along the longer side until at most eight are left. The node's `next` is
 * set after its children exist, which lets visit() skip them all without a stack.
 */
#include "core/snapping/BoxTree.h"

#include <algorithm>
#include <utility>

namespace zerafin {

namespace {

constexpr std::uint32_t maximumInLeaf = 8;

}  // namespace

BoxTree::BoxTree(std::vector<Rect> given) : boxes(std::move(given)) {
    for (std::uint32_t i = 0; i < boxes.size(); ++i)
        if (!boxes[i].isNull()) order.push_back(i);
    if (!order.empty()) build(0, static_cast<std::uint32_t>(order.size()));
}

void BoxTree::build(std::uint32_t first, std::uint32_t last) {
    // An index, not a reference: the recursive calls add nodes and may move the list.
    const std::size_t own = nodes.size();
    nodes.emplace_back();
    Rect box = Rect::null();
    for (auto k = first; k < last; ++k) box = box.united(boxes[order[k]]);
    nodes[own].box = box;

    if (last - first <= maximumInLeaf) {
        nodes[own].first = first;
        nodes[own].last = last;
    } else {
        const bool isWide = box.width > box.height;
        const auto middle = first + (last - first) / 2;
        std::nth_element(order.begin() + first, order.begin() + middle, order.begin() + last,
                         [&](std::uint32_t a, std::uint32_t b) {
                             return isWide ? boxes[a].midX() < boxes[b].midX()
                                           : boxes[a].midY() < boxes[b].midY();
                         });
        build(first, middle);
        build(middle, last);
    }
    nodes[own].next = static_cast<std::uint32_t>(nodes.size());
}

}  // namespace zerafin
