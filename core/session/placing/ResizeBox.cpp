#include "core/session/placing/ResizeBox.h"

#include <algorithm>
#include <cmath>

namespace zerafin {

namespace {

// A box that grows about its middle keeps whole edges when its size stays even or odd.
double parityOf(double extent) {
    return std::fmod(std::round(extent), 2);
}

double draggedExtent(double start, double span, double offset) {
    return span == 0 ? start : std::max(start + offset / span, std::min(start, 1.0));
}

double wholeExtent(double wanted, double start, double anchor) {
    if (anchor != 0.5) return std::max(std::round(wanted), 1.0);
    const double parity = parityOf(start);
    return std::max(2 * std::round((wanted - parity) / 2) + parity, parity == 0 ? 2.0 : 1.0);
}

// The side that follows another one, which has gone to a level.
double followingExtent(double wanted, double start, double anchor) {
    if (anchor != 0.5) return std::max(std::round(wanted), 1.0);
    const double parity = parityOf(start);
    return std::max(2 * std::ceil((wanted - parity) / 2 - 0.5) + parity, parity == 0 ? 2.0 : 1.0);
}

std::optional<double> keptParity(double start, double anchor) {
    return anchor == 0.5 ? std::optional(parityOf(start)) : std::nullopt;
}

}  // namespace

ResizeAnchor BoxResize::anchor() const {
    ResizeAnchor result = resizeAnchorFraction(handle, origin, fromCenter);
    if (!sides.width) result.span.x = 0;
    if (!sides.height) result.span.y = 0;
    return result;
}

bool BoxResize::isProportional() const {
    return keepsAspect && sides.width && sides.height;
}

bool BoxResize::isCorner() const {
    const Point direction = fraction(handle);
    return direction.x != 0 && direction.y != 0;
}

ResizableSides BoxResize::leadingSides() const {
    const Point direction = fraction(handle);
    if (!isCorner()) return {direction.x != 0, direction.y != 0};
    constexpr double leastRatio = 0.1;
    return {start.extentX() >= leastRatio * start.extentY(),
            start.extentY() >= leastRatio * start.extentX()};
}

bool BoxResize::widthLeads(Size wanted) const {
    const ResizableSides leading = leadingSides();
    if (leading.width != leading.height) return leading.width;
    return std::abs(wanted.width / start.extentX() - 1) >=
           std::abs(wanted.height / start.extentY() - 1);
}

Rect BoxResize::placed(double width, double height) const {
    const Point fixed = anchor().anchor;
    return {start.minX() + fixed.x * (start.extentX() - width),
            start.minY() + fixed.y * (start.extentY() - height), width, height};
}

Rect BoxResize::resized(Point offset) const {
    const auto [fixed, span] = anchor();
    const double oldWidth = start.extentX(), oldHeight = start.extentY();
    double width = draggedExtent(oldWidth, span.x, offset.x);
    double height = draggedExtent(oldHeight, span.y, offset.y);
    if (isProportional()) {
        const auto following = [&](double wanted) {
            if (wholePixels) return std::round(wanted);
            return anySize ? wanted : std::max(wanted, 1.0);
        };
        if (widthLeads({width, height}))
            height = following(oldHeight * width / oldWidth);
        else
            width = following(oldWidth * height / oldHeight);
    }
    if (wholePixels) {
        width = wholeExtent(width, oldWidth, fixed.x);
        height = wholeExtent(height, oldHeight, fixed.y);
    }
    return placed(width, height);
}

Rect BoxResize::snapped(const Rect& proposed, const ScaleSnapSettings& scale) const {
    const auto [fixed, span] = anchor();
    const double oldWidth = start.extentX(), oldHeight = start.extentY();
    const auto nearestWidth = [&] {
        return scale.nearest(proposed.extentX(), keptParity(oldWidth, fixed.x));
    };
    const auto nearestHeight = [&] {
        return scale.nearest(proposed.extentY(), keptParity(oldHeight, fixed.y));
    };
    if (!isProportional())
        return placed(span.x == 0 ? proposed.extentX() : nearestWidth(),
                      span.y == 0 ? proposed.extentY() : nearestHeight());
    const auto following = [&](double wanted, double old, double anchor) {
        return anySize ? wanted : followingExtent(wanted, old, anchor);
    };
    if (widthLeads(proposed.size())) {
        const double width = nearestWidth();
        return placed(width, following(oldHeight * width / oldWidth, oldHeight, fixed.y));
    }
    const double height = nearestHeight();
    return placed(following(oldWidth * height / oldHeight, oldWidth, fixed.x), height);
}

Point BoxResize::followingAspect(Point offset, Point change) const {
    if (!isProportional() || !isCorner()) return offset;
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
