/*
 * Changes the vertices of a compound path: welds those that coincide, merges welded neighbours,
 * removes stray handles and fits the shape to another frame. Edits of nodes work on a copy of each
 * contour's nodes and are written back only if something changed, so untouched lists keep their
 * storage and with it the cached geometry. Welds refer to vertices by identifier, so whatever
 * removes a node has to take it out of the welds too.
 */
#include <algorithm>
#include <map>
#include <unordered_map>
#include <unordered_set>

#include "core/geometry/CompoundPath.h"
#include "core/geometry/Coordinates.h"

namespace zerafin {

namespace {

// Lets `edit` change the nodes of every contour and say whether it did.
template <class Contour, class Edit>
bool editContours(SharedList<Contour>& contours, Edit edit) {
    // The edit must report every change, since the copy is dropped when it returns false. The list
    // is opened for editing only at the first contour that did change.
    bool anyChanged = false;
    for (std::size_t i = 0; i < contours.size(); ++i) {
        auto nodes = contours[i].nodes.vector();
        if (!edit(nodes)) continue;
        contours.edit()[i].nodes = std::move(nodes);
        anyChanged = true;
    }
    return anyChanged;
}

bool cleanSegment(CurveNode& from, CurveNode& to) {
    const double handle = std::max(length(from.outgoing), length(to.incoming));
    const double distance = length(to.anchor.position - from.anchor.position);
    // The ends must be closer than a hundred-thousandth of the longer handle and never 1e-6 or
    // more apart: a handle of 0.05 allows 5e-7, and from 0.1 on the cap decides. Without handles
    // the limit is 0, so nothing is cleaned. The negated comparison also turns away NaN.
    if (!(distance < std::min(1e-5 * handle, 1e-6)) || !areCollinear(from.outgoing, to.incoming))
        return false;
    from.outgoing = to.incoming = {};
    // With the inner handles gone, the outer two decide the direction. Only if they point opposite
    // ways does the curve run straight through; a missing handle makes the product 0 and leaves
    // the nodes as they are.
    if (areCollinear(from.incoming, to.outgoing) && dot(from.incoming, to.outgoing) < 0) {
        if (!from.smooth) from.smooth = true;
        if (!to.smooth) to.smooth = true;
    }
    return true;
}

}  // namespace

// Looks at the given vertices only, so a weld that is reached just through a partner isn't
// followed.
IDSet CompoundPath::includingWeldPartners(const IDSet& ids, std::span<const Weld> welds) {
    std::vector<UUID> partners;
    for (const auto& weld : welds)
        if (std::any_of(weld.begin(), weld.end(), [&](const UUID& id) { return ids.contains(id); }))
            partners.insert(partners.end(), weld.begin(), weld.end());
    return ids.united(std::move(partners));
}

CompoundPath CompoundPath::fitted(const Rect& from, const Rect& to) const {
    CompoundPath result = *this;
    // Handles are offsets from their anchor, so they scale with the frame but don't move with it.
    // Anchors and line ends follow below as points.
    result.editNodes([&](CurveNode& node) {
        node.incoming = remapOffset(node.incoming, from, to);
        node.outgoing = remapOffset(node.outgoing, from, to);
    });
    result.editVertices(
        [&](PathVertex& vertex) { vertex.position = remapPoint(vertex.position, from, to); });
    return result;
}

void CompoundPath::weldOverlappingVertices() {
    const auto all = vertices();
    std::map<std::pair<double, double>, std::size_t> places;
    std::vector<Weld> groups;  // of the places in the order of their first vertex
    for (const auto& vertex : all) {
        // The size is read before the new group is added, so it is the index of that group. Later
        // vertices at the same place find it again.
        const auto [place, isNew] =
            places.try_emplace({vertex.position.x, vertex.position.y}, groups.size());
        if (isNew) groups.emplace_back();
        groups[place->second].push_back(vertex.id);
    }
    // This shifts the indices kept in places, which aren't used from here on.
    std::erase_if(groups, [](const Weld& group) { return group.size() < 2; });
    for (auto& group : groups) std::sort(group.begin(), group.end());
    welds = std::move(groups);
}

void CompoundPath::collapseCoincidentWelds(const IDSet& involving) {
    // Holds whole welds, including members outside the given set, as long as one member is in it.
    std::unordered_map<UUID, std::size_t> weldOf;
    for (std::size_t i = 0; i < welds.size(); ++i)
        if (std::any_of(welds[i].begin(), welds[i].end(),
                        [&](const UUID& id) { return involving.contains(id); }))
            for (const auto& id : welds[i]) weldOf.emplace(id, i);

    // Sharing a weld isn't enough: the positions must be exactly equal and both handles between
    // the nodes zero, so that merging them doesn't alter the curve.
    const auto areOne = [&](const CurveNode& a, const CurveNode& b) {
        const auto first = weldOf.find(a.anchor.id), second = weldOf.find(b.anchor.id);
        return first != weldOf.end() && second != weldOf.end() && first->second == second->second &&
               a.anchor.position == b.anchor.position && a.outgoing == Point{} &&
               b.incoming == Point{};
    };
    std::unordered_set<UUID> removed;
    // A closed contour keeps the three nodes that it needs.
    const auto collapse = [&](std::vector<CurveNode>& nodes, bool closed) {
        const std::size_t least = closed ? 3 : 1, before = nodes.size();
        std::size_t count = before;
        // The kept node retains its identifier and incoming handle and takes over the outgoing
        // handle of the other. A whole run can thus shrink to one node, as the next comparison
        // sees the new handle.
        const auto merge = [&](CurveNode& kept, const CurveNode& gone) {
            if (count <= least || !areOne(kept, gone)) return false;
            kept.outgoing = gone.outgoing;
            removed.insert(gone.anchor.id);
            --count;
            return true;
        };
        // Closes the gaps in place. If B merges into A in A, B, C, last stays at 0, C moves to 1
        // and count falls to 2, the size that is left after the cut.
        std::size_t last = 0;
        for (std::size_t i = 1; i < before; ++i)
            if (!merge(nodes[last], nodes[i])) nodes[++last] = nodes[i];
        nodes.resize(count);
        // The joint from the last node to the first comes after the cut, when back() is the last
        // node kept. The contour then starts at its former second node.
        if (closed && merge(nodes.back(), nodes.front())) nodes.erase(nodes.begin());
        return nodes.size() != before;
    };
    editContours(contours, [&](auto& nodes) { return collapse(nodes, true); });
    editContours(openContours, [&](auto& nodes) { return collapse(nodes, false); });
    if (removed.empty()) return;

    auto remaining = welds.vector();
    for (auto& weld : remaining)
        std::erase_if(weld, [&](const UUID& id) { return removed.contains(id); });
    // A weld with fewer than two vertices left holds nothing together and would make the shape
    // invalid.
    std::erase_if(remaining, [](const Weld& weld) { return weld.size() < 2; });
    welds = std::move(remaining);
}

bool CompoundPath::cleanOverlappingVertices(const IDSet* involving) {
    const auto clean = [&](std::vector<CurveNode>& nodes, bool closed) {
        bool changed = false;
        // A closed contour includes the segment from its last node to its first: four nodes give
        // four segments, but only three in an open curve.
        for (std::size_t i = 0; i + (closed ? 0 : 1) < nodes.size(); ++i) {
            auto &from = nodes[i], &to = nodes[(i + 1) % nodes.size()];
            if (!involving || involving->contains(from.anchor.id) ||
                involving->contains(to.anchor.id))
                changed |= cleanSegment(from, to);
        }
        return changed;
    };
    // Both results are stored first, because joining the calls with || would skip the open curves
    // whenever a closed contour changed.
    const bool closedChanged =
        editContours(contours, [&](auto& nodes) { return clean(nodes, true); });
    const bool openChanged =
        editContours(openContours, [&](auto& nodes) { return clean(nodes, false); });
    return closedChanged || openChanged;
}

}  // namespace zerafin
