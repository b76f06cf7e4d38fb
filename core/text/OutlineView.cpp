/*
 * Strokes paths, dashed frames and captions at a constant size on the screen by dividing every
 * screen measure by the zoom, since the context works in units of user space. Nothing is drawn for
 * an unusable zoom. Paths are stroked only if their box meets the clip, while frames are first
 * reduced to the dashes inside it; both end in the same thin stroke. Text combines the two kinds:
 * its outlines, then a caption below if some glyphs have none.
 */
#include "core/text/OutlineView.h"

#include <algorithm>
#include <cmath>

namespace zerafin {
namespace {

// On the screen, in points.
constexpr double lineWidth = 0.75, dashLength = 4, gapLength = 3, captionDistance = 4;
constexpr double captionSize = 11, paddingLeft = 6, paddingTop = 4;

// NaN and zero fail the comparison, infinity the second test, so no drawing step divides by them.
bool isUsable(double zoom) {
    return zoom > 0 && std::isfinite(zoom);
}

// The distances from the start between which a side runs inside the box, if it does.
std::optional<std::pair<double, double>> visiblePart(Point start, Point direction, double length,
                                                     const Rect& box) {
    // Starts with the whole side, and each axis narrows it. A side 100 long that runs right from x
    // = -10 through a box from 0 to 50 is cut to the distances 10 to 60.
    double from = 0, to = length;
    const auto cut = [&](double place, double slope, double low, double high) {
        // Without a slope the borders are never crossed. Outside them, -1 empties the range for
        // good, because `from` starts at 0 and only grows.
        if (slope == 0) {
            if (place < low || place > high) to = -1;
            return;
        }
        // With a negative slope the high border is crossed first, hence the sorting.
        const auto [enter, leave] = std::minmax({(low - place) / slope, (high - place) / slope});
        from = std::max(from, enter), to = std::min(to, leave);
    };
    cut(start.x, direction.x, box.minX(), box.maxX());
    cut(start.y, direction.y, box.minY(), box.maxY());
    return from <= to ? std::optional(std::pair(from, to)) : std::nullopt;
}

// Only the dashes that can be seen: a frame may reach far beyond the screen.
Path visibleDashes(const Path& path, double zoom, const Rect& visible) {
    const double period = (dashLength + gapLength) / zoom;
    PathBuilder dashes;
    // Length of all sides before the current one. It carries the dash pattern round corners.
    double passed = 0;
    Point current, start;
    const auto addSide = [&](Point end) {
        const double length = std::hypot(end.x - current.x, end.y - current.y);
        const Point direction = length > 0 ? (end - current) * (1 / length) : Point{};
        if (const auto part = visiblePart(current, direction, length, visible)) {
            const double last = passed + part->second;
            // Rounded down to a whole period, so that the pattern doesn't depend on what is
            // visible. At zoom 1 the period is 7: a part seen from 16 on begins with the dash from
            // 14 to 18.
            const double first = std::floor((passed + part->first) / period) * period;
            // Adding up periods would stand still where coordinates are too coarse for them.
            for (double i = 0; first + i * period < last; i++) {
                const double dash = first + i * period;
                const double from = std::max(dash - passed, 0.0);
                // A dash over a corner becomes two lines. At zoom 1, after a side of 10, the dash
                // from 7 to 11 ends at 10 and goes on for 1 on the next side.
                const double to = std::min(dash + dashLength / zoom - passed, length);
                // Such a dash ended before this side began, or the side has no length.
                if (to <= from) continue;
                dashes.move(current + direction * from);
                dashes.line(current + direction * to);
            }
        }
        passed += length;
        current = end;
    };
    // Only end points are read, so a curve would be dashed along its chord.
    for (const PathElement& element : path.elements()) {
        if (element.kind == PathElement::move)
            current = start = element.end();
        else
            addSide(element.kind == PathElement::close ? start : element.end());
    }
    return dashes.build();
}

void strokeThinly(const Path& path, double zoom, DrawingContext& context, const Color& color) {
    const SavedState saved(context);
    context.setAlpha(1);
    context.setBlendMode(BlendMode::normal);
    context.setAntialiasing(true);
    context.setFillColor(color);
    try {
        context.stroke(path, {lineWidth / zoom, LineCap::round, LineJoin::round});
    } catch (const PathTooComplex&) {
        // More than a million pieces: the view shows the others.
    }
}

Rect visibleBox(double zoom, const DrawingContext& context) {
    // A stroke reaches half its width beyond the path. A whole width is added, so a path just
    // outside the clip still shows its edge.
    return context.clipBoundingBox().inset(-lineWidth / zoom, -lineWidth / zoom);
}

}  // namespace

void ArtworkOutline::drawPath(const Path& path, double zoom, DrawingContext& context,
                              const Color& color) {
    if (isUsable(zoom) && path.controlPointBox().intersects(visibleBox(zoom, context)))
        strokeThinly(path, zoom, context, color);
}

void ArtworkOutline::drawFrame(const Path& path, double zoom, DrawingContext& context,
                               const Color& color) {
    if (!isUsable(zoom)) return;
    // Needs no test of the box: a frame out of sight has no dashes left.
    strokeThinly(visibleDashes(path, zoom, visibleBox(zoom, context)), zoom, context, color);
}

void ArtworkOutline::drawCaption(std::string_view caption, Point place, double zoom,
                                 DrawingContext& context) {
    if (!isUsable(zoom)) return;
    const FontIntent font{.family = "Helvetica", .face = "Helvetica", .size = captionSize};
    const auto text = NativeText::placed({paddingLeft, paddingTop},
                                         {{.text = std::string(caption), .font = font}}, false);
    const SavedState saved(context);
    // The order matters: the place is in user space, and only what follows it is in points. Scaled
    // first, the place itself would be divided by the zoom.
    context.translate(place.x, place.y);
    context.scale(1 / zoom, 1 / zoom);
    context.setAlpha(1);
    context.setBlendMode(BlendMode::normal);
    context.setAntialiasing(true);
    context.setFillColor({ColorSpace::sRGB(), {0.09, 0.1, 0.12}});
    context.fill(
        Rect{0, 0, text.bounds.width + 2 * paddingLeft, text.bounds.height + 2 * paddingTop});
    text.draw(context, {ColorSpace::sRGB(), {1, 1, 1}});
}

Point ArtworkOutline::captionPlaceBelow(const Rect& textBounds, double zoom) {
    // The distance is one on the screen: at zoom 2 it is 2 units.
    return {textBounds.minX(), textBounds.maxY() + captionDistance / zoom};
}

void ArtworkOutline::drawText(const NativeText& text, double zoom, DrawingContext& context,
                              const Color& color) {
    drawPath(text.path(), zoom, context, color);
    if (text.hasGlyphsWithoutOutlines())
        drawCaption(missingOutlinesCaption, captionPlaceBelow(text.bounds, zoom), zoom, context);
}

}  // namespace zerafin
