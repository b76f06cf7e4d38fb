#include "core/session/DocumentSession.h"
#include "core/session/drags/Drag.h"

namespace zerafin {

bool DocumentSession::isInteracting() const {
    return gesture().drag || gesture().pendingArtboardMove;
}

bool DocumentSession::isArtboardMovePending() const {
    return gesture().pendingArtboardMove.has_value();
}

bool DocumentSession::isTemporarilySelecting() const {
    return temporaryTool().has_value();
}

void DocumentSession::resetGestureState() {
    gesture.edit() = {};
    snapMatches = std::vector<SnapMatch>();
    snapMessage = "";
    preview = std::nullopt;
    previewGeometry = std::nullopt;
    drawingObjectID = std::nullopt;
    artboardPreview = std::nullopt;
    marquee = std::nullopt;
    transformPreview = std::nullopt;
    isPanning = false;
    updateTemporaryTool();
    updateStatusHint();
}

bool DocumentSession::updateTemporaryTool() {
    if (isInteracting() || temporarySelectionRequested == isTemporarilySelecting()) return false;
    if (temporarySelectionRequested) {
        temporaryTool = TemporaryTool{tool(), pointEditing(), gradientChannel(), selectedIDs(),
                                      selectedGuideID()};
        tool = EditorTool::selection;
        pointEditing = std::nullopt;
        gradientChannel = std::nullopt;
        selectedGuideID = std::nullopt;
    } else {
        const TemporaryTool replaced = *temporaryTool();
        temporaryTool = std::nullopt;
        tool = replaced.tool;
        pointEditing = replaced.pointEditing;
        gradientChannel =
            selectedIDs() == replaced.selection ? replaced.gradientChannel : std::nullopt;
        pruneSelection();
    }
    updateStatusHint();
    return true;
}

void DocumentSession::setTool(EditorTool next) {
    cancelColorPicker();
    temporarySelectionRequested = false;
    cancelGesture();
    tool = next;
    gradientChannel = std::nullopt;
    selectedGuideID = std::nullopt;
    pointEditing = std::nullopt;
    updateStatusHint();
    notify();
}

void DocumentSession::releaseTemporarySelection() {
    temporarySelectionRequested = false;
    cancelGesture();
}

}  // namespace zerafin
