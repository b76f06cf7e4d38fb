/*
 * Collects the left and right edges of a band, both running forwards, and joins them into one
 * closed outline. Stretches come in through extend(). bend() cuts the last inner edge back at a
 * corner and leaves in nextStart where the following stretch has to begin, which the next
 * successful extend() uses up. Both refuse before they touch the edges, so after a false the
 * caller can still take the outline of a band that isn't empty.
 */
#include "platform/path/stroke/Ribbon.h"

#include <utility>

namespace zerafin {

bool Ribbon::extend(const Segment& leftEdge, const Segment& rightEdge, Point startDirection,
                    Point endDirection) {
    if (isEmpty())
        firstDirection = startDirection;
    else if (!keepsDirection(startDirection))
        return false;
    // The first stretch is accepted however far it turns; later ones must end within about 40
    // degrees of the first direction.
    if (!keepsDirection(endDirection) && !isEmpty()) return false;
    left.push_back(leftEdge);
    right.push_back(rightEdge);
    if (const auto start = std::exchange(nextStart, std::nullopt)) {
        left.back().points[0] = start->first;
        right.back().points[0] = start->second;
    }
    return true;
}

bool Ribbon::bend(const Corner& corner, double nextLength) {
    if (isEmpty() || !keepsDirection(corner.after)) return false;
    const bool turnsLeft = cross(corner.before, corner.after) > 0;
    std::vector<Segment>&inner = turnsLeft ? left : right, &outer = turnsLeft ? right : left;
    // Only a straight inner edge can be cut, and only ahead of its start. If it runs from 0 to 10
    // and the inner edges meet at 9, it loses 1, and the next stretch must be longer than 1.
    if (!inner.back().isLine || dot(corner.inner - inner.back().start(), corner.before) <= 0)
        return false;
    // The corner takes as much of the next inner edge as of this one.
    if (dot(inner.back().end() - corner.inner, corner.before) >= nextLength) return false;

    inner.back() = Segment::line(inner.back().start(), corner.inner);
    Point outerStart = corner.tip;
    if (corner.edge.empty()) {
        outer.back() = Segment::line(outer.back().start(), corner.tip);
    } else {
        outer.insert(outer.end(), corner.edge.begin(), corner.edge.end());
        outerStart = corner.edge.back().end();
    }
    // The pair is left, then right, as extend() reads it.
    nextStart =
        turnsLeft ? std::pair(corner.inner, outerStart) : std::pair(outerStart, corner.inner);
    return true;
}

// The ribbon must not be empty, since front() is read. The right edge runs forwards and the left
// one back, with a straight line across at both ends.
std::vector<Segment> Ribbon::takeOutline() {
    std::vector<Segment> outline = std::exchange(right, {});
    const std::vector<Segment> back = reversed(std::exchange(left, {}));
    const Point start = outline.front().start();
    outline.push_back(Segment::line(outline.back().end(), back.front().start()));
    outline.insert(outline.end(), back.begin(), back.end());
    outline.push_back(Segment::line(back.back().end(), start));
    return outline;
}

}  // namespace zerafin
