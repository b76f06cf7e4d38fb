#include "core/session/placing/FrameMapping.h"

#include <algorithm>
#include <unordered_set>

#include "core/geometry/Coordinates.h"
#include "platform/base/FindByID.h"

namespace zerafin {

namespace {

// The members of live repeats that are selected as a whole: these are resized as one.
IDSet repeatedIDs(const DrawingObjects& objects, const IDSet& selected) {
    IDSet ids;
    for (const auto& object : objects)
        if (const auto& repeat = object.circularRepeat;
            repeat && !repeat->anyMember([&](const UUID& id) { return !selected.contains(id); }))
            ids = ids.united(repeat->members());
    return ids;
}

class FrameMapping {
  public:
    FrameMapping(const DrawingObjects& objects, const IDSet& selected, const Rect& from,
                 const Rect& to, bool wholePixels)
        : selected(selected),
          from(from),
          to(to),
          wholePixels(wholePixels),
          repeated(repeatedIDs(objects, selected)),
          ofRepeats(repeated.empty() ? AffineTransform{} : inProportion(objects)) {
        for (const auto& object : objects)
            if (object.concentricOuterID) linkedOuterIDs.insert(*object.concentricOuterID);
    }

    DrawingObject map(const DrawingObject& object) const {
        if (repeated.contains(object.id)) return scaled(object, ofRepeats);
        if (isLinkedBox(object)) return mapLinkedBox(object);
        return isScaledByTransform(object) ? scaled(object, remapping(from, to))
                                           : object.fitted(wholePixels, from, to);
    }

  private:
    bool isScaledByTransform(const DrawingObject& object) const {
        if (!object.groupPath.empty() || !object.transform.isIdentity()) return true;
        return selected.size() > 1 && object.geometry.is<EllipseGeometry>();
    }

    // Linked rectangles have whole edges, whatever the document asks for.
    bool isLinkedBox(const DrawingObject& object) const {
        if (!object.geometry.cornerRadius() || !object.transform.isTranslation() ||
            !rectIsValid(localBoxInPlace(object), true))
            return false;
        return object.concentricOuterID || linkedOuterIDs.contains(object.id);
    }
    static Rect localBoxInPlace(const DrawingObject& object) {
        return object.geometry.bounds().translated(object.transform.tx, object.transform.ty);
    }
    DrawingObject mapLinkedBox(const DrawingObject& object) const {
        DrawingObject result = object;
        const Rect box = remapRect(true, localBoxInPlace(object), from, to)
                             .translated(-object.transform.tx, -object.transform.ty);
        result.geometry = DrawingGeometry(RectangleGeometry{box})
                              .withCornerRadius(*object.geometry.cornerRadius());
        return result;
    }

    static DrawingObject scaled(const DrawingObject& object, const AffineTransform& map) {
        DrawingObject result = object;
        result.transform =
            ObjectTransform::from(object.transform.affine().concatenating(map)).withoutNoise();
        return result;
    }

    // A frame around a single line stays as it is across the line, but a repeat grows both ways, or
    // its copies would leave their circle.
    AffineTransform inProportion(const DrawingObjects& objects) const {
        AffineTransform map = remapping(from, to);
        const Rect outline = outlineBounds(objects, selected);
        if (!hasExtent(outline.width)) {
            map.a = map.d;
            map.tx = outline.midX() * (1 - map.a);
        } else if (!hasExtent(outline.height)) {
            map.d = map.a;
            map.ty = outline.midY() * (1 - map.d);
        }
        return map;
    }

    std::unordered_set<UUID> linkedOuterIDs;
    const IDSet& selected;
    const Rect &from, &to;
    const bool wholePixels;
    const IDSet repeated;
    const AffineTransform ofRepeats;
};

// Whether the edges are whole but for the noise of arithmetic.
bool isNearlyWhole(const Rect& box) {
    for (const double edge : {box.minX(), box.minY(), box.maxX(), box.maxY()})
        if (!isWhole(withoutNoise(edge, 1e-9))) return false;
    return true;
}

// In its own directions for a single object.
Rect outlineInFrame(const DrawingObjects& objects, const IDSet& selected) {
    const auto* single = selected.size() == 1 ? findByID(objects, selected.front()) : nullptr;
    return single ? single->localSelectionBounds() : outlineBounds(objects, selected);
}

// Whether shapes get whole edges. Those of a frame beside the pixels can't, or the frame would get
// another size than was asked for; unless it is only the thickness of lines that lies there.
bool givesWholeEdges(const DrawingObjects& objects, const IDSet& selected, const Rect& from,
                     const Rect& to) {
    return (isNearlyWhole(from) && isNearlyWhole(to)) ||
           std::ranges::all_of(objects, [&](const auto& object) {
               return !selected.contains(object.id) || isPlainBox(object);
           });
}

}  // namespace

Rect outlineBounds(const DrawingObjects& objects, const IDSet& ids) {
    Rect box = Rect::null();
    for (const auto& object : objects)
        if (ids.contains(object.id)) box = box.united(object.outlineBounds());
    return box;
}

std::optional<DrawingObjects> mapObjects(const DrawingObjects& objects, const IDSet& selected,
                                         const Rect& from, const Rect& to, bool wholePixels) {
    if (!isWithinLimit(to.origin()) || !isWithinLimit({to.maxX(), to.maxY()}) || to.isEmpty())
        return std::nullopt;
    const FrameMapping mapping(objects, selected, from, to,
                               wholePixels && givesWholeEdges(objects, selected, from, to));
    DrawingObjects result = objects;
    for (std::size_t i = 0; i < objects.size(); ++i)
        if (selected.contains(objects[i].id)) {
            DrawingObject mapped = mapping.map(objects[i]);
            if (!mapped.isValid()) return std::nullopt;
            result.edit(i) = std::move(mapped);
        }
    return result;
}

ResizeRules resizeRules(const DrawingObjects& objects, const IDSet& selected, const Rect& box,
                        bool wholePixels) {
    ResizeRules rules{.keepsAspect = !repeatedIDs(objects, selected).empty()};
    rules.anySize = rules.keepsAspect || (selected.size() > 1 && !isNearlyWhole(box)) ||
                    std::ranges::any_of(objects, [&](const auto& object) {
                        return object.geometry.isFreeform() && selected.contains(object.id);
                    });
    rules.wholePixels = wholePixels && !rules.anySize;
    if (rules.anySize) {
        const Rect outline = outlineInFrame(objects, selected);
        rules.hasWidth = hasExtent(outline.width);
        rules.hasHeight = hasExtent(outline.height);
    }
    return rules;
}

bool isPlainBox(const DrawingObject& object) {
    return object.transform.isIdentity() && !object.frameBasis && !object.geometry.isFreeform() &&
           rectIsValid(object.geometry.bounds(), true);
}

}  // namespace zerafin
