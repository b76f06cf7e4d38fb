/*
 * Moves one handle of a curve node while its object is being point-edited. Each update takes the
 * object as it was committed, edits a copy of its outline and shows the result as the transform
 * preview, and the release commits that preview. The snapshot must therefore hold the point
 * editing that was going on at the press.
 */
#include "core/session/drags/BezierDrag.h"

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
    // An angle of 34° is 3.4 steps, rounds to 3 and gives 30°. A zero way stays zero.
    const double angle = std::round(std::atan2(way.y, way.x) / step) * step;
    return Point{std::cos(angle), std::sin(angle)} * length(way);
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

    // Measured from the anchor, not from the press, since a handle is described by its way from
    // its anchor.
    Point way = point - handle.anchor;
    if (pointer.modifiers.contains(GestureModifiers::shift)) way = onTenDegrees(way);
    bool isChanged = false;
    CompoundPath edited = *original;
    edited.editNodes([&](CurveNode& node) {
        if (node.anchor.id != handle.vertexID) return;
        std::vector<CurveNode> moved{node};
        editAsSeen(moved, object->transform.affine(), [&](auto& nodes) {
            moveHandle(nodes[0], handle.incoming, way,
                       pointer.modifiers.contains(GestureModifiers::option));
        });
        isChanged = moved[0] != node;
        node = moved[0];
    });
    // Cleared first, so that going back to the start or reaching an invalid outline shows the
    // committed object and not the preview of an earlier position.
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
