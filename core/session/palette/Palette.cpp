// The document's palette.

#include <algorithm>

#include "core/session/DocumentSession.h"

namespace zerafin {

bool DocumentSession::applyPaletteMutation(const PaletteMutation& mutation) {
    auto result = mutation.applying(palette());
    if (!result) return false;
    cancelGesture();
    const Snapshot before = captureSnapshot();
    palette = std::move(result->palette);

    // What is linked to a swatch follows it, wherever it is.
    DrawingObjects edited = objects();
    for (std::size_t i = 0; i < edited.size(); ++i) {
        const ObjectAppearance& appearance = edited[i].appearance;
        Paint fill = appearance.fill.resolvingSwatch(palette()),
              stroke = appearance.stroke.resolvingSwatch(palette());
        if (fill == appearance.fill && stroke == appearance.stroke) continue;
        auto& changed = edited.edit(i).appearance;
        changed.fill = std::move(fill);
        changed.stroke = std::move(stroke);
    }
    if (!commitEdit(std::move(edited), selectedIDs(), std::move(result->actionName),
                    {.before = before, .validatesLinkedGroups = false}))
        return false;
    conformToolSettings();
    return true;
}

void DocumentSession::setPalettePreview(std::optional<DocumentPalette> value,
                                        const DocumentPalette& original) {
    palettePreview =
        value ? std::optional(PalettePreview{original, std::move(*value)}) : std::nullopt;
    notify();
}

bool DocumentSession::applySwatch(const UUID& id, PaintChannel channel) {
    const auto swatch = std::ranges::find(palette().swatches, id, &PaletteSwatch::id);
    return swatch != palette().swatches.end() &&
           setPaint(channel, SolidPaint{swatch->color, swatch->id});
}

bool DocumentSession::applyGradientSwatch(const UUID& id, PaintChannel channel) {
    const auto& swatches = palette().gradientSwatches;
    const auto swatch = std::ranges::find(swatches, id, &GradientSwatch::id);
    return swatch != swatches.end() && setPaint(channel, swatch->gradient);
}

}  // namespace zerafin
