/*
 * Splits an outline into connected regions, each an outer loop followed by its holes. The
 * direction of the largest loop tells outer loops from holes, and a hole goes to the smallest
 * outer loop found around it. Overlapping boxes pick the pairs worth testing.
 */
#include "platform/path/region/ConnectedOutlines.h"

#include <optional>

#include "platform/path/region/BoxPairs.h"
#include "platform/path/region/LoopRows.h"

namespace zerafin::region {

// Gives for each loop its own index if it is an outer one, the index of the loop around it if it
// is a hole, or -1 if none was found.
std::vector<int> outerLoops(std::span<const Contour> loops) {
    std::vector<Box> boxes;
    std::vector<double> areas;
    for (const Contour& loop : loops) {
        boxes.push_back(Box::of(loop.box));
        areas.push_back(loop.doubledArea());
    }
    std::vector<int> outerLoops(loops.size(), -1);
    if (loops.empty()) return outerLoops;

    // Holes run against the outer loops, of which the largest loop is one.
    const auto isSmaller = [](double a, double b) { return std::abs(a) < std::abs(b); };
    const double largest = *std::max_element(areas.begin(), areas.end(), isSmaller);
    const auto isHole = [&](int i) { return areas[i] * largest < 0; };
    for (int i = 0; i < int(loops.size()); i++)
        if (!isHole(i)) outerLoops[i] = i;
    std::vector<std::optional<LoopRows>> rows(loops.size());
    forEachOverlap(boxes, [&](int i, int j) {
        if (isHole(i) == isHole(j)) return;
        if (isHole(j)) std::swap(i, j);
        int& outer = outerLoops[i];
        // The candidate must be larger than the hole and smaller than the best so far, which
        // spares needless winding tests.
        if (!isSmaller(areas[i], areas[j]) || (outer >= 0 && !isSmaller(areas[j], areas[outer])))
            return;
        // Loops may touch in their nodes, never between them.
        if (!rows[j]) rows[j].emplace(loops[j]);
        if (rows[j]->windingAround(loops[i].segments[0].at(0.5)) != 0) outer = j;
    });
    return outerLoops;
}

std::vector<std::vector<PathElement>> connectedOutlines(std::span<const PathElement> outline) {
    std::vector<std::span<const PathElement>> elements;
    std::vector<Contour> loops;
    while (!outline.empty()) {
        elements.push_back(firstContour(outline));
        outline = outline.subspan(elements.back().size());
        loops.push_back(closedContour(elements.back(), int(loops.size())));
    }

    const std::vector<int> outer = outerLoops(loops);
    std::vector<std::vector<PathElement>> result;
    std::vector<int> place(loops.size(), -1);
    // Outer loops go first, as a hole may precede its own in the outline and needs a region to
    // join.
    for (std::size_t i = 0; i < loops.size(); i++) {
        if (outer[i] != int(i)) continue;
        place[i] = int(result.size());
        result.emplace_back(elements[i].begin(), elements[i].end());
    }
    for (std::size_t i = 0; i < loops.size(); i++) {
        // Holes without an outer loop are dropped.
        if (outer[i] < 0 || outer[i] == int(i)) continue;
        auto& region = result[place[outer[i]]];
        region.insert(region.end(), elements[i].begin(), elements[i].end());
    }
    return result;
}

}  // namespace zerafin::region
