#include "core/session/DocumentSession.h"
#include "platform/base/Text.h"

namespace zerafin {

void DocumentSession::setShowArtboards(bool shown) {
    showArtboards = shown;
    if (shown) closePanels(&showArtboards);
    notify();
}

void DocumentSession::setShowLayers(bool shown) {
    showLayers = shown;
    if (shown) closePanels(&showLayers);
}

void DocumentSession::setShowAppearance(bool shown) {
    showAppearance = shown;
    if (shown) closePanels(&showAppearance);
}

void DocumentSession::setShowSnapping(bool shown) {
    showSnapping = shown;
    if (shown) closePanels(&showSnapping);
}

void DocumentSession::setShowLayout(bool shown) {
    const bool wasShown = showLayout();
    showLayout = shown;
    if (shown)
        closePanels(&showLayout);
    else if (wasShown && !guideEditingEnabled()) {
        cancelGesture();
        selectedGuideID = std::nullopt;
    }
}

void DocumentSession::closePanels(const void* exception) {
    if (exception != &showSnapping) setShowSnapping(false);
    if (exception != &showLayout) setShowLayout(false);
    if (exception != &showArtboards) setShowArtboards(false);
    if (exception != &showLayers) setShowLayers(false);
    if (exception != &showAppearance) setShowAppearance(false);
}

void DocumentSession::presentSelectionInspector() {
    if (selectedIDs().empty()) return;
    if (showArtboards()) setShowArtboards(false);
    if (showLayers()) setShowLayers(false);
    if (showLayout()) setShowLayout(false);
    if (showSnapping()) setShowSnapping(false);
    editNewObjectAppearance = false;
}

void DocumentSession::updateStatusHint() {
    const auto guide =
        showLayout() || guideEditingEnabled() ? selectedGuide() : std::optional<LayoutGuide>();
    if (guide)
        status = std::string(rawValue(guide->orientation)) + " guide · " + guide->positionText() +
                 " px · arrows nudge · Delete removes";
    else if (tool() == EditorTool::eyedropper)
        status = "Click another object to sample its fill and stroke";
    else if (tool() != EditorTool::selection && !canDraw())
        status = "Active layer is hidden or locked · choose an editable layer to draw";
    else if (tool() == EditorTool::text)
        status = "Click to create editable text · Return adds a line · Escape finishes typing";
    else if (pointEditing())
        status = "Point editing · Drag/nudge vertices · Double-click outside to exit";
    else if (tool() == EditorTool::selection)
        status = "Click to select · Drag handles to resize";
    else
        status = "Drag to draw a " + asciiLowercased(rawValue(tool()));
}

}  // namespace zerafin
