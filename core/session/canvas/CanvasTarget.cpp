/*
 * Decides what a press at a view point would act on and returns it as a value, which the press
 * code then branches on. The checks run in order of precedence and the first that matches wins:
 * modifiers and special presses, then guides, handles and titles, then the drawing tools, and
 * objects last. A companion query tells which artboard and layer a press would make active. Only
 * the function that carries out that activation changes the session.
 */
#include <algorithm>

#include "core/session/DocumentSession.h"

namespace zerafin {

CanvasTarget DocumentSession::canvasTarget(Point view, const CanvasPress& press,
                                           bool includeArtboardResize) const {
    const bool selects = press.modifiers.contains(GestureModifiers::temporarySelection);
    if (!view.isFinite()) return canvas::Empty{};
    if (press.modifiers.contains(GestureModifiers::pan)) return canvas::Pan{};
    if (tool() == EditorTool::eyedropper && !selects) return canvas::Drawing{};
    if (selects && press.guideCreation) return canvas::GuideCreation{*press.guideCreation};
    // A double click asks for guides before gradient handles, titles and artboard edges. A single
    // press reaches guides only after those, further down.
    if (press.clickCount == 2)
        if (const auto hit = guide(view)) return *hit;
    if (const auto hit = gradientHandle(view)) return *hit;
    if (press.titleArtboardID) return canvas::ArtboardTitle{*press.titleArtboardID};
    if (includeArtboardResize)
        if (const auto hit = artboardResizeTarget(view)) return *hit;

    // A press may make another artboard active; its guides are in the way then, not ours.
    const auto activated = artboardActivationTarget(view);
    // An ID that isn't in the list falls back to artboard(), so board always refers to something.
    const auto found = std::ranges::find(
        artboards(), activated ? activated->artboardID : activeArtboardID(), &Artboard::id);
    const Artboard& board = found == artboards().end() ? artboard() : *found;
    if (const auto hit = guide(view, tool() == EditorTool::text ? artboard() : board)) return *hit;

    const Point point = worldPoint(view);
    const bool staysHere = board.id == activeArtboardID();
    // Handles and vertices belong to the active artboard, so they count only if the press wouldn't
    // activate another one. While points are edited there, objects are out of reach: what is no
    // vertex is empty.
    if (staysHere && pointEditing()) {
        if (vertex(point)) return canvas::Vertex{};
        return canvas::Empty{};
    }
    if (tool() != EditorTool::selection) return canvas::Drawing{};
    if (staysHere) {
        if (isAtLineEnd(point)) return canvas::LineEndpoint{};
        if (const auto hit = resizeHandle(point)) return *hit;
        if (cornerRadiusHandle(point)) return canvas::CornerRadius{};
        if (rotationHandle(point)) return canvas::Rotation{};
    }
    if (const auto hit = objectAtMaster(masterPoint(view), false)) return *hit;
    return canvas::Empty{};
}

std::optional<DocumentSession::ActivationTarget> DocumentSession::artboardActivationTarget(
    Point view) const {
    const Point point = worldPoint(view), master = masterPoint(view);
    // A handle of the selection can hang over a neighbouring artboard. Pressing it has to keep the
    // current one active, so handles are asked before objects and frames.
    if (resizeHandle(point) || cornerRadiusHandle(point) || rotationHandle(point) ||
        vertex(point) || bezierHandle(point) || isAtLineEnd(point))
        return std::nullopt;
    if (tool() == EditorTool::selection)
        if (const auto hit = objectAtMaster(master, false))
            return ActivationTarget{hit->artboardID, hit->layerID};
    if (const auto board = artboardAt(master)) return ActivationTarget{board->id, std::nullopt};
    return std::nullopt;
}

void DocumentSession::activateArtboard(Point view) {
    const auto target = artboardActivationTarget(view);
    if (!target) return;
    activateArtboard(target->artboardID);
    if (target->layerID) setActiveLayerID(*target->layerID);
}

}  // namespace zerafin
