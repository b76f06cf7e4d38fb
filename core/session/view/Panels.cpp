/*
 * Keeps at most one panel open by having each setter that opens a panel call closePanels(), which
 * runs the other setters with false. A setter given false doesn't call closePanels(), so the calls
 * end after one level. Closing the layout panel can also end a gesture and drop the selected
 * guide. status() goes through its cases in order of precedence and returns the first text that
 * applies.
 */
#include "core/session/DocumentSession.h"
#include "platform/base/Text.h"

namespace zerafin {

void DocumentSession::setShowArtboards(bool shown) {
    const Command command(*this);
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
    // Read before the flag changes: closePanels() also gets here when the panel was closed
    // already, and then the gesture and the selected guide must survive.
    const bool wasShown = showLayout();
    showLayout = shown;
    if (shown)
        closePanels(&showLayout);
    else if (wasShown && !guideEditingEnabled()) {
        const Command command(*this);
        cancelGesture();
        selectedGuideID = std::nullopt;
    }
}

// The exception is only compared by address, so it must point to the session's own flag. With a
// copy, the panel just opened would be closed too.
void DocumentSession::closePanels(const void* exception) {
    const Command command(*this);
    if (exception != &showSnapping) setShowSnapping(false);
    if (exception != &showLayout) setShowLayout(false);
    if (exception != &showArtboards) setShowArtboards(false);
    if (exception != &showLayers) setShowLayers(false);
    if (exception != &showAppearance) setShowAppearance(false);
}

void DocumentSession::presentSelectionInspector() {
    const Command command(*this);
    if (selectedIDs().empty()) return;
    if (showArtboards()) setShowArtboards(false);
    if (showLayers()) setShowLayers(false);
    if (showLayout()) setShowLayout(false);
    if (showSnapping()) setShowSnapping(false);
    editNewObjectAppearance = false;
}

// What a drag snaps to or the last command had to say, or else what can be done now.
std::string DocumentSession::status() const {
    if (drag() && !snapMessage().empty()) return snapMessage();
    if (!message().empty()) return message();
    if (const auto guide = showLayout() || guideEditingEnabled() ? selectedGuide() : std::nullopt)
        return std::string(rawValue(guide->orientation)) + " guide · " + guide->positionText() +
               " px · arrows nudge · Delete removes";
    if (tool() == EditorTool::eyedropper)
        return "Click another object to sample its fill and stroke";
    // Has to follow the eyedropper, whose hint is thus shown even where canDraw() is false.
    if (tool() != EditorTool::selection && !canDraw()) return noEditableLayer;
    if (tool() == EditorTool::text)
        return "Click to create editable text · Return adds a line · Escape finishes typing";
    if (pointEditing()) return "Point editing · Drag/nudge vertices · Double-click outside to exit";
    if (tool() == EditorTool::selection) return "Click to select · Drag handles to resize";
    return "Drag to draw a " + asciiLowercased(rawValue(tool()));
}

}  // namespace zerafin
