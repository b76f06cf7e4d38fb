/*
 * Answers whether a paint or an edited gradient may be used where any colour is accepted or only
 * those of the palette. permits is the strict check, and the two gradient functions add an
 * exception for colours that a stop already had.
 */
#include "core/model/ArtworkColorPolicy.h"

#include <algorithm>

namespace zerafin::ArtworkColorPolicy {

bool permits(const Paint& paint, std::span<const PaletteSwatch> swatches,
             std::span<const GradientSwatch> gradientSwatches, bool paletteOnly) {
    if (!paint.isUsable()) return false;
    if (!paletteOnly) return true;
    // A gradient equal to a swatch passes as a whole, even if its stops have colours that are no
    // swatches themselves.
    if (const auto* gradient = paint.gradient();
        gradient &&
        std::any_of(gradientSwatches.begin(), gradientSwatches.end(),
                    [&](const GradientSwatch& swatch) { return swatch.gradient == *gradient; }))
        return true;
    const auto colors = paint.colors();
    return std::all_of(colors.begin(), colors.end(), [&](const SourceColor& color) {
        return std::any_of(swatches.begin(), swatches.end(),
                           [&](const PaletteSwatch& swatch) { return swatch.color == color; });
    });
}

bool permitsStopColor(const GradientStop& stop, const GradientPaint& edited,
                      std::span<const PaletteSwatch> swatches,
                      std::span<const GradientSwatch> gradientSwatches) {
    return std::any_of(edited.stops.begin(), edited.stops.end(),
                       [&](const GradientStop& old) {
                           // Id and colour have to match in the same stop; an old colour moved to
                           // another stop does not count.
                           return old.id == stop.id && old.color == stop.color;
                       }) ||
           permits(stop.color, swatches, gradientSwatches, true);
}

bool permitsGradientEdit(const GradientPaint& gradient, const GradientPaint& replaced,
                         const DocumentPalette& palette, bool paletteOnly) {
    if (!gradient.isValid()) return false;
    // Goes from strict to lenient: first the whole gradient, then stop by stop, where unchanged
    // stops pass and the others need a palette colour.
    return !paletteOnly || permits(gradient, palette.swatches, palette.gradientSwatches, true) ||
           std::all_of(gradient.stops.begin(), gradient.stops.end(), [&](const GradientStop& stop) {
               return permitsStopColor(stop, replaced, palette.swatches, palette.gradientSwatches);
           });
}

}  // namespace zerafin::ArtworkColorPolicy
