/*
 * Changes the snapping settings as edits of the document. The narrower setters copy the current
 * settings, change their part and pass the whole on to setSnapSettings(), so validation and
 * committing happen in one place.
 */
#include "core/session/DocumentSession.h"

namespace zerafin {

bool DocumentSession::setSnapSettings(SnapSettings settings) {
    const Attempt attempt(*this);
    if (!settings.isValid()) return false;
    cancelGesture();
    // Has to be taken before the assignment, or the state before the edit would already hold the
    // new settings.
    const Snapshot before = captureSnapshot();
    snapping = settings;
    return commitEdit(objects(), selectedIDs(), "Snapping Settings", {.before = before});
}

bool DocumentSession::setSnap(SnapKind kind, bool enabled) {
    SnapSettings edited = snapping();
    edited[kind] = enabled;
    return setSnapSettings(edited);
}

bool DocumentSession::setPixelSnap(bool enabled) {
    SnapSettings edited = snapping();
    edited.pixel = enabled;
    return setSnapSettings(edited);
}

// What is nullopt keeps its value: passing only a base of 8 leaves the switch and the ratio alone.
bool DocumentSession::setScaleSnap(std::optional<bool> enabled, std::optional<double> base,
                                   std::optional<double> ratio) {
    ScaleSnapSettings scale = snapping().scale;
    scale.enabled = enabled.value_or(scale.enabled);
    scale.base = base.value_or(scale.base);
    scale.ratio = ratio.value_or(scale.ratio);
    SnapSettings edited = snapping();
    edited.scale = scale;
    return setSnapSettings(edited);
}

}  // namespace zerafin
