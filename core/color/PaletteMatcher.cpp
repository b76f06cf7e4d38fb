/*
 * Finds the swatch nearest to a colour by going through the palette once and measuring distances
 * in OKLab. Query and candidates need an alpha of exactly 1 and a valid conversion; swatches that
 * fail are skipped but keep their place in the index.
 */
#include "core/color/PaletteMatcher.h"

#include <cmath>

#include "core/color/OKLabColor.h"

namespace zerafin {

namespace {

// A later swatch has to be closer by more than this, so rounding can't displace an earlier equal.
constexpr double noticeablyCloser = 1e-12;

std::optional<OKLabColor> opaqueLab(const SourceColor& color) {
    if (color.alpha != 1) return std::nullopt;
    return color.okLab();
}

}  // namespace

std::optional<PaletteMatch> PaletteMatcher::nearestOpaqueSolid(const SourceColor& color,
                                                               const DocumentPalette& palette) {
    const auto lab = opaqueLab(color);
    if (!lab) return std::nullopt;

    std::optional<int> nearest;
    double distance = 0;
    for (int i = 0; i < static_cast<int>(palette.swatches.size()); ++i) {
        const auto candidate = opaqueLab(palette.swatches[i].color);
        if (!candidate) continue;
        const double d = lab->distance(*candidate);  // not finite for a colour that isn't
        if (!std::isfinite(d) || (nearest && !(d < distance - noticeablyCloser))) continue;
        nearest = i;
        distance = d;
    }
    if (!nearest) return std::nullopt;
    return PaletteMatch{palette.swatches[*nearest], *nearest, distance};
}

}  // namespace zerafin
