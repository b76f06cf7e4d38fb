/*
 * Moves objects, or copies of them, by the way the pointer has gone since the press. The
 * constructor fixes what is moved and which of its points may snap. Each update rounds the way,
 * lets snapping correct it and builds a preview from the objects in the snapshot, so that steps
 * never add up. The release commits the preview, or treats the gesture as a click if nothing has
 * moved.
 */
#include "core/session/drags/MoveDrag.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "core/geometry/Coordinates.h"
#include "core/model/MovedObject.h"
#include "core/model/ObjectGroups.h"
#include "core/session/CanvasObjectIndex.h"

namespace zerafin {

DocumentSession::MoveDrag::MoveDrag(DocumentSession& session, Point view, Snapshot before,
                                    IDSet ids, bool duplicate, std::optional<UUID> clicked)
    : Drag(session, duplicate ? copying : Drag::moving, view, std::move(before)),
      moving(std::move(ids)),
      clicked(clicked),
      moved([&] {
          // The parameter has been moved from by now, so the member is read. The order of the
          // members matters as well: this needs `moving`, and probes() below needs `moved`.
          const auto originals = this->before.objects.filtered(
              [&](const auto& object) { return moving.contains(object.id); });
          return duplicate ? remapConcentricLinks(originals, {}) : originals;
      }()),
      points(probes()),
      isLinked(!session.selectedLinkedObjectIDs().empty()) {}

std::string DocumentSession::MoveDrag::description() const {
    if (session.pointEditing()) return "Moving line";
    return kind == copying ? "Drag to duplicate selection" : "Selection";
}

IDSet DocumentSession::MoveDrag::objectsNotToSnapTo() const {
    // Followers are left out too when the originals move. When copying, only the originals are.
    return kind == copying ? moving : session.withFollowers(moving);
}

void DocumentSession::MoveDrag::prepareSnapping(SnapScene& scene, GestureModifiers) {
    const SnapSettings& settings = session.snapping();
    const ArtboardLayout& layout = scene.board().layout;
    // Baselines are collected only if glyph snapping is on and a visible grid or visible guides
    // can attract them. Text that is fully transparent gives none.
    if (!settings.glyph ||
        !((settings.grid && layout.grid.isVisible) || (settings.guide && layout.guidesVisible)))
        return;
    for (const auto& object : moved)
        if (const auto* text = object.geometry.as<NativeText>();
            text && object.appearance.opacity > 0 && object.appearance.fill.maximumAlpha() > 0)
            if (const auto baseline = text->baselineGuide(object.transform.affine()))
                scene.movingBaselines.push_back(*baseline);
}

std::vector<Point> DocumentSession::MoveDrag::probes() const {
    if (moved.empty()) return {};
    std::vector<Rect> boxes;
    for (const auto& object : moved) boxes.push_back(object.selectionBounds());
    Rect box = Rect::null();
    for (const auto& each : boxes) box = box.united(each);

    auto result = anchorPoints(box);
    const auto append = [&](const std::vector<Point>& more) {
        result.insert(result.end(), more.begin(), more.end());
    };
    // A single object also offers its transform origin, turned along with its frame.
    const DrawingObject* single = moved.size() == 1 ? &moved.front() : nullptr;
    if (single)
        result.push_back(single->selectionFrameTransform().applying(
            position(session.transformOrigin(), single->localSelectionBounds())));
    if (session.snapping().smart) {
        for (std::size_t i = 0; i < moved.size(); ++i) {
            append(moved[i].snapPoints());
            append(anchorPoints(boxes[i]));
        }
    } else if (single) {
        auto nearest = single->snapPoints();
        std::ranges::stable_sort(nearest, {}, [&](Point p) { return length(p - start); });
        // Without smart snapping, only the four snap points nearest to the press are added, or
        // fewer if the object has fewer.
        nearest.resize(std::min<std::size_t>(nearest.size(), 4));
        append(nearest);
    }
    // Shapes have most of their points at the edges of their boxes. Each counts once, or it would
    // compete with itself. Points are as wide as ids, so the quick table for these holds them, too.
    IDTable seen;
    std::erase_if(result, [&](Point p) {
        return !seen.insert(std::bit_cast<UUID>(p + Point{}));  // makes -0 the same as 0
    });
    return result;
}

bool DocumentSession::MoveDrag::update(const Pointer& pointer) {
    const Point way = session.worldPoint(pointer.view) - start;
    // A way of (10.4, -3.6) becomes (10, -4). The remainder of (0.4, 0.4) goes to snapping
    // separately.
    Point whole = wholePixels(way);
    SnapAxes axes = bothAxes;
    if (pointer.modifiers.contains(GestureModifiers::shift)) {
        // The longer way wins, and x wins a tie: (9, 10) becomes (0, 10).
        axes = std::abs(whole.x) >= std::abs(whole.y) ? xAxis : yAxis;
        (axes == xAxis ? whole.y : whole.x) = 0;
    }
    // Stays set, so a drag that returns to its start is still a move and not a click.
    hasMoved |= whole != Point{};
    if (!hasMoved) return true;

    SnapQuery query{.points = points, .offset = way - whole};
    for (auto& point : query.points) point = point + whole;
    if (axes != bothAxes) {
        // The remainder of a locked axis is its full way, since its whole part was set to 0. With
        // (9.3, 10.2) that would leave 9.3 in x.
        if (whole.x == 0) query.offset.x = 0;
        if (whole.y == 0) query.offset.y = 0;
    }
    Point offset = whole + snapped(std::move(query), pointer.modifiers, [&](const auto& filled) {
                       return scene->snapMovingBounds(filled, whole, axes);
                   });
    if (isLinked) offset = rounded(offset);
    // A move does no other harm to objects. This is cheaper than asking each of them.
    if (!std::ranges::all_of(points, [&](Point p) { return isWithinLimit(p + offset); })) {
        // This ends the entire drag, not just this step.
        session.cancelGesture();
        return false;
    }
    translation = Translation{offset};

    DrawingObjects preview = before.objects;
    if (kind == copying) {
        // Copies go on top of all objects, while the originals stay where they are.
        for (const auto& copy : moved) preview.push_back(zerafin::moved(copy, offset));
        session.selectedIDs = IDSet::of(moved);
    } else {
        for (std::size_t i = 0; i < preview.size(); ++i)
            if (moving.contains(before.objects[i].id))
                preview.edit(i) = zerafin::moved(before.objects[i], offset);
    }
    session.transformPreview = std::move(preview);
    return true;
}

void DocumentSession::MoveDrag::end(const Pointer&) {
    if (!hasMoved) {
        const IDSet& selected = session.selectedIDs();
        return finishClick(
            clicked
                ? selected.subtracting(session.committedObjectIndex().expandedToGroups({*clicked}))
                : selected);
    }
    CommitOptions options{.repeatCreatesCopies = kind == copying};
    // Outside point editing, the final offset is kept as the operation to repeat.
    if (!session.pointEditing() && translation) options.repeatOperation = *translation;
    commitPreview(kind == copying ? "Duplicate" : "Move", std::move(options));
}

}  // namespace zerafin
