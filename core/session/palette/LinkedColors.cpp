/*
 * Brings the fills and strokes of objects in line with the swatches of a palette.
 */
#include "core/session/palette/LinkedColors.h"

namespace zerafin {

DrawingObjects resolvingSwatches(DrawingObjects objects, const DocumentPalette& palette) {
    for (std::size_t i = 0; i < objects.size(); ++i) {
        const ObjectAppearance& appearance = objects[i].appearance;
        Paint fill = appearance.fill.resolvingSwatch(palette),
              stroke = appearance.stroke.resolvingSwatch(palette);
        // Unchanged objects are skipped before edit() is called, so only those with a new colour
        // are touched.
        if (fill == appearance.fill && stroke == appearance.stroke) continue;
        auto& changed = objects.edit(i).appearance;
        changed.fill = std::move(fill);
        changed.stroke = std::move(stroke);
    }
    return objects;
}

}  // namespace zerafin
