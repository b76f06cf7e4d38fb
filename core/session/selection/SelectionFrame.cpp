/*
 * Derives the frame of the selection, and what is placed around it, from the selected objects. The
 * base is a box with a transform that puts it in the document; the outline, the handle positions,
 * the usual pivot and the rotation zones are computed from these two. The box of several objects
 * is kept between calls until the displayed objects or the selection change.
 */
#include <cmath>
#include <numbers>

#include "core/geometry/Coordinates.h"
#include "core/session/CanvasObjectIndex.h"
#include "core/session/DocumentSession.h"
#include "core/session/placing/ResizableSelection.h"

namespace zerafin {

namespace {

// Rotation begins just outside a corner. In view points.
constexpr double rotationZoneStart = 9, rotationZoneEnd = 24;

}  // namespace

std::optional<Rect> DocumentSession::selectionBounds() const {
    if (const auto object = selectedObject())
        return object->geometry.is<LineGeometry>() ? object->selectionBounds() : object->bounds();
    const auto box = selectionDisplayBounds();
    return box ? std::optional(withExtents(*box)) : std::nullopt;
}

// Exact, so that what is resized by it takes the size that was asked for, and can come back. Every
// handle and every field asks for it, several times for each event of the pointer.
std::optional<Rect> DocumentSession::selectionDisplayBounds() const {
    const auto& objects = displayedObjectIndex().objects();
    const IDSet& selected = selectedIDs();
    // The kept list is compared by its storage, not object by object. A null box is kept as well,
    // so a selection without one isn't measured again at each call.
    if (!keptSelectionBox || !keptSelectionBox->objects.sharesStorage(objects) ||
        keptSelectionBox->selection != selected)
        keptSelectionBox = {objects, selected, outlineBounds(objects, selected)};
    const Rect& box = keptSelectionBox->box;
    return box.isNull() ? std::nullopt : std::optional(box);
}

std::optional<Rect> DocumentSession::selectionBoundsOfGroup(const UUID& groupID) const {
    return displayedObjectIndex().groupSelectionBounds(groupID);
}

// A single object is framed in its own directions, several ones by an upright box.
std::optional<DocumentSession::SelectionFrame> DocumentSession::selectionFrame() const {
    if (const auto object = selectedObject())
        return SelectionFrame{object->localSelectionBounds(), object->selectionFrameTransform()};
    if (const auto box = selectionDisplayBounds()) return SelectionFrame{*box, {}};
    return std::nullopt;
}

std::optional<Path> DocumentSession::selectionFramePath() const {
    const auto frame = selectionFrame();
    if (!frame) return std::nullopt;
    return Path::rectangle(frame->box).transformed(frame->transform.affine());
}

std::optional<Point> DocumentSession::selectionHandlePosition(ResizeHandle handle) const {
    const auto frame = selectionFrame();
    if (!frame) return std::nullopt;
    return frame->transform.applying(position(handle, frame->box));
}

// Several objects have another box after every turn. They keep the centre of the last one, or they
// would wander while the user tries angles.
std::optional<Point> DocumentSession::selectionPivot() const {
    // A turn counts only for the very selection it was made with. Otherwise the centre of the
    // present frame is taken.
    if (const auto& last = repeatOperation())
        if (const auto* turn = std::get_if<Rotation>(&*last);
            turn && turn->selection == selectedIDs())
            return turn->center;
    const auto frame = selectionFrame();
    if (!frame) return std::nullopt;
    return frame->transform.applying({frame->box.midX(), frame->box.midY()});
}

ResizeHandle DocumentSession::resizeCursorHandle(ResizeHandle handle) const {
    const auto object = selectedObject();
    if (!object || object->selectionFrameTransform().isIdentity()) return handle;

    constexpr ResizeHandle clockwise[] = {ResizeHandle::right,  ResizeHandle::bottomRight,
                                          ResizeHandle::bottom, ResizeHandle::bottomLeft,
                                          ResizeHandle::left,   ResizeHandle::topLeft,
                                          ResizeHandle::top,    ResizeHandle::topRight};
    // Only the direction matters, so the linear part is enough. The stretch is left out because it
    // would bend diagonals: at a width scaled by 8, a corner would point about 7° off the
    // horizontal and round to a side handle.
    const Point way =
        object->selectionFrameTransform().unstretched().affine().applyLinear(fraction(handle));
    // y grows downwards, so angles grow clockwise, like the list above, which starts at angle 0
    // with right. The right handle of an object turned by 90° points straight down: atan2 gives
    // π/2, which is 2 eighths and thus bottom.
    const double eighths = std::round(std::atan2(way.y, way.x) / (std::numbers::pi / 4));
    // The eighths go from -4 to 4, and adding 8 keeps the index from being negative. Upwards is
    // -2, and (-2 + 8) % 8 = 6 is top; -4 and 4 both give left.
    return clockwise[(static_cast<int>(eighths) + 8) % 8];
}

std::optional<ResizeHandle> DocumentSession::rotationZoneHandle(Point point) const {
    const auto frame = selectionFrame();
    if (!frame) return std::nullopt;
    const Point local = frame->transform.unapplying(point);

    for (const auto corner : {ResizeHandle::topLeft, ResizeHandle::topRight,
                              ResizeHandle::bottomRight, ResizeHandle::bottomLeft}) {
        const Point handle = position(corner, frame->box);
        // Measured in the document and scaled to view points, so the ring looks equally wide at
        // every zoom. A distance of 6 units is too near at zoom 1, but makes 12 points and lies
        // inside at zoom 2.
        const double distance = length(point - frame->transform.applying(handle)) * zoom();
        if (distance < rotationZoneStart || distance > rotationZoneEnd) continue;
        // The side is judged in the frame's own directions, so it holds for turned frames too.
        // Points towards the inside, or along an edge, have an opposite sign in one direction and
        // are passed over; 0 still counts as outside.
        const Point beyond = local - handle, outward = fraction(corner);
        if (outward.x * beyond.x >= 0 && outward.y * beyond.y >= 0) return corner;
    }
    return std::nullopt;
}

std::optional<double> DocumentSession::selectionRotation() const {
    // Of several objects, the first in stacking order gives the angle for all.
    const auto ordered = stackingOrdered(selectedIn(displayedObjects()));
    if (ordered.empty()) return std::nullopt;
    return ordered.front().selectionFrameTransform().angle();
}

std::vector<PathVertex> DocumentSession::lineHandles() const {
    // The ends of a line give way to the vertices of point editing and to gradient handles.
    if (tool() != EditorTool::selection || pointEditing() || !gradientHandles().empty()) return {};
    const auto object = selectedObject();
    const auto* line = object ? object->geometry.as<LineGeometry>() : nullptr;
    if (!line) return {};
    // The ids stay those of the line's own vertices; only the positions are taken into the
    // document.
    const auto placed = [&](const PathVertex& vertex) {
        return PathVertex{vertex.id, object->transform.applying(vertex.position)};
    };
    return {placed(line->start), placed(line->end)};
}

}  // namespace zerafin
