#pragma once

#include <optional>

#include "core/model/DrawingObject.h"
#include "platform/base/IDSet.h"

namespace zerafin {

// Objects keep their place in a frame that becomes another one. Nothing when an object would not
// survive that. With whole pixels, plain shapes get whole edges.
std::optional<DrawingObjects> mapObjects(const DrawingObjects&, const IDSet& selected,
                                         const Rect& from, const Rect& to, bool wholePixels);

// Straight paths have no extent across, and lines only a thickness: a selection with nothing else
// can't be resized there, and a repeat not by a side that is next to nothing.
struct ResizableSides {
    bool width = true, height = true;
};
ResizableSides resizableSides(const DrawingObjects&, const IDSet& selected);

// The sizes that a selection can take.
struct ResizeRules {
    bool keepsAspect = false;  // a circular repeat stays round
    bool anySize = false;      // exactly as large as asked for; otherwise at least 1 × 1
    bool wholePixels = false;  // whole numbers only
    ResizableSides sides;
};

// `wholePixels` is what the document asks for. Artwork that doesn't lie on whole pixels isn't put
// there: it would be distorted, and couldn't come back to its size.
ResizeRules resizeRules(const DrawingObjects&, const IDSet& selected, const Rect& box,
                        bool wholePixels);

// The box of what these objects outline: flat around straight paths that lie on one line. Null
// without any.
Rect outlineBounds(const DrawingObjects&, const IDSet&);

// Upright, at its place without a transform, and with whole edges.
bool isPlainBox(const DrawingObject&);

}  // namespace zerafin
