#include "core/session/placing/FrameMapping.h"

#include <cmath>
#include <unordered_set>

#include "core/geometry/Coordinates.h"

namespace zerafin {

namespace {

class FrameMapping {
  public:
    FrameMapping(const DrawingObjects& objects, const IDSet& selected, const Rect& from,
                 const Rect& to, bool wholePixels)
        : selected(selected),
          from(from),
          to(to),
          wholePixels(wholePixels),
          // Shapes can't have whole edges in frames that have none.
          keepsGeometry(wholePixels && !(rectIsValid(from, true) && rectIsValid(to, true))) {
        for (const auto& object : objects)
            if (object.concentricOuterID) linkedOuterIDs.insert(*object.concentricOuterID);
    }

    DrawingObject map(const DrawingObject& object) const {
        if (isLinkedBox(object)) return mapLinkedBox(object);
        const bool isMultipleEllipse = selected.size() > 1 && object.geometry.is<EllipseGeometry>();
        if (!object.groupPath.empty() || !object.transform.isIdentity() || keepsGeometry ||
            isMultipleEllipse)
            return scale(object);

        DrawingObject result = object;
        if (const auto* line = object.geometry.as<LineGeometry>()) {
            LineGeometry mapped = *line;
            for (auto* end : {&mapped.start, &mapped.end}) {
                end->position = remapPoint(end->position, from, to);
                if (wholePixels) end->position = rounded(end->position);
            }
            result.geometry = mapped;
        } else {
            result.geometry = object.geometry.fitted(
                wholePixels, remapRect(wholePixels, object.bounds(), from, to));
        }
        return result;
    }

  private:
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
        const Rect wholeFrame = Rect::fromEdges(std::round(to.minX()), std::round(to.minY()),
                                                std::round(to.maxX()), std::round(to.maxY()));
        const Rect box = remapRect(true, localBoxInPlace(object), from, wholeFrame)
                             .translated(-object.transform.tx, -object.transform.ty);
        result.geometry = DrawingGeometry(RectangleGeometry{box})
                              .withCornerRadius(*object.geometry.cornerRadius());
        return result;
    }

    DrawingObject scale(const DrawingObject& object) const {
        const double sx = to.extentX() / from.extentX(), sy = to.extentY() / from.extentY();
        const AffineTransform frame{
            sx, 0, 0, sy, to.minX() - from.minX() * sx, to.minY() - from.minY() * sy};
        DrawingObject result = object;
        result.transform = ObjectTransform::from(object.transform.affine().concatenating(frame));
        return result;
    }

    std::unordered_set<UUID> linkedOuterIDs;
    const IDSet& selected;
    const Rect &from, &to;
    const bool wholePixels, keepsGeometry;
};

}  // namespace

std::optional<DrawingObjects> mapObjects(const DrawingObjects& objects, const IDSet& selected,
                                         const Rect& from, const Rect& to, bool wholePixels) {
    if (!rectIsValid(to, false)) return std::nullopt;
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

bool isPlainBox(const DrawingObject& object) {
    return object.transform.isIdentity() && !object.frameBasis &&
           rectIsValid(object.geometry.bounds(), true);
}

}  // namespace zerafin
