#pragma once

#include <optional>

#include "core/model/DrawingObject.h"
#include "core/session/points/PointEditingState.h"

namespace zerafin {

// The objects without the selected vertices of the one that is being edited. A shape that can't do
// without them goes with them. Nothing when there is no such vertex.
std::optional<DrawingObjects> deletingVertices(const DrawingObjects&, const PointEditingState&);

}  // namespace zerafin
