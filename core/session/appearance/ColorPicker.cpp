/*
 * Lets the user try out paints, opacity and strokes before the document changes. Beginning
 * captures the document and the tool settings in a draft; each preview replaces the draft with an
 * altered copy, and a commit turns the last one into a single undoable edit. The values shown are
 * read from the draft as long as the session still matches what was captured. Once it doesn't,
 * those reads come back empty, and the next preview or commit drops the draft and fails. With
 * nothing selected, the same path changes only the remembered settings.
 */
#include <algorithm>

#include "core/geometry/Coordinates.h"
#include "core/model/ArtworkColorPolicy.h"
#include "core/session/DocumentSession.h"
#include "core/session/appearance/AppearanceEdit.h"
#include "core/session/appearance/AppearanceTargets.h"

namespace zerafin {

// An edit that is seen but not made yet. It always concerns the selection when there was one.
struct DocumentSession::ColorPickerDraft {
    // Serves twice: later states are compared with it to see if the draft still holds, and a
    // commit passes it on as the state to go back to.
    Snapshot before;
    std::uint64_t revision;
    EditorTool tool;
    DrawingToolSettings settingsBefore;

    DrawingObjects objects;  // as they are shown
    // Previews change this copy. A commit carries over what differs from settingsBefore.
    DrawingToolSettings settings;

