/*
 * Resizes an artboard by one of its handles, from the press to the step in the history.
 * beginArtboardResize() checks the target, takes the snapshot, activates the board and starts the
 * drag. Each update works out a box in the board's old coordinates, then puts a resized board and
 * its shifted objects into the session's two previews, always starting from `original` and
 * `before`. The end commits what the previews show, or hands a click without movement on to the
 * object under it.
 */
#include "core/session/drags/ArtboardResizeDrag.h"

#include <algorithm>

#include "core/geometry/Coordinates.h"
#include "core/session/artboards/ArtboardResize.h"
#include "platform/base/FindByID.h"

namespace zerafin {

// The board to resize must already be the active one: `original` is read from the session, not
// looked up by the target's id.
DocumentSession::ArtboardResizeDrag::ArtboardResizeDrag(DocumentSession& session, Point view,
                                                        Snapshot before,
                                                        const ArtboardResizeTarget& target)
    : Drag(session, resizingArtboard, view, std::move(before)),
      handle(target.handle),
      pressed(view),
      original(session.artboard()) {}

void DocumentSession::ArtboardResizeDrag::prepareSnapping(SnapScene& scene, GestureModifiers) {
    scene.restrictLayoutToBounds = false;
}

// In the coordinates that the artboard has had so far.
Rect DocumentSession::ArtboardResizeDrag::draggedBox(Point way, GestureModifiers modifiers) {
    const Size size = original.bounds.size();
    // Whole-pixel sizes take the place of snapping to the scene unless control is held. This way
    // never asks the scene, so matches left by an earlier update are cleared here.
    const ScaleSnapSettings& scale = session.snapping().scale;
    if (scale.enabled && !modifiers.contains(GestureModifiers::control)) {
        session.snapMatches = std::vector<SnapMatch>();
        session.snapMessage = "Scale Snap · whole-pixel sizes";
        return draggedArtboardBox(size, handle, way, &scale);
    }
    // A handle that changes only one side asks for snapping on that axis alone.
    const Point direction = fraction(handle);
    const SnapQuery query{.points = {position(handle, draggedArtboardBox(size, handle, way))},
                          .axes = static_cast<SnapAxes>((direction.x != 0 ? xAxis : noAxis) |
                                                        (direction.y != 0 ? yAxis : noAxis))};
    const Point offset = snapped(query, modifiers, [&](SnapQuery filled) {
        filled.settings.pixel = true;
        return scene->snapPoint(filled);
    });
    // The correction is added to the way and the box worked out again, so it goes through the same
    // rules for this handle as the pointer's own way.
    return draggedArtboardBox(size, handle, way + offset);
}

bool DocumentSession::ArtboardResizeDrag::update(const Pointer& pointer) {
    const Point way = pointer.view - pressed;
    // Once past the click distance it stays a drag, even if the pointer comes back to the press.
    hasMoved |= length(way) >= clickDistance;
    if (!hasMoved) return false;

    // View points become whole document units: at a zoom of 4, a way of 31 points is 7.75 and
    // becomes 8.
    const Rect box = draggedBox(rounded(way * (1 / session.zoom())), pointer.modifiers);
    const Artboard resized = withBox(original, box);
    if (!resized.isValid()) return false;
    DrawingObjects objects = before.objects;
    // An origin other than zero moves the board's own coordinate system, so its objects need new
    // coordinates to stay where they are on the canvas.
    if (box.origin() != Point{})
        for (std::size_t i = 0; i < objects.size(); ++i) {
            if (before.objects[i].artboardID != original.id) continue;
            objects.edit(i) = keptInPlace(before.objects[i], box.origin());
            if (!objects[i].isValid()) return false;
        }

    auto boards = before.artboards;
    *findByID(boards.edit(), original.id) = resized;
    // Both previews are set only after every check has passed; an invalid size or object leaves
    // the last valid pair on show.
    session.artboardPreview = std::move(boards);
    session.transformPreview = std::move(objects);
    const auto whole = [](double extent) { return std::to_string(static_cast<long long>(extent)); };
    session.message = "Resize artboard · " + whole(box.width) + " × " + whole(box.height) + " px";
    return true;
}

void DocumentSession::ArtboardResizeDrag::end(const Pointer& pointer) {
    // A click just inside the edge means the object there.
    const Point master = session.masterPoint(pressed);
    if (!hasMoved && original.frame().contains(master) && session.objectAtMaster(master, false)) {
        session.beginGesture(pressed, pointer.modifiers);
        return session.endGesture(pressed, pointer.modifiers);
    }
    commitArtboards("Resize Artboard", {.validatesLinkedGroups = false});
}

// ---- In the session

bool DocumentSession::beginArtboardResize(ArtboardResizeTarget target, Point view) {
    const Attempt attempt(*this);
    const auto* board = findByID(artboards(), target.artboardID);
    if (tool() != EditorTool::selection || !view.isFinite() || !board || !board->isVisible ||
        board->isLocked)
        return false;
    cancelGesture();
    // Taken after a running gesture is cancelled and before the board is activated, so that
    // cancelling or undoing goes back to the state before this press.
    const Snapshot before = captureSnapshot();
    activateArtboard(target.artboardID);
    begin(std::make_shared<ArtboardResizeDrag>(*this, view, before, target), {});
    return true;
}

std::optional<ResizeHandle> DocumentSession::activeArtboardResize() const {
    const auto* resize = dynamic_cast<const ArtboardResizeDrag*>(drag().get());
    return resize ? std::optional(resize->handle) : std::nullopt;
}

}  // namespace zerafin
