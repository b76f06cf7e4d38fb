#include "core/session/placing/ResizableSelection.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "core/geometry/Coordinates.h"
#include "core/session/CanvasObjectIndex.h"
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

// Whether the edges are whole but for the noise of arithmetic.
bool isNearlyWhole(const Rect& box) {
    for (const double edge : {box.minX(), box.minY(), box.maxX(), box.maxY()})
        if (!isWhole(withoutNoise(edge, 1e-9))) return false;
    return true;
}

// Upright, at its place without a transform, and with whole edges.
bool isPlainBox(const DrawingObject& object) {
    return object.transform.isIdentity() && !object.frameBasis && !object.geometry.isFreeform() &&
           rectIsValid(object.geometry.bounds(), true);
}

std::optional<DrawingObject> singleObject(const DrawingObjects& objects, const IDSet& selected) {
    const auto* single = selected.size() == 1 ? findByID(objects, selected.front()) : nullptr;
    return single ? std::optional(*single) : std::nullopt;
}

constexpr double sameness = 1e-6;

bool isNear(Size a, Size b) {
    return std::abs(a.width - b.width) < sameness && std::abs(a.height - b.height) < sameness;
}

bool isNear(const Rect& a, const Rect& b) {
    return length(a.origin() - b.origin()) < sameness && isNear(a.size(), b.size());
}

bool hasLines(const DrawingGeometry& geometry) {
    const auto* compound = geometry.as<CompoundPath>();
    return geometry.is<LineGeometry>() || (compound && !compound->lines.empty());
}

// Without the thickness of its lines.
Rect boxOfEnds(const CompoundPath& compound, const ObjectTransform& transform) {
    const Path outline = compound.cachedPaths().outline;
    return outline.transformed(transform.affine()).value_or(outline).boundingBox();
}

// A repeat grows by one factor. Across straight paths that lie on one line, there is nothing to
// tell it by.
AffineTransform remappingRepeat(const Rect& from, const Rect& to) {
    AffineTransform map = remapping(from, to);
    if (!hasExtent(from.width)) {
        map.a = map.d;
        map.tx = to.x - map.a * from.x;
    } else if (!hasExtent(from.height)) {
        map.d = map.a;
        map.ty = to.y - map.d * from.y;
    }
    return map;
}

DrawingObject untransformed(DrawingObject object) {
    object.transform = {};
    return object;
}

DrawingObject scaled(const DrawingObject& object, const AffineTransform& map) {
    DrawingObject result = object;
    result.transform =
        ObjectTransform::from(object.transform.affine().concatenating(map)).withoutNoise();
    return result;
}

Rect localBoxInPlace(const DrawingObject& object) {
    return object.geometry.bounds().translated(object.transform.tx, object.transform.ty);
}

// Linked rectangles have whole edges, whatever the document asks for.
DrawingObject mapLinkedBox(const DrawingObject& object, const Rect& from, const Rect& to) {
    DrawingObject result = object;
    const Rect box = remapRect(true, localBoxInPlace(object), from, to)
                         .translated(-object.transform.tx, -object.transform.ty);
    result.geometry =
        DrawingGeometry(RectangleGeometry{box}).withCornerRadius(*object.geometry.cornerRadius());
    return result;
}

}  // namespace

// What the box becomes as a frame that the objects keep their places in, and what of them goes on
// whole pixels there.
struct ResizableSelection::Target {
    Rect frame;
    bool wholeEdges, wholeEnds;  // of shapes and of lines
};

ResizableSelection::ResizableSelection(const DrawingObjects& objects, const IDSet& selected,
                                       bool wholePixels)
    : objects(objects),
      selected(selected),
      single(singleObject(objects, selected)),
      from(single ? single->displayedFrameBounds() : outlineBounds(objects, selected)),
      wholePixels(wholePixels),
      repeated(repeatedIDs(objects, selected)) {
    for (const auto& object : objects)
        if (object.concentricOuterID) linkedOuterIDs.insert(*object.concentricOuterID);

    for (const auto& object : objects)
        if (selected.contains(object.id)) {
            arePlainBoxes &= isPlainBox(object);
            if (isScaledByTransform(object))
                outline.add(object.outlineBounds());
            else
                outline.add(single ? untransformed(object) : object);
        }
    allowed = findRules();
}

ResizeRules ResizableSelection::findRules() const {
    bool hasFreeform = false, hasLinked = false;
    for (const auto& object : objects)
        if (selected.contains(object.id)) {
            hasFreeform |= object.geometry.isFreeform();
            hasLinked |= isLinked(object);
        }
    // A single shape beside the pixels can be put there, in its own directions.
    const bool isShape = single && !single->geometry.is<LineGeometry>();
    ResizeRules rules{.isRepeat = !repeated.empty()};
    rules.anySize = rules.isRepeat || hasFreeform || (!isShape && !isNearlyWhole(from));
    rules.wholePixels = (wholePixels || hasLinked) && !rules.anySize;
    rules.wholePlace = rules.wholePixels && (!single || arePlainBoxes || hasLinked);
    rules.sides = resizableSides(objects, selected);
    return rules;
}

AffineTransform ResizableSelection::directions() const {
    return single ? single->selectionFrameTransform().unstretched().affine() : AffineTransform{};
}

