#include "core/render/CanvasSurface.h"

#include <algorithm>

#include "core/geometry/Coordinates.h"

namespace zerafin {
namespace {

// In pixels. What lies around the visible part is drawn in advance, for scrolling, as far as there
// are objects.
constexpr double visibleMargin = 192, extentMargin = 16;
// Moving by fractions of a pixel brings this much more into view, even of a board that is all in
// view. What lies there would have to be drawn for a line of pixels.
constexpr double leastMargin = 1;
// How far ahead of the visible part the surface is moved when scrolling has reached its edge.
constexpr double lead = 64;
constexpr double maximumPixels = 1 << 25;  // an 8K screen

double area(const Rect& rect) {
    return rect.width * rect.height;
}

// Where the surface lies along one axis.
struct Span {
    double low, length;
};
Span place(double clipLow, double clipHigh, double extentLow, double extentHigh, double margin,
           const Span* before) {
    const double wanted = std::max(clipHigh - clipLow + 2 * margin, before ? before->length : 0);
    const double length = std::min(wanted, extentHigh - extentLow);
    double low = clipLow - margin;
    if (before) {
        const double ahead = std::min(lead, margin);
        low = std::min(std::max(before->low, clipHigh + ahead - length), clipLow - ahead);
    }
    return {std::max(std::min(low, extentHigh - length), extentLow), length};
}

// The parts of a rectangle that another one doesn't cover.
std::vector<Rect> uncovered(const Rect& whole, const Rect& covered) {
    const Rect common = whole.intersected(covered);
    if (common.isEmpty()) return {whole};
    std::vector<Rect> parts;
    const auto add = [&](double minX, double minY, double maxX, double maxY) {
        if (minX < maxX && minY < maxY) parts.push_back(Rect::fromEdges(minX, minY, maxX, maxY));
    };
    add(whole.minX(), whole.minY(), whole.maxX(), common.minY());
    add(whole.minX(), common.maxY(), whole.maxX(), whole.maxY());
    add(whole.minX(), common.minY(), common.minX(), common.maxY());
    add(common.maxX(), common.minY(), whole.maxX(), common.maxY());
    return parts;
}

}  // namespace

void Areas::add(const Rect& rect) {
    constexpr std::size_t maximumCount = 16;
    if (rect.isNull()) return;
    for (Rect& known : rects) {
        const Rect both = known.united(rect);
        if (area(both) <= area(known) + area(rect)) return void(known = both);
    }
    if (rects.size() < maximumCount)
        rects.push_back(rect);
    else
        rects.back() = rects.back().united(rect);
}

std::size_t CanvasSurface::byteCount() const {
    constexpr std::size_t bytesPerPixel = 5;  // a colour, and the coverage of what is being drawn
    return bitmap ? bytesPerPixel * bitmap->width() * bitmap->height() : 0;
}

// Finds what changed. Objects that came, went or passed others leave the rest as it was.
void CanvasSurface::takeOver(const DrawingObjects& next) {
    std::optional<IDTable> before, after;  // made when the order is no longer the same
    // How many places ahead an object lies in the other list; negative when it isn't there.
    const auto distance = [](const IDTable& positions, const UUID& id, std::size_t from) {
        const auto position = positions.find(id);
        return position ? static_cast<std::ptrdiff_t>(*position - from) : -1;
    };
    std::vector<Rect> nextBounds;
    nextBounds.reserve(next.size());
    std::size_t i = 0;
    const auto leave = [&] { outdated.add(bounds[i++]); };
    for (std::size_t j = 0; j < next.size(); j++) {
        // Of two objects that passed each other, the one that went further has moved.
        while (i < objects.size() && objects[i].id != next[j].id) {
            if (!before) before = positionsByID(objects), after = positionsByID(next);
            const auto there = distance(*after, objects[i].id, j);
            const auto here = distance(*before, next[j].id, i);
            if (there >= 0 && (here < 0 || here >= there)) break;
            leave();
        }
        const bool isThere = i < objects.size() && objects[i].id == next[j].id;
        if (isThere && (objects.sharesRecord(i, next, j) || objects[i] == next[j])) {
            nextBounds.push_back(bounds[i++]);
            continue;
        }
        if (isThere) leave();
        nextBounds.push_back(next[j].visualBounds());
        outdated.add(nextBounds.back());
    }
    while (i < objects.size()) leave();

    objects = next;
    bounds = std::move(nextBounds);
    extent = Rect::null();
    for (const Rect& each : bounds) extent = extent.united(each);
}

bool CanvasSurface::update(const DrawingObjects& next, const Look& wanted, const View& view) {
    if (!next.sharesStorage(objects)) takeOver(next);

    // What is there follows the view by whole pixels.
    const Point way = view.origin - origin;
    constexpr double noise = 1e-6;  // of adding up distances
    const bool isInPlace = isWhole(Point{withoutNoise(way.x, noise), withoutNoise(way.y, noise)});
    if (look != wanted || !(isInPlace || (view.isMoving && outdated.all().empty()))) {
        window = Rect::null();
        look = wanted;
        origin = view.origin;
    } else {
        const Point step = rounded(way);
        origin = origin + step;
        window = window.translated(step.x, step.y);
    }

    const bool isNew = window.isNull();
    bool isComplete = true;
    if (isNew || window.intersected(view.seen) != view.seen) isComplete = cover(view);
    for (const Rect& changed : outdated.all())
        if (isComplete && !isNew)
            isComplete = render(toPixels().apply(changed).inset(-1, -1).integral());
    if (!isComplete) return false;
    outdated.clear();
    return true;
}

void CanvasSurface::draw(DrawingContext& context) const {
    const SavedState saved(context);
    context.concatenate(context.transform().inverted());
    context.setAntialiasing(false);
    context.setInterpolation(Interpolation::none);
    context.draw(bitmap->image(), bitmapFrame());
}

// Fresh memory costs more than all the drawing, so there may be some room left.
bool CanvasSurface::canHold(const Rect& area) const {
    const auto isFitting = [](double length, int room) {
        return length <= room && room <= 2 * length;
    };
    return bitmap && bitmap->colorSpace() == look->space &&
           isFitting(area.width, bitmap->width()) && isFitting(area.height, bitmap->height());
}

// Brings the surface to what is seen, with a margin while there is room for that, and draws what
// wasn't there. When all is drawn anew, as in every frame of zooming, the margin waits for the next
// scrolling.
bool CanvasSurface::cover(const View& view) {
    const bool isNew = window.isNull();
    const Rect& clip = view.seen;
    const Rect whole = toPixels()
                           .apply(extent)
                           .inset(-extentMargin, -extentMargin)
                           .intersected(view.frame)
                           .integral()
                           .united(clip)
                           .inset(-leastMargin, -leastMargin);
    Rect next;
    for (const double margin : {isNew && bitmap ? leastMargin : visibleMargin, leastMargin}) {
        const Span beforeX{window.x, margin > leastMargin ? window.width : 0};
        const Span beforeY{window.y, margin > leastMargin ? window.height : 0};
        const Span x = place(clip.minX(), clip.maxX(), whole.minX(), whole.maxX(), margin,
                             isNew ? nullptr : &beforeX);
        const Span y = place(clip.minY(), clip.maxY(), whole.minY(), whole.maxY(), margin,
                             isNew ? nullptr : &beforeY);
        next = {x.low, y.low, x.length, y.length};
        if (area(next) <= maximumPixels) break;
    }
    if (area(next) > maximumPixels) return false;

    if (canHold(next)) {
        if (!isNew)
            bitmap->scroll(static_cast<int>(window.x - next.x),
                           static_cast<int>(window.y - next.y));
    } else {
        // Whoever zooms in needs more in every frame.
        const double growth = isNew && bitmap ? 1.25 : 1;
        auto other = BitmapContext::create(static_cast<int>(next.width * growth),
                                           static_cast<int>(next.height * growth), look->space);
        if (!other) return false;
        if (!isNew) other->draw(bitmap->image(), bitmapFrame().translated(-next.x, -next.y));
        bitmap = std::move(other);
    }
    const auto missing = uncovered(next, window);
    window = next;
    return std::ranges::all_of(missing, [&](const Rect& part) { return render(part); });
}

bool CanvasSurface::render(const Rect& part) {
    const Rect pixels = part.intersected(window);
    if (pixels.isEmpty()) return true;
    const Rect seen = toPixels().inverted().apply(pixels.inset(-1, -1));
    std::vector<std::size_t> positions;
    for (std::size_t i = 0; i < bounds.size(); i++)
        if (bounds[i].intersects(seen)) positions.push_back(i);

    const SavedState saved(*bitmap);
    bitmap->translate(-window.x, -window.y);
    bitmap->clip(Path::rectangle(pixels), FillRule::nonZero);
    bitmap->setFillColor(look->paper);
    bitmap->fill(pixels);
    bitmap->concatenate(toPixels());
    return ArtworkRenderer::draw(objects.picking(positions), *bitmap, look->cmykBlendingProfile,
                                 look->options);
}

}  // namespace zerafin
