/*
 * Recognizes a path of four corners whose sides are exactly horizontal and vertical, and returns
 * its rectangle; other paths give nothing. A final close is dropped before the elements are
 * counted, so open and closed outlines are treated alike.
 */
#include "platform/draw/Rectangles.h"

namespace zerafin {

std::optional<Rect> tracedRectangle(const Path& path) {
    auto elements = path.elements();
    if (!elements.empty() && elements.back().kind == PathElement::close)
        elements = elements.first(elements.size() - 1);
    if (elements.size() == 5 && elements[4].points[0] == elements[0].points[0])
        elements = elements.first(4);
    if (elements.size() != 4 || elements[0].kind != PathElement::move) return std::nullopt;
    Point p[4];
    for (int i = 0; i < 4; i++) {
        if (i > 0 && elements[i].kind != PathElement::line) return std::nullopt;
        p[i] = elements[i].points[0];
    }
    // The sides have to alternate, compared without tolerance. The corners (0,0), (4,0), (4,3),
    // (0,3) are flat first; the same ones in reverse from (0,0) are steep first.
    const bool flatFirst =
        p[0].y == p[1].y && p[1].x == p[2].x && p[2].y == p[3].y && p[3].x == p[0].x;
    const bool steepFirst =
        p[0].x == p[1].x && p[1].y == p[2].y && p[2].x == p[3].x && p[3].y == p[0].y;
    if (!flatFirst && !steepFirst) return std::nullopt;
    // Corners 0 and 2 are opposite in either case; standardizing makes the starting corner and
    // direction irrelevant.
    return Rect::fromEdges(p[0].x, p[0].y, p[2].x, p[2].y).standardized();
}

}  // namespace zerafin
