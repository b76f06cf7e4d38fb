/*
 * Creates text objects, replaces their runs and changes their font or spacing. An edit is checked
 * first, then made on a copy of the objects and committed; the tool settings that shape the next
 * text follow after the commit, so a refused edit leaves them alone. Changes to the selected texts
 * are built by changingTexts, as a whole or not at all, and commitTexts then commits them or says
 * why not. The font preview is built the same way but kept beside the document.
 */
#include <algorithm>
#include <set>

#include "core/geometry/Coordinates.h"
#include "core/session/CanvasObjectIndex.h"
#include "core/session/DocumentSession.h"
#include "platform/base/Text.h"

namespace zerafin {

namespace {

constexpr char unusableStyle[] = "The text has a font, size or spacing that can't be used.";

std::size_t textLength(const SharedList<TextRun>& runs) {
    std::size_t length = 0;
    for (const auto& run : runs) length += utf16Length(run.text);
    return length;
}

// Why a text can't become what was typed or pasted.
const char* refusalOf(const SharedList<TextRun>& runs, const SharedList<TextRun>& before = {}) {
    // A text of 100,005 units that is already there may stay as long or shrink, but not become
    // 100,006. A new text has nothing before it, so its earlier length is 0 and the limit alone
    // decides.
    constexpr std::size_t maximumLength = 100'000;  // UTF-16 units
    if (runs.size() > NativeText::maximumRuns)
        return "A text can have at most 4,096 parts of different style. Split it into several.";
    if (!NativeText::areValid(runs)) return unusableStyle;
    // Documents may bring longer ones along, which must not grow.
    if (const auto length = textLength(runs); length > maximumLength && length > textLength(before))
        return "A text can have at most 100,000 characters. Split it into several.";
    // Null means no objection; callers test the pointer.
    return nullptr;
}

}  // namespace

std::vector<NativeText> DocumentSession::selectedTexts() const {
    std::vector<NativeText> texts;
    for (const auto& object : selectedIn(objects()))
        if (const auto* text = object.geometry.as<NativeText>()) texts.push_back(*text);
    return texts;
}

// During a font preview this gives the text as previewed, while objects() still holds the
// committed one.
std::optional<NativeText> DocumentSession::selectedText() const {
    const auto object = selectedObject();
    const auto* text = object ? object->geometry.as<NativeText>() : nullptr;
    return text ? std::optional(*text) : std::nullopt;
}

// Looks through the whole document, not just the selection. The set gives each name once, in
// sorted order.
std::vector<std::string> DocumentSession::missingTextFonts() const {
    std::set<std::string> missing;
    for (const auto& object : objects())
        if (const auto* text = object.geometry.as<NativeText>())
            for (auto& font : text->missingFonts()) missing.insert(std::move(font));
    return {missing.begin(), missing.end()};
}

std::optional<UUID> DocumentSession::createText(Point view,
                                                std::optional<SharedList<TextRun>> wanted) {
    const Command command(*this);
    // Without given runs the text starts as the word "Text" in the font and spacing the tool
    // remembers.
    const SharedList<TextRun> runs = wanted.value_or(SharedList<TextRun>{
        {.text = "Text", .font = toolSettings().font, .spacing = toolSettings().spacing}});
    cancelGesture();
    if (!view.isFinite()) return std::nullopt;
    // Comes before the checks and the object, because activeArtboardID() below has to name the
    // artboard under the point.
    activateArtboard(view);
    if (const char* reason = canDraw() ? refusalOf(runs) : noEditableLayer) {
        refuse(reason);
        return std::nullopt;
    }

    const Point place = worldPoint(view);
    // With pixel snapping on, a press at 100.4 puts the text at 100.
    const bool wholePixels = snapping().pixel;
    const DrawingObject created{
        .id = UUID::random(),
        .geometry = NativeText::placed(wholePixels ? rounded(place) : place, runs, wholePixels),
        .appearance = newObjectAppearance(EditorTool::text),
        .artboardID = activeArtboardID(),
        .layerID = layer().id};
    if (!permitsPaint(created.appearance.fill) || !permitsPaint(created.appearance.stroke)) {
        refuse(newObjectColorUnavailableReason().value_or(
            "Palette Only · choose palette colors before creating text."));
        return std::nullopt;
    }
    // Taken before point editing and the guide are cleared, so that what is handed over as the
    // state before is from ahead of those changes.
    const Snapshot before = captureSnapshot();
    pointEditing = std::nullopt;
    selectedGuideID = std::nullopt;
    DrawingObjects edited = objects();
    edited.push_back(created);
    if (!commitEdit(std::move(edited), {created.id}, "Create Text", {.before = before}))
        return std::nullopt;
    // Follows the commit, so that after a refusal the text tool is still in hand.
    tool = EditorTool::selection;
    updateToolSettings([&](auto& settings) { settings.text = created.appearance; });
    presentSelectionInspector();
    return created.id;
}

bool DocumentSession::setTextRuns(SharedList<TextRun> runs, UUID objectID,
                                  std::optional<FontIntent> fontChoice,
                                  std::span<const TextSpacingChange> spacingChanges) {
    const Attempt attempt(*this);
    // The text is found by id among the committed objects, so it needn't be selected.
    const auto* object = committedObjectIndex().find(objectID);
    const auto* text = object ? object->geometry.as<NativeText>() : nullptr;
    if (isInteracting() || !text) return false;
    if (!isEditable(*object)) return refuse("The text is locked or hidden.");
    // The present runs go along so that an overlong text can still be edited as long as it doesn't
    // grow.
    if (const char* reason = refusalOf(runs, text->runs)) return refuse(reason);
    // These two don't alter the text itself; they are what the tool should remember. They are
    // checked before the commit, so a bad one stops the edit as well.
    if ((fontChoice && !fontChoice->isValid()) ||
        !std::ranges::all_of(spacingChanges, [&](const auto& change) {
            return change.applying(toolSettings().spacing).isValid();
        }))
        return refuse(unusableStyle);
    if (!commitObjects(
            {objectID}, [&](auto& edited) { edited.geometry = text->replacingRuns(runs); },
            "Edit Text"))
        return false;
    updateToolSettings([&](auto& settings) {
        if (fontChoice) settings.font = *fontChoice;
        for (const auto& change : spacingChanges)
            settings.spacing = change.applying(settings.spacing);
    });
    return true;
}

// The objects with every selected text changed. Nothing when there is none, or one can't be.
template <class Change>
std::optional<DrawingObjects> DocumentSession::changingTexts(Change change) const {
    if (isInteracting()) return std::nullopt;
    DrawingObjects edited = objects();
    bool hasChanged = false;
    for (std::size_t i = 0; i < edited.size(); ++i) {
        const DrawingObject& object = objects()[i];
        const auto* text = object.geometry.as<NativeText>();
        // Locked or hidden texts in the selection are passed over and don't stop the others.
        if (!text || !selectedIDs().contains(object.id) || !isEditable(object)) continue;
        std::optional<NativeText> changed = change(*text);
        // One refusal drops the whole change: if the second of three texts can't take it, the
        // first isn't changed either, since the work was on a copy.
        if (!changed) return std::nullopt;
        edited.edit(i).geometry = std::move(*changed);
        hasChanged = true;
    }
    return hasChanged ? std::optional(edited) : std::nullopt;
}

bool DocumentSession::commitTexts(std::optional<DrawingObjects> edited, std::string actionName) {
    if (edited) return commitEdit(std::move(*edited), selectedIDs(), std::move(actionName));
    // No objects can also mean that a gesture is under way or no text is selected. Those return
    // false without a message.
    return !isInteracting() && !selectedTexts().empty() && refuse(unusableStyle);
}

bool DocumentSession::setTextSpacing(TextSpacingChange change) {
    const Attempt attempt(*this);
    if (!commitTexts(
            changingTexts([&](const NativeText& text) { return text.applyingSpacing(change); }),
            "Change Text Spacing"))
        return false;
    // The change is applied to the tool's own spacing, not copied from a text, so values it
    // doesn't touch stay as the tool had them.
    updateToolSettings(
        [&](auto& settings) { settings.spacing = change.applying(settings.spacing); });
    return true;
}

std::optional<DrawingObjects> DocumentSession::changingFonts(const TextFontChange& change) const {
    return changingTexts([&](const NativeText& text) -> std::optional<NativeText> {
        // No runs come back when the font would be unusable, as with size 0, and that makes
        // changingTexts give up.
        const auto runs = change.applying(text.runs);
        return runs ? std::optional(text.replacingRuns(*runs)) : std::nullopt;
    });
}

bool DocumentSession::applyTextFont(TextFontChange change, bool remember) {
    const Attempt attempt(*this);
    if (!commitTexts(changingFonts(change), "Change Text Font")) return false;
    if (remember) {
        // A change may name just a size, while the settings need a whole font, so it is read back
        // from the first selected text after the commit. A successful commit means at least one
        // selected text was changed, so the list has a front.
        const FontIntent font = selectedTexts().front().runs.front().font;
        updateToolSettings([&](auto& settings) { settings.font = font; });
    }
    return true;
}

bool DocumentSession::setTextFont(FontIntent font, bool remember) {
    return applyTextFont({TextFontChange::Replace{font}}, remember);
}

void DocumentSession::previewTextFont(std::optional<TextFontChange> change) {
    const Command command(*this);
    // Nothing is committed here, so the document keeps its fonts. No change, or one that can't be
    // applied, ends the preview.
    textFontPreview = change ? changingFonts(*change) : std::nullopt;
    notify();
}

}  // namespace zerafin