bool ResizableSelection::isLinked(const DrawingObject& object) const {
    return object.concentricOuterID || linkedOuterIDs.contains(object.id);
}

bool ResizableSelection::isLinkedBox(const DrawingObject& object) const {
    return object.geometry.cornerRadius() && object.transform.isTranslation() &&
           rectIsValid(localBoxInPlace(object), true) && isLinked(object);
}

bool ResizableSelection::isScaledByTransform(const DrawingObject& object) const {
    if (single) return object.frameBasis.has_value();
    if (!object.groupPath.empty() || !object.transform.isIdentity()) return true;
    // What goes along with a repeat grows in proportion like it.
    if (!repeated.empty() && hasLines(object.geometry)) return true;
    return selected.size() > 1 && object.geometry.is<EllipseGeometry>();
}

// Shapes in a frame beside the pixels can't have whole edges, or the selection would get another
// size than was asked for; unless it is only the thickness of lines that lies there.
ResizableSelection::Target ResizableSelection::target(const Rect& to) const {
    const Rect frame = outline.frame(from, to);
    if (!wholePixels) return {frame, false, false};
    if (!outline.hasLines()) {
        const bool areWhole = arePlainBoxes || (isNearlyWhole(from) && isNearlyWhole(to));
        return {frame, areWhole, areWhole};
    }
    const auto fillsIt = [&](bool wholeEdges, bool wholeEnds) {
        return isNear(outline.box(from, frame, wholeEdges, wholeEnds), to);
    };
    // Lines that are too thick for the size that was asked for can't keep to it anyway.
    if (!fillsIt(false, false)) return {frame, true, true};
    const bool wholeEdges = fillsIt(true, false);
    return {frame, wholeEdges, fillsIt(wholeEdges, true)};
}

DrawingObject ResizableSelection::mapped(const DrawingObject& object, const Target& to) const {
    if (repeated.contains(object.id)) return scaled(object, remappingRepeat(from, to.frame));
    if (isLinkedBox(object)) return mapLinkedBox(object, from, to.frame);
    if (isScaledByTransform(object)) return scaled(object, remapping(from, to.frame));
    const bool isLine = object.geometry.is<LineGeometry>();
    const DrawingObject result =
        object.fitted(isLine ? to.wholeEnds : to.wholeEdges, from, to.frame);
    if (result.isValid()) return result;
    if (isLine) return object.fitted(false, from, to.frame);
    // What would get smaller than a pixel keeps a whole one, if it has to lie on them.
    if (wholePixels) return object.fitted(true, from, to.frame);
    return object.padding ? result : scaled(object, remapping(from, to.frame));
}

DrawingObject ResizableSelection::resizedSingle(const Rect& to) const {
    // The shape and the thickness of its lines are measured in the object's own unit.
    const Rect own = single->localFrameBounds(),
               frame = outline.frame(own, remapRect(false, to, from, own));
    if (allowed.wholePixels && single->selectionFrameTransform().stretch() == Size{1, 1}) {
        // On whole pixels, unless that would be another size.
        const DrawingObject result = single->settingSelectionBounds(true, frame);
        if (isNear(result.displayedFrameBounds().size(), to.size())) return result;
    }
    DrawingObject result = single->settingSelectionBounds(false, frame);
    if (result.isValid()) return result;
    // Boxes have at least one unit of their own each way. Its transform makes them smaller.
    const Rect least{frame.x, frame.y, std::max(frame.width, 1.0), std::max(frame.height, 1.0)};
    result = single->settingSelectionBounds(false, least);
    result.transform =
        ObjectTransform::from(remapping(least, frame).concatenating(result.transform.affine()));
    return result;
}

std::optional<DrawingObjects> ResizableSelection::resizedTo(const Rect& to) const {
    if (!isWithinLimit(to.origin()) || !isWithinLimit({to.maxX(), to.maxY()})) return std::nullopt;
    if (single)
        return changing(objects, selected, [&](auto& object) { object = resizedSingle(to); });
    return changing(objects, selected,
                    [&, target = target(to)](auto& object) { object = mapped(object, target); });
}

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
    const bool isSingle = selected.size() == 1;
    for (const auto& each : objects) {
        if (!selected.contains(each.id)) continue;
        // A single object is resized in its own directions.
        const DrawingObject object = isSingle ? untransformed(each) : each;
        Rect ends = isSingle ? object.localSelectionBounds() : object.outlineBounds();
        Rect middles = ends;
        if (isSingle && each.frameBasis) {
            // It is scaled by its transform, with the thickness of its lines.
        } else if (const auto middle = placedLineSegment(object)) {
            ends = Rect::null();
            for (const auto& end : object.geometry.vertices())
                ends = ends.united(object.transform.applying(end.position));
            middles = Rect::null().united(middle->start).united(middle->end);
        } else if (hasLines(object.geometry)) {
            ends = middles = boxOfEnds(*object.geometry.as<CompoundPath>(), object.transform);
        }
        byEnds = byEnds.united(ends);
        byMiddles = byMiddles.united(middles);
        // More objects could only make these sides longer.
        if (leastRatio == 0 && isResizable(&Rect::width, &Rect::height) &&
            isResizable(&Rect::height, &Rect::width))
            break;
    }
    return {isResizable(&Rect::width, &Rect::height), isResizable(&Rect::height, &Rect::width)};
}

}  // namespace zerafin
