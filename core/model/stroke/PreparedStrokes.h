#pragma once

#include "core/model/DrawingObject.h"

namespace zerafin {

// Works out the strokes of a long list on all processors. Whoever asks for them next has them at
// once.
void prepareStrokes(const DrawingObjects&);

}  // namespace zerafin
