#pragma once

#include <optional>
#include <vector>

#include "core/color/GradientPaint.h"
#include "core/import/PDFImportColorSpace.h"

namespace zerafin {

// A shading that a native gradient can repeat exactly. Points are in the user space that paints it.
struct PDFImportShading {
    GradientPaint::Kind kind = GradientPaint::Kind::linear;
    Point start;  // the centre of a radial one
    Point end;    // on its outer circle, to the right
    std::vector<GradientStop> stops;
    PDFImportColorSpace colorSpace;
    std::optional<Rect> bounds;

    // Throws PDFAppearanceFailure.
    static PDFImportShading parse(const PDFObject& dictionary, const ContentStream&,
                                  const DocumentColors&);

    // For an object with this box, to whose coordinates `placement` leads. Nothing when the
    // gradient would leave its limits, or its circles become ellipses that lie aslant.
    std::optional<GradientPaint> gradient(const Rect& box, double opacity,
                                          const AffineTransform& placement) const;
};

}  // namespace zerafin
