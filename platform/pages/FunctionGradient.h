#pragma once

#include <GfxState.h>

#include "platform/draw/PixelSheet.h"
#include "platform/pages/PageColors.h"

namespace zerafin {

// Colours that a page computes from x and y. They may jump anywhere: stripes are made so, too.
class FunctionGradient : public PixelSource {
  public:
    // `toDomain` maps pixels to what the function takes.
    FunctionGradient(GfxFunctionShading& shading, PageColors& colors,
                     const AffineTransform& toDomain, const ColorSpace& target)
        : shading(shading), colors(colors), toDomain(toDomain), target(target) {}
    void read(int x, int y, int count, float* pixels) const override;

  private:
    GfxFunctionShading& shading;
    PageColors& colors;
    const AffineTransform toDomain;
    const ColorSpace& target;
};

}  // namespace zerafin
