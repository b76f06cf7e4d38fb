#pragma once

#include <cstddef>
#include <functional>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "core/model/Artboard.h"
#include "core/model/ConcentricCorners.h"
#include "core/model/DrawingObject.h"
#include "platform/base/IDSet.h"

namespace zerafin {

// Answers about one list of objects without walking through it again. Each table is made when it
// is first asked for. For the main thread.
//
// A group counts as its outermost one here: the last of an object's group path.
class CanvasObjectIndex {
  public:
    // What a previous index has measured is taken over for the objects that both lists share.
    explicit CanvasObjectIndex(DrawingObjects, const CanvasObjectIndex* previous = nullptr);

    const DrawingObjects& objects() const { return list; }
    const DrawingObject* find(const UUID& objectID) const;

    // The ids with those of all members of their groups.
    IDSet expandedToGroups(const IDSet&) const;
    std::optional<Rect> groupSelectionBounds(const UUID& groupID) const;
    // A locked member, or one on a hidden or locked layer, keeps the whole group from being edited.
    bool isGroupEditable(const UUID& groupID, const Artboard&) const;

    std::size_t count(const UUID& artboardID) const;
    // In drawing order.
    const DrawingObjects& visibleObjects(const Artboard&) const;
    const std::vector<ResolvedConcentricCorners>& concentricPairs() const;
    const Rect& visualBounds(std::size_t position) const { return boxes(position).visual; }
    // A box around all that an object paints and all that a pointer may hit of it.
    const Rect& hitBounds(std::size_t position) const { return boxes(position).hit; }

    // The topmost object of an artboard for which `contains` holds. Objects further from the point
    // than the tolerance aren't asked. Nothing on a hidden artboard or layer is found.
    const DrawingObject* topmostObject(
        const Artboard&, bool includingLocked, Point, double tolerance,
        const std::function<bool(const DrawingObject&)>& contains) const;

  private:
    struct Group {
        std::vector<std::size_t> members;
        std::unordered_set<UUID> layers;
        bool hasLockedMember = false;
    };
    using Positions = std::vector<std::size_t>;

    const IDTable& byID() const;
    const std::unordered_map<UUID, Positions>& byLayer() const;
    const std::unordered_map<UUID, Group>& groups() const;

    DrawingObjects list;
    mutable std::optional<IDTable> positions;
    mutable std::optional<std::unordered_map<UUID, Positions>> layers;
    mutable std::optional<std::unordered_map<UUID, std::size_t>> artboardCounts;
    mutable std::optional<std::unordered_map<UUID, Group>> groupTable;
    mutable std::optional<std::vector<ResolvedConcentricCorners>> pairs;
    struct Boxes {
        Rect visual, hit;
    };
    const Boxes& boxes(std::size_t position) const;
    mutable std::vector<std::optional<Boxes>> measured;
    struct VisibleObjects {
        std::vector<UUID> layers;
        DrawingObjects objects;
    };
    mutable std::unordered_map<UUID, VisibleObjects> visible;
};

// The middle of a line's body, in document coordinates. Nothing for other objects.
struct PlacedLineSegment {
    Point start, end;
    double halfWidth = 0;
};
std::optional<PlacedLineSegment> placedLineSegment(const DrawingObject&);

}  // namespace zerafin
