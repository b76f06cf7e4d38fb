/*
 * Rounds boxes to whole edges, checks them against the coordinate limit and maps points and boxes
 * from one frame to another. Each axis is treated on its own by small helpers, and the functions
 * for rectangles put the two results together. remapLength() is the base of all mapping: points,
 * offsets, the transform and rectangles go through it, so they agree on what happens to an axis
 * without extent.
 */
#include "core/geometry/Coordinates.h"

#include <algorithm>
#include <limits>
#include <utility>

namespace zerafin {

namespace {

std::pair<double, double> outwardIntegralEdges(double low, double high) {
    const auto snapped = [](double edge, double outward) {
        const double whole = std::round(edge);
        // The tolerance grows with the number, as the spacing of doubles does: at 1e9 it is about
        // 1.8e-6. Below about 563 the fixed 1e-12 is the larger one.
        const double noise =
            std::max(8 * std::numeric_limits<double>::epsilon() * std::abs(edge), 1e-12);
        return std::abs(edge - whole) <= noise ? whole : outward;
    };
    const double newLow = snapped(low, std::floor(low)), newHigh = snapped(high, std::ceil(high));
    // Both edges of a very thin box can snap to the same number. 4.9999999999999 and a width of
    // 1e-13 would both give 5; rounding outward without snapping gives 4 to 5 instead.
    if (high > low && newLow == newHigh) return {std::floor(low), std::ceil(high)};
    return {newLow, newHigh};
}

double remapLength(double length, double from, double to) {
    // The first test avoids a division by zero, the second keeps the length free of rounding
    // errors when the scale is 1.
    return from == 0 || from == to ? length : length / from * to;
}

// The new edges of one axis, on whole pixels within the limits.
std::pair<double, double> wholePixelEdges(double low, double high, double minimum, double maximum) {
    const double least = std::floor(minimum), greatest = std::ceil(maximum);
    // Stopping one short of the greatest edge leaves room for a pixel. From 0.5 to 1 within 0 to
    // 50, low rounds to 1 and high is pushed to 2; from 45 to 60, high is cut to 50.
    const double newLow = std::min(std::max(std::round(low), least), greatest - 1);
    return {newLow, std::min(std::max(std::round(high), newLow + 1), greatest)};
}

}  // namespace

Rect outwardIntegralRect(const Rect& rect) {
    if (!rect.isFinite()) return rect;
    const auto [left, right] = outwardIntegralEdges(rect.minX(), rect.maxX());
    const auto [top, bottom] = outwardIntegralEdges(rect.minY(), rect.maxY());
    return Rect::fromEdges(left, top, right, bottom);
}

Rect withExtents(const Rect& rect) {
    if (rect.isNull()) return rect;
    const auto widen = [](double& edge, double& side) {
        if (hasExtent(side)) return;
        // Noise goes first, or an edge a hair below 5 would take the pixel at 4.
        edge = std::floor(withoutNoise(edge, 1e-9));
        side = 1;
    };
    Rect result = rect.standardized();
    widen(result.x, result.width);
    widen(result.y, result.height);
    return result;
}

bool rectIsValid(const Rect& rect, bool wholeNumbers) {
    for (const double value :
         {rect.minX(), rect.minY(), rect.maxX(), rect.maxY(), rect.extentX(), rect.extentY()})
        if (!isWithinLimit(value) || (wholeNumbers && !isWhole(value))) return false;
    return rect.extentX() >= 1 && rect.extentY() >= 1;
}

Point remapOffset(Point offset, const Rect& from, const Rect& to) {
    return {remapLength(offset.x, from.extentX(), to.extentX()),
            remapLength(offset.y, from.extentY(), to.extentY())};
}

Point remapPoint(Point p, const Rect& from, const Rect& to) {
    return to.origin() + remapOffset(p - from.origin(), from, to);
}

AffineTransform remapping(const Rect& from, const Rect& to) {
    // The unit offset gives the scale, which is 1 on an axis without extent, and the image of (0,
    // 0) gives the translation. Mapping 10..30 to 0..40 yields scale 2 and translation -20, so 10
    // lands on 0.
    const Point scale = remapOffset({1, 1}, from, to), origin = remapPoint({}, from, to);
    return {scale.x, 0, 0, scale.y, origin.x, origin.y};
}

Rect remapRect(bool wholePixels, const Rect& rect, const Rect& from, const Rect& to) {
    const Point origin = remapPoint(rect.origin(), from, to);
    if (!wholePixels) {
        const Point size = remapOffset({rect.extentX(), rect.extentY()}, from, to);
        const auto clean = [](double value) { return withoutNoise(value, 1e-9); };
        return {clean(origin.x), clean(origin.y), clean(size.x), clean(size.y)};
    }
    // Both corners are mapped and then rounded separately. Rounding a size instead would add its
    // error to that of the origin.
    const Point corner = remapPoint({rect.maxX(), rect.maxY()}, from, to);
    const auto [left, right] = wholePixelEdges(origin.x, corner.x, to.minX(), to.maxX());
    const auto [top, bottom] = wholePixelEdges(origin.y, corner.y, to.minY(), to.maxY());
    return Rect::fromEdges(left, top, right, bottom);
}

}  // namespace zerafin
