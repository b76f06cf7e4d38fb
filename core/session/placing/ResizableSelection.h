#pragma once

#include <optional>
#include <unordered_set>

#include "core/model/DrawingObject.h"
#include "core/session/placing/ResizeBox.h"
#include "core/session/placing/ThickOutline.h"
#include "platform/base/IDSet.h"

namespace zerafin {

// A selection that gets another size, whether by a handle, by a number or once more: a single
// object in directions of its own, several ones by the box around them. Both are measured as they
// are seen on the artboard, however far transforms stretch them.
class ResizableSelection {
  public:
    // `wholePixels` is what the document asks for. Plain shapes get whole edges then. Artwork that
    // doesn't lie on whole pixels isn't put there: it would be distorted, and couldn't come back to
    // its size.
    ResizableSelection(const DrawingObjects&, const IDSet& selected, bool wholePixels);

    const Rect& box() const { return from; }
    AffineTransform directions() const;  // from the space of the box to the document
    const ResizeRules& rules() const { return allowed; }

    // The objects with the selection in another box. Nothing when one of them would not survive
    // that. Where lines are too thick for it, they come as near to it as they can.
    std::optional<DrawingObjects> resizedTo(const Rect&) const;

  private:
    struct Target;
    Target target(const Rect&) const;
    DrawingObject resizedSingle(const Rect&) const;
    DrawingObject mapped(const DrawingObject&, const Target&) const;
    bool isLinked(const DrawingObject&) const;
    bool isLinkedBox(const DrawingObject&) const;
    bool isScaledByTransform(const DrawingObject&) const;
    ResizeRules findRules() const;

    const DrawingObjects objects;
    const IDSet selected;
    const std::optional<DrawingObject> single;
    const Rect from;
    const bool wholePixels;
    const IDSet repeated;  // members of live repeats that are selected as a whole
    std::unordered_set<UUID> linkedOuterIDs;
    bool arePlainBoxes = true;
    ThickOutline outline;
    ResizeRules allowed;
};

ResizableSides resizableSides(const DrawingObjects&, const IDSet& selected);

// The box of what these objects outline: flat around straight paths that lie on one line. Null
// without any.
Rect outlineBounds(const DrawingObjects&, const IDSet&);

}  // namespace zerafin
