/*
 * Switches tools, either for good or for as long as temporary selection is requested. The
 * temporary switch stores the tool and its editing state in temporaryTool, whose presence is what
 * marks the mode, and puts them back when the request ends.
 */
#include "core/session/DocumentSession.h"

namespace zerafin {

void DocumentSession::setTool(EditorTool next) {
    const Command command(*this);
    cancelColorPicker();
    temporarySelectionRequested = false;
    cancelGesture();
    tool = next;
    gradientChannel = std::nullopt;
    selectedGuideID = std::nullopt;
    pointEditing = std::nullopt;
}

void DocumentSession::updateTemporaryTool() {
    // Waits while an interaction runs, and does nothing if the mode already matches the request.
    // In the else branch below, temporaryTool() therefore has a value.
    if (isInteracting() || temporarySelectionRequested == isTemporarilySelecting()) return;
    message = "";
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
}

void DocumentSession::releaseTemporarySelection() {
    const Command command(*this);
    temporarySelectionRequested = false;
    cancelGesture();
}

bool DocumentSession::isTemporarilySelecting() const {
    return temporaryTool().has_value();
}

}  // namespace zerafin
