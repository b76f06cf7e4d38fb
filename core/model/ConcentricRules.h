#pragma once

#include <optional>

#include "core/model/DrawingObject.h"

// What linking rectangles and keeping them linked have in common.
namespace zerafin::concentric {

inline constexpr char missingParent[] = "A linked group cannot reference a missing parent.";
inline constexpr char differentRectangles[] =
    "Use different axis-aligned rectangles on the same artboard without rotation, reflection, "
    "scale or shear.";
inline constexpr char radiiMustFit[] =
    "The parent radius must be at least its padding and all radii must fit without clamping.";
inline constexpr char noRoom[] =
    "Resize rejected: preserve enough room for the child radius and padding without clamping.";
inline constexpr char invalidFit[] = "The fitted child must retain valid geometry and padding.";

// Only rectangles on whole points, that are merely moved, can be linked.
std::optional<DrawingObject::Placement> linkablePlacement(const DrawingObject&);

bool fits(double cornerRadius, const Rect& box);

// The rectangle with another place and radius, in document coordinates. Its transform stays.
DrawingObject covering(const DrawingObject&, const Rect& box, double cornerRadius);

}  // namespace zerafin::concentric
