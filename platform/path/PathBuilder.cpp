/*
 * Collects elements so that every contour begins with a move, whatever the order of calls. Lines
 * and curves first ask hasOpenContour(), which refuses them when there is no start and adds a move
 * after a close. contourStart must be the index of the last move, since both that new move and
 * currentPoint() take their point from there.
 */
#include <utility>

#include "platform/path/Path.h"

namespace zerafin {

bool PathBuilder::hasOpenContour() {
    if (elements.empty()) return false;
    // The point is passed by value, so it outlasts a reallocation of the elements in move().
    if (elements.back().kind == PathElement::close) move(elements[contourStart].points[0]);
    return true;
}

void PathBuilder::move(Point point) {
    // Taken before the push, when the size is the index that the new move will get.
    contourStart = elements.size();
    elements.push_back({PathElement::move, {point}});
}

void PathBuilder::line(Point end) {
    if (hasOpenContour()) elements.push_back({PathElement::line, {end}});
}

void PathBuilder::quadratic(Point control, Point end) {
    if (hasOpenContour()) elements.push_back({PathElement::quadratic, {control, end}});
}

void PathBuilder::cubic(Point control1, Point control2, Point end) {
    if (hasOpenContour()) elements.push_back({PathElement::cubic, {control1, control2, end}});
}

void PathBuilder::close() {
    // A close without a contour, or right after another one, adds nothing.
    if (!elements.empty() && elements.back().kind != PathElement::close)
        elements.push_back({PathElement::close, {}});
}

void PathBuilder::rectangle(const Rect& rect) {
    if (rect.isNull()) return;
    move({rect.minX(), rect.minY()});
    line({rect.maxX(), rect.minY()});
    line({rect.maxX(), rect.maxY()});
    line({rect.minX(), rect.maxY()});
    close();
}

void PathBuilder::append(const PathElement& element) {
    const Point(&p)[3] = element.points;
    switch (element.kind) {
        case PathElement::move:
            return move(p[0]);
        case PathElement::line:
            return line(p[0]);
        case PathElement::quadratic:
            return quadratic(p[0], p[1]);
        case PathElement::cubic:
            return cubic(p[0], p[1], p[2]);
        case PathElement::close:
            return close();
    }
}

void PathBuilder::append(const Path& path, const AffineTransform& transform) {
    for (PathElement element : path.elements()) {
        for (int i = 0; i < element.pointCount(); i++)
            element.points[i] = transform.apply(element.points[i]);
        append(element);
    }
}

std::optional<Point> PathBuilder::currentPoint() const {
    if (elements.empty()) return std::nullopt;
    // After a close, drawing would go on from the contour's start and not from the last point
    // drawn.
    return elements.back().kind == PathElement::close ? elements[contourStart].points[0]
                                                      : elements.back().end();
}

Path PathBuilder::build() {
    contourStart = 0;
    // Leaves an empty list behind for the next path.
    return Path(std::exchange(elements, {}));
}

}  // namespace zerafin
