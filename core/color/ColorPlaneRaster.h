#pragma once

#include <optional>

#include "core/color/SourceColor.h"
#include "platform/base/ClosedRange.h"
#include "platform/draw/Image.h"

namespace zerafin::ColorPlaneRaster {

// The field of a colour picker: a colour with one component varying from left to right and another
// from bottom to top, opaque, in sRGB or Display P3. Both may be the same component; then the
// horizontal range counts. Nothing for other targets, more than 1024 pixels a side, or a range
// beyond what the component may be.
std::optional<Image> image(const SourceColor&, int horizontalComponent, int verticalComponent,
                           ClosedRange<double> horizontalRange, ClosedRange<double> verticalRange,
                           SourceColor::Space target, int width, int height);

}  // namespace zerafin::ColorPlaneRaster
