/*
 * Makes, checks, edits and encodes gradients, and finds the location of a point along them.
 * isValid holds the rules for a whole gradient, and the other parts lean on it: edits change a
 * copy and return it only if it passes, and the coders throw for a gradient that fails. A gradient
 * filled in by hand is not checked until then.
 */
#include "core/color/GradientPaint.h"

#include <algorithm>
#include <cmath>

#include "core/base/NativeDocumentError.h"

namespace zerafin {

namespace {

constexpr double maximumCoordinate = 1000;
// Keeps start and end apart, which parameter() needs because it divides by the length of the axis.
constexpr double minimumLength = 1e-6;
constexpr ClosedRange<double> radialAspectRange{1e-6, 1e6};
constexpr ClosedRange<double> locationRange{0, 1};

bool isUsable(double coordinate) {
    // False for NaN too, since a comparison with NaN never holds.
    return std::abs(coordinate) <= maximumCoordinate;
}
bool isUsable(Point p) {
    return isUsable(p.x) && isUsable(p.y);
}

bool isUsableLabRange(const std::vector<double>& range) {
    // The size comes first, as the bounds are then read by index. Both pairs need a lower bound
    // truly below the upper one.
    return range.size() == 4 &&
           std::ranges::all_of(range, [](double bound) { return isUsable(bound); }) &&
           range[0] < range[1] && range[2] < range[3];
}

bool haveDistinctIDs(const SharedList<GradientStop>& stops) {
    // Looks for each stop's id among the stops before it. The cost grows with the square of the
    // count, but isValid has limited that to 32 by the time it calls this.
    for (auto stop = stops.begin(); stop != stops.end(); ++stop)
        if (std::find_if(stops.begin(), stop,
                         [&](const auto& other) { return other.id == stop->id; }) != stop)
            return false;
    return true;
}

std::optional<GradientPaint> ifValid(GradientPaint gradient) {
    if (!gradient.isValid()) return std::nullopt;
    return gradient;
}

std::optional<std::size_t> stopIndex(const GradientPaint& gradient, const UUID& id) {
    const auto found = std::ranges::find(gradient.stops, id, &GradientStop::id);
    if (found == gradient.stops.end()) return std::nullopt;
    return found - gradient.stops.begin();
}

[[noreturn]] void refuse() {
    throw NativeDocumentError(NativeDocumentError::invalidContent);
}

}  // namespace

GradientPaint GradientPaint::linear(Point end, SharedList<GradientStop> stops, Point start) {
    GradientPaint gradient;
    gradient.start = start;
    gradient.end = end;
    gradient.stops = std::move(stops);
    return gradient;
}

GradientPaint GradientPaint::radial(Point end, SharedList<GradientStop> stops, Point start) {
    auto gradient = linear(end, std::move(stops), start);
    gradient.kind = Kind::radial;
    return gradient;
}

GradientPaint GradientPaint::initial(Kind kind, const SourceColor& color) {
    const SharedList<GradientStop> stops{
        {.id = UUID::random(), .location = 0, .color = color},
        {.id = UUID::random(), .location = 1, .color = SourceColor::rgb(1, 1, 1)}};
    // The default starts make the difference: the linear gradient runs from the left edge at (0,
    // 0.5) across the whole width, the radial one from the centre with half the width as its
    // radius.
    return kind == Kind::linear ? linear({1, 0.5}, stops) : radial({1, 0.5}, stops);
}

bool GradientPaint::isValid() const {
    if (sourceLabRange && !isUsableLabRange(*sourceLabRange)) return false;
    // Applies to linear gradients as well, although parameter() doesn't use the aspect for them.
    if (!radialAspectRange.contains(radialAspect)) return false;
    if (stops.size() < 2 || stops.size() > maximumStops || !haveDistinctIDs(stops)) return false;
    if (!isUsable(start) || !isUsable(end) || length(end - start) < minimumLength) return false;

    // The midpoint of the last stop is checked too, though no stop follows it.
    for (const auto& stop : stops)
        if (!locationRange.contains(stop.location) || !stop.color.isValid() ||
            !GradientStop::midpointRange.contains(stop.midpoint))
            return false;
    // Stops may share a location, which gives a hard edge, as in 0, 0.5, 0.5, 1.
    return std::ranges::is_sorted(stops, {}, &GradientStop::location);
}

Point GradientPaint::localPoint(Point p, const Rect& bounds) {
    return {bounds.minX() + bounds.extentX() * p.x, bounds.minY() + bounds.extentY() * p.y};
}

double GradientPaint::parameter(Point p) const {
    const Point axis = end - start, offset = p - start;
    // Projects the point on the axis, so that its distance to the side has no effect. From (0,
    // 0.5) to (1, 0.5), the point (0.25, 0.9) gives 0.25.
    if (kind == Kind::linear) return dot(offset, axis) / dot(axis, axis);
    // Dividing y by the aspect turns the ellipse into a circle, where the location is a ratio of
    // two distances from the centre.
    return std::hypot(offset.x, offset.y / radialAspect) /
           std::hypot(axis.x, axis.y / radialAspect);
}

std::optional<GradientPaint> GradientPaint::movingGeometryHandle(bool movesStart, Point to) const {
    auto edited = *this;
    if (movesStart) {
        // Moves the end by as much as the centre, so the radius stays: with the centre going from
        // x = 0.5 to 0.75, an end at 1 goes to 1.25.
        if (kind == Kind::radial) edited.end = end + to - start;
        edited.start = to;
    } else {
        edited.end = to;
    }
    return ifValid(std::move(edited));
}

std::optional<GradientPaint> GradientPaint::settingMidpoint(const UUID& afterStop,
                                                            double to) const {
    if (!GradientStop::midpointRange.contains(to)) return std::nullopt;
    const auto index = stopIndex(*this, afterStop);
    // The last stop has no next one, and two stops at the same location have no way between them,
    // so neither has a midpoint to set.
    if (!index || *index + 1 == stops.size()) return std::nullopt;
    if (!(stops[*index + 1].location > stops[*index].location)) return std::nullopt;

    auto edited = *this;
    edited.stops.edit()[*index].midpoint = to;
    return ifValid(std::move(edited));
}

std::optional<GradientPaint> GradientPaint::movingStop(const UUID& id, double to) const {
    if (!locationRange.contains(to)) return std::nullopt;
    const auto index = stopIndex(*this, id);
    if (!index) return std::nullopt;

    auto edited = *this;
    auto& moved = edited.stops.edit();
    moved[*index].location = to;
    // The index is of no use after sorting, so the location is set first. Being stable, the sort
    // keeps a stop on its side of another when both end up at the same location.
    std::ranges::stable_sort(moved, {}, &GradientStop::location);
    return ifValid(std::move(edited));
}

std::string_view title(GradientPaint::Interpolation interpolation) {
    return interpolation == GradientPaint::Interpolation::okLab ? "OKLab" : "Source components";
}

void encode(json::Writer& out, const GradientStop& stop) {
    if (!GradientStop::midpointRange.contains(stop.midpoint)) refuse();
    // json::encode<GradientStop> names the general template, so the call doesn't come back to this
    // overload.
    json::encode<GradientStop>(out, stop);
}

void decode(const json::Value& in, GradientStop& stop) {
    json::decodeFields(in, stop);
    if (!GradientStop::midpointRange.contains(stop.midpoint)) refuse();
}

void encode(json::Writer& out, const GradientPaint& gradient) {
    if (!gradient.isValid()) refuse();
    json::encode<GradientPaint>(out, gradient);
}

void decode(const json::Value& in, GradientPaint& gradient) {
    // The fields are read first and checked together, since rules such as the order of the stops
    // span several of them. When this throws, the gradient may already hold the refused values.
    json::decodeFields(in, gradient);
    if (!gradient.isValid()) refuse();
}

}  // namespace zerafin
