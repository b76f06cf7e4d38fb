/*
 * Combines overlapping objects by turning what they cover into paths in document coordinates,
 * running a boolean operation on those and making painted objects from the areas that come out.
 * The outcome is no finished document but a map from the IDs of operands to the objects that take
 * their place. The two replacing methods then apply that map to a list of objects and to a
 * selection. An operand with an empty entry disappears and an ID without an entry stays, so an
 * operation must enter an operand it uses up even when nothing is left of it.
 */
#include "core/session/shapes/CombinedShapes.h"

#include <cmath>
#include <utility>

namespace zerafin {

namespace {

Path placed(const Path& path, const ObjectTransform& transform) {
    auto result = path.transformed(transform.affine());
    if (!result) throw BooleanPathError(BooleanPathError::invalidResult);
    return std::move(*result);
}

Path strokeArea(const DrawingObject& object) {
    try {
        return placed(object.localStrokePath(), object.transform);
    } catch (const PathTooComplex&) {
        // Callers then have one type of error to handle, whether the stroke or the boolean
        // operation was too much.
        throw BooleanPathError(BooleanPathError::tooDetailed);
    }
}

// What an object contributes, in document coordinates.
Path areaOf(const DrawingObject& object) {
    // A fill wins: where there is one, the part of the stroke that reaches beyond it isn't
    // counted.
    return object.appearance.fill.isNone() ? strokeArea(object)
                                           : placed(object.geometry.fillPath(), object.transform);
}

// One path per operand in the same order, as the indexes that come back from BooleanPaths are used
// on the operands.
std::vector<Path> areasOf(const DrawingObjects& objects) {
    std::vector<Path> areas;
    for (const auto& object : objects) areas.push_back(areaOf(object));
    return areas;
}

CompoundPath compoundOf(const Path& path) {
    CompoundPath compound = BooleanPaths::editable(path);
    compound.cleanOverlappingVertices();
    return compound;
}

// Whether strokes are as wide under a transform as without it.
bool keepsLengths(const ObjectTransform& transform) {
    constexpr double tolerance = 1e-9;
    const Size stretch = transform.stretch();
    // Unit lengths alone don't suffice. Axes (1, 0) and (0.6, 0.8) both have length 1, but their
    // dot product is 0.6, and a stroke would come out uneven.
    return std::abs(stretch.width - 1) < tolerance && std::abs(stretch.height - 1) < tolerance &&
           std::abs(dot({transform.a, transform.b}, {transform.c, transform.d})) < tolerance;
}

// A new object that covers an area of the document and is painted like the source, or with its
// stroke when it has no fill.
DrawingObject shapeLike(const DrawingObject& source, const Path& area, bool weldsVertices = false) {
    ObjectAppearance appearance = source.appearance;
    // The area of an unfilled object is that of its stroke, so the stroke's paint becomes the
    // fill. Emptying the stroke in the same step keeps a second outline from being drawn around
    // it.
    if (appearance.fill.isNone()) appearance.fill = std::exchange(appearance.stroke, {});
    DrawingObject shape{.id = UUID::random(),
                        .geometry = compoundOf(area),
                        .appearance = appearance,
                        .artboardID = source.artboardID,
                        .layerID = source.layerID};
    const Rect box = source.geometry.bounds();
    std::optional<ObjectAppearance> mapped;
    // The simpler result has its geometry in document coordinates and no transform. A remaining
    // stroke allows that only if it is as wide without the transform, and the mapping of the
    // gradients can still come back empty.
    if (appearance.stroke.isNone() || keepsLengths(source.transform))
        mapped =
            appearance.mappingGradients(box, shape.geometry.bounds(), source.transform.affine());
    if (!mapped) {
        // A stroke that was scaled, or a gradient whose ellipses lie aslant, needs the transform.
        shape.transform = source.transform;
        shape.frameBasis = source.frameBasis;
        // The area is taken back through the inverse, so that the transform puts it where it was:
        // stretched four times in x, an area 40 wide is stored 10 wide.
        shape.geometry =
            compoundOf(placed(area, ObjectTransform::from(source.transform.affine().inverted())));
        mapped = appearance.mappingGradients(box, shape.geometry.bounds());
    }
    if (mapped) shape.appearance = std::move(*mapped);
    // This has to follow the choice above, which may have replaced the geometry.
    if (weldsVertices) shape.geometry.as<CompoundPath>()->weldOverlappingVertices();
    if (!shape.geometry.isValid()) throw BooleanPathError(BooleanPathError::invalidResult);
    return shape;
}

// All operands become one object, in the place of one of them.
CombinedShapes combined(const DrawingObjects& operands, BooleanOperation operation,
                        const DrawingObject& model, const std::string& name) {
    const Path area = BooleanPaths::combine(areasOf(operands), operation);
    CombinedShapes result;
    // Looking up a missing ID creates an empty entry, which marks the operand as removed. The
    // model's entry is filled below if any area is left.
    for (const auto& operand : operands) result.replacements[operand.id];
    if (area.isEmpty()) {
        result.outcome = name + " removed all selected area. Undo restores the operands.";
    } else {
        result.replacements[model.id] = {
            shapeLike(model, area, operation == BooleanOperation::unite)};
        result.outcome = name + " · editable compound path";
    }
    return result;
}

}  // namespace

bool isBooleanOperand(const DrawingObject& object) {
    const DrawingGeometry& geometry = object.geometry;
    if (geometry.is<NativeText>() || geometry.is<ReferenceImage>() || geometry.is<PreservedPDF>())
        return false;
    // A stroke has an area even along an open curve. A fill counts only without open contours and
    // lines, so those are refused once there is a fill.
    if (object.appearance.fill.isNone()) return !object.appearance.stroke.isNone();
    const auto* compound = geometry.as<CompoundPath>();
    return compound ? compound->openContours.empty() && compound->lines.empty()
                    : !geometry.is<LineGeometry>();
}

DrawingObjects CombinedShapes::replacing(const DrawingObjects& objects) const {
    DrawingObjects result;
    for (std::size_t i = 0; i < objects.size(); ++i) {
        // Replacements go where the replaced object stood, which keeps the stacking order: if B
        // becomes X and Y, then A, B, C becomes A, X, Y, C.
        const auto found = replacements.find(objects[i].id);
        if (found == replacements.end())
            result.append(objects.picking({&i, 1}));
        else
            result.append(found->second);
    }
    return result;
}

IDSet CombinedShapes::replacing(const IDSet& selection) const {
    std::vector<UUID> selected;
    for (const auto& id : selection)
        if (!replacements.contains(id)) selected.push_back(id);
    // The new shapes are selected even if the operand they replace wasn't.
    for (const auto& [id, shapes] : replacements)
        for (const auto& shape : shapes) selected.push_back(shape.id);
    return selected;
}

CombinedShapes uniteShapes(const DrawingObjects& operands) {
    // The front operand lends its paint and place here, the back one in subtractFromBackmost.
    // Neither function can take an empty list.
    return combined(operands, BooleanOperation::unite, operands.back(), "Merge");
}

CombinedShapes subtractFromBackmost(const DrawingObjects& operands) {
    return combined(operands, BooleanOperation::minusFront, operands.front(), "Minus");
}

CombinedShapes subtractFrontmostFromEach(const DrawingObjects& operands) {
    CombinedShapes result;
    const auto cut = BooleanPaths::subtractFromEach(areasOf(operands));
    if (cut.empty()) {
        result.outcome = "Subtract from Each · no overlapping area";
        return result;
    }
    // The frontmost operand is used up by the cut. When nothing was cut, the return above leaves
    // it in place.
    result.replacements[operands.back().id];
    for (const auto& [index, area] : cut) {
        // The entry is made before the test for emptiness, so an operand that was cut away
        // entirely disappears instead of staying whole.
        auto& rest = result.replacements[operands[index].id];
        if (!area.isEmpty()) rest.push_back(shapeLike(operands[index], area));
    }
    result.outcome = "Subtract from Each · " + std::to_string(cut.size()) + " objects cut";
    return result;
}

CombinedShapes divideShapes(const DrawingObjects& operands) {
    CombinedShapes result;
    for (const auto& operand : operands) result.replacements[operand.id];
    const auto regions = BooleanPaths::divide(areasOf(operands));
    for (const auto& region : regions) {
        // A region belongs to the frontmost operand that covers it. An operand that is frontmost
        // nowhere keeps its empty entry and goes.
        const DrawingObject& top = operands[region.frontmostIndex()];
        result.replacements[top.id].push_back(shapeLike(top, region.path));
    }
    result.outcome =
        "Divide · " + std::to_string(regions.size()) + " independently editable regions";
    return result;
}

DrawingObject convertingStrokeToShape(const DrawingObject& object) {
    Path area = strokeArea(object);
    DrawingObject source = object;
    // Curves that were cut out of a filled shape show nothing of its fill.
    if (object.geometry.fillPath().isEmpty()) source.appearance.fill = Paint();
    if (!source.appearance.fill.isNone()) {
        area = BooleanPaths::combine(
            std::vector{placed(object.geometry.fillPath(), object.transform), area},
            BooleanOperation::unite);
        // Fill and stroke are one area now, to be painted with the fill. A stroke left here would
        // be drawn again around the larger shape.
        source.appearance.stroke = Paint();
    }
    DrawingObject shape = shapeLike(source, area);
    // The shape stands in for the object itself, so it gives up its random ID, and it stays in its
    // group.
    shape.id = object.id;
    shape.groupPath = object.groupPath;
    return shape;
}

}  // namespace zerafin
