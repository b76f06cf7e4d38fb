#pragma once

#include <optional>
#include <span>

#include "core/geometry/CompoundPath.h"
#include "core/model/DrawingObject.h"
#include "core/session/points/PointEditingState.h"

namespace zerafin {

// The object after some of its vertices have been dropped on others of it. They meet exactly, bend
// like the ones that they were dropped on, and are welded to them. The selection goes over to the
// vertices that stand for the welds.
DrawingObject mergingDroppedVertices(const DrawingObject&, const IDSet& movedVertexIDs,
                                     PointEditingState&);

// The path with all vertices that lie on each other welded and cleaned up. Nothing when there are
// none.
std::optional<CompoundPath> mergingOverlappingVertices(const CompoundPath&);

// The vertices with the first one of a weld in place of any others of it.
IDSet leadingWelds(const IDSet& vertexIDs, std::span<const CompoundPath::Weld>);

}  // namespace zerafin
