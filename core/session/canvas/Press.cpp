/*
 * Carries out a press on the canvas: it edits at once, begins a gesture, or hands back an action
 * for the caller to complete. The target from canvasTarget() is tried kind by kind, and a branch
 * that acts returns. A branch whose conditions don't hold lets the press through to the next, and
 * what is left at the end becomes a gesture. The order of the branches therefore decides which
 * meaning a press has.
 */
#include "core/session/DocumentSession.h"
#include "core/session/drags/Drag.h"
#include "platform/base/FindByID.h"

namespace zerafin {

namespace {

constexpr CanvasPressResult handled{};

template <class Action>
CanvasPressResult asking(Action action) {
    return {std::move(action)};
}

}  // namespace

CanvasPressResult DocumentSession::pressCanvas(Point view, const CanvasPress& press) {
    const Command command(*this);
    if (!view.isFinite()) return handled;
    updateModifiers(press.modifiers);
    const bool pans = press.modifiers.contains(GestureModifiers::pan);
    const bool isDoubleClick = press.clickCount == 2;
    // Sampling needs no target. The exceptions for panning and temporary selection match those in
    // canvasTarget(), which would call this press a drawing one.
    if (tool() == EditorTool::eyedropper && !pans &&
        !press.modifiers.contains(GestureModifiers::temporarySelection)) {
        sampleAppearance(view);
        return handled;
    }

    const CanvasTarget target = canvasTarget(view, press, true);
    // If the guide can't be begun, the press goes on as any other would.
    if (const auto* creation = std::get_if<canvas::GuideCreation>(&target))
        if (beginGuideCreation(creation->orientation, view)) return handled;
    if (const auto* guide = std::get_if<LayoutGuide>(&target); guide && isDoubleClick) {
        selectGuide(guide->id);
        return asking(CanvasPressResult::EditGuide{*guide});
    }
    if (const auto* handle = std::get_if<GradientHandle>(&target))
        return pressGradient(view, press, *handle);
    // Comes before the alignment click below, since the option key on a title asks for a
    // duplicate.
    if (const auto* title = std::get_if<canvas::ArtboardTitle>(&target)) {
        pressArtboardTitle(view, title->artboardID,
                           press.modifiers.contains(GestureModifiers::option));
        return handled;
    }
    if (const auto* edge = std::get_if<ArtboardResizeTarget>(&target)) {
        beginArtboardResize(*edge, view);
        return handled;
    }
    const bool selectsObjects = tool() == EditorTool::selection && !pointEditing();
    if (press.modifiers.contains(GestureModifiers::option) && !pans && selectsObjects)
        return asking(CanvasPressResult::AlignmentClick{});
    // The target only says that the handle was hit. The object, its radius and the handle's place
    // are asked for again, and if one is missing the double click goes on to the later cases.
    if (std::holds_alternative<canvas::CornerRadius>(target) && isDoubleClick)
        if (const auto object = selectedObject())
            if (const auto radius = object->geometry.cornerRadius())
                if (const auto handle = cornerRadiusHandlePosition()) {
                    cancelGesture();
                    return asking(
                        CanvasPressResult::EditCorner{object->id, *radius, viewPoint(*handle)});
                }

    std::optional<Artboard> blank;
    if (std::holds_alternative<canvas::Empty>(target) && selectsObjects) {
        // Found before any gesture begins, so the click reported at the end names the artboard
        // that was under the pointer at the press. A double click outside all artboards adds one
        // there instead.
        blank = artboardAt(masterPoint(view));
        if (isDoubleClick && !blank) {
            addArtboard(masterPoint(view));
            return handled;
        }
    }
    // On a guide no text is created and no object is opened; the press goes straight to the
    // gesture.
    if (!pans && !guide(view)) {
        if (tool() == EditorTool::text) {
            const auto created = createText(view);
            return created ? asking(CanvasPressResult::EditText{*created, true}) : handled;
        }
        if (isDoubleClick) {
            const auto hit = objectAtMaster(masterPoint(view), false);
            // Only text outside any group is edited directly. Grouped text is left to
            // doubleClick().
            if (hit && hit->geometry.is<NativeText>() && hit->groupPath.empty())
                return asking(CanvasPressResult::EditText{hit->id, false});
            if (doubleClick(view)) return handled;
        }
    }
    beginGesture(view, press.modifiers);
    // The gesture has begun by now even though an action is returned, so the caller gets both.
    if (blank && press.clickCount == 1)
        return asking(CanvasPressResult::BlankArtboardClick{blank->id});
    return handled;
}

CanvasPressResult DocumentSession::pressGradient(Point view, const CanvasPress& press,
                                                 const GradientHandle& handle) {
    if (press.clickCount == 2 && handle.kind == GradientHandle::midpoint) {
        resetGradientMidpoint(handle.stopID);
        return handled;
    }
    if (press.clickCount == 2 && handle.kind == GradientHandle::stop && gradientChannel()) {
        // Copied before the gesture is cancelled, so that the steps after it don't depend on what
        // cancelling leaves in the session.
        const PaintChannel channel = *gradientChannel();
        cancelGesture();
        selectGradientStop(channel, handle.stopID);
        return asking(CanvasPressResult::EditGradientStop{channel, handle.stopID});
    }
    beginGesture(view, press.modifiers);
    return handled;
}

// The artboard moves, or a copy of it, once the pointer does.
void DocumentSession::pressArtboardTitle(Point view, const UUID& id, bool duplicate) {
    // A missing, hidden or locked artboard ignores the press. The limit on the number of artboards
    // stops only duplicates; at the limit a plain move still works.
    const auto* board = findByID(artboards(), id);
    if (!board || !board->isVisible || board->isLocked ||
        (duplicate && artboards().size() >= maximumArtboards))
        return;
    if (isInteracting() || hasCurrentColorPickerDraft()) cancelGesture();
    pendingArtboardMove = PendingArtboardMove{id, view, duplicate};
}

}  // namespace zerafin
