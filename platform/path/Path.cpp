/*
 * Keeps outlines in storage that copies share, and answers questions about them: boxes, contours,
 * containment, distance and length. The constructor sees to it that every contour begins with a
 * move, and the methods rely on that when they look for starts. An empty path has no storage, so
 * the pointer is tested before it is used. Changes such as transformed() and reversed() leave the
 * path alone and return another one.
 */
#include "platform/path/Path.h"

#include <algorithm>

#include "platform/path/PathStorage.h"
#include "platform/path/Segment.h"

namespace zerafin {

namespace {

// The handles of a quarter circle, as a share of the radius.
constexpr double quarterArcHandle = 0.5522847498307936;

// A close ends the contour, so move, line, close, line fails at the last line. An empty list
// passes.
bool beginsContoursWithMoves(std::span<const PathElement> elements) {
    bool open = false;
    for (const PathElement& element : elements) {
        if (element.kind == PathElement::move)
            open = true;
        else if (!open)
            return false;
        else if (element.kind == PathElement::close)
            open = false;
    }
    return true;
}

// Not finite unless all is.
Rect boxAround(std::span<const PathElement> elements) {
    if (elements.empty()) return Rect::null();
    double zero = 0;
    Point low = elements.front().points[0], high = low;
    for (const PathElement& element : elements)
        for (int i = 0; i < element.pointCount(); i++) {
            const Point p = element.points[i];
            low = {std::min(low.x, p.x), std::min(low.y, p.y)};
            high = {std::max(high.x, p.x), std::max(high.y, p.y)};
            // Adds 0 for a finite number and NaN for any other. std::min and std::max can drop a
            // NaN, so this sum carries it into the edges of the box.
            zero += (p.x - p.x) + (p.y - p.y);
        }
    return Rect::fromEdges(low.x, low.y, high.x + zero, high.y + zero);
}

// Whether regions stay apart: not if they are squashed flat, or moved to where coordinates are too
// coarse for them.
bool keepsRegions(const AffineTransform& t, const Rect& placed) {
    // The determinant and this sum both grow with the square of a scale, so even scaling never
    // counts as squashing. Scaling by 1 across and 1e-7 up does: 1e-7 isn't above 1e-6.
    const double size = t.a * t.a + t.b * t.b + t.c * t.c + t.d * t.d;
    const double farthest = std::max({std::abs(placed.minX()), std::abs(placed.maxX()),
                                      std::abs(placed.minY()), std::abs(placed.maxY())});
    // A box 1 wide and high must lie within 4096 of the origin. Comparisons with NaN fail, so such
    // a box gives false.
    return std::abs(t.determinant()) > 1e-6 * size &&
           farthest < 4096 * std::max(placed.width, placed.height);
}

}  // namespace

Path::Path(std::vector<PathElement> elements) {
    // The builder drops elements without a start and adds the missing moves. Its build() comes
    // back to this constructor with elements that pass the test, so this goes only one level deep.
    if (!beginsContoursWithMoves(elements)) {
        PathBuilder builder;
        for (const PathElement& element : elements) builder.append(element);
        *this = builder.build();
    } else if (!elements.empty()) {
        // For an empty list the storage stays null, which elements() and contours() read as having
        // nothing.
        storage = std::make_shared<const Storage>(std::move(elements));
    }
}

Path Path::rectangle(const Rect& rect) {
    PathBuilder builder;
    builder.rectangle(rect);
    return builder.build();
}

Path Path::ellipse(const Rect& rect) {
    if (rect.isNull()) return {};
    const double left = rect.minX(), right = rect.maxX(), low = rect.minY(), high = rect.maxY();
    const double x = rect.midX(), y = rect.midY();
    // With an extent of 100, the handles end 50 * 0.5523, about 27.6, from the middle.
    const double handleX = rect.extentX() / 2 * quarterArcHandle,
                 handleY = rect.extentY() / 2 * quarterArcHandle;
    PathBuilder builder;
    builder.move({right, y});
    builder.cubic({right, y + handleY}, {x + handleX, high}, {x, high});
    builder.cubic({x - handleX, high}, {left, y + handleY}, {left, y});
    builder.cubic({left, y - handleY}, {x - handleX, low}, {x, low});
    builder.cubic({x + handleX, low}, {right, y - handleY}, {right, y});
    builder.close();
    return builder.build();
}

std::span<const PathElement> Path::elements() const {
    if (!storage) return {};
    return storage->elements;
}

bool Path::operator==(const Path& other) const {
    // Copies are equal without a look at their elements, and so are two empty paths, whose
    // pointers are both null.
    return sharesStorage(other) || std::ranges::equal(elements(), other.elements());
}

Rect Path::boundingBox() const {
    Rect box = Rect::null();
    // Starts are added by themselves, so that a move with nothing after it counts as well.
    for (const PathElement& element : elements())
        if (element.kind == PathElement::move) box = box.united(element.points[0]);
    forEachSegment(elements(), false,
                   [&](const Segment& segment) { box = box.united(segment.boundingBox()); });
    return box;
}

Rect Path::controlPointBox() const {
    return boxAround(elements());
}

std::span<const PathContour> Path::contours() const {
    if (!storage) return {};
    // The list is made at the first call and stays in the storage, for all copies of the path. Its
    // spans point into the elements there, so they last only as long as some path holds that
    // storage.
    const std::vector<PathContour>* known = storage->contours.load();
    if (known) return *known;
    auto found = std::make_unique<std::vector<PathContour>>();
    for (std::span<const PathElement> left = elements(); !left.empty();) {
        const auto contour = firstContour(left);
        found->push_back({contour, boxAround(contour)});
        left = left.subspan(contour.size());
    }
    // Several threads may get here with a list of their own. The first one stores its list and
    // gives up ownership; for the others the exchange fails and sets `known` to the stored list,
    // and their own is deleted with `found`.
    if (storage->contours.compare_exchange_strong(known, found.get())) known = found.release();
    return *known;
}

bool Path::contains(Point point, FillRule rule) const {
    if (!point.isFinite()) return false;
    int winding = 0;
    forEachSegment(elements(), true,
                   [&](const Segment& segment) { winding += segment.windingAround(point); });
    // The winding number can be negative, and -3 % 2 is -1, so the remainder is compared with 0
    // and not with 1.
    return rule == FillRule::evenOdd ? winding % 2 != 0 : winding != 0;
}

double Path::distance(Point point) const {
    double nearest = std::numeric_limits<double>::infinity();
    for (const PathElement& element : elements())
        if (element.kind == PathElement::move)
            nearest = std::min(nearest, length(element.points[0] - point));
    forEachSegment(elements(), false, [&](const Segment& segment) {
        // A curve stays within the box of its control points, so it can't be nearer than that box.
        // With 5 as the nearest so far, a box 3 away across and 6 away upwards is passed over
        // without the costly exact distance.
        const Rect box = segment.controlPointBox();
        const double dx = std::max({box.minX() - point.x, point.x - box.maxX(), 0.0});
        const double dy = std::max({box.minY() - point.y, point.y - box.maxY(), 0.0});
        if (std::max(dx, dy) < nearest) nearest = std::min(nearest, segment.distance(point));
    });
    return nearest;
}

std::optional<Path> Path::transformed(const AffineTransform& transform) const {
    if (!transform.isFinite()) return std::nullopt;
    if (!storage) return *this;
    // The copy shares its storage, and with it the contours already found. The points still need a
    // check, since a path may hold coordinates that aren't finite.
    if (transform.isIdentity())
        return controlPointBox().isFinite() ? std::optional(*this) : std::nullopt;
    std::vector<PathElement> mapped(elements().begin(), elements().end());
    for (PathElement& element : mapped) {
        for (int i = 0; i < element.pointCount(); i++) {
            element.points[i] = transform.apply(element.points[i]);
            if (!element.points[i].isFinite()) return std::nullopt;
        }
    }
    // Not const yet, because isNormalized is set only after `result` has the points and can tell
    // their box.
    const auto placed = std::make_shared<Storage>(std::move(mapped));
    Path result;
    result.storage = placed;
    placed->isNormalized =
        storage->isNormalized && keepsRegions(transform, result.controlPointBox());
    return result;
}

Path Path::reversed() const {
    std::vector<PathElement> turned;
    for (const auto& [contour, box] : contours()) {
        const bool isClosed = contour.back().kind == PathElement::close;
        // Leaves out the close, as the bool counts as 1.
        const auto sides = contour.first(contour.size() - isClosed);
        const Point start = sides.front().end(), end = sides.back().end();
        // A closed triangle A, B, C becomes A, C, B: move to A, line to C, which was the closing
        // side, line to B, and a close for the side from B to A. An open one starts at its last
        // point instead.
        turned.push_back({PathElement::move, {isClosed ? start : end}});
        if (isClosed && end != start) turned.push_back({PathElement::line, {end}});
        for (std::size_t i = sides.size() - 1; i > 0; i--) {
            PathElement side = sides[i];
            // Control points swap their order, and the end becomes the point where the side used
            // to start, which is the end of the element before it.
            std::reverse(side.points, side.points + side.pointCount() - 1);
            side.points[side.pointCount() - 1] = sides[i - 1].end();
            // The first side of a closed contour comes last here. If it is straight, the close
            // draws it; a curve has to be kept.
            if (i > 1 || !isClosed || side.kind != PathElement::line) turned.push_back(side);
        }
        if (isClosed) turned.push_back({PathElement::close, {}});
    }
    return Path(std::move(turned));
}

double Path::controlPolygonLength() const {
    // A curve is never longer than the lines through its control points. For a quadratic from (0,
    // 0) by (3, 4) to (6, 0) this adds 5 + 5 = 10. A close adds the way back to the start; open
    // contours get no such line.
    double total = 0;
    Point start, current;
    const auto goTo = [&](Point next) {
        total += length(next - current);
        current = next;
    };
    for (const auto& element : elements()) {
        if (element.kind == PathElement::move)
            start = current = element.points[0];
        else if (element.kind == PathElement::close)
            goTo(start);
        else
            for (int i = 0; i < element.pointCount(); ++i) goTo(element.points[i]);
    }
    return total;
}

}  // namespace zerafin
