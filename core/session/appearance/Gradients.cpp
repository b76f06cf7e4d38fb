// Gradients, in fields and on the canvas.

#include <algorithm>
#include <cmath>

#include "core/color/GradientSampler.h"
#include "core/model/ArtworkColorPolicy.h"
#include "core/session/DocumentSession.h"
#include "core/session/appearance/AppearanceEdit.h"
#include "core/session/appearance/GradientAxis.h"
#include "platform/base/FindByID.h"

namespace zerafin {

namespace {

constexpr double stopDistance = 14;  // of the handles from the axis, in view points

// A NaN would pass through std::clamp unchanged, as its comparisons are all false, so it becomes
// the least value here.
double clamped(double value, double least, double greatest) {
    return std::isnan(value) ? least : std::clamp(value, least, greatest);
}

}  // namespace

// Empty both when the selection has no common paint and when that paint is no gradient. The edits
// below use this as their test that there are stops to work on.
std::optional<GradientPaint> DocumentSession::commonGradient(PaintChannel channel) const {
    const auto paint = commonPaint(channel);
    const auto* gradient = paint ? paint->gradient() : nullptr;
    return gradient ? std::optional(*gradient) : std::nullopt;
}

// ---- On the canvas

bool DocumentSession::canEditGradientOnCanvas(PaintChannel channel) const {
    if (editNewObjectAppearance() || pointEditing()) return false;
    const auto object = selectedObject();
    return object && isEditable(*object) &&
           !(channel == PaintChannel::fill && object->geometry.is<LineGeometry>()) &&
           commonGradient(channel);
}

// A channel that can't be edited is treated like none, so asking for it ends gradient editing. The
// tool is switched because selectedGradientObject() gives nothing under any other tool.
void DocumentSession::editGradientOnCanvas(std::optional<PaintChannel> channel) {
    const Command command(*this);
    cancelGesture();
    if (channel && !canEditGradientOnCanvas(*channel)) channel.reset();
    if (channel) tool = EditorTool::selection;
    gradientChannel = channel;
}

// The object whose gradient is edited there.
std::optional<DrawingObject> DocumentSession::selectedGradientObject() const {
    if (!gradientChannel() || tool() != EditorTool::selection || pointEditing() ||
        editNewObjectAppearance())
        return std::nullopt;
    auto object = selectedObject();
    if (!object || !isEditable(*object) ||
        !paintOn(object->appearance, *gradientChannel()).gradient())
        return std::nullopt;
    return object;
}

// The handles come in a fixed order: start, end, then each stop followed by its midpoint if it has
// one. cycleGradientHandle() walks through them in this order.
std::vector<DocumentSession::PlacedGradientHandle> DocumentSession::gradientHandles() const {
    const auto object = selectedGradientObject();
    if (!object) return {};
    const GradientPaint& gradient = *paintOn(object->appearance, *gradientChannel()).gradient();
    const GradientAxis axis(*object, gradient);
    const Point way = axis.end - axis.start;
    // The tiny floor avoids a division by zero when start and end coincide. The direction across
    // is then zero as well, and all handles fall on the same point.
    const double extent = std::max(length(way), 1e-12);
    // A unit vector at right angles to the axis: a way of {100, 0} gives {0, 1}.
    const Point across{-way.y / extent, way.x / extent};

    // Stops lie beside the axis, and those too close to others further out.
    const auto& stops = gradient.stops;
    std::vector<Point> places;
    for (std::size_t i = 0; i < stops.size(); ++i) {
        // Each earlier stop nearer than 14 view points pushes this one a row further out. On an
        // axis of 100 at zoom 1, stops at 0 and 0.1 are 10 apart, so they lie 14 and 28 from the
        // axis. At zoom 2 they are 20 apart and share the first row. Dividing the distance by the
        // zoom keeps it the same on screen.
        int row = 1;
        for (std::size_t j = 0; j < i; ++j)
            row += std::abs(stops[j].location - stops[i].location) * extent * zoom() < stopDistance;
        places.push_back(axis.start + way * stops[i].location +
                         across * (row * stopDistance / zoom()));
    }
    std::vector<PlacedGradientHandle> handles{{{GradientHandle::start}, axis.start},
                                              {{GradientHandle::end}, axis.end}};
    for (std::size_t i = 0; i < stops.size(); ++i) {
        handles.push_back({{GradientHandle::stop, stops[i].id}, places[i]});
        // Stops at the same location have no room for a midpoint between them. The handle lies on
        // the line between the two placed stops, which slants when they are in different rows.
        if (i + 1 < stops.size() && stops[i + 1].location > stops[i].location)
            handles.push_back({{GradientHandle::midpoint, stops[i].id},
                               places[i] + (places[i + 1] - places[i]) * stops[i].midpoint});
    }
    return handles;
}

// The remembered handle counts only while it is among those shown, since its stop may have been
// deleted or its midpoint may have vanished. Otherwise the remembered stop is taken, or the first
// one.
std::optional<GradientHandle> DocumentSession::selectedGradientHandle() const {
    if (!gradientChannel()) return std::nullopt;
    const auto remembered = gradientSelection().handles.find(*gradientChannel());
    if (remembered != gradientSelection().handles.end() &&
        std::ranges::any_of(gradientHandles(), [&](const auto& placed) {
            return placed.handle == remembered->second;
        }))
        return remembered->second;
    const auto stop = gradientStopID(*gradientChannel());
    return stop ? std::optional(GradientHandle{GradientHandle::stop, *stop}) : std::nullopt;
}

// A remembered stop can belong to a gradient that has since been replaced, so its id is looked up
// again in the current one. With no match the first stop serves, so a gradient that has stops
// always yields an id.
std::optional<UUID> DocumentSession::gradientStopID(PaintChannel channel) const {
    const auto gradient = commonGradient(channel);
    if (!gradient || gradient->stops.empty()) return std::nullopt;
    const auto remembered = gradientSelection().stops.find(channel);
    if (remembered != gradientSelection().stops.end() &&
        findByID(gradient->stops, remembered->second))
        return remembered->second;
    return gradient->stops.front().id;
}

// Only a stop handle changes the remembered stop. Choosing the start, the end or a midpoint leaves
// the stop as it was.
void DocumentSession::rememberGradientHandle(PaintChannel channel, const GradientHandle& handle) {
    auto& selection = gradientSelection.edit();
    selection.handles[channel] = handle;
    if (handle.kind == GradientHandle::stop) selection.stops[channel] = handle.stopID;
}

void DocumentSession::selectGradientStop(PaintChannel channel, UUID id) {
    const Command command(*this);
    const auto gradient = commonGradient(channel);
    if (isInteracting() || !gradient || !findByID(gradient->stops, id)) return;
    rememberGradientHandle(channel, {GradientHandle::stop, id});
}

void DocumentSession::cycleGradientHandle(bool backward) {
    const Command command(*this);
    const auto handles = gradientHandles();
    if (isInteracting() || handles.empty()) return;
    const auto selected = selectedGradientHandle();
    const auto found = std::ranges::find_if(
        handles, [&](const auto& placed) { return placed.handle == selected; });
    // Without a match the count starts at the first handle, so a step forward goes to the second.
    const std::size_t from = found == handles.end() ? 0 : found - handles.begin();
    // Adding the size less one steps back without going below zero: from 0 of 5 handles it gives 4
    // % 5, the last one.
    const auto& next = handles[(from + (backward ? handles.size() - 1 : 1)) % handles.size()];
    rememberGradientHandle(*gradientChannel(), next.handle);
}

// The distances are in the gradient's own units, where 1 is the full width or height of the
// object's bounds. For a stop or midpoint dx changes its place along the gradient and dy is
// ignored.
bool DocumentSession::nudgeGradientHandle(double dx, double dy) {
    const Attempt attempt(*this);
    const auto handle = selectedGradientHandle();
    if (isInteracting() || !handle || !canEditGradientOnCanvas(*gradientChannel())) return false;
    // Both optionals hold a value here: a selected handle implies a channel, and
    // canEditGradientOnCanvas() requires a common gradient.
    const GradientPaint gradient = *commonGradient(*gradientChannel());
    std::optional<GradientPaint> moved;
    if (handle->kind == GradientHandle::start || handle->kind == GradientHandle::end) {
        const bool isStart = handle->kind == GradientHandle::start;
        moved = gradient.movingGeometryHandle(
            isStart, (isStart ? gradient.start : gradient.end) + Point{dx, dy});
    } else {
        const auto* stop = findByID(gradient.stops, handle->stopID);
        if (!stop || dx == 0) return false;
        // A stop at 0.95 nudged by 0.1 ends at 1, not 1.05. A midpoint stays between 0.01 and
        // 0.99, so it never reaches either of its stops.
        moved = handle->kind == GradientHandle::stop
                    ? gradient.movingStop(stop->id, clamped(stop->location + dx, 0, 1))
                    : gradient.settingMidpoint(stop->id, clamped(stop->midpoint + dx, 0.01, 0.99));
    }
    return moved && setGradient(*gradientChannel(), *moved);
}

bool DocumentSession::resetGradientMidpoint(UUID stopID) {
    const Attempt attempt(*this);
    if (isInteracting() || !gradientChannel() || !canEditGradientOnCanvas(*gradientChannel()))
        return false;
    // The common gradient can be read without a test because canEditGradientOnCanvas() has just
    // required one.
    const auto changed = commonGradient(*gradientChannel())->settingMidpoint(stopID, 0.5);
    if (!changed) return false;
    rememberGradientHandle(*gradientChannel(), {GradientHandle::midpoint, stopID});
    return setGradient(*gradientChannel(), *changed);
}

// ---- In fields

bool DocumentSession::setGradient(PaintChannel channel, GradientPaint value) {
    const Attempt attempt(*this);
    const auto current = commonGradient(channel);
    // With no common gradient to edit, this is a plain change of paint and setPaint() takes it
    // over. The checks below are for changes to a gradient that is already there.
    if (!current) return setPaint(channel, value);
    if (!value.isValid() || (channel == PaintChannel::fill && !appearanceSupportsFill()))
        return false;
    // The new gradient is judged together with the one it replaces, not by its own colours alone.
    if (!ArtworkColorPolicy::permitsGradientEdit(value, *current, palette(), paletteOnly()))
        return refuse(notInPalette);
    return applyAppearanceEdit(AppearanceEdit::paint(channel, value),
                               "Edit " + std::string(rawValue(channel)) + " Gradient");
}

// Builds a gradient of this kind from the common paint. Its handles are opened on the canvas only
// once the paint is set, as editGradientOnCanvas() needs the gradient to be there.
bool DocumentSession::useGradient(PaintChannel channel, GradientPaint::Kind kind) {
    const Attempt attempt(*this);
    const auto gradient = gradientOfKind(kind, commonPaint(channel));
    if (!gradient || !setGradient(channel, *gradient)) return false;
    editGradientOnCanvas(channel);
    return true;
}

bool DocumentSession::setGradientStop(PaintChannel channel, UUID id, SourceColor color) {
    const Attempt attempt(*this);
    auto gradient = commonGradient(channel);
    const auto* stop = gradient ? findByID(gradient->stops, id) : nullptr;
    if (!stop) return false;
    // The stop is carried over as an index, so that nothing relies on the pointer once edit() has
    // opened the list for writing.
    const auto position = stop - gradient->stops.vector().data();
    gradient->stops.edit()[position].color = color;
    return setGradient(channel, *gradient);
}

bool DocumentSession::setGradientStopLocation(PaintChannel channel, UUID id, double location) {
    const Attempt attempt(*this);
    const auto gradient = commonGradient(channel);
    const auto moved = gradient ? gradient->movingStop(id, location) : std::nullopt;
    return moved && setGradient(channel, *moved);
}

std::optional<UUID> DocumentSession::addGradientStop(PaintChannel channel, double location) {
    const Attempt attempt(*this);
    auto gradient = commonGradient(channel);
    // Written as a negated range so that NaN, for which both comparisons are false, is refused
    // too.
    if (!gradient || gradient->stops.size() >= GradientPaint::maximumStops ||
        !(location >= 0 && location <= 1))
        return std::nullopt;
    // Under Palette Only a mixed colour might not be in the palette, so the first swatch is used,
    // and an empty palette adds no stop. Otherwise the new stop takes the colour the gradient
    // already has at this place.
    std::optional<SourceColor> color;
    if (paletteOnly()) {
        if (!palette().swatches.empty()) color = palette().swatches.front().color;
    } else if (const auto sampler = GradientSampler::make(*gradient)) {
        color = sampler->sample(location);
    }
    if (!color) return std::nullopt;

    const GradientStop added{.id = UUID::random(), .location = location, .color = *color};
    auto& stops = gradient->stops.edit();
    // Relies on the stops being sorted by location and keeps them so. A new stop goes after those
    // at the same location: 0.5 added to 0, 0.5 and 1 gets index 2.
    stops.insert(std::ranges::upper_bound(stops, location, {}, &GradientStop::location), added);
    if (!setGradient(channel, *gradient)) return std::nullopt;
    // Remembered only after the edit has gone through, so that a refused stop is never selected.
    gradientSelection.edit().stops[channel] = added.id;
    return added.id;
}

bool DocumentSession::deleteGradientStop(PaintChannel channel, UUID id) {
    const Attempt attempt(*this);
    auto gradient = commonGradient(channel);
    // At least two stops must stay, so deletion is refused from two downwards.
    if (!gradient || gradient->stops.size() <= 2 || !findByID(gradient->stops, id)) return false;
    std::erase_if(gradient->stops.edit(), [&](const auto& stop) { return stop.id == id; });
    return setGradient(channel, *gradient);
}

}  // namespace zerafin
