#include "core/session/placing/FrameMapping.h"

#include <algorithm>
#include <array>
#include <unordered_set>

#include "core/geometry/Coordinates.h"
#include "core/session/CanvasObjectIndex.h"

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

// Whether the edges are whole but for the noise of arithmetic.
bool isNearlyWhole(const Rect& box) {
    for (const double edge : {box.minX(), box.minY(), box.maxX(), box.maxY()})
        if (!isWhole(withoutNoise(edge, 1e-9))) return false;
    return true;
}

// Whether shapes get whole edges. Those of a frame beside the pixels can't, or the frame would get
// another size than was asked for; unless it is only the thickness of lines that lies there.
bool haveWholeEdges(const DrawingObjects& objects, const IDSet& selected, const Rect& from,
                    const Rect& to) {
    return (isNearlyWhole(from) && isNearlyWhole(to)) ||
           std::ranges::all_of(objects, [&](const auto& object) {
               return !selected.contains(object.id) || isPlainBox(object);
           });
}

class FrameMapping {
  public:
    FrameMapping(const DrawingObjects& objects, const IDSet& selected, const Rect& from,
                 const Rect& to, bool wholePixels)
        : selected(selected),
          from(from),
          to(to),
          wholePixels(wholePixels),
          givesWholeEdges(haveWholeEdges(objects, selected, from, to)),
          repeated(repeatedIDs(objects, selected)),
          ofRepeats(repeated.empty() ? AffineTransform{} : inProportion(objects)) {
        for (const auto& object : objects)
            if (object.concentricOuterID) linkedOuterIDs.insert(*object.concentricOuterID);
    }

    DrawingObject map(const DrawingObject& object) const {
        if (repeated.contains(object.id)) return scaled(object, ofRepeats);
        if (isLinkedBox(object)) return mapLinkedBox(object);
        if (isScaledByTransform(object)) return scaled(object, remapping(from, to));
        DrawingObject result = object.fitted(wholePixels && givesWholeEdges, from, to);
        // What would get smaller than a pixel keeps a whole one.
        if (wholePixels && !result.isValid()) result = object.fitted(true, from, to);
        return result;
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
        const ResizableSides sides = resizableSides(objects, selected);
        if (!sides.width) {
            map.a = map.d;
            map.tx = outline.midX() * (1 - map.a);
        } else if (!sides.height) {
            map.d = map.a;
            map.ty = outline.midY() * (1 - map.d);
        }
        return map;
    }

    std::unordered_set<UUID> linkedOuterIDs;
    const IDSet& selected;
    const Rect &from, &to;
    const bool wholePixels, givesWholeEdges;
    const IDSet repeated;
    const AffineTransform ofRepeats;
};

}  // namespace

Rect outlineBounds(const DrawingObjects& objects, const IDSet& ids) {
    Rect box = Rect::null();
    for (const auto& object : objects)
        if (ids.contains(object.id)) box = box.united(object.outlineBounds());
    return box;
}

ResizableSides resizableSides(const DrawingObjects& objects, const IDSet& selected) {
    // A repeat grows in proportion. By a side that is next to nothing it would become enormous.
    const double leastRatio = repeatedIDs(objects, selected).empty() ? 0 : 0.01;
    // Lines may lie on one line by their ends, or, turned around, by the middle of their bodies.
    Rect byEnds = Rect::null(), byMiddles = Rect::null();
    const auto isResizable = [&](double Rect::*side, double Rect::*other) {
        return std::ranges::all_of(std::array{byEnds, byMiddles}, [&](const Rect& box) {
            return hasExtent(box.*side) && box.*side >= leastRatio * box.*other;
        });
    };
    for (const auto& object : objects) {
        if (!selected.contains(object.id)) continue;
        if (const auto middle = placedLineSegment(object)) {
            for (const auto& end : object.geometry.vertices())
                byEnds = byEnds.united(object.transform.applying(end.position));
            byMiddles = byMiddles.united(middle->start).united(middle->end);
        } else {
            // A single object is resized in its own directions.
            const Rect box =
                selected.size() == 1 ? object.localSelectionBounds() : object.outlineBounds();
            byEnds = byEnds.united(box);
            byMiddles = byMiddles.united(box);
        }
        // More objects could only make these sides longer.
        if (leastRatio == 0 && isResizable(&Rect::width, &Rect::height) &&
            isResizable(&Rect::height, &Rect::width))
            break;
    }
    return {isResizable(&Rect::width, &Rect::height), isResizable(&Rect::height, &Rect::width)};
}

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
    rules.sides = resizableSides(objects, selected);
    return rules;
}

bool isPlainBox(const DrawingObject& object) {
    return object.transform.isIdentity() && !object.frameBasis && !object.geometry.isFreeform() &&
           rectIsValid(object.geometry.bounds(), true);
}

}  // namespace zerafin
