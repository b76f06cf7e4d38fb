#include "core/session/drags/GradientDrag.h"

#include <algorithm>
#include <cmath>

#include "core/geometry/Coordinates.h"
#include "core/model/ReplacedObjects.h"
#include "core/session/appearance/AppearanceEdit.h"
#include "core/session/appearance/GradientAxis.h"
#include "platform/base/Text.h"

namespace zerafin {

namespace {

// Only the coordinates that change by a whole unit, and by more than the least distance, go over to
// the new place.
Point following(Point from, Point way, Point to, double least) {
    const auto changes = [&](double distance) {
        return std::round(distance) != 0 && std::abs(distance) > least;
    };
    return {changes(way.x) ? to.x : from.x, changes(way.y) ? to.y : from.y};
}

}  // namespace

DocumentSession::GradientDrag::GradientDrag(DocumentSession& session, Point view,
                                            const GradientHandle& handle, DrawingObject edited)
    : Drag(session, Drag::gradient, view, session.captureSnapshot()),
      handle(handle),
      channel(*session.gradientChannel()),
      object(std::move(edited)),
      gradient(*paintOn(object.appearance, channel).gradient()),
      pressed(view) {
    session.rememberGradientHandle(channel, handle);
}

std::string DocumentSession::GradientDrag::description() const {
    return "Editing " + asciiLowercased(rawValue(channel)) + " gradient";
}

// Where an end of the axis goes with the pointer, as a fraction of the object's box.
Point DocumentSession::GradientDrag::endFollowing(Point place, bool isStart) const {
    const GradientAxis axis(object, gradient);
    const Point from = isStart ? gradient.start : gradient.end,
                placed = isStart ? axis.start : axis.end, way = place - start;
    const Point target = following(placed, way, rounded(place), 0);
    if (target == placed) return from;

    // Thin artwork may have its axis between whole points, and a hand's tremble would turn the
    // colours there. It is thin in its own directions, however it lies on the artboard.
    const ObjectTransform& frame = object.transform;
    const Rect box = object.geometry.bounds();
    const Point local = frame.unapplying(target) - box.origin(), localWay = frame.localPoint(way);
    const Size stretch = frame.stretch();
    return following(from, {localWay.x * stretch.width, localWay.y * stretch.height},
                     {local.x / box.width, local.y / box.height}, clickDistance / session.zoom());
}

std::optional<GradientPaint> DocumentSession::GradientDrag::moved(Point place) const {
    if (handle.kind == GradientHandle::start || handle.kind == GradientHandle::end) {
        const bool isStart = handle.kind == GradientHandle::start;
        return gradient.movingGeometryHandle(isStart, endFollowing(place, isStart));
    }
    // Stops and midpoints keep to the axis.
    const GradientAxis axis(object, gradient);
    const Point way = axis.end - axis.start;
    const double along = dot(place - start, way) / std::max(dot(way, way), 1e-12);
    const auto stop = std::ranges::find(gradient.stops, handle.stopID, &GradientStop::id);
    if (stop == gradient.stops.end() || std::isnan(along)) return std::nullopt;
    if (handle.kind == GradientHandle::stop)
        return gradient.movingStop(stop->id, std::clamp(stop->location + along, 0.0, 1.0));
    const auto next = stop + 1;
    if (next == gradient.stops.end() || next->location <= stop->location) return std::nullopt;
    return gradient.settingMidpoint(
        stop->id,
        std::clamp(stop->midpoint + along / (next->location - stop->location), 0.01, 0.99));
}

bool DocumentSession::GradientDrag::update(const Pointer& pointer) {
    if (length(pointer.view - pressed) < 0.5) {
        session.transformPreview = std::nullopt;
        return true;
    }
    const auto changed = moved(session.worldPoint(pointer.view));
    if (!changed) return true;
    DrawingObject painted = object;
    AppearanceEdit::paint(channel, *changed).changeObject(painted);
    session.transformPreview = replacing(before.objects, std::move(painted));
    return true;
}

void DocumentSession::GradientDrag::end(const Pointer&) {
    if (!session.transformPreview()) return finishClick(session.selectedIDs());
    if (!commitPreview("Edit " + std::string(rawValue(channel)) + " Gradient")) return;
    if (const auto edited = session.commonGradient(channel))
        session.remember(AppearanceEdit::paint(channel, *edited));
}

}  // namespace zerafin
