#include "platform/path/region/ConnectedOutlines.h"

#include "platform/path/region/BoxPairs.h"
#include "platform/path/region/Contour.h"

namespace zerafin::region {

std::vector<std::vector<PathElement>> connectedOutlines(std::span<const PathElement> outline) {
    struct Loop {
        std::span<const PathElement> elements;
        Contour contour;
        double doubledArea;
        int owner = -1;  // the loop around a hole
    };
    std::vector<Loop> loops;
    std::vector<Box> boxes;
    while (!outline.empty()) {
        const auto elements = firstContour(outline);
        outline = outline.subspan(elements.size());
        Contour contour{{}, Rect::null(), 0, int(loops.size())};
        forEachSegment(elements, true, [&](const Segment& segment) {
            contour.segments.push_back(segment);
            contour.box = contour.box.united(segment.boundingBox());
        });
        boxes.push_back(
            {contour.box.minX(), contour.box.minY(), contour.box.maxX(), contour.box.maxY()});
        const double doubledArea = contour.doubledArea();
        loops.push_back({elements, std::move(contour), doubledArea});
    }
    if (loops.empty()) return {};

    // Holes run against the outer loops, of which the largest loop is one.
    const auto isSmaller = [](const Loop& a, const Loop& b) {
        return std::abs(a.doubledArea) < std::abs(b.doubledArea);
    };
    const double outerSign = std::max_element(loops.begin(), loops.end(), isSmaller)->doubledArea;
    const auto isHole = [&](const Loop& loop) { return loop.doubledArea * outerSign < 0; };
    forEachOverlap(boxes, [&](int i, int j) {
        if (isHole(loops[i]) == isHole(loops[j])) return;
        if (isHole(loops[j])) std::swap(i, j);
        Loop &hole = loops[i], &outer = loops[j];
        if (!isSmaller(hole, outer) || (hole.owner >= 0 && !isSmaller(outer, loops[hole.owner])))
            return;
        // Loops may touch in their nodes, never between them.
        if (outer.contour.windingAround(hole.contour.segments[0].at(0.5)) != 0) hole.owner = j;
    });

    std::vector<std::vector<PathElement>> result;
    std::vector<int> place(loops.size(), -1);
    for (std::size_t i = 0; i < loops.size(); i++) {
        if (isHole(loops[i])) continue;
        place[i] = int(result.size());
        result.emplace_back(loops[i].elements.begin(), loops[i].elements.end());
    }
    for (const Loop& loop : loops)
        if (loop.owner >= 0)
            result[place[loop.owner]].insert(result[place[loop.owner]].end(), loop.elements.begin(),
                                             loop.elements.end());
    return result;
}

}  // namespace zerafin::region
