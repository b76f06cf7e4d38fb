// Presses, moves and releases of the pointer, as far as all drags share them.

#include <algorithm>

#include "core/session/CanvasObjectIndex.h"
#include "core/session/drags/CornerDrag.h"
#include "core/session/drags/Drag.h"
#include "core/session/drags/GradientDrag.h"
#include "core/session/drags/GuideDrag.h"
#include "core/session/drags/MarqueeDrag.h"
#include "core/session/drags/MoveDrag.h"
#include "core/session/drags/PanDrag.h"
#include "core/session/drags/PenDrag.h"
#include "core/session/drags/ResizeDrag.h"
#include "core/session/drags/RotateDrag.h"
#include "core/session/drags/ShapeDrag.h"

namespace zerafin {

namespace {

// Panning wins when both modifiers are held.
bool wantsSelection(GestureModifiers modifiers) {
    return modifiers.contains(GestureModifiers::temporarySelection) &&
           !modifiers.contains(GestureModifiers::pan);
}

}  // namespace

// ---- Press

void DocumentSession::beginGesture(Point view, GestureModifiers modifiers) {
    const Command command(*this);
    if (!view.isFinite()) return;
    temporarySelectionRequested = wantsSelection(modifiers);
    cancelGesture();
    const bool pans = modifiers.contains(GestureModifiers::pan);
    // These two tools do their work at the press and start no drag.
    if (tool() == EditorTool::text && !pans) {
        createText(view);
        return;
    }
    if (tool() == EditorTool::eyedropper && !pans) {
        sampleAppearance(view);
        return;
    }
    const CanvasPress press{.modifiers = modifiers};
    // Worked out twice, because activating the artboard under the pointer can change what the
    // press hits. Panning and gradient handles leave the active artboard as it is.
    CanvasTarget target = canvasTarget(view, press, false);
    if (!pans && !std::holds_alternative<GradientHandle>(target)) {
        activateArtboard(view);
        target = canvasTarget(view, press, false);  // now that it is the active one
    }
    if (const auto* guide = std::get_if<LayoutGuide>(&target)) {
        selectGuide(guide->id);
        return begin(std::make_shared<GuideDrag>(*this, view, *guide, false), modifiers);
    }
    if (!pans) {
        selectedGuideID = std::nullopt;
        if (tool() != EditorTool::selection && !canDraw()) return;
    }
    // Point editing has to be on before dragFor() runs, since it offers the press to
    // dragOfPoints() only then.
    if (std::holds_alternative<canvas::LineEndpoint>(target))
        beginPointEditing(selectedIDs().front());
    // Without a drag, as after a refusal, nothing starts. Otherwise the first update runs at the
    // place of the press, so a drag can show something before the pointer moves.
    if (auto made = dragFor(target, view, modifiers)) {
        begin(std::move(made), modifiers);
        updateGesture(view, modifiers);
    }
}

// Makes a drag the running one and builds its snapping scene. Without attraction the scene stays
// empty, and Drag::snapped() then passes on an empty answer. The scene is built once from the
// objects at the press, without those the drag itself changes, and the drag can adjust it last.
void DocumentSession::begin(std::shared_ptr<Drag> next, GestureModifiers modifiers) {
    drag = next;
    message = next->description();
    snapMessage = "";
    if (!snapping().hasAttraction()) return;
    const IDSet excluded = next->objectsNotToSnapTo();
    next->scene.emplace(selectableObjects().filtered(
                            [&](const auto& object) { return !excluded.contains(object.id); }),
                        next->boardToSnapTo());
    next->prepareSnapping(*next->scene, modifiers);
}

// The order of the questions decides: panning comes before everything, gradient handles before
// point editing, and point editing before the tools and the object's own handles. A null result
// means that no drag begins.
std::shared_ptr<DocumentSession::Drag> DocumentSession::dragFor(const CanvasTarget& target,
                                                                Point view,
                                                                GestureModifiers modifiers) {
    const bool shift = modifiers.contains(GestureModifiers::shift);
    const bool option = modifiers.contains(GestureModifiers::option);
    if (modifiers.contains(GestureModifiers::pan)) return std::make_shared<PanDrag>(*this, view);

    if (const auto* handle = std::get_if<GradientHandle>(&target))
        if (const auto object = selectedGradientObject())
            return std::make_shared<GradientDrag>(*this, view, *handle, *object);
    // When no point drag is made here, the press goes on to the cases below.
    if (pointEditing())
        if (auto made = dragOfPoints(view, modifiers)) return made;
    if (tool() == EditorTool::pen) return std::make_shared<PenDrag>(*this, view);
    if (std::holds_alternative<canvas::Drawing>(target)) {
        if (const auto reason = newObjectColorUnavailableReason()) {
            refuse(*reason);
            return nullptr;
        }
        return std::make_shared<ShapeDrag>(*this, view);
    }
    if (const auto* object = std::get_if<DrawingObject>(&target))
        return dragOfObject(*object, view, shift, option);
    if (const auto* handle = std::get_if<ResizeHandle>(&target))
        return std::make_shared<ResizeDrag>(*this, view, *handle);
    if (std::holds_alternative<canvas::CornerRadius>(target))
        if (const auto object = selectedObject())
            return std::make_shared<CornerDrag>(*this, view, *object);
    if (const auto pivot = selectionPivot();
        pivot && std::holds_alternative<canvas::Rotation>(target))
        return std::make_shared<RotateDrag>(*this, view, *pivot);
    // Also reached by a corner or rotation target whose object or pivot is not there.
    return std::make_shared<MarqueeDrag>(*this, view, shift);
}

std::shared_ptr<DocumentSession::Drag> DocumentSession::dragOfObject(const DrawingObject& object,
                                                                     Point view, bool shift,
                                                                     bool option) {
    // Must come before the selection changes below, so that cancelling brings the old selection
    // back.
    const Snapshot before = captureSnapshot();
    std::optional<UUID> clicked;
    const auto repeat = std::ranges::find_if(objects(), [&](const auto& owner) {
        return owner.circularRepeat && std::ranges::find(owner.circularRepeat->copies, object.id) !=
                                           owner.circularRepeat->copies.end();
    });
    if (repeat != objects().end()) {
        // A press on any copy of a circular repeat selects the whole repeat, whatever the
        // modifiers.
        selectedIDs = repeat->circularRepeat->members();
    } else {
        const bool isSelected = selectedIDs().contains(object.id);
        const IDSet unit = committedObjectIndex().expandedToGroups({object.id});
        // Shift adds an unselected object with its group. One that is already selected stays so
        // for now, and its id goes along to the drag. With option held, shift does not extend the
        // selection.
        if (shift && !option) {
            if (isSelected)
                clicked = object.id;
            else
                selectedIDs = selectedIDs().united(unit);
        } else if (!isSelected) {
            // A press on something already selected keeps the whole selection, so that several
            // objects can be moved together.
            selectedIDs = unit;
        }
    }
    return std::make_shared<MoveDrag>(*this, view, before, selectedIDs(), option, clicked);
}

// ---- Move

void DocumentSession::updateGesture(Point view, GestureModifiers modifiers,
                                    std::function<void()> presentArtboard) {
    const Command command(*this);
    if (!view.isFinite()) return;
    // An artboard pressed but not yet moved has no drag. It gets one once the pointer is 3 view
    // points away from the press.
    if (pendingArtboardMove()) {
        if (length(view - pendingArtboardMove()->start) >= clickDistance)
            observation.batch([&] { startPendingArtboardMove(view, modifiers, presentArtboard); });
        return;
    }
    // This copy of the pointer keeps the drag alive if its own update cancels the gesture, as
    // CornerDrag does for a linked radius that does not fit.
    const auto running = drag();
    if (!running) return;
    temporarySelectionRequested = wantsSelection(modifiers);
    running->lastPoint = view;
    try {
        if (!running->update({view, modifiers})) return;
        // Linked rectangles and repeats follow each other while they are dragged, too.
        if (transformPreview() && !isMovingArtboard() && !activeArtboardResize()) {
            // Worked out from the state before the drag, so that followers do not build on an
            // earlier preview. Drags of artboards skip this.
            const auto all =
                followingRepeatsAndLinks(running->before, *transformPreview(), selectedIDs());
            transformPreview = all;
            repeatedPreview = {all, all};  // no need to work it out again for the canvas
        }
    } catch (const std::exception&) {
        cancelGesture();
        refuseFailure();
    }
}

// Runs the last position again with the new modifiers, so that pressing or letting go of a key
// shows at once, without a move of the pointer.
void DocumentSession::updateModifiers(GestureModifiers modifiers) {
    const Command command(*this);
    temporarySelectionRequested = wantsSelection(modifiers);
    updateTemporaryTool();
    if (drag() && !isPanning()) updateGesture(drag()->lastPoint, modifiers);
}

// ---- Release

void DocumentSession::endGesture(Point view, GestureModifiers modifiers) {
    const Command command(*this);
    // A press or move at such a place is ignored, but a release has to end the gesture, so it
    // cancels.
    if (!view.isFinite()) return cancelGesture();
    // Released within the click distance, a pending move was just a click and activates its
    // artboard. The pending move is cleared first, so nothing takes it for a running one.
    if (pendingArtboardMove() && length(view - pendingArtboardMove()->start) < clickDistance) {
        const UUID clicked = pendingArtboardMove()->artboardID;
        pendingArtboardMove = std::nullopt;
        activateArtboard(clicked);
        temporarySelectionRequested = wantsSelection(modifiers);
        updateTemporaryTool();
        return;
    }
    // Brings the preview to the place of the release, as end() commits what is shown.
    updateGesture(view, modifiers);
    // Asked for again after the update, which may have turned a pending artboard move into a drag
    // or cancelled the one that ran. The local copy keeps the drag alive while end() resets the
    // session.
    if (const auto running = drag()) running->end({view, modifiers});
}

// Makes an object of the shape that is shown.
void DocumentSession::commitDrawing(const Snapshot& before) {
    // All of this is read before the reset, which clears the drawing preview and updates the
    // temporary tool.
    const auto drawn = drawingPreview();
    const EditorTool drawnWith = tool();
    const ObjectAppearance appearance = newObjectAppearance(drawnWith);
    const auto colorReason = newObjectColorUnavailableReason();
    resetGestureState();
    if (!drawn) return;
    if (colorReason) {
        refuse(*colorReason);
        return;
    }
    if (drawnWith == EditorTool::pen) pointEditing = std::nullopt;
    DrawingObjects edited = objects();
    edited.push_back(*drawn);
    if (!commitEdit(std::move(edited), {drawn->id}, "Create " + std::string(rawValue(drawnWith)),
                    {.before = before}))
        return;
    // The tool takes over this appearance only after the object has been committed.
    updateToolSettings([&](auto& settings) { settings[drawnWith] = appearance; });
    presentSelectionInspector();
}

// Forgets the running gesture with all its previews, but leaves the document as it is and does not
// call the drag's cancel(). Callers that still need a preview must copy it first. The temporary
// tool comes last, when no drag is left.
void DocumentSession::resetGestureState() {
    drag = nullptr;
    pendingArtboardMove = std::nullopt;
    snapMatches = std::vector<SnapMatch>();
    snapMessage = "";
    preview = std::nullopt;
    previewGeometry = std::nullopt;
    drawingObjectID = std::nullopt;
    artboardPreview = std::nullopt;
    marquee = std::nullopt;
    transformPreview = std::nullopt;
    isPanning = false;
    message = "";
    updateTemporaryTool();
}

// ---- What runs

bool DocumentSession::isDragging(std::initializer_list<int> kinds) const {
    // False when nothing is being dragged.
    return drag() && std::ranges::find(kinds, static_cast<int>(drag()->kind)) != kinds.end();
}

// An artboard move that still waits for the click distance counts, though it has no drag yet.
bool DocumentSession::isInteracting() const {
    return drag() || pendingArtboardMove();
}
bool DocumentSession::isMovingObjects() const {
    return isDragging({Drag::moving, Drag::copying});
}
bool DocumentSession::isCopyDragging() const {
    return isDragging({Drag::copying, Drag::copyingVertices});
}
// The cast gives null both without a drag and for a drag of another kind. Resizing an artboard is
// not included; activeArtboardResize() answers for that.
std::optional<ResizeHandle> DocumentSession::activeResizeHandle() const {
    const auto* resize = dynamic_cast<const ResizeDrag*>(drag().get());
    return resize ? std::optional(resize->handle) : std::nullopt;
}
bool DocumentSession::isRotating() const {
    return isDragging({Drag::rotating});
}
bool DocumentSession::isRoundingCorners() const {
    return isDragging({Drag::roundingCorners});
}
bool DocumentSession::isDraggingGradient() const {
    return isDragging({Drag::gradient});
}
bool DocumentSession::isMovingGuide() const {
    return isDragging({Drag::movingGuide, Drag::creatingGuide});
}
bool DocumentSession::isCreatingGuide() const {
    return isDragging({Drag::creatingGuide});
}
// Already true while the move is pending, before the pointer has gone far enough.
bool DocumentSession::isMovingArtboard() const {
    return pendingArtboardMove() || isDragging({Drag::movingArtboard, Drag::copyingArtboard});
}
// While the move is pending there is no kind to ask for, so its `duplicate` flag decides.
bool DocumentSession::isCopyingArtboard() const {
    return isDragging({Drag::copyingArtboard}) ||
           (pendingArtboardMove() && pendingArtboardMove()->duplicate);
}
bool DocumentSession::isArtboardMovePending() const {
    return pendingArtboardMove().has_value();
}

}  // namespace zerafin
