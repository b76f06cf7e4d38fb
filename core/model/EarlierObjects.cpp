/*
 * Keeps the difference between two versions of a list as positions and removed objects, and
 * rebuilds the earlier version from the later one. The constructor decides what must be kept, and
 * restored() merges it back in. The positions index into the later list, so restored() needs the
 * same later list that the constructor was given.
 */
#include "core/model/EarlierObjects.h"

#include <algorithm>
#include <numeric>

#include "core/model/ObjectChanges.h"

namespace zerafin {

namespace {

std::vector<std::size_t> allPositions(const DrawingObjects& objects) {
    std::vector<std::size_t> all(objects.size());
    std::iota(all.begin(), all.end(), std::size_t{0});
    return all;
}

// All positions of a list but these, which ascend.
std::vector<std::size_t> otherPositions(const DrawingObjects& objects,
                                        const std::vector<std::size_t>& positions) {
    std::vector<std::size_t> others;
    others.reserve(objects.size() - positions.size());
    auto next = positions.begin();
    for (std::size_t i = 0; i < objects.size(); ++i)
        if (next != positions.end() && *next == i)
            ++next;
        else
            others.push_back(i);
    return others;
}

}  // namespace

EarlierObjects::EarlierObjects(const DrawingObjects& earlier, const DrawingObjects& later) {
    const ObjectChanges changes(earlier, later);
    removedAt = changes.removed;
    addedAt = changes.added;
    // What remains on both sides must be the same records in the same order, because restored()
    // takes them from the later list. If they do not pair up, the whole earlier list is kept and
    // nothing of the later one is used.
    if (!std::ranges::equal(otherPositions(earlier, removedAt), otherPositions(later, addedAt),
                            [&](auto i, auto j) { return earlier.sharesRecord(i, later, j); })) {
        removedAt = allPositions(earlier);
        addedAt = allPositions(later);
    }
    removed = earlier.picking(removedAt);
}

DrawingObjects EarlierObjects::restored(const DrawingObjects& later) const {
    const auto kept = otherPositions(later, addedAt);
    DrawingObjects all = later;
    all.append(removed);

    // Indices into the later list followed by the removed objects. With A B C before and A X C
    // after, all is A X C B, and the order 0, 3, 2 gives A B C.
    std::vector<std::size_t> order;
    order.reserve(kept.size() + removedAt.size());
    std::size_t nextRemoved = 0;
    // The size of order is the earlier position being filled next, so a removed object goes in
    // exactly when its old position comes up.
    for (auto next = kept.begin(); next != kept.end() || nextRemoved < removedAt.size();)
        if (nextRemoved < removedAt.size() && removedAt[nextRemoved] == order.size())
            order.push_back(later.size() + nextRemoved++);
        else
            order.push_back(*next++);
    return all.picking(order);
}

std::size_t EarlierObjects::byteCount() const {
    std::size_t count = removed.size() * sizeof(DrawingObject);
    for (const auto& object : removed)
        object.geometry.visitVertices([&](const PathVertex&) { count += sizeof(CurveNode); });
    return count;
}

}  // namespace zerafin
