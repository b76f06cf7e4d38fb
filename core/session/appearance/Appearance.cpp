// How the selection looks, or the next object that is drawn.

#include <algorithm>
#include <cmath>

#include "core/color/OKLabColor.h"
#include "core/geometry/Coordinates.h"
#include "core/model/ArtworkColorPolicy.h"
#include "core/session/CanvasObjectIndex.h"
#include "core/session/DocumentSession.h"
#include "core/session/appearance/AppearanceEdit.h"
#include "core/session/appearance/AppearanceTargets.h"

namespace zerafin {

namespace {

constexpr char notAPercentage[] = "Use a number from 0 to 100.";

// Both ends are included. NaN fails both comparisons and is refused as well.
bool isPercentage(double value) {
    return value >= 0 && value <= 100;
}

}  // namespace

// ---- What is edited

bool DocumentSession::appearanceEditsSelection() const {
    // Decides where edits go: to the selected objects, or to the settings for new ones.
    // editNewObjectAppearance chooses the latter even while something is selected.
    return !editNewObjectAppearance() && !selectedIDs().empty();
}

const ObjectAppearance& DocumentSession::currentToolAppearance() const {
    return toolSettings()[tool()];
}

// Reads the committed objects, whereas commonObjectOpacity() and commonObjectBlendMode() read the
// displayed ones and always those of the selection, whatever editNewObjectAppearance says.
AppearanceTargets DocumentSession::appearanceTargets() const {
    return appearanceEditsSelection() ? AppearanceTargets(selectedIn(objects()))
                                      : AppearanceTargets(toolSettings(), tool());
}

bool DocumentSession::appearanceSupportsFill() const {
    return appearanceTargets().supportsFill();
}
std::optional<Paint> DocumentSession::commonPaint(PaintChannel channel) const {
    return appearanceTargets().paint(channel);
}
std::optional<double> DocumentSession::commonOpacity() const {
    return appearanceTargets().opacity();
}
std::optional<double> DocumentSession::commonStrokeValue(StrokeField field) const {
    return appearanceTargets().strokeValue(field);
}
std::optional<double> DocumentSession::commonStrokePatternValue(StrokeField field) const {
    return appearanceTargets().strokePatternValue(field);
}
std::optional<StrokeAlignment> DocumentSession::commonStrokeAlignment() const {
    return appearanceTargets().strokeAlignment();
}
std::optional<bool> DocumentSession::commonStrokeDashed() const {
    return appearanceTargets().strokeDashed();
}
std::optional<double> DocumentSession::commonObjectOpacity() const {
    return AppearanceTargets(selectedIn(displayedObjects())).opacity();
}
std::optional<ArtworkBlendMode> DocumentSession::commonObjectBlendMode() const {
    return AppearanceTargets(selectedIn(displayedObjects())).blendMode();
}

// The link to a swatch has to be valid in any case; the policy is then told whether only the
// palette may be used.
bool DocumentSession::permitsPaint(const Paint& paint) const {
    const DocumentPalette& current = palette();
    return paint.hasValidSwatchLink(current.swatches) &&
           ArtworkColorPolicy::permits(paint, current.swatches, current.gradientSwatches,
                                       paletteOnly());
}

// ---- New objects

ObjectAppearance DocumentSession::newObjectAppearance(EditorTool forTool) const {
    // Works on a copy, so a paint replaced here leaves the tool's own settings as they were.
    ObjectAppearance appearance = toolSettings()[forTool];
    // The test for an empty palette also guards front() below.
    if (!paletteOnly() || palette().swatches.empty()) return appearance;
    for (auto* paint : {&appearance.fill, &appearance.stroke})
        if (!permitsPaint(*paint)) *paint = palette().swatches.front().color;
    return appearance;
}

// Asks after the replacement by the first swatch. With Palette Only and an empty palette nothing
// is replaced, so a paint outside the palette is still found here.
std::optional<std::string> DocumentSession::newObjectColorUnavailableReason() const {
    const ObjectAppearance appearance = newObjectAppearance(tool());
    if (permitsPaint(appearance.fill) && permitsPaint(appearance.stroke)) return std::nullopt;
    return "Palette Only · deselect artwork and choose palette Fill/Stroke before creating "
           "objects.";
}

// The change is made to a copy. If the result is invalid it is dropped without a message, so
// callers that must report this test the value beforehand, as applyAppearanceEdit() does.
// Preferences are optional and stored only when something differs.
void DocumentSession::updateToolSettings(const std::function<void(DrawingToolSettings&)>& change) {
    const Command command(*this);
    const DrawingToolSettings before = toolSettings();
    DrawingToolSettings edited = before;
    change(edited);
    if (!edited.isValid()) return;
    toolSettings = edited;
    if (edited == before) return;
    if (toolPreferences) toolPreferences->store(edited, before);
}

// Without ids this is the current tool, with the rectangle standing in for the selection tool and
// the eyedropper. With ids it is each tool that draws such geometry, once; ids that are not found
// and geometry without a tool are passed over, so the set may be empty.
std::set<EditorTool> DocumentSession::affectedTools(const IDSet& ids) const {
    if (ids.empty())
        return {tool() == EditorTool::selection || tool() == EditorTool::eyedropper
                    ? EditorTool::rectangle
                    : tool()};
    std::set<EditorTool> tools;
    for (const auto& id : ids)
        if (const auto* object = committedObjectIndex().find(id))
            if (const auto drawnWith = toolFor(object->geometry)) tools.insert(*drawnWith);
    return tools;
}

// Lets new objects look like those just edited. Two ellipses and a line change the settings of
// each matching tool, not those of the tool in hand.
void DocumentSession::remember(const AppearanceEdit& edit) {
    const auto tools = affectedTools(appearanceEditsSelection() ? selectedIDs() : IDSet());
    updateToolSettings([&](auto& settings) {
        for (const auto drawnWith : tools) edit.changeRemembered(settings, drawnWith);
    });
}

void DocumentSession::rememberLineThickness(double value) {
    updateToolSettings([&](auto& settings) { settings.lineThickness = value; });
}

void DocumentSession::rememberRectangleRadius(double value) {
    updateToolSettings([&](auto& settings) { settings.rectangleRadius = value; });
}

void DocumentSession::conformToolSettings() {
    updateToolSettings([&](auto& settings) { settings = settings.resolvingSwatches(palette()); });
}

// ---- Commands

bool DocumentSession::applyAppearanceEdit(const AppearanceEdit& edit, std::string actionName) {
    const Command command(*this);
    cancelGesture();
    if (!appearanceEditsSelection()) {
        // Tried on a copy first, because updateToolSettings() would drop an invalid result without
        // telling and this would return true.
        DrawingToolSettings trial = toolSettings();
        edit.changeRemembered(trial, tool());
        if (!trial[tool()].isValid()) return false;
        remember(edit);
        return true;
    }
    if (!canPaintSelection()) return refuse("Images and preserved pages keep their colors.");
    if (!commitObjects(selectedIDs(), edit.changeObject, std::move(actionName))) return false;
    remember(edit);
    return true;
}

bool DocumentSession::canPaintSelection() const {
    const auto selected = selectedIn(objects());
    // all_of is true for an empty list, hence the first test. The sizes differ when a selected id
    // has no object, and then nothing may be painted.
    return !selected.empty() && selected.size() == selectedIDs().size() &&
           std::ranges::all_of(selected, [&](const auto& object) {
               return isEditable(object) && object.supportsPaintEditing();
           });
}

bool DocumentSession::setPaint(PaintChannel channel, Paint paint) {
    const Attempt attempt(*this);
    // Both refusals come before applyAppearanceEdit(), so they do not reach the cancelGesture() in
    // there.
    if (!permitsPaint(paint)) return refuse(notInPalette);
    if (channel == PaintChannel::fill && !appearanceSupportsFill())
        return refuse("This artwork has no fill.");
    return applyAppearanceEdit(AppearanceEdit::paint(channel, paint),
                               "Set " + std::string(rawValue(channel)));
}

bool DocumentSession::setStrokeValue(StrokeField field, double value) {
    // Whole numbers from 1 pass, so 0 and 1.5 are refused. The pattern values below may also be 0.
    if (!isWholeFrom(1, value)) return refuse(notWholeFrom1);
    return applyAppearanceEdit(field == StrokeField::weight
                                   ? AppearanceEdit::strokeWeight(value)
                                   : AppearanceEdit::strokeValue(field, value),
                               "Set Stroke " + std::string(rawValue(field)));
}

bool DocumentSession::setStrokePatternValue(StrokeField field, double value) {
    // The weight is no part of the pattern and goes through setStrokeValue().
    if (field == StrokeField::weight) return false;
    if (!isWholeFrom(0, value)) return refuse(notWholeFrom0);
    return applyAppearanceEdit(AppearanceEdit::strokePatternValue(field, value),
                               "Set Stroke " + std::string(rawValue(field)));
}

bool DocumentSession::setStrokeAlignment(StrokeAlignment alignment) {
    return applyAppearanceEdit(AppearanceEdit::strokeAlignment(alignment), "Set Stroke Alignment");
}

bool DocumentSession::setStrokeDashed(bool dashed) {
    return applyAppearanceEdit(AppearanceEdit::strokeDashed(dashed), "Set Stroke Pattern");
}

bool DocumentSession::setOpacity(double percent) {
    // Checked here for the settings of new objects, since only setObjectOpacity() makes this test
    // itself.
    if (!isPercentage(percent)) return refuse(notAPercentage);
    if (appearanceEditsSelection()) return setObjectOpacity(percent);
    return applyAppearanceEdit(AppearanceEdit::opacity(percent), "Set Opacity");
}

// Linked rectangles look alike.
std::optional<std::string> DocumentSession::objectOpacityUnavailableReason() const {
    if (isInteracting() || pointEditing()) return "Finish the current edit first.";
    const IDSet affected = selectedIDs().united(selectedLinkedObjectIDs());
    // One linked object that is locked, missing or on another artboard is enough to refuse the
    // whole edit. The test for empty is needed because all_of holds for no objects.
    if (affected.empty() || !std::ranges::all_of(affected, [&](const UUID& id) {
            const auto* object = committedObjectIndex().find(id);
            return object && object->artboardID == activeArtboardID() && isEditable(*object);
        }))
        return "Select visible, unlocked artwork on the active artboard.";
    return std::nullopt;
}

bool DocumentSession::setObjectOpacity(double percent) {
    const Command command(*this);
    // Has to come before the reason is asked, or a running gesture would lead to "Finish the
    // current edit first."
    cancelGesture();
    if (pointEditing()) return false;  // as for setGeometry()
    if (!isPercentage(percent)) return refuse(notAPercentage);
    if (const auto reason = objectOpacityUnavailableReason()) return refuse(*reason);
    const auto edit = AppearanceEdit::opacity(percent);
    if (!commitObjects(selectedIDs().united(selectedLinkedObjectIDs()), edit.changeObject,
                       "Set Opacity"))
        return false;
    remember(edit);
    return true;
}

bool DocumentSession::setObjectBlendMode(ArtworkBlendMode mode) {
    // Unlike setObjectOpacity(), this does not cancel a gesture but refuses while one runs, and
    // the mode is not remembered for new objects.
    if (const auto reason = objectOpacityUnavailableReason()) return refuse(*reason);
    return commitObjects(
        selectedIDs().united(selectedLinkedObjectIDs()),
        [&](auto& object) { object.appearance.setBlendMode(mode); }, "Set Blend Mode");
}

// The lightest or darkest swatch, as far as their lightness is known.
const PaletteSwatch* DocumentSession::swatchAtEnd(bool lightest) const {
    // Stays null when no swatch has a known, finite lightness. Otherwise it points into the
    // palette and is good only until that changes.
    const PaletteSwatch* found = nullptr;
    double best = 0;
    for (const auto& swatch : palette().swatches) {
        const auto color = swatch.color.okLab();
        if (!color || !std::isfinite(color->lightness)) continue;
        const double lead = lightest ? color->lightness - best : best - color->lightness;
        // The first usable swatch is taken whatever its lead: when seeking the darkest, 0.3
        // against the initial 0 would give -0.3. The small tolerance keeps the earlier of two
        // swatches that are practically equal, so 0.3, 0.9, 0.9 yields the second as the lightest.
        if (!found || lead > 1e-12) found = &swatch, best = color->lightness;
    }
    return found;
}

bool DocumentSession::canApplyFillExtremum() const {
    if (isInteracting() || isPanning() || hasCurrentColorPickerDraft()) return false;
    // Looks at the selection directly, since applyFillExtremum() edits it even when new objects
    // are being edited. Asking for the lightest swatch is enough: if there is one, there is a
    // darkest too.
    return canPaintSelection() && AppearanceTargets(selectedIn(objects())).supportsFill() &&
           (!paletteOnly() || swatchAtEnd(true));
}

bool DocumentSession::applyFillExtremum(bool lightest) {
    const Attempt attempt(*this);
    if (!canApplyFillExtremum()) return false;
    const double level = lightest ? 1 : 0;
    // canApplyFillExtremum() has made sure that the swatch exists. Without Palette Only the fill
    // becomes plain white or black.
    const Paint paint =
        paletteOnly() ? swatchAtEnd(lightest)->color : SourceColor::rgb(level, level, level);
    const bool edited = editNewObjectAppearance();
    // Switched off for the moment so that setPaint() reaches the selection, and put back whether
    // or not the paint was accepted.
    editNewObjectAppearance = false;
    const bool isApplied = setPaint(PaintChannel::fill, paint);
    editNewObjectAppearance = edited;
    return isApplied;
}

}  // namespace zerafin
