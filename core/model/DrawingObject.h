#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "core/model/CircularRepeat.h"
#include "core/model/DrawingGeometry.h"
#include "core/model/ObjectAppearance.h"
#include "core/model/ObjectPadding.h"
#include "core/model/ObjectTransform.h"
#include "core/model/stroke/StrokePart.h"
#include "platform/base/IDTable.h"
#include "platform/base/KeptResults.h"
#include "platform/base/RecordList.h"
#include "platform/base/SharedList.h"
#include "platform/base/UUID.h"

namespace zerafin {

// One piece of artwork on an artboard. "Document coordinates" are those of its artboard.
struct DrawingObject {
    UUID id;
    SharedList<UUID> groupPath;  // innermost first
    std::optional<CircularRepeat> circularRepeat;
    DrawingGeometry geometry;
    ObjectTransform transform;
    // The directions of its selection box, within the transform. Absent while these are the local
    // axes.
    std::optional<ObjectTransform> frameBasis;
    ObjectAppearance appearance = ObjectAppearance::initial();
    std::optional<ObjectPadding> padding;  // of rectangles
    // The parent whose content area this rectangle fills.
    std::optional<UUID> concentricOuterID;
    bool isLocked = false;
    UUID artboardID;
    UUID layerID;

    std::string_view kind() const;  // for people
    bool supportsPaintEditing() const;
    bool isValid() const;

    // In document coordinates.
    Path path() const;
    Rect bounds() const;           // whole, unless the transform is the identity
    Rect visualBounds() const;     // of what is painted, the stroke included
    Rect selectionBounds() const;  // exact; may be null
    Rect outlineBounds() const;    // the same, but a straight path has no extent across
    // A rectangle that is only moved.
    struct Placement {
        Rect bounds;
        double cornerRadius = 0;
        bool operator==(const Placement&) const = default;
    };
    std::optional<Placement> placedRectangle() const;
    std::vector<Point> snapPoints() const;  // corners, anchors and ends; none of a text

    // The selection box is upright in the object's frame; this places it.
    ObjectTransform selectionFrameTransform() const;
    Rect localSelectionBounds() const;  // exact
    Rect localFrameBounds() const;      // flat shapes have a size there, too
    // The same box in the artboard's unit of length, as fields and handles show it.
    // selectionFrameTransform().unstretched() places it.
    Rect displayedFrameBounds() const;
    // Resized so that localFrameBounds() becomes the given box. It may no longer be valid.
    DrawingObject settingSelectionBounds(bool wholePixels, const Rect&) const;
    // The geometry keeps its place in a local frame that becomes another one.
    DrawingObject fitted(bool wholePixels, const Rect& from, const Rect& to) const;

    // The area that the stroke covers; empty without a usable stroke. Throws PathTooComplex for
    // outlines too tangled to be stroked.
    Path localStrokePath() const;
    Path strokePath() const;  // the same in document coordinates
    // The same for painting, however tangled: parts may overlap, as may the letters in one part.
    std::vector<StrokePart> strokeParts() const;
    std::optional<Path> localSelectionPath() const;  // the body of a line, undashed
    Point lineBodyOffset() const;                    // to its middle, which may lie beside the line
    double strokeWeight() const;
    // Dashes must not be too many for the outline.
    bool hasValidStrokeStyle() const;

    std::optional<ResolvedPaddingBox> resolvedPaddingBox() const;

    // Moves the geometry itself while the transform is the identity, else the transform.
    DrawingObject translated(double dx, double dy) const;
    // With fresh ids, and out of all groups, repeats and links.
    DrawingObject duplicated(double dx, double dy) const;

    // What is remembered of the stroke; KeptStrokes.h explains it.
    struct StrokeBox;
    KeptResults<StrokeBox> strokeBox;
    class KeptStroke;
    KeptResults<KeptStroke> keptStroke;  // of texts and compound paths
    struct TextOutlines;
    KeptResults<TextOutlines> textOutlines;

    bool operator==(const DrawingObject&) const = default;
};

// Bottom first.
using DrawingObjects = RecordList<DrawingObject>;

IDTable positionsByID(const DrawingObjects&);

// The list with the selected objects changed; nothing when one of them would become invalid.
template <class Change>
std::optional<DrawingObjects> changing(const DrawingObjects& objects, const IDSet& selected,
                                       Change change) {
    DrawingObjects result = objects;
    for (std::size_t i = 0; i < objects.size(); ++i)
        if (selected.contains(objects[i].id)) {
            auto& object = result.edit(i);
            change(object);
            if (!object.isValid()) return std::nullopt;
        }
    return result;
}

// For an object that is made without an appearance.
const ObjectAppearance& defaultAppearance(const DrawingGeometry&);

}  // namespace zerafin
