#pragma once

#include "core/model/Artboard.h"
#include "core/model/DrawingObject.h"
#include "core/model/ResizeHandle.h"
#include "core/snapping/SnapSettings.h"

// Artboards that get other edges while all that lies on them keeps its place on the canvas.
namespace zerafin {

// The box of an artboard when one of its handles is dragged, in its present coordinates. With a
// scale, sizes become levels of it.
Rect draggedArtboardBox(Size, ResizeHandle, Point way, const ScaleSnapSettings* = nullptr);

// The artboard with such a box.
Artboard withBox(const Artboard&, const Rect&);
// An object of an artboard whose top left corner has moved.
DrawingObject keptInPlace(const DrawingObject&, Point cornerMovement);

}  // namespace zerafin
