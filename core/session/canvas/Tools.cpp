#include "core/session/DocumentSession.h"

namespace zerafin {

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
        prunePointEditing();
    }
    updateStatusHint();
    return true;
}

void DocumentSession::releaseTemporarySelection() {
    temporarySelectionRequested = false;
    cancelGesture();
}

bool DocumentSession::isTemporarilySelecting() const {
    return temporaryTool().has_value();
}

}  // namespace zerafin
