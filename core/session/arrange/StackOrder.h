#pragma once

#include <functional>

#include "core/model/DrawingObject.h"

namespace zerafin {

// Puts the objects of one layer into another order, given as their positions in the list, bottom
// first. They trade places among themselves; all other objects keep theirs.
DrawingObjects reorderingLayer(const DrawingObjects&, const UUID& layerID,
                               const std::function<void(std::vector<std::size_t>&)>& reorder);

}  // namespace zerafin
