#include "core/session/drags/BezierDrag.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "core/model/ReplacedObjects.h"
#include "core/session/CanvasObjectIndex.h"
#include "core/session/points/CurveNodeEditing.h"
#include "core/session/points/EditableOutline.h"

namespace zerafin {

namespace {

// The same length in one of the directions that are 10° apart.
Point onTenDegrees(Point way) {
    constexpr double step = std::numbers::pi / 18;
    const double angle = std::round(std::atan2(way.y, way.x) / step) * step;
    return Point{std::cos(angle), std::sin(angle)} * length(way);
}

// By more than the rounding of coordinates.
bool differ(Point a, Point b) {
    return length(a - b) > 1e-9 * std::max(1.0, length(a));
}

}  // namespace

DocumentSession::BezierDrag::BezierDrag(DocumentSession& session, Point view,
                                        const BezierHandle& handle)
    : Drag(session, bezier, view, session.captureSnapshot()), handle(handle) {}

bool DocumentSession::BezierDrag::update(const Pointer& pointer) {
    const Point point = session.worldPoint(pointer.view);
    hasMoved |= point != start;
    if (!hasMoved) return false;
    const auto* object = session.committedObjectIndex().find(before.pointEditing->objectID);
    const auto original = editableCurveNodes(*object, *before.pointEditing);

    Point way = point - handle.anchor;
    if (pointer.modifiers.contains(GestureModifiers::shift)) way = onTenDegrees(way);
    const Point local = object->transform.localPoint(way);
    bool isChanged = false;
    CompoundPath edited = *original;
    edited.editNodes([&](CurveNode& node) {
        if (node.anchor.id != handle.vertexID) return;
        const CurveNode old = node;
        moveHandle(node, handle.incoming, local,
                   pointer.modifiers.contains(GestureModifiers::option));
        isChanged = differ(old.incoming, node.incoming) || differ(old.outgoing, node.outgoing);
    });
    session.transformPreview = std::nullopt;
    if (!isChanged || point == start) return true;  // the pointer may have missed the handle a bit
    auto result = objectWithCompound(std::move(edited), *object);
    if (result.geometry.isValid())
        session.transformPreview = replacing(before.objects, std::move(result));
    return true;
}

void DocumentSession::BezierDrag::end(const Pointer&) {
    commitPreview("Edit Bézier Handle");
}

}  // namespace zerafin
