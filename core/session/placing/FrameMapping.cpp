#include "core/session/placing/FrameMapping.h"

#include <algorithm>
#include <unordered_set>

#include "core/geometry/Coordinates.h"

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
          haveWholeEdges(rectIsValid(from, true) && rectIsValid(to, true)) {
        for (const auto& object : objects)
            if (object.concentricOuterID) linkedOuterIDs.insert(*object.concentricOuterID);
    }

    DrawingObject map(const DrawingObject& object) const {
        if (repeated.contains(object.id)) return scale(object);
        if (isLinkedBox(object)) return mapLinkedBox(object);
        return isScaledByTransform(object) ? scale(object) : object.fitted(wholePixels, from, to);
    }

  private:
    bool isScaledByTransform(const DrawingObject& object) const {
        if (!object.groupPath.empty() || !object.transform.isIdentity()) return true;
        if (selected.size() > 1 && object.geometry.is<EllipseGeometry>()) return true;
        // A shape beside the pixels has no whole edges to get in frames that have none either.
        return wholePixels && !haveWholeEdges && !object.geometry.isFreeform() &&
               !isPlainBox(object);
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

    DrawingObject scale(const DrawingObject& object) const {
        DrawingObject result = object;
        result.transform =
            ObjectTransform::from(object.transform.affine().concatenating(remapping(from, to)))
                .withoutNoise();
        return result;
    }

    std::unordered_set<UUID> linkedOuterIDs;
    const IDSet& selected;
    const Rect &from, &to;
    const bool wholePixels;
    const IDSet repeated;
    const bool haveWholeEdges;  // both frames
};

// Whether the edges are whole but for the noise of arithmetic.
bool isNearlyWhole(const Rect& box) {
    for (const double edge : {box.minX(), box.minY(), box.maxX(), box.maxY()})
        if (!isWhole(withoutNoise(edge, 1e-9))) return false;
    return true;
}

// In its own directions for a single object.
Rect outlineOf(const DrawingObjects& objects, const IDSet& selected) {
    Rect box = Rect::null();
    for (const auto& object : objects)
        if (selected.contains(object.id))
            box = box.united(selected.size() == 1 ? object.localSelectionBounds()
                                                  : object.outlineBounds());
    return box;
}

}  // namespace

std::optional<DrawingObjects> mapObjects(const DrawingObjects& objects, const IDSet& selected,
                                         const Rect& from, const Rect& to, bool wholePixels) {
    if (!isWithinLimit(to.origin()) || !isWithinLimit({to.maxX(), to.maxY()}) || to.isEmpty())
        return std::nullopt;
    const FrameMapping mapping(objects, selected, from, to, wholePixels);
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
    if (rules.anySize && !rules.keepsAspect) {
        const Rect outline = outlineOf(objects, selected);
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
