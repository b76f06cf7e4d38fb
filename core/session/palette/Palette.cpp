// The document's palette.

#include "core/session/DocumentSession.h"
#include "core/session/palette/LinkedColors.h"
#include "platform/base/FindByID.h"

namespace zerafin {

// The mutation is worked out first, so a refused one leaves the running gesture alone. The
// snapshot precedes the new palette, because commitEdit gets the recoloured objects when the
// palette is already in place. Palette and objects thus change in one step, and the tool settings
// follow only once it has succeeded.
bool DocumentSession::applyPaletteMutation(const PaletteMutation& mutation) {
    const Attempt attempt(*this);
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
                                        DocumentPalette original) {
    const Command command(*this);
    palettePreview =
        value ? std::optional(PalettePreview{original, std::move(*value)}) : std::nullopt;
}

bool DocumentSession::commitPalette(DocumentPalette value) {
    const Attempt attempt(*this);
    // If the palette is refused, the preview stays.
    if (!replacePalette(std::move(value))) return false;
    palettePreview = std::nullopt;
    return true;
}

bool DocumentSession::applySwatch(UUID id, PaintChannel channel) {
    const Attempt attempt(*this);
    const auto* swatch = findByID(palette().swatches, id);
    // The paint keeps the swatch's id, which links it to later changes of the swatch. A gradient
    // swatch below passes on just its gradient.
    return swatch && setPaint(channel, SolidPaint{swatch->color, swatch->id});
}

bool DocumentSession::applyGradientSwatch(UUID id, PaintChannel channel) {
    const Attempt attempt(*this);
    const auto* swatch = findByID(palette().gradientSwatches, id);
    return swatch && setPaint(channel, swatch->gradient);
}

}  // namespace zerafin
