#include "core/session/placing/ThickOutline.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "core/geometry/Coordinates.h"
#include "core/model/TransformOrigin.h"

namespace zerafin {

// How far artwork reaches along one axis, and which of its points reach there: those of the old
// frame that their bodies surround.
struct ThickOutline::Reach {
    double low = std::numeric_limits<double>::infinity(), high = -low;
    double lowPoint = 0, highPoint = 0;

    void add(double point, double place) {
        if (place < low) low = place, lowPoint = point;
        if (place > high) high = place, highPoint = point;
    }
    double extent() const { return high - low; }

    // The side of the frame that makes this extent the wanted one, if the same points still reach
    // farthest then and lines keep their directions.
    double nextSide(double side, double old, double wanted) const {
        const double missing = wanted - extent(), rate = (highPoint - lowPoint) / old;
        // Where one line covers everything, the rest has to come out of it first.
        const double next = rate > 1e-6 ? side + missing / rate : missing > 0 ? 2 * side : side;
        // The ends of a line never fall together.
        return std::max(std::clamp(next, side / 4, side * 4), std::min(old, 1.0));
    }
};

struct ThickOutline::Extents {
    Reach x, y;

    void add(Point point, Point place) {
        x.add(point.x, place.x);
        y.add(point.y, place.y);
    }
    Rect box() const { return Rect::fromEdges(x.low, y.low, x.high, y.high); }
};

void ThickOutline::add(const Rect& box) {
    freeform = freeform.united(box);
}

void ThickOutline::add(const DrawingObject& object) {
    if (const auto* line = object.geometry.as<LineGeometry>()) {
        lines.push_back(
            {*line, line->thickness / 2 - dot(object.lineBodyOffset(), line->normal()), true});
    } else if (const auto* compound = object.geometry.as<CompoundPath>();
               compound && !compound->lines.empty()) {
        add(compound->cachedPaths().outline.boundingBox());
        for (const auto& line : compound->lines)
            lines.push_back({line, std::floor(line.thickness / 2), false});
    } else if (object.geometry.isFreeform()) {
        add(object.outlineBounds());
    } else {
        shapes = shapes.united(object.outlineBounds());
    }
}

ThickOutline::Extents ThickOutline::extents(const Rect& from, const Rect& to, bool wholeEdges,
                                            bool wholeEnds) const {
    const auto placed = [&](Point p, bool whole) {
        const Point place = remapPoint(p, from, to);
        return whole ? rounded(place) : place;
    };
    Extents all;
    for (const auto& [box, whole] : {std::pair(shapes, wholeEdges), std::pair(freeform, false)})
        if (!box.isNull())
            for (const Point corner : {box.origin(), Point{box.maxX(), box.maxY()}})
                all.add(corner, placed(corner, whole));
    for (const auto& [line, against, canBeWhole] : lines) {
        LineGeometry moved = line;
        for (auto* end : {&moved.start, &moved.end})
            end->position = placed(end->position, wholeEnds && canBeWhole);
        for (const double across : {-against, line.thickness - against}) {
            const Point way = moved.normal() * across;
            all.add(line.start.position, moved.start.position + way);
            all.add(line.end.position, moved.end.position + way);
        }
    }
    return all;
}

Rect ThickOutline::box(const Rect& from, const Rect& to, bool wholeEdges, bool wholeEnds) const {
    return extents(from, to, wholeEdges, wholeEnds).box();
}

Rect ThickOutline::frame(const Rect& from, const Rect& to) const {
    if (lines.empty()) return to;
    const Size old = from.size(), wanted = to.size();
    const double tolerance = 1e-12 * std::max({1.0, wanted.width, wanted.height});
    Rect frame = to, best = to;
    double leastError = std::numeric_limits<double>::infinity();
    // Only lines that are thicker than long take more than some steps, or don't get there at all.
    for (int i = 0; i < 50 && leastError > tolerance; ++i) {
        const Extents extents = this->extents(from, frame, false, false);
        const Rect box = extents.box();
        const double error =
            std::abs(box.width - wanted.width) + std::abs(box.height - wanted.height);
        if (error < leastError) {
            leastError = error;
            // The box has the same point in its place as the one that was asked for.
            const Rect place = resized(to, box.size(), fixedFraction(from, to));
            best = frame.translated(place.x - box.x, place.y - box.y);
        }
        frame.width = extents.x.nextSide(frame.width, old.width, wanted.width);
        frame.height = extents.y.nextSide(frame.height, old.height, wanted.height);
    }
    return best;
}

}  // namespace zerafin
