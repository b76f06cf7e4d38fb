#pragma once

#include "platform/path/Path.h"

namespace zerafin {

// Contours that run to and fro on a straight line, each as that line. Rectangles without width or
// height are among them. Filled, they cover nothing, but readers of PDF show them as thin lines.
Path flatContours(const Path&);

// Contours that cover nothing when they are filled, since they come back the way they went,
// straight or bent. None smaller than the given size, which isn't 0.
Path contoursWithoutArea(const Path&, double leastSize);

// Without contours that stay at one point. Squares there would have no direction: in PDF only round
// caps show such points.
Path withoutPoints(const Path&);

}  // namespace zerafin
