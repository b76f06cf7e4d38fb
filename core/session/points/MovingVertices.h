#pragma once

#include <optional>
#include <unordered_map>

#include "core/geometry/CompoundPath.h"
#include "core/model/DrawingObject.h"
#include "core/session/points/PointEditingState.h"

namespace zerafin {

// The object with these vertices, and those welded to them, moved on its artboard. A rectangle or
// an ellipse becomes a free shape by it. Unless fractions are kept, the vertices move by whole
// pixels of the artboard. Nothing when no valid shape comes of it.
std::optional<DrawingObject> withVerticesMoved(const DrawingObject&, const PointEditingState&,
                                               const IDSet& vertexIDs, bool keepsFractions,
                                               Point offset);

// The outline with copies of the vertices that the map has a new id for, moved by an offset. What
// joined them is copied with them: whole contours stay closed, parts of them become open curves.
CompoundPath movingVertices(const std::unordered_map<UUID, UUID>& copyIDs, const CompoundPath&,
                            Point offset);

}  // namespace zerafin
