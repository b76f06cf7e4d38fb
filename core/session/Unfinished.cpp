// Answers of parts of the session that are being built. Whoever builds one takes its lines out.
#include "core/session/DocumentSession.h"
#include "core/session/drags/Drag.h"

namespace zerafin {

// Canvas
bool DocumentSession::isMovingArtboard() const {
    return isArtboardMovePending();
}
std::optional<ResizeHandle> DocumentSession::activeArtboardResize() const {
    return {};
}
void DocumentSession::setAlignmentTarget(const AlignmentTarget& target) {
    alignmentTarget = target;
}

// Points
std::vector<PathVertex> DocumentSession::editingVertices() const {
    return {};
}
void DocumentSession::selectVertices(const IDSet&) {}

// Appearance
std::vector<DocumentSession::PlacedGradientHandle> DocumentSession::gradientHandles() const {
    return {};
}
ObjectAppearance DocumentSession::newObjectAppearance(EditorTool tool) const {
    return toolSettings()[tool];
}
void DocumentSession::conformToolSettings() {}
struct DocumentSession::ColorPickerDraft {};
void DocumentSession::cancelColorPicker() {
    colorPickerDraft = nullptr;
}
std::optional<DrawingObjects> DocumentSession::pickedObjects() const {
    return {};
}

}  // namespace zerafin
