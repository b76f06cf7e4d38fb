/*
 * Keeps the settings of the drawing tools as JSON under one key of the preferences. Reading takes
 * missing, malformed or invalid data for nothing stored, and callers then use a fallback of their
 * own. Storing merges changes into what is there at that moment.
 */
#include "core/session/DrawingToolPreferences.h"

#include <exception>

namespace zerafin {

namespace {

constexpr char key[] = "drawing.toolSettings.v1";
constexpr std::size_t maximumBytes = 32 << 20;

constexpr EditorTool drawingTools[] = {EditorTool::rectangle, EditorTool::ellipse, EditorTool::line,
                                       EditorTool::pen, EditorTool::text};

}  // namespace

std::optional<DrawingToolSettings> DrawingToolPreferences::settings() const {
    const auto stored = preferences.data(key, maximumBytes);
    if (!stored) return std::nullopt;
    try {
        const auto settings = json::read<DrawingToolSettings>(stored->span());
        if (settings.isValid()) return settings.withoutSwatchLinks();
    } catch (const std::exception&) {
        // As good as nothing stored.
    }
    return std::nullopt;
}

DrawingToolSettings DrawingToolPreferences::initialSettings(const DocumentPalette& palette) const {
    const auto defaults = DrawingToolSettings::initial(palette);
    auto result = settings().value_or(defaults);
    // Fill and stroke are overwritten even when settings were remembered, so new documents start
    // with colours from their palette.
    for (const auto tool : drawingTools) {
        result[tool].fill = defaults[tool].fill;
        result[tool].stroke = defaults[tool].stroke;
    }
    return result;
}

void DrawingToolPreferences::store(const DrawingToolSettings& settings,
                                   const DrawingToolSettings& replaced) {
    // Reading again keeps what another session has stored since: if that one changed the text tool
    // and this one the line tool, both changes remain.
    auto merged = this->settings().value_or(replaced);
    merged.takeChanges(settings, replaced);
    merged = merged.withoutSwatchLinks();
    if (!merged.isValid()) return;
    try {
        const auto bytes = json::write(merged);
        if (bytes.size() <= maximumBytes) preferences.setData(key, bytes);
    } catch (const std::exception&) {
        // What can't be written is not remembered.
    }
}

}  // namespace zerafin
