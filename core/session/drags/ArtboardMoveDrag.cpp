/*
 * Moves an artboard, or a copy of it with its objects, along with the pointer. beginArtboardMove()
 * checks the request, takes a snapshot and starts the drag; update() then rebuilds the preview
 * from that snapshot, and end() commits it. The document's own lists stay as they are until then.
 * A press on a title may first wait as a pending move, which startPendingArtboardMove() turns into
 * a drag.
 */
#include "core/session/drags/ArtboardMoveDrag.h"

#include <algorithm>

#include "core/geometry/Coordinates.h"
#include "platform/base/FindByID.h"

namespace zerafin {

DocumentSession::ArtboardMoveDrag::ArtboardMoveDrag(DocumentSession& session, Point view,
                                                    Snapshot before, Artboard moved,
                                                    std::optional<ArtboardCopy> copy)
    : Drag(session, copy ? copyingArtboard : movingArtboard, view, std::move(before)),
      copy(std::move(copy)),
      pressed(view),
      original(std::move(moved)) {}

std::string DocumentSession::ArtboardMoveDrag::description() const {
    return copy ? "Drag to duplicate artboard and contents" : "Moving artboard";
}

bool DocumentSession::ArtboardMoveDrag::update(const Pointer& pointer) {
    const Point way = pointer.view - pressed;
    // Once set, this stays set, so a pointer that returns to the place of the press moves the
    // artboard back instead of leaving the last preview.
    hasMoved |= length(way) >= clickDistance;
    if (!hasMoved) return false;

    Artboard moved = copy ? copy->board : original;
    // Reckoned from the original position each time, so rounding errors do not add up. A way of 40
    // at zoom 2 moves the artboard by 20.
    moved.position = original.position + rounded(way * (1 / session.zoom()));
    if (!moved.hasIntegralPlacement()) return false;

    auto boards = before.artboards;
    if (copy)
        boards.push_back(std::move(moved));
    else
        *findByID(boards.edit(), moved.id) = moved;
    session.artboardPreview = std::move(boards);
    // Objects are placed relative to their artboard, so those of the copy need adding only once,
    // however far it is dragged.
    if (copy && !session.transformPreview()) {
        auto objects = before.objects;
        objects.append(copy->objects);
        session.transformPreview = std::move(objects);
    }
    return true;
}

void DocumentSession::ArtboardMoveDrag::end(const Pointer&) {
    if (!copy || !session.artboardPreview()) {
        commitArtboards("Move Artboard", {.validatesLinkedGroups = false});
        return;
    }
    if (!commitArtboards("Duplicate Artboard", {.validatesLinkedGroups = false}, copy->board.id))
        return;
    const auto mode = session.previewModes().find(original.id);
    if (mode == session.previewModes().end()) return;
    // Taken out before the edit, since changing the map may invalidate the iterator.
    const ArtboardPreview kept = mode->second;
    session.previewModes.edit()[copy->board.id] = kept;
}

// ---- In the session

bool DocumentSession::beginArtboardMove(UUID id, Point view, bool duplicate) {
    const Attempt attempt(*this);
    const auto* found = findByID(artboards(), id);
    if (!view.isFinite() || !found || !found->isVisible || found->isLocked ||
        (duplicate && artboards().size() >= maximumArtboards))
        return false;
    // A copy, because found points into a list that cancelling or activating may change.
    const Artboard moved = *found;
    if (isInteracting() || hasCurrentColorPickerDraft()) cancelGesture();
    // Taken before the artboard is activated, so that cancelling can restore the previous one.
    const Snapshot before = captureSnapshot();
    activateArtboard(moved.id);

    std::optional<ArtboardCopy> copy;
    if (duplicate) {
        copy = duplicated(moved);
        NativeDocumentContent content = before.content();
        content.artboards.push_back(copy->board);
        content.objects.append(copy->objects);
        if (!acceptsContent(content, before)) return false;
    }
    begin(std::make_shared<ArtboardMoveDrag>(*this, view, before, moved, std::move(copy)), {});
    return true;
}

ArtboardCopy DocumentSession::duplicated(const Artboard& board) const {
    Artboard copy{.id = UUID::random(),
                  .name = nextArtboardName(),
                  .bounds = board.bounds,
                  .position = board.position,
                  .previewColor = board.previewColor,
                  .layout = board.layout};
    // Guides need ids of their own, or those of the copy and the original could not be told apart.
    if (!copy.layout.guides.empty())
        for (auto& guide : copy.layout.guides.edit()) guide.id = UUID::random();
    return {std::move(copy), board.layers,
            objects().filtered([&](const auto& object) { return object.artboardID == board.id; })};
}

void DocumentSession::startPendingArtboardMove(Point view, GestureModifiers modifiers,
                                               const std::function<void()>& presentArtboard) {
    // There must be a pending move. The drag starts at the original press, so the way already
    // covered counts.
    const PendingArtboardMove pressed = *pendingArtboardMove();
    pendingArtboardMove = std::nullopt;
    beginArtboardMove(pressed.artboardID, pressed.start, pressed.duplicate);
    if (!isMovingArtboard()) return;
    updateGesture(view, modifiers);
    if (artboardPreview() && presentArtboard) presentArtboard();
}

const Artboard* DocumentSession::draggedArtboardCopy() const {
    const auto* move = dynamic_cast<const ArtboardMoveDrag*>(drag().get());
    // Null without a drag and for a plain move. The copy still has the position of the original;
    // only the preview holds the dragged one.
    return move && move->copy ? &move->copy->board : nullptr;
}

}  // namespace zerafin
