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

void DocumentSession::beginArtboardResize(const ArtboardResizeTarget&, Point) {}

// Shapes
std::optional<Point> DocumentSession::cornerRadiusHandlePosition() const {
    return {};
}

// Points
void DocumentSession::beginPointEditing(const UUID&) {}
bool DocumentSession::doubleClick(Point) {
    return false;
}
std::optional<DrawingObjects> DocumentSession::movingSelectedVertices(const DrawingObjects&,
                                                                      const IDSet&, bool,
                                                                      Point) const {
    return {};
}
std::optional<PathVertex> DocumentSession::vertex(Point) const {
    return {};
}

// Appearance
void DocumentSession::updateToolSettings(const std::function<void(DrawingToolSettings&)>&) {}
void DocumentSession::rememberRectangleRadius(double) {}
bool DocumentSession::permitsPaint(const Paint&) const {
    return true;
}
bool DocumentSession::sampleAppearance(Point) {
    return false;
}
bool DocumentSession::resetGradientMidpoint(const UUID&) {
    return false;
}
void DocumentSession::selectGradientStop(PaintChannel, const UUID&) {}
bool DocumentSession::hasCurrentColorPickerDraft() const {
    return false;
}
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
