#pragma once

#include <optional>

#include "core/model/DrawingObject.h"
#include "platform/base/IDSet.h"

namespace zerafin {

// Objects keep their place in a frame that becomes another one. Nothing when an object would not
// survive that. With whole pixels, plain shapes get whole edges.
std::optional<DrawingObjects> mapObjects(const DrawingObjects&, const IDSet& selected,
                                         const Rect& from, const Rect& to, bool wholePixels);

// Upright, at its place without a transform, and with whole edges.
bool isPlainBox(const DrawingObject&);

}  // namespace zerafin
