/*
 * Answers whether points are covered by a path, with as little work per point as possible. The
 * closed loops are sorted into rows along the longer side of their common box, and a question adds
 * up the windings of just those loops whose box holds the point.
 */
#include "platform/path/region/Interior.h"

namespace zerafin::region {

namespace {

std::vector<Contour> closedContours(std::span<const PathElement> elements) {
    std::vector<Contour> loops;
    while (!elements.empty()) {
        const auto outline = firstContour(elements);
        elements = elements.subspan(outline.size());
        Contour loop = closedContour(outline, int(loops.size()));
        if (!loop.segments.empty()) loops.push_back(std::move(loop));
    }
    return loops;
}

}  // namespace

// ranges() reads `loops` and `box`, so both have to be declared before `columns`.
Interior::Interior(std::span<const PathElement> elements)
    : loops(closedContours(elements)), box(boxOf(loops)), columns(ranges()), rows(loops.size()) {}

std::vector<RangeRows::Range> Interior::ranges() const {
    std::vector<RangeRows::Range> result;
    for (const Contour& loop : loops)
        result.push_back(box.width > box.height ? std::pair(loop.box.minX(), loop.box.maxX())
                                                : std::pair(loop.box.minY(), loop.box.maxY()));
    return result;
}

bool Interior::contains(Point p) {
    int winding = 0;
    // The axis must be chosen as in ranges(), or the wrong row is searched.
    for (const int i : columns.near(box.width > box.height ? p.x : p.y)) {
        const Rect& around = loops[i].box;
        if (p.x < around.minX() || p.x > around.maxX() || p.y < around.minY() ||
            p.y > around.maxY())
            continue;
        // The rows refer to the loop's segments, so `loops` must not change from here on. Filling
        // them in makes contains() unfit for calls at the same time.
        if (!rows[i]) rows[i].emplace(loops[i]);
        winding += rows[i]->windingAround(p);
    }
    // Odd negative windings leave -1, hence the comparison with 0.
    return winding % 2 != 0;
}

}  // namespace zerafin::region
