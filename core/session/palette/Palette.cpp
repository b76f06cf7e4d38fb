// The document's palette.

#include <algorithm>

#include "core/session/DocumentSession.h"
#include "core/session/palette/LinkedColors.h"

namespace zerafin {

bool DocumentSession::applyPaletteMutation(const PaletteMutation& mutation) {
    auto result = mutation.applying(palette());
    if (!result) return false;
    cancelGesture();
    const Snapshot before = captureSnapshot();
    palette = std::move(result->palette);

    if (!commitEdit(resolvingSwatches(objects(), palette()), selectedIDs(),
                    std::move(result->actionName),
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
