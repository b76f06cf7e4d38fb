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

// Whether a way across or down would leave the shape less than a point wide or high.
bool isFlat(double way, GestureModifiers modifiers) {
    return std::abs(way) * (modifiers.contains(GestureModifiers::option) ? 2 : 1) < 1;
}

// The start may have snapped to where the pointer then goes. Instead of vanishing there, the shape
// reaches back to the press.
double reachingPress(double from, double to, double pressed) {
    return std::abs(to - from) < std::abs(pressed - from) ? pressed : to;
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

bool DocumentSession::ShapeDrag::isClick(const Pointer& pointer) const {
    return length(session.worldPoint(pointer.view) - start) * session.zoom() < clickDistance;
}

// How far the second corner, or the end of the line, lies from the first.
Point DocumentSession::ShapeDrag::dragged(Point from, Point exact, const Pointer& pointer) {
    const Point whole = wholePixels(exact);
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
    return way + snapped(std::move(query), pointer.modifiers, [&](const auto& filled) {
               return scene->snapPoint(
                   filled, [&](Point correction) { return keepsSize(way, correction, pointer); });
           });
}

// Both ends of a small shape may be near the same edge. It must not vanish there, nor come to lie
// on the other side of its start, and a line that leads away from the edge must not lie down on it.
bool DocumentSession::ShapeDrag::keepsSize(Point way, Point correction,
                                           const Pointer& pointer) const {
    // A click draws nothing, though it may lie beside what the start has snapped to.
    if (isClick(pointer)) return true;
    if (tool == EditorTool::line) return dot(way, way + correction) > dot(way, way) / 4;
    const auto keepsSide = [&](double wanted, double change) {
        return change == 0 ||
               (!isFlat(wanted + change, pointer.modifiers) && wanted * (wanted + change) >= 0);
    };
    return keepsSide(way.x, correction.x) && keepsSide(way.y, correction.y);
}

bool DocumentSession::ShapeDrag::update(const Pointer& pointer) {
    const bool isCentered = pointer.modifiers.contains(GestureModifiers::option);
    const bool isSquare = pointer.modifiers.contains(GestureModifiers::shift);
    const Point from =
        pointer.modifiers.contains(GestureModifiers::control) ? pressed : snappedStart;
    Point to = session.worldPoint(pointer.view);
    if (tool != EditorTool::line && !isCentered && !isSquare && !isClick(pointer))
        to = {reachingPress(from.x, to.x, pressed.x), reachingPress(from.y, to.y, pressed.y)};
    const Point way = dragged(from, to, pointer);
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
