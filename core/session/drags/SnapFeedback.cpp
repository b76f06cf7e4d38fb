/*
 * Runs a snap query for a drag and words its outcome for the user. snapped fills in the settings,
 * the zoom and the previous matches, asks the given answer for a result, and stores message and
 * matches in the session before returning the offset. snapFeedback turns the matches into one line
 * of text.
 */
#include <algorithm>

#include "core/session/DocumentSession.h"
#include "core/snapping/SnapScene.h"
#include "platform/base/LocalizedNumber.h"

namespace zerafin {

namespace {

std::string_view nameOf(GlyphFeature feature) {
    switch (feature) {
        case GlyphFeature::baseline:
            return "Baseline";
        case GlyphFeature::capHeight:
            return "Cap height";
        case GlyphFeature::xHeight:
            return "X-height";
        case GlyphFeature::contour:
            return "Contour";
    }
    return {};
}

}  // namespace

std::string DocumentSession::snapFeedback(std::span<const SnapMatch> matches) const {
    // Looked up ahead of the loop, because one smart match changes the wording of all others,
    // including those before it.
    const bool keepsAngle = std::ranges::any_of(
        matches, [](const auto& match) { return match.kind == SnapKind::smart; });
    std::string text;
    for (const auto& match : matches) {
        if (!text.empty()) text += " + ";
        if (match.kind == SnapKind::smart) {
            text += "Smart Snap · Original angle";
            continue;
        }
        // Guides and the grid keep their plain wording even while smart snapping is on.
        const bool isSmart =
            snapping().smart && match.kind != SnapKind::guide && match.kind != SnapKind::grid;
        const std::string kind(rawValue(match.kind));
        text += keepsAngle ? kind : isSmart ? "Smart Snap · " + kind : kind + " snap";
        if (match.feature) text += " · " + std::string(nameOf(*match.feature));
        if (match.residual > 1e-7)
            text += (keepsAngle ? " · " : " · rounded ") + localizedNumber(match.residual, 2) +
                    (keepsAngle ? " px off line" : " px");
        if (match.tied) text += " · stable tie";
    }
    return text;
}

Point DocumentSession::snapped(SnapQuery query, GestureModifiers modifiers,
                               const SnapAnswer& answer) {
    const SnapSettings& settings = snapping();
    const bool isBypassed = modifiers.contains(GestureModifiers::control);
    // Stays empty when snapping is bypassed, off or without an answer, which also clears the
    // matches of the last query.
    SnapResult result;
    if (!isBypassed && answer && settings.hasAttraction()) {
        query.settings = settings;
        query.zoom = zoom();
        // The matches of the last query must be handed over before they are replaced below.
        query.previous = snapMatches();
        result = answer(query);
    }
    snapMessage = isBypassed && (settings.hasAttraction() || settings.scale.enabled)
                      ? "Control: attraction and scale snapping bypassed"
                      : snapFeedback(result.matches);
    snapMatches = std::move(result.matches);
    return result.offset;
}

}  // namespace zerafin
