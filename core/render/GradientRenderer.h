#pragma once

#include <optional>

#include "core/color/GradientPaint.h"
#include "core/model/ObjectTransform.h"
#include "platform/draw/DrawingContext.h"

namespace zerafin::GradientRenderer {

// The gradient's colours for a screen of the target space, sRGB or Display P3. The last ones are
// kept: where a gradient lies and what kind it is makes no difference to them.
std::optional<ColorRamp> gradient(const GradientPaint&, SourceColor::Space target);

// Paints all that the clip leaves free. `bounds` are those of the painted object, in its own
// coordinates. In an ink group, gradients between the inks of one profile are mixed as inks.
void draw(const GradientPaint&, const Rect& bounds, const ObjectTransform&, DrawingContext&,
          SourceColor::Space target, bool inInkGroup);

}  // namespace zerafin::GradientRenderer
