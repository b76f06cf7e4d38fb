// Strokes and text as shapes.

#include <algorithm>

#include "core/session/DocumentSession.h"
#include "core/session/points/EditableOutline.h"
#include "core/session/shapes/CombinedShapes.h"

namespace zerafin {

std::optional<std::string> DocumentSession::convertStrokeToShapeUnavailableReason() const {
    if (const auto reason = rotationUnavailableReason()) return reason;
    const auto selected = booleanOperands();
    // The stroke is asked about first, so text without one gets this message and only stroked text
    // is sent to have its outlines made.
    if (std::ranges::any_of(selected, [](const auto& object) {
            return object.geometry.template is<PreservedPDF>() || object.appearance.stroke.isNone();
        }))
        return "Select stroked geometry.";
    if (std::ranges::any_of(
            selected, [](const auto& object) { return object.geometry.template is<NativeText>(); }))
        return "Create text outlines first.";
    return std::nullopt;
}

bool DocumentSession::convertStrokeToShape() {
    if (const auto reason = convertStrokeToShapeUnavailableReason()) return refuse(*reason);
    // The conversion runs on a copy. If one object fails, those converted before it are dropped
    // with the copy, and the document stays whole.
    DrawingObjects edited = objects();
    try {
        for (std::size_t i = 0; i < edited.size(); ++i)
            if (selectedIDs().contains(edited[i].id))
                edited.edit(i) = convertingStrokeToShape(edited[i]);
    } catch (const std::exception&) {
        return refuseFailure();
    }
    // The converted objects have kept their IDs, so the selection still fits.
    return commitEdit(std::move(edited), selectedIDs(), "Convert Stroke to Shape");
}

// Edits the list it is given. When it returns a reason, some texts may already have been replaced,
// so the caller must throw the list away.
std::optional<std::string> DocumentSession::outlineTexts(DrawingObjects& edited) const {
    if (const auto reason = rotationUnavailableReason()) return reason;
    // The texts are gathered first, so that fonts and glyphs are checked in all of them before one
    // is converted.
    std::vector<std::size_t> texts;
    for (std::size_t i = 0; i < edited.size(); ++i)
        if (selectedIDs().contains(edited[i].id) && edited[i].geometry.is<NativeText>())
            texts.push_back(i);
    if (texts.empty()) return "Select live text to create outlines.";
    for (const std::size_t i : texts) {
        const auto& text = *edited[i].geometry.as<NativeText>();
        if (!text.missingFonts().empty() || text.hasGlyphsWithoutOutlines())
            return "Resolve missing fonts and glyphs without vector outlines first.";
    }
    try {
        for (const std::size_t i : texts) {
            CompoundPath::Refusal refusal{};
            auto shape = CompoundPath::fromPath(edited[i].geometry.path(), &refusal);
            // Too many contours or vertices can be helped by splitting the text, so that case gets
            // its own message. Other refusals share the second one.
            if (!shape)
                return refusal == CompoundPath::Refusal::tooManyContours ||
                               refusal == CompoundPath::Refusal::tooManyVertices
                           ? "Outlines of a text support at most 256 contours and 10,000 total "
                             "anchors. Split the text first."
                           : "Selected text must contain valid visible glyph outlines.";
            // One object takes the place of one, so the indexes gathered above stay right.
            edited.edit(i) = withOutline(edited[i], std::move(*shape));
        }
    } catch (const std::exception&) {
        return refusalReason();
    }
    return std::nullopt;
}

std::optional<std::string> DocumentSession::createOutlinesUnavailableReason() const {
    if (const auto reason = rotationUnavailableReason()) return reason;
    // Whether outlines can be made only shows in making them, so this converts a copy and keeps
    // just the reason. Asking for it runs the same checks as createOutlines.
    return answeredOnce("create outlines", [&] {
        DrawingObjects trial = objects();
        return outlineTexts(trial);
    });
}

bool DocumentSession::createOutlines() {
    DrawingObjects edited = objects();
    // The list is committed only if no reason came back, when each selected text in it has been
    // replaced.
    if (const auto reason = outlineTexts(edited)) return refuse(*reason);
    return commitEdit(std::move(edited), selectedIDs(), "Create Outlines");
}

}  // namespace zerafin
