/*
 * Works out the pixel size of an exported artboard, refusing unusable options on the way, and maps
 * the export profile to the color types used for drawing. The checks run in a fixed order
 * (artboard, size, background), so the first fault decides the reason thrown.
 */
#include "core/export/png/PNGExportOptions.h"

#include <algorithm>
#include <cmath>

#include "core/export/png/PNGExportError.h"
#include "core/model/ArtboardArtwork.h"

namespace zerafin {
namespace {

// Sides of less than a point still get a pixel.
double scaledSide(double side, double scale) {
    // A side of a point or more may round to 0, which dimensions then refuses: 50 points at 0.004
    // give 0.2, hence 0. A side of 0.4 at scale 1 is raised from 0 to 1.
    const double pixels = std::round(side * scale);
    return side < 1 ? std::max(pixels, 1.0) : pixels;
}

void require(bool condition, PNGExportError::Reason reason) {
    if (!condition) throw PNGExportError(reason);
}

}  // namespace

PixelSize PNGExportOptions::dimensions(zerafin::Size artboard) const {
    require(isArtboardSize(artboard), PNGExportError::invalidArtwork);
    double width, height;
    if (const auto* scale = std::get_if<Scale>(&size)) {
        const double factor = scale->pixelsPerPoint;
        require(std::isfinite(factor) && factor > 0, PNGExportError::invalidDimensions);
        width = scaledSide(artboard.width, factor), height = scaledSide(artboard.height, factor);
    } else {
        const auto& pixels = std::get<PixelSize>(size);
        width = pixels.width, height = pixels.height;
    }
    // The product is taken in double, so it can't overflow an int before the comparison. 4097 by
    // 4096 passes per side but fails with 16,781,312 pixels.
    require(std::min(width, height) >= 1 && std::max(width, height) <= maximumDimension &&
                width * height <= maximumPixels,
            PNGExportError::invalidDimensions);
    require(!background || (background->platformColor() && background->alpha == 1),
            PNGExportError::invalidBackground);
    return {static_cast<int>(width), static_cast<int>(height)};
}

SourceColor::Space sourceSpace(PNGExportOptions::Profile profile) {
    return profile == PNGExportOptions::Profile::displayP3 ? SourceColor::Space::displayP3
                                                           : SourceColor::Space::sRGB;
}

const ColorSpace& colorSpace(PNGExportOptions::Profile profile) {
    return profile == PNGExportOptions::Profile::displayP3 ? ColorSpace::displayP3()
                                                           : ColorSpace::sRGB();
}

}  // namespace zerafin
