#pragma once

#include <optional>
#include <vector>

#include "core/geometry/CompoundPath.h"
#include "core/model/DrawingObject.h"
#include "core/session/points/PointEditingState.h"

// Objects of any kind as outlines whose points can be edited, and back. Everything is in the
// object's own coordinates.
namespace zerafin {

// Nothing for images, preserved pages and text. Corners of shapes that store no ids take those of
// the state.
std::optional<CompoundPath> editableCurveNodes(const DrawingObject&, const PointEditingState&);
// The anchors and line ends of these.
std::vector<PathVertex> editableVertices(const DrawingObject&, const PointEditingState&);
// The same with the first vertex of each weld in place of all of them.
std::vector<PathVertex> distinctVertices(const DrawingObject&, const PointEditingState&);

// The object with an edited outline, as a plain curve when that says it all.
DrawingObject objectWithCompound(CompoundPath, const DrawingObject&);
// The object with another geometry. The colours of its gradients stay where they are on the page.
DrawingObject withOutline(const DrawingObject&, DrawingGeometry);

// An object whose segments can be bent and split. A line becomes an open curve along the middle of
// its body, which looks the same; nothing comes of one without a length.
struct CurveEditableObject {
    DrawingObject object;
    CompoundPath nodes;
};
std::optional<CurveEditableObject> curveEditableObject(const DrawingObject&,
                                                       const PointEditingState&);

}  // namespace zerafin
