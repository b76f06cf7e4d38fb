/*
 * Answers questions about a list of objects: which one has an id, which belong to a group or a
 * layer, which are shown and which lies under a pointer. Tables are built at first use and kept.
 * They refer to objects by position, so they hold only as long as the list stays as it is. A new
 * index can take over measured boxes from the one before. The hit test draws on the layer table,
 * the boxes and the groups before it calls the caller's exact test.
 */
#include "core/session/CanvasObjectIndex.h"

#include <algorithm>

namespace zerafin {

namespace {

// Everything that a pointer may be on: the shape, its stroke, and the whole body of a line.
Rect hitBoundsOf(const DrawingObject& object, const Rect& visualBounds) {
    Rect box = object.bounds().united(visualBounds);
    // A line from (0, 0) to (10, 0) with a half width of 2 adds the box from (-2, -2) to (12, 2).
    if (const auto line = placedLineSegment(object))
        box = box.united(Rect{line->start.x, line->start.y, line->end.x - line->start.x,
                              line->end.y - line->start.y}
                             .inset(-line->halfWidth, -line->halfWidth));
    return box;
}

}  // namespace

std::optional<PlacedLineSegment> placedLineSegment(const DrawingObject& object) {
    const auto* line = object.geometry.as<LineGeometry>();
    if (!line) return std::nullopt;

    const Point start = line->start.position, end = line->end.position;
    const Point offset = object.lineBodyOffset();
    // At right angles to the line and just as long, so the factor below brings it to half the
    // thickness. Its length is taken after the transform: a line along x that is 4 thick has a
    // half width of 2, or of 6 when stretched threefold in y.
    const Point across{start.y - end.y, end.x - start.x};
    const auto transform = object.transform.affine();
    return PlacedLineSegment{
        transform.apply(start + offset), transform.apply(end + offset),
        length(transform.applyLinear(across * (line->thickness / 2 / length(across))))};
}

CanvasObjectIndex::CanvasObjectIndex(DrawingObjects objects, const CanvasObjectIndex* previous)
    : list(std::move(objects)), measured(list.size()) {
    if (!previous) return;
    // Boxes carry over only where the same record sits at the same position. An object that has
    // moved in the list is measured again.
    for (std::size_t i = 0; i < std::min(list.size(), previous->list.size()); ++i)
        if (list.sharesRecord(i, previous->list, i)) measured[i] = previous->measured[i];
}

const IDTable& CanvasObjectIndex::byID() const {
    if (!positions) positions = positionsByID(list);
    return *positions;
}

const std::unordered_map<UUID, CanvasObjectIndex::Positions>& CanvasObjectIndex::byLayer() const {
    if (!layers) {
        layers.emplace();
        // Positions are added in ascending order, which topmostObject() relies on when it walks
        // them backwards.
        for (std::size_t i = 0; i < list.size(); ++i) (*layers)[list[i].layerID].push_back(i);
    }
    return *layers;
}

const std::unordered_map<UUID, CanvasObjectIndex::Group>& CanvasObjectIndex::groups() const {
    if (!groupTable) {
        groupTable.emplace();
        for (std::size_t i = 0; i < list.size(); ++i) {
            const auto& object = list[i];
            if (object.groupPath.empty()) continue;
            // Only the last id of a path counts. Those before it get no entry from this object.
            auto& group = (*groupTable)[object.groupPath.back()];
            group.members.push_back(i);
            group.layers.insert(object.layerID);
            group.hasLockedMember |= object.isLocked;
        }
    }
    return *groupTable;
}

const DrawingObject* CanvasObjectIndex::find(const UUID& id) const {
    const auto found = byID().find(id);
    return found ? &list[*found] : nullptr;
}

IDSet CanvasObjectIndex::expandedToGroups(const IDSet& ids) const {
    if (ids.empty() || groups().empty()) return ids;
    std::unordered_set<UUID> expanded;
    std::vector<UUID> members;
    for (const auto& id : ids) {
        const auto* object = find(id);
        // A group is expanded once, however many of its members are among the ids. Ungrouped and
        // unknown ids add nothing here but remain in the result.
        if (!object || object->groupPath.empty() ||
            !expanded.insert(object->groupPath.back()).second)
            continue;
        for (const auto position : groups().at(object->groupPath.back()).members)
            members.push_back(list[position].id);
    }
    return members.empty() ? ids : ids.united(std::move(members));
}

std::optional<Rect> CanvasObjectIndex::groupSelectionBounds(const UUID& groupID) const {
    const auto found = groups().find(groupID);
    if (found == groups().end()) return std::nullopt;
    Rect box = Rect::null();
    for (const auto position : found->second.members)
        box = box.united(list[position].selectionBounds());
    return box;
}

bool CanvasObjectIndex::isGroupEditable(const UUID& groupID, const Artboard& artboard) const {
    const auto found = groups().find(groupID);
    if (found == groups().end()) return true;
    const Group& group = found->second;
    // One locked member, or one on a hidden or locked layer of this artboard, holds back the whole
    // group.
    return !group.hasLockedMember &&
           std::none_of(artboard.layers.begin(), artboard.layers.end(), [&](const auto& layer) {
               return (!layer.isVisible || layer.isLocked) && group.layers.contains(layer.id);
           });
}

std::size_t CanvasObjectIndex::count(const UUID& artboardID) const {
    if (!artboardCounts) {
        artboardCounts.emplace();
        for (const auto& object : list) ++(*artboardCounts)[object.artboardID];
    }
    const auto found = artboardCounts->find(artboardID);
    return found == artboardCounts->end() ? 0 : found->second;
}

const DrawingObjects& CanvasObjectIndex::visibleObjects(const Artboard& artboard) const {
    static const DrawingObjects none;
    if (!artboard.isVisible) return none;

    std::vector<UUID> shown;
    for (const auto& layer : artboard.layers)
        if (layer.isVisible) shown.push_back(layer.id);
    const auto known = visible.find(artboard.id);
    // The order counts, too, so moving a layer builds the list anew just as hiding one does.
    if (known != visible.end() && known->second.layers == shown) return known->second.objects;

    Positions drawn;
    for (const auto& id : shown)
        if (const auto found = byLayer().find(id); found != byLayer().end())
            drawn.insert(drawn.end(), found->second.begin(), found->second.end());
    // A single layer with everything on it shows the list itself.
    const bool isWhole = drawn.size() == list.size() && std::ranges::is_sorted(drawn);
    // Overwritten in place: a reference returned earlier for this artboard then shows the new
    // objects.
    auto& entry = visible[artboard.id];
    entry = {std::move(shown), isWhole ? list : list.picking(drawn)};
    return entry.objects;
}

const std::vector<ResolvedConcentricCorners>& CanvasObjectIndex::concentricPairs() const {
    if (!pairs) {
        try {
            pairs = resolveConcentricPairs(list);
        } catch (const ConcentricFailure&) {
            pairs.emplace();  // a preview on its way from one valid state to another
        }
    }
    return *pairs;
}

const CanvasObjectIndex::Boxes& CanvasObjectIndex::boxes(std::size_t position) const {
    auto& boxes = measured[position];
    if (!boxes) {
        const Rect visual = list[position].visualBounds();
        boxes = Boxes{visual, hitBoundsOf(list[position], visual)};
    }
    return *boxes;
}

const DrawingObject* CanvasObjectIndex::topmostObject(
    const Artboard& artboard, bool includingLocked, Point point, double tolerance,
    const std::function<bool(const DrawingObject&)>& contains) const {
    // Including locked objects lifts the locks only. Hidden artboards and layers still yield
    // nothing.
    if (!artboard.isVisible || (artboard.isLocked && !includingLocked)) return nullptr;

    // Closed on all sides, so that an edge under the pointer counts without a tolerance, too.
    const auto isNear = [&](const Rect& box) {
        // With a tolerance of 3, a pointer at 103 still reaches a box that ends at 100.
        return !box.isNull() && point.x + tolerance >= box.minX() &&
               point.x - tolerance <= box.maxX() && point.y + tolerance >= box.minY() &&
               point.y - tolerance <= box.maxY();
    };
    const auto isAvailable = [&](const DrawingObject& object) {
        return includingLocked ||
               (!object.isLocked &&
                (object.groupPath.empty() || isGroupEditable(object.groupPath.back(), artboard)));
    };
    // Later layers lie on top. The index is tested before it is lowered, so the body sees 0 as its
    // last value and never a wrapped one.
    for (std::size_t l = artboard.layers.size(); l-- > 0;) {
        const auto& layer = artboard.layers[l];
        if (!layer.isVisible || (layer.isLocked && !includingLocked)) continue;
        const auto found = byLayer().find(layer.id);
        if (found == byLayer().end()) continue;
        // The box test comes first and the caller's test last, so contains() is asked only about
        // objects that are near and available.
        for (auto i = found->second.rbegin(); i != found->second.rend(); ++i)
            if (isNear(hitBounds(*i)) && isAvailable(list[*i]) && contains(list[*i]))
                return &list[*i];
    }
    return nullptr;
}

}  // namespace zerafin
