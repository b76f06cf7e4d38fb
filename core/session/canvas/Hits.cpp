// What lies under the pointer.

#include <algorithm>
#include <cmath>

#include "core/session/CanvasObjectIndex.h"
#include "core/session/DocumentSession.h"
#include "core/session/placing/ResizableSelection.h"

namespace zerafin {

namespace {

// How near a pointer has to be. In view points.
constexpr double objectDistance = 6, outlineDistance = 5, handleDistance = 6, guideDistance = 5;
constexpr double artboardEdgeDistance = 4, lineEndDistance = 7;  // a line wins over the edge

// Tests a square, not a circle: with a distance of 6, a point 5 across and 5 up is within, though
// it is about 7.07 away.
bool isWithin(Point a, Point b, double distance) {
    return std::abs(a.x - b.x) <= distance && std::abs(a.y - b.y) <= distance;
}

// However small a box is seen, its middle is left for moving it.
bool isWellInside(const Rect& box, ResizeHandle handle, Point point) {
    // The product is positive when the point lies inward of the handle, and an axis the handle
    // doesn't pull on gives 0. In a box 20 wide, a point 6 inward of the right-hand handle gives 6
    // > 5, so the handle lets go of it; at 4 it still holds.
    const Point outward = fraction(handle), inward = position(handle, box) - point;
    return outward.x * inward.x > box.extentX() / 4 || outward.y * inward.y > box.extentY() / 4;
}

// The same for a line between two ends.
bool isInMiddle(const std::vector<PathVertex>& ends, Point point) {
    // Needs at least two ends; only the first two are read.
    const Point start = ends[0].position, way = ends[1].position - start;
    const double along = dot(point - start, way), whole = dot(way, way);
    return along > whole / 4 && along < whole * 3 / 4;
}

// Where it doesn't, a handle would only be in the way.
bool resizes(ResizeHandle handle, ResizableSides sides) {
    // A corner handle stays if either of its two directions can be resized.
    const Point direction = fraction(handle);
    return (direction.x != 0 && sides.width) || (direction.y != 0 && sides.height);
}

// If the transform gives no path, the path is used untransformed, so callers always have one to
// test.
Path placed(const Path& path, const AffineTransform& transform) {
    return path.transformed(transform).value_or(path);
}

// Open contours and lines have no inside to hit, so nearness alone counts. The point and the
// distance are in the space the transform leads to, not in the object's own.
bool hitsOpenParts(const CompoundPath& compound, const AffineTransform& transform, Point point,
                   double distance) {
    if (compound.openContours.empty() && compound.lines.empty()) return false;
    return placed(compound.cachedPaths().open, transform).distance(point) <= distance;
}

// The body is tested first, in the object's own coordinates. Only then is the distance to the
// placed segment measured, which gives thin lines some room around them.
bool hitsLine(const DrawingObject& object, Point point, double distance) {
    const auto body = object.localSelectionPath();
    if (!body) return false;
    if (body->contains(object.transform.unapplying(point), FillRule::nonZero)) return true;
    const auto line = placedLineSegment(object);
    const Point way = line ? line->end - line->start : Point{};
    // Without length there is no direction, and the division below would be by zero.
    if (way == Point{}) return false;
    // The nearest spot on the segment, held between its ends. For a line from (0, 0) to (10, 0)
    // and a point at (13, 4), t is 1.3 and becomes 1, so the distance is 5 from the end (10, 0).
    // Adding the half width measures the reach from the line's edge instead of its centre.
    const double t = std::clamp(dot(point - line->start, way) / dot(way, way), 0.0, 1.0);
    return length(point - (line->start + way * t)) <= distance + line->halfWidth;
}

}  // namespace

// Tries the cheapest meaning of a hit for each kind of geometry: text by its bounds alone, open
// parts and outlines by nearness, lines by their own test, and the rest by fill and stroke.
// Distances are divided by the zoom to stay the same on screen: at zoom 2, 6 view points are 3
// units here.
bool DocumentSession::objectContains(const DrawingObject& object, Point point) const {
    const DrawingGeometry& geometry = object.geometry;
    const auto transform = object.transform.affine();
    const double distance = objectDistance / zoom();
    if (const auto* text = geometry.as<NativeText>())
        return text->bounds.contains(object.transform.unapplying(point));
    if (const auto* compound = geometry.as<CompoundPath>())
        if (hitsOpenParts(*compound, transform, point, distance)) return true;
    if (artworkView() == ArtworkView::outline &&
        placed(geometry.path(), transform).distance(point) <= outlineDistance / zoom())
        return true;
    if (geometry.is<LineGeometry>()) return hitsLine(object, point, distance);

    const bool isInside = placed(geometry.fillPath(), transform).contains(point, FillRule::evenOdd);
    const ObjectAppearance& appearance = object.appearance;
    // Without a stroke the inside counts even if there is no fill, or the object couldn't be
    // picked at all. With a stroke but no fill, only the stroke is hit and a press in the middle
    // goes through to what lies below.
    if (appearance.stroke.isNone()) return isInside;
    if (isInside && !appearance.fill.isNone()) return true;
    return std::ranges::any_of(object.strokeParts(), [&](const StrokePart& part) {
        return part.contains(object.transform.unapplying(point));
    });
}

std::optional<DrawingObject> DocumentSession::object(Point point) const {
    return objectOn(artboard(), point, false);
}

std::optional<DrawingObject> DocumentSession::objectOn(const Artboard& board, Point point,
                                                       bool includingLocked) const {
    if (!point.isFinite()) return std::nullopt;
    // The index is given the same reach that objectContains() uses; a smaller one could drop
    // objects before the exact test sees them. The result is copied out of the index.
    const auto* found = committedObjectIndex().topmostObject(
        board, includingLocked, point, objectDistance / zoom(),
        [&](const auto& object) { return objectContains(object, point); });
    return found ? std::optional(*found) : std::nullopt;
}

// Goes from the topmost artboard down. Objects are tested before the frame, so one that sticks out
// of its artboard can be hit beyond it, while a blank spot inside a frame ends the search.
std::optional<DrawingObject> DocumentSession::objectAtMaster(Point master,
                                                             bool includingLocked) const {
    const auto stack = stackedArtboards();
    for (auto board = stack.rbegin(); board != stack.rend(); ++board) {
        // Objects are placed relative to their artboard: master (130, 40) on a board at (100, 0)
        // is tested as (30, 40).
        if (auto found = objectOn(*board, master - board->position, includingLocked)) return found;
        if (board->frame().contains(master)) break;  // it hides what lies below
    }
    return std::nullopt;
}

std::optional<Artboard> DocumentSession::artboardAt(Point master) const {
    const auto stack = stackedArtboards();
    const auto found = std::find_if(stack.rbegin(), stack.rend(), [&](const auto& board) {
        return board.frame().contains(master);
    });
    return found == stack.rend() ? std::nullopt : std::optional(*found);
}

std::optional<ResizeHandle> DocumentSession::resizeHandle(Point point) const {
    // Lines, gradients and point editing bring handles of their own, so the box gives up its
    // handles to them.
    if (selectedIDs().empty() || tool() != EditorTool::selection || pointEditing() ||
        selectedLine() || !gradientHandles().empty() || concentricGeometryUnavailableReason() ||
        !selectionBounds())
        return std::nullopt;
    const auto frame = selectionFrame();
    if (!frame) return std::nullopt;
    // Two spaces are in use: nearness is measured where the handle is seen, after the transform,
    // but the share of the box kept for moving is measured in the box's own coordinates, so it
    // holds for rotated boxes too.
    const Point local = frame->transform.unapplying(point);
    std::optional<ResizeHandle> nearest;
    double least = 0;
    for (const auto handle : allResizeHandles) {
        const Point place = frame->transform.applying(position(handle, frame->box));
        if (!isWithin(place, point, handleDistance / zoom()) ||
            isWellInside(frame->box, handle, local) ||
            !resizes(handle, resizableSides(objects(), selectedIDs())))
            continue;
        const double distance = length(place - point);
        // Of handles equally near, the first in allResizeHandles stays.
        if (!nearest || distance < least) nearest = handle, least = distance;
    }
    return nearest;
}

// Where the two overlap, the resize handle wins. Here the distance is scaled up to view points
// instead of the limit being scaled down.
bool DocumentSession::cornerRadiusHandle(Point point) const {
    const auto handle = cornerRadiusHandlePosition();
    return point.isFinite() && handle && length(*handle - point) * zoom() <= handleDistance &&
           !resizeHandle(point);
}

// Rotation comes after resizing, so a point on a resize handle never rotates. Linked objects, or a
// single reference image among those selected, rule it out for the whole selection.
std::optional<ResizeHandle> DocumentSession::rotationHandle(Point point) const {
    if (!point.isFinite() || selectedIDs().empty() || tool() != EditorTool::selection ||
        pointEditing() || !gradientHandles().empty() || !selectedLinkedObjectIDs().empty() ||
        resizeHandle(point))
        return std::nullopt;
    const auto& index = committedObjectIndex();
    for (const auto& id : selectedIDs())
        if (const auto* object = index.find(id); object && object->geometry.is<ReferenceImage>())
            return std::nullopt;
    return rotationZoneHandle(point);
}

bool DocumentSession::isAtLineEnd(Point point) const {
    const auto ends = lineHandles();
    // On a short line the reach of both ends can cover all of it. This keeps the half around its
    // centre free for moving the line.
    if (!ends.empty() && isInMiddle(ends, point)) return false;
    return std::ranges::any_of(ends, [&](const auto& end) {
        return isWithin(end.position, point, handleDistance / zoom());
    });
}

std::optional<PathVertex> DocumentSession::vertex(Point point) const {
    const auto vertices = editingVertices();
    if (const auto line = selectedLine(); line && !vertices.empty() && isInMiddle(vertices, point))
        return std::nullopt;
    std::optional<PathVertex> nearest;
    double least = 0;
    for (const auto& vertex : vertices) {
        if (!isWithin(vertex.position, point, handleDistance / zoom())) continue;
        // Relies on there being no editing vertices unless points are being edited; pointEditing()
        // is dereferenced unchecked.
        const auto& selected = pointEditing()->selectedVertexIDs;
        const double distance = length(vertex.position - point);
        // Of vertices that lie on each other, a selected one.
        const bool isBetter = nearest && distance == least
                                  ? selected.contains(vertex.id) && !selected.contains(nearest->id)
                                  : !nearest || distance < least;
        if (isBetter) nearest = vertex, least = distance;
    }
    return nearest;
}

std::optional<BezierHandle> DocumentSession::bezierHandle(Point point) const {
    std::optional<BezierHandle> nearest;
    // The first handle may lie exactly at the limit, but a later one has to be strictly nearer to
    // replace it.
    double least = handleDistance / zoom();
    for (const auto& handle : bezierHandles())
        if (const double distance = length(handle.position - point);
            nearest ? distance < least : distance <= least)
            nearest = handle, least = distance;
    if (!nearest) return std::nullopt;
    // A vertex at least as near as the handle wins. With both 3 away there is no Bézier handle, so
    // a handle drawn in onto its vertex doesn't cover it.
    const auto hit = vertex(point);
    return hit && length(hit->position - point) <= least ? std::nullopt : nearest;
}

std::optional<LayoutGuide> DocumentSession::guide(Point view) const {
    return guide(view, artboard());
}

std::optional<LayoutGuide> DocumentSession::guide(Point view, const Artboard& board) const {
    // With guide editing on, only the selection tool reaches guides; with it off, they can be hit
    // whenever the layout is shown, whatever the tool.
    const bool areEditable = guideEditingEnabled() ? tool() == EditorTool::selection : showLayout();
    const Point point = masterPoint(view) - board.position;
    if (!areEditable || !board.isVisible || board.isLocked || !board.layout.guidesVisible ||
        !board.bounds.contains(point))
        return std::nullopt;

    const LayoutGuide* nearest = nullptr;
    double least = 0;
    for (const auto& guide : board.layout.guides) {
        const bool isVertical = guide.orientation == GuideOrientation::vertical;
        const double extent = isVertical ? board.bounds.extentX() : board.bounds.extentY();
        const double distance = std::abs(coordinate(guide.orientation, point) - guide.position);
        // A guide beyond the board's extent can't be hit, even from a point near the edge.
        if (guide.position < 0 || guide.position > extent || distance > guideDistance / zoom())
            continue;
        // Of guides that lie on each other, the selected one.
        const bool isSame = nearest && std::abs(distance - least) < 1e-9;
        // The selected guide counts only on the active artboard. If none of the tied guides is
        // selected, the first stays.
        const bool isBetter = isSame
                                  ? board.id == activeArtboardID() && guide.id == selectedGuideID()
                                  : !nearest || distance < least;
        if (isBetter) nearest = &guide, least = distance;
    }
    return nearest ? std::optional(*nearest) : std::nullopt;
}

std::optional<GradientHandle> DocumentSession::gradientHandle(Point view) const {
    constexpr double stopDistance = 12, otherDistance = 7, tied = 0.5;
    const Point point = worldPoint(view);
    struct Hit {
        GradientHandle handle;
        double distance;
    };
    std::vector<Hit> hits;
    for (const auto& [handle, place] : gradientHandles()) {
        const double distance = length(place - point) * zoom();
        if (distance <= (handle.kind == GradientHandle::stop ? stopDistance : otherDistance))
            hits.push_back({handle, distance});
    }
    if (hits.empty()) return std::nullopt;
    const double least = std::ranges::min(hits, {}, &Hit::distance).distance;
    // Keeps what is as good as equally near: of hits at 2.0, 2.3 and 2.6 view points the last
    // goes, being 0.6 further than the nearest.
    std::erase_if(hits, [&](const Hit& hit) { return hit.distance - least >= tied; });
    // Clicking again takes the next of handles that lie on each other.
    const auto selected = std::ranges::find_if(
        hits, [&](const Hit& hit) { return hit.handle == selectedGradientHandle(); });
    // Wraps around: with three tied handles and the last selected, (2 + 1) % 3 gives the first
    // again.
    return selected == hits.end() ? hits.front().handle
                                  : hits[(selected - hits.begin() + 1) % hits.size()].handle;
}

std::optional<ArtboardResizeTarget> DocumentSession::artboardResizeTarget(Point view) const {
    // Edges are the weakest target. Guides, line ends and every handle of the selection are asked
    // first, and each of them turns the edge down.
    if (!view.isFinite() || tool() != EditorTool::selection || pointEditing() ||
        gradientChannel() || isInteracting() || guide(view))
        return std::nullopt;
    const Point point = worldPoint(view), master = masterPoint(view);
    const bool isNearLineEnd = std::ranges::any_of(lineHandles(), [&](const auto& end) {
        return length(end.position - point) <= lineEndDistance / zoom();
    });
    if (isNearLineEnd || resizeHandle(point) || cornerRadiusHandle(point) || rotationHandle(point))
        return std::nullopt;

    const double reach = artboardEdgeDistance / zoom();
    const auto stack = stackedArtboards();
    // The frame is grown by the reach, so a press just outside still finds its edge. Only the
    // topmost artboard found is considered; if it is locked, those below aren't tried.
    const auto board = std::find_if(stack.rbegin(), stack.rend(), [&](const auto& candidate) {
        return candidate.frame().inset(-reach, -reach).contains(master);
    });
    if (board == stack.rend() || board->isLocked) return std::nullopt;
    const Rect frame = board->frame();
    const auto side = [&](double value, double least, double greatest) {
        // Gives -1 near the lower edge, 1 near the upper one and 0 between. For a frame from 0 to
        // 100 and a reach of 4, 97 gives 1 and 50 gives 0, so (97, 50) is the direction (1, 0). If
        // both edges are in reach, the lower wins.
        return std::abs(value - least) <= reach ? -1 : std::abs(value - greatest) <= reach ? 1 : 0;
    };
    const Point direction(side(master.x, frame.minX(), frame.maxX()),
                          side(master.y, frame.minY(), frame.maxY()));
    if (direction == Point{}) return std::nullopt;
    if (const auto hit = objectAtMaster(master, false); hit && selectedIDs().contains(hit->id))
        return std::nullopt;  // what is selected can be moved, however thin and near the edge
    for (const auto handle : allResizeHandles)
        if (fraction(handle) == direction) return ArtboardResizeTarget{board->id, handle};
    return std::nullopt;
}

}  // namespace zerafin
