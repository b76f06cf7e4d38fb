/*
 * Accepts a weight from 1, and a dash and gap from 0, or from 1 when dashed.
 */
#include "core/model/stroke/StrokeStyle.h"

#include "core/geometry/Coordinates.h"

namespace zerafin {

bool StrokeStyle::isValid() const {
    const double leastLength = isDashed ? 1 : 0;
    return isWholeFrom(1, weight) && isWholeFrom(leastLength, dash) &&
           isWholeFrom(leastLength, gap);
}

}  // namespace zerafin
