#pragma once

#include "core/model/DrawingObject.h"
#include "core/session/points/PointEditingState.h"

namespace zerafin {

// The object after some of its vertices have been dropped on others of it. They meet exactly, bend
// like the ones that they were dropped on, and are welded to them. The selection goes over to the
// vertices that stand for the welds.
DrawingObject mergingDroppedVertices(const DrawingObject&, const IDSet& movedVertexIDs,
                                     PointEditingState&);

}  // namespace zerafin
