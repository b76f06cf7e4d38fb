#pragma once

#include "platform/path/region/Contour.h"

namespace zerafin::region {

// Shortens a contour to what matters in a box. The result winds around every place of the box as
// before, but its far parts run along a border at some distance. It is empty when the contour only
// passes by, and `comesNear` is false when no side of it reaches the border: then it surrounds the
// box evenly.
struct CroppedContour {
    Contour contour;
    bool comesNear;
};
CroppedContour crop(const Contour&, const Rect& box);

}  // namespace zerafin::region