    bool editsSelection() const { return !before.selection.empty(); }
    // In the second case the result points at the settings in this draft, so it must not outlive
    // the draft. In the first, the objects are narrowed to the selection, because the draft holds
    // those of the whole document.
    AppearanceTargets targets() const {
        return editsSelection() ? AppearanceTargets(objects.filtered([&](const auto& object) {
            return before.selection.contains(object.id);
        }))
                                : AppearanceTargets(settings, tool);
    }
};

bool DocumentSession::canBeginColorPicker() const {
    if (isInteracting() || isPanning()) return false;
    return selectedIDs().empty() ? canDraw() : canPaintSelection();
}

bool DocumentSession::beginColorPicker() {
    const Attempt attempt(*this);
    if (!canBeginColorPicker()) return false;
    // Comes before the capture, so the draft starts from the state that the cancelled gesture
    // leaves.
    cancelGesture();
    colorPickerDraft =
        std::make_shared<const ColorPickerDraft>(ColorPickerDraft{.before = captureSnapshot(),
                                                                  .revision = revision(),
                                                                  .tool = tool(),
                                                                  .settingsBefore = toolSettings(),
                                                                  .objects = objects(),
                                                                  .settings = toolSettings()});
    return true;
}

// Whatever else happens in the document makes the draft worthless.
bool DocumentSession::hasCurrentColorPickerDraft() const {
    const auto& draft = colorPickerDraft();
    // Of the tool settings, only those of the draft's tool and the line thickness are compared.
    // Changes to other tools don't end the picking.
    return draft && revision() == draft->revision && palette() == draft->before.palette &&
           selectedIDs() == draft->before.selection &&
           activeArtboardID() == draft->before.activeArtboardID &&
           activeLayerID() == draft->before.activeLayerID && tool() == draft->tool &&
           toolSettings()[draft->tool] == draft->settingsBefore[draft->tool] &&
           toolSettings().lineThickness == draft->settingsBefore.lineThickness;
}

bool DocumentSession::isColorPicking() const {
    return hasCurrentColorPickerDraft();
}

std::optional<DrawingObjects> DocumentSession::pickedObjects() const {
    return isColorPicking() ? std::optional(colorPickerDraft()->objects) : std::nullopt;
}

void DocumentSession::cancelColorPicker() {
    const Command command(*this);
    if (!colorPickerDraft()) return;
    colorPickerDraft = nullptr;
}

bool DocumentSession::commitColorPicker() {
    const Attempt attempt(*this);
    // A draft that is out of date is thrown away rather than merged with the newer document.
    if (!hasCurrentColorPickerDraft()) {
        cancelColorPicker();
        return false;
    }
    // Holds on to the draft while the session lets go of it. Since that happens before the edit,
    // picking is over even if the edit fails, and the remembered settings then stay as they were.
    const auto draft = colorPickerDraft();
    colorPickerDraft = nullptr;
    if (draft->editsSelection() && !commitEdit(draft->objects, draft->before.selection,
                                               "Set Appearance", {.before = draft->before}))
        return false;
    // Other settings may have changed meanwhile; they stay.
    updateToolSettings(
        [&](auto& settings) { settings.takeChanges(draft->settings, draft->settingsBefore); });
    return true;
}

// ---- What it shows

PaintChannel DocumentSession::colorPickerChannel() const {
    // Falls back to the stroke without altering the stored choice, so the fill channel returns
    // once something can take a fill.
    return colorPickerSupportsFill() ? palettePaintChannel() : PaintChannel::stroke;
}

void DocumentSession::chooseColorPickerChannel(PaintChannel channel) {
    const Command command(*this);
    palettePaintChannel = channel;
    colorPickerMemory.remember(channel);
}

std::string DocumentSession::colorPickerTargetLabel() const {
    const auto& draft = colorPickerDraft();
    if (!draft) return "No color target";
    if (!draft->editsSelection())
        return "New Objects · " + std::string(rawValue(*affectedTools({}).begin()));
    std::string label = "Selected artwork · " + std::to_string(draft->before.selection.size());
    // The draft holds the unselected objects too, so both conditions are needed to count only the
    // lines that the fill will skip.
    const auto lines = std::ranges::count_if(draft->objects, [&](const auto& object) {
        return draft->before.selection.contains(object.id) &&
               object.geometry.template is<LineGeometry>();
    });
    if (lines > 0) label += " · Fill skips " + std::to_string(lines) + " line(s)";
    return label;
}

bool DocumentSession::colorPickerSupportsFill() const {
    // The first test also guards the pointer: without a draft there is nothing to ask for targets.
    return isColorPicking() && colorPickerDraft()->targets().supportsFill();
}

std::optional<Paint> DocumentSession::colorPickerPaint(PaintChannel channel) const {
    return isColorPicking() ? colorPickerDraft()->targets().paint(channel) : std::nullopt;
}

std::optional<double> DocumentSession::colorPickerOpacity() const {
    return isColorPicking() ? colorPickerDraft()->targets().opacity() : std::nullopt;
}

std::optional<double> DocumentSession::colorPickerStrokeValue(StrokeField field) const {
    if (!isColorPicking()) return std::nullopt;
    const auto targets = colorPickerDraft()->targets();
    // Dash and gap are given as a field shows them, so a solid stroke stored as 8/8 reads as a
    // dash of 0.
    return field == StrokeField::weight ? targets.strokeValue(field)
                                        : targets.strokePatternValue(field);
}

std::optional<StrokeAlignment> DocumentSession::colorPickerStrokeAlignment() const {
    return isColorPicking() ? colorPickerDraft()->targets().strokeAlignment() : std::nullopt;
}

// ---- Previews

bool DocumentSession::previewAppearanceEdit(const AppearanceEdit& edit, const IDSet& others) {
    const Attempt attempt(*this);
    if (!hasCurrentColorPickerDraft()) {
        cancelColorPicker();
        return false;
    }
    // All changes go to a copy that replaces the draft only at the end. An early return therefore
    // leaves the last good preview standing, even if some objects were already altered.
    auto draft = std::make_shared<ColorPickerDraft>(*colorPickerDraft());
    const IDSet& selection = draft->before.selection;
    const IDSet edited = selection.united(others);
    // Objects are matched by index between the draft and the document. That works because the
    // revision was just found unchanged, and edits here neither add nor reorder objects.
    if (draft->editsSelection())
        for (std::size_t i = 0; i < draft->objects.size(); ++i)
            if (edited.contains(objects()[i].id)) {
                auto& object = draft->objects.edit(i);
                edit.changeObject(object);
                // One object that would become invalid refuses the preview for all of them.
                if (!object.isValid()) return false;
            }
    // Tools are taken from the selection alone; objects that came in through others don't add
    // theirs.
    for (const auto drawnWith : affectedTools(selection))
        edit.changeRemembered(draft->settings, drawnWith);
    // Without a selection no object was checked above, so the settings of the tool are checked
    // instead.
    if (!draft->editsSelection() && !draft->settings[draft->tool].isValid()) return false;
    colorPickerDraft = std::move(draft);
    return true;
}

bool DocumentSession::previewColorPickerPaint(Paint paint, PaintChannel channel) {
    const Attempt attempt(*this);
    // The paint is judged only while picking. Otherwise the call goes on to previewAppearanceEdit,
    // which refuses it and clears away an outdated draft.
    if (isColorPicking() &&
        (!permitsPaint(paint) || (channel == PaintChannel::fill && !colorPickerSupportsFill())))
        return false;
    return previewAppearanceEdit(AppearanceEdit::paint(channel, paint));
}

bool DocumentSession::previewColorPickerOpacity(double percent) {
    // Both ends are allowed, and NaN fails the comparisons. The linked objects are passed along so
    // that they change with the selected ones.
    const Attempt attempt(*this);
    // Linked rectangles look alike.
    return percent >= 0 && percent <= 100 && !linkedObjectEditUnavailableReason() &&
           previewAppearanceEdit(AppearanceEdit::opacity(percent), selectedLinkedObjectIDs());
}

bool DocumentSession::previewColorPickerStrokeValue(StrokeField field, double value) {
    const Attempt attempt(*this);
    const bool isWeight = field == StrokeField::weight;
    // A weight starts at 1, while a dash or gap may be 0, which makes the stroke solid.
    if (isColorPicking() && !isWholeFrom(isWeight ? 1 : 0, value)) return false;
    return previewAppearanceEdit(isWeight ? AppearanceEdit::strokeWeight(value)
                                          : AppearanceEdit::strokePatternValue(field, value));
}

bool DocumentSession::previewColorPickerStrokeAlignment(StrokeAlignment alignment) {
    return previewAppearanceEdit(AppearanceEdit::strokeAlignment(alignment));
}

bool DocumentSession::previewColorPickerGradient(PaintChannel channel, GradientPaint::Kind kind) {
    const Attempt attempt(*this);
    const auto gradient = gradientOfKind(kind, colorPickerPaint(channel));
    if (!gradient || !previewColorPickerGradient(channel, *gradient)) return false;
    // Reached only after the preview was accepted, so a refused gradient leaves the channel as it
    // was.
    gradientChannel = std::nullopt;
    return true;
}

bool DocumentSession::previewColorPickerGradient(PaintChannel channel, GradientPaint value) {
    const Attempt attempt(*this);
    const auto current = colorPickerPaint(channel);
    // A solid, missing or mixed paint is replaced under the ordinary rules for paints. Only a
    // gradient that is already there goes on to the check below, which weighs the new value
    // against it.
    if (!current || !current->gradient()) return previewColorPickerPaint(value, channel);
    if (!value.isValid() ||
        !ArtworkColorPolicy::permitsGradientEdit(value, *current->gradient(), palette(),
                                                 paletteOnly()) ||
        (channel == PaintChannel::fill && !colorPickerSupportsFill()))
        return false;
    return previewAppearanceEdit(AppearanceEdit::paint(channel, value));
}

// The gradient that a paint becomes. Nothing where the palette has no colour for it.
std::optional<GradientPaint> DocumentSession::gradientOfKind(
    GradientPaint::Kind kind, const std::optional<Paint>& paint) const {
    // An existing gradient keeps its stops and changes only its kind, even when colours are
    // limited to the palette.
    if (const auto* gradient = paint ? paint->gradient() : nullptr) {
        GradientPaint changed = *gradient;
        changed.kind = kind;
        return changed;
    }
    const auto* solid = paint ? paint->solid() : nullptr;
    // Starts from the solid colour if there is one, and from legacyInk for no paint or a mixed
    // one.
    auto gradient = GradientPaint::initial(kind, solid ? solid->color : SourceColor::legacyInk);
    if (paletteOnly()) {
        if (palette().swatches.empty()) return std::nullopt;
        auto& stops = gradient.stops.edit();
        // The ends take the first and last swatch, so a palette with a single swatch gives both
        // the same colour.
        stops.front().color = palette().swatches.front().color;
        stops.back().color = palette().swatches.back().color;
    }
    return gradient;
}

}  // namespace zerafin
