#pragma once

#include <optional>

#include "core/color/SourceColor.h"
#include "core/model/DrawingObject.h"
#include "platform/base/Data.h"
#include "platform/draw/DrawingContext.h"

// Draws artwork into a context whose user space is that of the artboard: points, y down. The
// graphics state is the same afterwards.
namespace zerafin::ArtworkRenderer {

struct Options {
    // Upright edges lie on whole device pixels and are sharp.
    bool actualPixels = false;
    // The screen that colours are shown on, sRGB or Display P3.
    SourceColor::Space previewTarget = SourceColor::Space::sRGB;
    bool operator==(const Options&) const = default;
};

struct ObjectOptions : Options {
    bool inInkGroup = false;  // inks stay inks: they blend as such
    // In user space: where the gradient of a text shows, instead of in its letters.
    const Path* gradientTextClip = nullptr;
};

void draw(const DrawingObject&, DrawingContext&, const ObjectOptions& = {});

// Bottom first. With a CMYK profile the objects blend as inks, and only the result is converted.
// False when memory was missing for a part of the picture, which then stays empty.
bool draw(const DrawingObjects&, DrawingContext&, const std::optional<Data>& cmykBlendingProfile,
          const Options& = {});

// The nearest rectangle whose edges lie between device pixels.
Rect pixelAlignedBounds(const Rect&, const DrawingContext&);

}  // namespace zerafin::ArtworkRenderer
