#pragma once

#include "core/model/DrawingObject.h"

namespace zerafin {

// From where to where a gradient runs, in document coordinates.
struct GradientAxis {
    Point start, end;

    GradientAxis(const DrawingObject& object, const GradientPaint& gradient)
        : start(placed(object, gradient.start)), end(placed(object, gradient.end)) {}

  private:
    static Point placed(const DrawingObject& object, Point p) {
        return object.transform.applying(GradientPaint::localPoint(p, object.geometry.bounds()));
    }
};

}  // namespace zerafin
