/*
 * Works out the box a selection gets while a handle is dragged. BoxResize divides the drag by the
 * span of its anchor to get a wanted size and, where the aspect is kept, picks the side that
 * leads. ResizeRules then limits both sides, lets the other one follow the leading factor and
 * places the result about the fixed point. Snapping takes a proposed box instead and moves its
 * sides to levels of the scale. Sizes are derived from the starting box, so rounding doesn't add
 * up during a drag.
 */
#include "core/session/placing/ResizeBox.h"

#include <algorithm>
#include <cmath>

namespace zerafin {

namespace {

// A box that grows about its middle keeps whole edges when its size stays even or odd.
double parityOf(double extent) {
    return std::fmod(std::round(extent), 2);
}

// About the middle, the size moves in steps of two: from 5, a wanted 8.2 becomes 9, not 8. An even
// size can't go below 2, or it would turn odd.
double wholeExtent(double wanted, double start, double anchor) {
    if (anchor != 0.5) return std::max(std::round(wanted), 1.0);
    const double parity = parityOf(start);
    return std::max(2 * std::round((wanted - parity) / 2) + parity, parity == 0 ? 2.0 : 1.0);
}

// The side that follows another one, which has gone to a level.
double followingExtent(double wanted, double start, double anchor) {
    if (anchor != 0.5) return std::max(std::round(wanted), 1.0);
    const double parity = parityOf(start);
    // Halves go down here, unlike in wholeExtent: from 5, a wanted 6 stays 5 instead of becoming
    // 7.
    return std::max(2 * std::ceil((wanted - parity) / 2 - 0.5) + parity, parity == 0 ? 2.0 : 1.0);
}

std::optional<double> keptParity(double start, double anchor) {
    return anchor == 0.5 ? std::optional(parityOf(start)) : std::nullopt;
}

// Gives the other side what following(factor, before, anchor) makes of the leading one's factor.
template <class Following>
void letFollow(std::optional<BoxSide> leading, Size& size, Size old, Point fixed,
               Following following) {
    // The factor comes from the leading side after its limits or snapping, so the other side
    // follows the size really reached. The old leading side must not be zero.
    if (leading == BoxSide::width)
        size.height = following(size.width / old.width, old.height, fixed.y);
    if (leading == BoxSide::height)
        size.width = following(size.height / old.height, old.width, fixed.x);
}

}  // namespace

BoxSide moreChangedSide(Size scale) {
    return std::abs(scale.width - 1) >= std::abs(scale.height - 1) ? BoxSide::width
                                                                   : BoxSide::height;
}

Rect ResizeRules::resized(const Rect& box, Size wanted, Point fixed, std::optional<BoxSide> leading,
                          bool keepsParity) const {
    const Size old = box.size();
    const auto allowed = [&](double side, double before, double anchor) {
        // A side that hasn't changed keeps even a fractional size.
        if (side == before || anySize) return side;
        // A side already below 1 may stay as it is, but not shrink further.
        if (!wholePixels) return std::max(side, std::min(before, 1.0));
        return wholeExtent(side, before, keepsParity ? anchor : 0);
    };
    const auto following = [&](double factor, double before, double anchor) {
        if (factor == 1) return before;
        const double side = before * factor;
        // Rounding comes before parity and can decide it: 4 times 1.2 is 4.8, then 5, and about
        // the middle 6. Directly, 4.8 would give 4.
        return allowed(wholePixels ? std::round(side) : side, before, anchor);
    };
    Size size = old;
    if (sides.width) size.width = allowed(wanted.width, old.width, fixed.x);
    if (sides.height) size.height = allowed(wanted.height, old.height, fixed.y);
    letFollow(leading, size, old, fixed, following);
    return zerafin::resized(box, size, fixed, wholePlace);
}

ResizeAnchor BoxResize::anchor() const {
    ResizeAnchor result = resizeAnchorFraction(handle, origin, fromCenter);
    if (!rules.sides.width) result.span.x = 0;
    if (!rules.sides.height) result.span.y = 0;
    return result;
}

// At a corner, a side under a tenth of the other can't lead, since small drags of it would mean
// huge factors. In a box of 200 by 10 only the width leads.
ResizableSides BoxResize::leadingSides() const {
    const Point direction = fraction(handle);
    if (direction.x == 0 || direction.y == 0) return {direction.x != 0, direction.y != 0};
    constexpr double leastRatio = 0.1;
    return {rules.sides.width && start.extentX() >= leastRatio * start.extentY(),
            rules.sides.height && start.extentY() >= leastRatio * start.extentX()};
}

std::optional<BoxSide> BoxResize::leadingSide(Size wanted) const {
    if (!rules.keepsAspect(keepsAspect)) return std::nullopt;
    const ResizableSides leading = leadingSides();
    if (leading.width != leading.height) return leading.width ? BoxSide::width : BoxSide::height;
    return moreChangedSide({wanted.width / start.extentX(), wanted.height / start.extentY()});
}

Rect BoxResize::resized(Point offset) const {
    const auto [fixed, span] = anchor();
    const auto dragged = [](double side, double span, double offset) {
        // Dragging past the fixed point stops at 1, or at the starting size if that is smaller, so
        // the box never flips.
        return span == 0 ? side : std::max(side + offset / span, std::min(side, 1.0));
    };
    const Size wanted{dragged(start.extentX(), span.x, offset.x),
                      dragged(start.extentY(), span.y, offset.y)};
    return rules.resized(start, wanted, fixed, leadingSide(wanted), true);
}

Rect BoxResize::snapped(const Rect& proposed, const ScaleSnapSettings& scale) const {
    const auto [fixed, span] = anchor();
    const Size old = start.size();
    Size size = proposed.size();
    const auto leading = leadingSide(size);
    // With a leading side only that one snaps; otherwise each side that the handle moves does.
    if (leading ? leading == BoxSide::width : span.x != 0)
        size.width = scale.nearest(size.width, keptParity(old.width, fixed.x));
    if (leading ? leading == BoxSide::height : span.y != 0)
        size.height = scale.nearest(size.height, keptParity(old.height, fixed.y));

    const auto following = [&](double factor, double before, double anchor) {
        const double side = before * factor;
        return rules.anySize ? side : followingExtent(side, before, anchor);
    };
    letFollow(leading, size, old, fixed, following);
    return zerafin::resized(start, size, fixed);
}

// Corrects the other coordinate after one has changed: for 200 by 100 with spans of 1, an x of 50
// gives a y of 25. If both changed, x goes first.
Point BoxResize::followingAspect(Point offset, Point change) const {
    const Point direction = fraction(handle);
    if (!rules.keepsAspect(keepsAspect) || direction.x == 0 || direction.y == 0) return offset;
    const ResizableSides leading = leadingSides();
    const Point span = anchor().span;
    const double width = start.extentX(), height = start.extentY();
    if (change.x != 0 && leading.width) {
        const double newWidth = std::max(width + offset.x / span.x, 1.0);
        return {offset.x, span.y * (newWidth * height / width - height)};
    }
    if (change.y != 0 && leading.height) {
        const double newHeight = std::max(height + offset.y / span.y, 1.0);
        return {span.x * (newHeight * width / height - width), offset.y};
    }
    return offset;
}

}  // namespace zerafin
