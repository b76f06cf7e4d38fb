/*
 * Joins vertices that lie on each other, either after a drag or throughout a path. After a drag,
 * mergingDroppedVertices() looks up what each moved vertex touches among those that stayed, copies
 * place and bend from there, cleans the path, renews the welds around the moved vertices and then
 * carries the selection over to the leaders of the welds. mergingOverlappingVertices() does the
 * same job for a whole path without a selection. The first id of a weld stands for all of it, so
 * the order within a weld matters.
 */
#include "core/session/points/MergedVertices.h"

#include <algorithm>
#include <unordered_map>
#include <utility>
#include <vector>

#include "core/session/points/EditableOutline.h"

namespace zerafin {

namespace {

constexpr double coincidence = 1e-8;

// The vertices that stayed where they were.
class DropTargets {
  public:
    // Works on its own copy of the vertices, so the path can be edited while targets are looked
    // up. They are sorted by x for the search in at().
    DropTargets(const CompoundPath& path, const IDSet& moved) : vertices(path.vertices()) {
        std::erase_if(vertices, [&](const auto& vertex) { return moved.contains(vertex.id); });
        std::ranges::stable_sort(vertices, {}, x);
    }

    // Starts at the first vertex that isn't too far left and goes on while x is close enough, then
    // measures the true distance. The pointer lasts as long as this object.
    const PathVertex* at(Point point) const {
        for (auto i = std::ranges::lower_bound(vertices, point.x - coincidence, {}, x);
             i != vertices.end() && i->position.x <= point.x + coincidence; ++i)
            if (length(i->position - point) < coincidence) return &*i;
        return nullptr;
    }

  private:
    static double x(const PathVertex& vertex) { return vertex.position.x; }

    std::vector<PathVertex> vertices;
};

// `partner` is the node at the target; the end of a line has none.
void dropOn(CurveNode& node, const PathVertex& target, const CurveNode* partner) {
    node.anchor.position = target.position;
    // Must come before the next step, which reads the stored value. It is set even when false, so
    // the handles no longer decide.
    node.smooth = partner && partner->isSmooth();
    // A node dropped on a bent one keeps its own handles. On a straight corner or the end of a
    // line it loses them.
    const bool isBent =
        partner && (*node.smooth || partner->incoming != Point{} || partner->outgoing != Point{});
    if (!isBent) node.incoming = node.outgoing = {};
}

bool meet(const CompoundPath::Weld& weld, const IDSet& ids) {
    return std::ranges::any_of(weld, [&](const UUID& id) { return ids.contains(id); });
}

// Welds anew what the moved vertices touch, led by a vertex that did not move.
void weldAround(CompoundPath& path, const IDSet& moved) {
    // The next call may change welds anywhere in the path. The old ones are kept so that those
    // away from the moved vertices can be put back.
    const auto old = path.welds;
    path.weldOverlappingVertices();
    std::vector<CompoundPath::Weld> touched;
    std::vector<UUID> members;
    for (auto weld : path.welds) {
        if (!meet(weld, moved)) continue;
        // False sorts before true, so vertices that stayed come first, and equal ones go by id.
        // The front one becomes the leader.
        std::ranges::sort(weld, {},
                          [&](const UUID& id) { return std::pair(moved.contains(id), id); });
        members.insert(members.end(), weld.begin(), weld.end());
        touched.push_back(std::move(weld));
    }
    const IDSet replaced = std::move(members);
    std::vector<CompoundPath::Weld> welds;
    // An old weld that shares a vertex with a new one gives way to it, or the vertex would be in
    // two welds.
    std::ranges::copy_if(old, std::back_inserter(welds),
                         [&](const auto& weld) { return !meet(weld, replaced); });
    std::ranges::move(touched, std::back_inserter(welds));
    path.welds = std::move(welds);
}

// Five vertices with one weld of three count as three. This needs welds that aren't empty and
// don't overlap.
std::size_t distinctVertexCount(const CompoundPath& path) {
    std::size_t count = path.vertices().size();
    for (const auto& weld : path.welds) count -= weld.size() - 1;
    return count;
}

}  // namespace

IDSet leadingWelds(const IDSet& vertexIDs, std::span<const CompoundPath::Weld> welds) {
    std::vector<UUID> members, leaders;
    for (const auto& weld : welds)
        if (meet(weld, vertexIDs)) {
            members.insert(members.end(), weld.begin(), weld.end());
            leaders.push_back(weld.front());
        }
    // With a weld {a, b, c}, the set {b, d} becomes {a, d}. The members go before the leaders are
    // added, as the leaders are members too.
    return vertexIDs.subtracting(std::move(members)).united(std::move(leaders));
}

std::optional<CompoundPath> mergingOverlappingVertices(const CompoundPath& path) {
    CompoundPath merged = path;
    merged.weldOverlappingVertices();
    // Welding counts when it leaves fewer distinct vertices. Otherwise the old welds are put back
    // as they were.
    const bool anyWelded = distinctVertexCount(merged) < distinctVertexCount(path);
    if (!anyWelded) merged.welds = path.welds;
    // The cleaning has to stand first in the condition: it must run even when something has been
    // welded.
    if (!merged.cleanOverlappingVertices() && !anyWelded) return std::nullopt;
    return merged;
}

DrawingObject mergingDroppedVertices(const DrawingObject& object, const IDSet& movedVertexIDs,
                                     PointEditingState& state) {
    auto path = editableCurveNodes(object, state);
    if (!path) return object;
    // Welded vertices move together, so none of them may serve as a target for another.
    const IDSet moved = CompoundPath::includingWeldPartners(movedVertexIDs, path->welds);
    const DropTargets targets(*path, moved);
    std::unordered_map<UUID, CurveNode> partners;
    path->editNodes([&](CurveNode& node) { partners.emplace(node.anchor.id, node); });

    bool anyMerged = false;
    const auto drop = [&](CurveNode& node) {
        const auto* target =
            moved.contains(node.anchor.id) ? targets.at(node.anchor.position) : nullptr;
        if (!target) return;
        const auto partner = partners.find(target->id);
        dropOn(node, *target, partner == partners.end() ? nullptr : &partner->second);
        anyMerged = true;
    };
    path->editNodes(drop);
    if (!path->lines.empty())
        for (auto& line : path->lines.edit())
            for (PathVertex* end : {&line.start, &line.end}) {
                // The end of a line is wrapped in a node for a moment so that the same steps
                // apply. Just its anchor is taken back.
                CurveNode node{*end};
                drop(node);
                *end = node.anchor;
            }
    if (!anyMerged) return object;

    path->cleanOverlappingVertices(&moved);
    weldAround(*path, moved);
    // Needs the final welds, so it comes after the cleaning and welding. When nothing was merged,
    // the state has been left alone.
    state.selectedVertexIDs = leadingWelds(state.selectedVertexIDs, path->welds);
    return objectWithCompound(std::move(*path), object);
}

}  // namespace zerafin
