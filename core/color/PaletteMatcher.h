#pragma once

#include <optional>

#include "core/color/DocumentPalette.h"

namespace zerafin {

struct PaletteMatch {
    PaletteSwatch swatch;
    int index = 0;        // among all colour swatches
    double distance = 0;  // in OKLab

    bool operator==(const PaletteMatch&) const = default;
};

namespace PaletteMatcher {

// The opaque swatch that looks most like an opaque colour, the first of equals.
std::optional<PaletteMatch> nearestOpaqueSolid(const SourceColor&, const DocumentPalette&);

}  // namespace PaletteMatcher

}  // namespace zerafin
