// The numbers that tell where the selection is and how large.

#include <algorithm>
#include <cmath>
#include <limits>

#include "core/geometry/Coordinates.h"
#include "core/model/MovedObject.h"
#include "core/model/ReplacedObjects.h"
#include "core/session/DocumentSession.h"
#include "core/session/arrange/StackOrder.h"
#include "core/session/drags/Drag.h"
#include "core/session/placing/ResizableSelection.h"

namespace zerafin {

namespace {

constexpr char resizeRejected[] =
    "Resize rejected: keep enough local space for padding and valid geometry.";

// Expects z to be handled before the call: both callers return early for it, and here it would
// fall into the default and read as a height.
double numberOf(GeometryField field, Point place, const Rect& box) {
    switch (field) {
        case GeometryField::x:
            return place.x;
        case GeometryField::y:
            return place.y;
        case GeometryField::width:
            return box.extentX();
        default:
            return box.extentY();
    }
}

// Where a nudge by whole steps takes a coordinate that should lie on whole pixels.
double wholePixelTarget(double value, double step) {
    // Slack for sums that miss a whole number by a rounding error. The relative part exceeds 1e-9
    // for coordinates beyond roughly 560,000, where neighbouring doubles lie further apart.
    const double tolerance =
        std::max(8 * std::numeric_limits<double>::epsilon() * std::abs(value), 1e-9);
    value = withoutNoise(value, tolerance);
    // Rounding against the direction first makes a fractional start land on the next whole pixel
    // that way: 4.6 goes to 5 with a step of 1, and to 4 with a step of -1.
    if (step > 0) return std::floor(value) + step;
    if (step < 0) return std::ceil(value) + step;
    return std::round(value);
}

}  // namespace

// The place and the size come from different boxes. The origin point is taken in the frame's own
// box and then carried through its transform, so a turned object tells where that corner is seen.
// The size is that of the displayed frame for a single object, and of the selection bounds for
// several.
std::optional<double> DocumentSession::geometryValue(GeometryField field) const {
    if (isDrawing()) return geometryOfDrawing(field);
    if (field == GeometryField::z) {
        const auto z = selectionZ();
        return z ? std::optional<double>(*z) : std::nullopt;
    }
    const auto bounds = selectionBounds();
    if (!bounds) return std::nullopt;
    // Without a frame the upright bounds take its place, with a default transform.
    const SelectionFrame frame = selectionFrame().value_or(SelectionFrame{*bounds, {}});
    const Point place = frame.transform.applying(position(transformOrigin(), frame.box));
    const auto object = selectedObject();
    if (!object) return numberOf(field, place, *bounds);
    return numberOf(field, place, object->displayedFrameBounds());
}

double DocumentSession::geometryOfDrawing(GeometryField field) const {
    // One above what the active layer holds: with three objects there, the field shows 4.
    if (field == GeometryField::z)
        return 1 + static_cast<double>(
                       std::ranges::count(objects(), activeLayerID(), &DrawingObject::layerID));
    Rect box;
    // A line takes its box from the drawn object, or else collapses to its start point with no
    // size. Other shapes measure their geometry directly.
    if (const auto& geometry = previewGeometry()) {
        const auto* line = geometry->as<LineGeometry>();
        const auto drawn = drawingPreview();
        if (!line)
            box = geometry->bounds();
        else if (drawn)
            box = drawn->localSelectionBounds();
        else
            box = {line->start.position.x, line->start.position.y, 0, 0};
    } else if (drag()) {
        box = {drag()->start.x, drag()->start.y, 0, 0};
    }
    return numberOf(field, position(transformOrigin(), box), box);
}

// Moves the selection as one step that can be repeated. Linked rectangles keep whole edges,
// whatever the document asks for.
bool DocumentSession::commitMove(Point offset, std::string actionName) {
    // Rounded before it is used, so that the repeat operation below stores the way that was really
    // gone.
    if (!selectedLinkedObjectIDs().empty()) offset = rounded(offset);
    DrawingObjects edited = objects();
    for (std::size_t i = 0; i < edited.size(); ++i)
        if (selectedIDs().contains(edited[i].id)) edited.edit(i) = moved(objects()[i], offset);
    return commitEdit(std::move(edited), selectedIDs(), std::move(actionName),
                      {.repeatOperation = Translation{offset}});
}

bool DocumentSession::setGeometry(GeometryField field, double value) {
    const Command command(*this);
    cancelGesture();
    const bool isSize = field == GeometryField::width || field == GeometryField::height;
    // The status says how to leave it. Fields that lose the focus by it hand in what they show.
    if (pointEditing()) return false;
    if (isSize)
        if (const auto reason = concentricGeometryUnavailableReason()) return refuse(*reason);
    if (!selectionBounds()) return false;
    if (!isWithinLimit(value)) return refuse(tooLarge);
    if (field == GeometryField::z) return setStackingPosition(value);
    return isSize ? setSelectionSize(field, value) : setSelectionPosition(field, value);
}

// Turns the typed coordinate into a way from the one shown, and leaves the moving to commitMove.
bool DocumentSession::setSelectionPosition(GeometryField field, double value) {
    double way = value - geometryValue(field).value_or(0);
    // Looks for artwork without frame basis or transform whose selection bounds are those of its
    // geometry. Just then is the way rounded below; other artwork goes exactly to the typed place.
    const bool areWhole = std::ranges::all_of(objects(), [&](const auto& object) {
        return !selectedIDs().contains(object.id) ||
               (!object.frameBasis && object.transform.isIdentity() &&
                object.localSelectionBounds() == object.geometry.bounds());
    });
    if (snapping().pixel && areWhole) way = std::round(way);
    // Already there counts as success, but adds no undo step.
    if (way == 0) return true;
    return commitMove(field == GeometryField::x ? Point{way, 0} : Point{0, way},
                      "Set " + std::string(rawValue(field)));
}

// Checks the typed size against the rules, derives a target box from it, and has
// ResizableSelection fit the objects to that box.
bool DocumentSession::setSelectionSize(GeometryField field, double value) {
    if (selectedLine()) return false;
    // Comes before the rules, so that handing in the shown number succeeds even where they would
    // refuse it, such as 0 for the height of a level path.
    if (const auto shown = geometryValue(field); shown && !hasExtent(std::abs(value - *shown)))
        return true;
    const ResizableSelection selection(objects(), selectedIDs(), snapping().pixel);
    const ResizeRules& rules = selection.rules();
    // Rounded before the minimum is checked: 0.6 passes as 1, while 0.4 becomes 0 and is refused.
    if (rules.wholePixels) value = std::round(value);
    if (rules.anySize ? value <= 0 : value < 1) return refuse(tooSmall);

    const bool isWidth = field == GeometryField::width;
    if (!(isWidth ? rules.sides.width : rules.sides.height))
        return refuse(isWidth ? "A straight path has no width to change."
                              : "A straight path has no height to change.");
    Size size = selection.box().size();
    (isWidth ? size.width : size.height) = value;
    std::optional<BoxSide> leading;
    // The typed side leads when proportions are kept, and the other one follows from it.
    if (rules.keepsAspect(aspectLocked())) leading = isWidth ? BoxSide::width : BoxSide::height;
    const Rect target = rules.resized(selection.box(), size, fraction(transformOrigin()), leading);
    // The rules may lead back to the present box. That is no failure, and needs no undo step.
    if (target == selection.box()) return true;

    auto result = selection.resizedTo(target);
    if (!result) return refuse(resizeRejected);
    return commitEdit(std::move(*result), selectedIDs(), "Set " + std::string(rawValue(field)),
                      {.repeatOperation = Resize::between(selection.box(), target)});
}

// From 1 at the bottom of the layer.
bool DocumentSession::setStackingPosition(double value) {
    const auto object = selectedObject();
    if (!object) return false;
    value = std::round(value);
    const auto count = std::ranges::count(objects(), object->layerID, &DrawingObject::layerID);
    if (value < 1) return refuse(notWholeFrom1);
    if (value > static_cast<double>(count)) return refuse(tooLarge);
    // The stack holds indices into objects(), from the bottom up. The search finds its object,
    // since the layer is the object's own.
    auto edited = reorderingLayer(objects(), object->layerID, [&](auto& stack) {
        const auto from = std::ranges::find_if(
            stack, [&](std::size_t i) { return objects()[i].id == object->id; });
        const std::size_t moved = *from;
        stack.erase(from);
        // The index counts without the object taken out above: moving the last of [0, 1, 2] to
        // position 1 gives [0, 1], then [2, 0, 1]. For the top position it is the end of the
        // shortened stack.
        stack.insert(stack.begin() + static_cast<std::size_t>(value) - 1, moved);
    });
    return commitEdit(std::move(edited), selectedIDs(), "Reorder");
}

bool DocumentSession::setLineGeometry(LineField field, double value) {
    const Command command(*this);
    cancelGesture();
    if (!isWithinLimit(value)) return refuse(tooLarge);
    const bool isThickness = field == LineField::thickness;
    // A thickness is whole in any document, coordinates just when it asks for whole pixels.
    if (isThickness || snapping().pixel) value = std::round(value);
    if (isThickness && value < 1) return refuse(notWholeFrom1);
    const auto object = selectedObject();
    const auto* selected = object ? object->geometry.as<LineGeometry>() : nullptr;
    // Without a selected line the thickness is merely remembered; the ends have nothing to apply
    // to.
    if (!selected) {
        if (!isThickness) return false;
        rememberLineThickness(value);
        return true;
    }
    LineGeometry line = *selected;
    if (isThickness) {
        line.thickness = value;
    } else {
        // The fields show where the ends are on the artboard.
        auto& end =
            field == LineField::startX || field == LineField::startY ? line.start : line.end;
        Point place = object->transform.applying(end.position);
        (field == LineField::startX || field == LineField::endX ? place.x : place.y) = value;
        // Goes out to the artboard and back, because one coordinate there can depend on both local
        // ones when the line is turned.
        end.position = object->transform.unapplying(place);
    }
    DrawingObject edited = *object;
    edited.geometry = line;
    if (!edited.geometry.isValid() ||
        !commitEdit(replacing(objects(), std::move(edited)), selectedIDs(),
                    "Set Line " + std::string(rawValue(field))))
        return false;
    // Remembered after the commit, so that a refused thickness leaves no trace.
    if (isThickness) rememberLineThickness(value);
    return true;
}

bool DocumentSession::nudge(double dx, double dy) {
    const Command command(*this);
    cancelGesture();
    // Steps are whole in any document. One that rounds to nothing on both axes ends here.
    const Point step{std::round(dx), std::round(dy)};
    if (!isWithinLimit(step) || step == Point{}) return false;
    if (pointEditing()) {
        auto edited = movingSelectedVertices(objects(), pointEditing()->selectedVertexIDs,
                                             !snapping().pixel, step);
        // A result that still shares its storage with the objects counts as no change, and commits
        // nothing.
        return edited && !edited->sharesStorage(objects()) &&
               commitEdit(std::move(*edited), selectedIDs(), "Nudge Vertices");
    }
    const auto x = geometryValue(GeometryField::x), y = geometryValue(GeometryField::y);
    // One selected object that can't be edited holds back the whole selection, so that its parts
    // don't drift apart.
    const bool areEditable = std::ranges::all_of(objects(), [&](const auto& object) {
        return !selectedIDs().contains(object.id) || isEditable(object);
    });
    if (!x || !y || !areEditable) return false;
    Point way = step;
    // Both axes are treated, so a nudge to the side also brings a fractional y to a whole pixel.
    if (snapping().pixel)
        way = {wholePixelTarget(*x, step.x) - *x, wholePixelTarget(*y, step.y) - *y};
    return commitMove(way, "Nudge");
}

}  // namespace zerafin
