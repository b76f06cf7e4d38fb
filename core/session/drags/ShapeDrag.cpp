#include "core/session/drags/ShapeDrag.h"

#include <algorithm>
#include <cmath>

#include "core/geometry/Coordinates.h"
#include "platform/base/Text.h"

namespace zerafin {

namespace {

Point alongSides(Point way) {
    const double side = std::max(std::abs(way.x), std::abs(way.y));
    return {towards(side, way.x), towards(side, way.y)};
}

}  // namespace

DocumentSession::ShapeDrag::ShapeDrag(DocumentSession& session, Point view)
    : Drag(session, drawing, view, session.captureSnapshot()),
      tool(session.tool()),
      pressed(wholePixels(start)),
      snappedStart(pressed) {
    session.drawingObjectID = UUID::random();
}

std::string DocumentSession::ShapeDrag::description() const {
    return "Creating " + asciiLowercased(rawValue(tool));
}

void DocumentSession::ShapeDrag::prepareSnapping(SnapScene& scene, GestureModifiers modifiers) {
    snappedStart = pressed + scene
                                 .snapPoint({.points = {pressed},
                                             .offset = start - pressed,
                                             .zoom = session.zoom(),
                                             .settings = session.snapping(),
                                             .isExact = meetsTargets(modifiers)})
                                 .offset;
}

// The ends of a line may leave whole pixels to meet something.
bool DocumentSession::ShapeDrag::meetsTargets(GestureModifiers modifiers) const {
    return tool == EditorTool::line && !modifiers.contains(GestureModifiers::shift);
}

// How far the second corner, or the end of the line, lies from the first.
Point DocumentSession::ShapeDrag::dragged(Point from, const Pointer& pointer) {
    const Point exact = session.worldPoint(pointer.view), whole = wholePixels(exact);
    const bool isLine = tool == EditorTool::line;
    const bool isConstrained = pointer.modifiers.contains(GestureModifiers::shift);
    Point way = whole - from;
    if (isConstrained)
        way = isLine ? constrainedToAngle(way, session.snapping().pixel) : alongSides(way);

    SnapQuery query{.points = {from + way},
                    .offset = exact - whole,
                    .isExact = meetsTargets(pointer.modifiers)};
    if (isConstrained)
        query.adjust = [=](Point correction) -> std::optional<Point> {
            return isLine ? followingAngle(way, correction) : followingDiagonal(way, correction);
        };
    return way + snapped(std::move(query), pointer.modifiers);
}

bool DocumentSession::ShapeDrag::update(const Pointer& pointer) {
    const Point from =
        pointer.modifiers.contains(GestureModifiers::control) ? pressed : snappedStart;
    const bool isCentered = pointer.modifiers.contains(GestureModifiers::option);
    const Point way = dragged(from, pointer);
    const Point first = isCentered ? from - way : from, last = from + way;

    if (tool == EditorTool::line) {
        const LineGeometry line{
            {lineStart.id, first}, {lineEnd.id, last}, session.toolSettings().lineThickness};
        show(line, line.bounds());
        return true;
    }
    const Rect box = Rect{first.x, first.y, last.x - first.x, last.y - first.y}.standardized();
    if (!isWithinLimit(box.origin()) || !isWithinLimit(box.width) || !isWithinLimit(box.height)) {
        session.cancelGesture();
        return false;
    }
    if (tool == EditorTool::ellipse)
        show(EllipseGeometry{box}, box);
    else
        show(DrawingGeometry(RectangleGeometry{box})
                 .withCornerRadius(session.toolSettings().rectangleRadius),
             box);
    return true;
}

void DocumentSession::ShapeDrag::show(const DrawingGeometry& geometry, const Rect& box) {
    session.previewGeometry = geometry;
    session.preview = box;
}

void DocumentSession::ShapeDrag::end(const Pointer&) {
    session.commitDrawing(before);
}

}  // namespace zerafin
