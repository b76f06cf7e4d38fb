// Answers of parts of the session that are being built. Whoever builds one takes its lines out.
#include "core/session/DocumentSession.h"
#include "core/session/drags/Drag.h"

namespace zerafin {

// Canvas
std::optional<ResizeHandle> DocumentSession::activeArtboardResize() const {
    return {};
}

void DocumentSession::startPendingArtboardMove(Point, GestureModifiers,
                                               const std::function<void()>&) {}
std::string DocumentSession::snapFeedback(std::span<const SnapMatch>) const {
    return "";
}
void DocumentSession::commitDrawing(const Snapshot&) {
    cancelGesture();
}

// Shapes
std::optional<Point> DocumentSession::cornerRadiusHandlePosition() const {
    return {};
}

// Points
std::optional<DrawingObjects> DocumentSession::movingSelectedVertices(const DrawingObjects&,
                                                                      const IDSet&, bool,
                                                                      Point) const {
    return {};
}
std::optional<PathVertex> DocumentSession::vertex(Point) const {
    return {};
}
std::vector<PathVertex> DocumentSession::editingVertices() const {
    return {};
}
void DocumentSession::selectVertices(const IDSet&) {}

// Appearance
void DocumentSession::rememberLineThickness(double) {}
std::vector<DocumentSession::PlacedGradientHandle> DocumentSession::gradientHandles() const {
    return {};
}
std::optional<GradientHandle> DocumentSession::selectedGradientHandle() const {
    return {};
}
std::optional<std::string> DocumentSession::newObjectColorUnavailableReason() const {
    return {};
}
std::optional<UUID> DocumentSession::createText(Point, std::optional<SharedList<TextRun>>) {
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
