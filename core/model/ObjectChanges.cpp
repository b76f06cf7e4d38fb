#include "core/model/ObjectChanges.h"

#include <algorithm>

namespace zerafin {

namespace {

// Takes out the records that both lists hold at different places.
void dropMoved(const DrawingObjects& before, std::vector<std::size_t>& removed,
               const DrawingObjects& after, std::vector<std::size_t>& added) {
    IDTable places;  // in `removed`
    for (std::size_t i = 0; i < removed.size(); ++i)
        places.insert(before[removed[i]].id, static_cast<std::uint32_t>(i));
    std::vector<bool> hasMoved(removed.size());
    std::erase_if(added, [&](std::size_t i) {
        const auto place = places.find(after[i].id);
        if (!place || hasMoved[*place] || !after.sharesRecord(i, before, removed[*place]))
            return false;
        hasMoved[*place] = true;
        return true;
    });
    std::size_t i = 0;
    std::erase_if(removed, [&](std::size_t) { return hasMoved[i++]; });
}

}  // namespace

ObjectChanges::ObjectChanges(const DrawingObjects& before, const DrawingObjects& after)
    : before(before), after(after) {
    if (before.sharesStorage(after)) return;
    // What follows the place where objects came or went has moved by their number.
    std::size_t end = before.size(), newEnd = after.size();
    while (end > 0 && newEnd > 0 && after.sharesRecord(newEnd - 1, before, end - 1))
        --end, --newEnd;
    for (std::size_t i = 0; i < std::max(end, newEnd); ++i) {
        if (i < end && i < newEnd && after.sharesRecord(i, before, i)) continue;
        if (i < end) removed.push_back(i);
        if (i < newEnd) added.push_back(i);
    }
    const bool areInPlace = std::ranges::equal(
        removed, added, {}, [&](auto i) { return before[i].id; },
        [&](auto i) { return after[i].id; });
    if (!areInPlace) dropMoved(before, removed, after, added);
}

IDTable ObjectChanges::ids() const {
    IDTable ids;
    for (const auto i : removed) ids.insert(before[i].id);
    for (const auto i : added) ids.insert(after[i].id);
    return ids;
}

// The lists are searched for what has members first: most have none.

bool ObjectChanges::touchLinkedGroups() const {
    if (removed.empty() && added.empty()) return false;
    std::vector<const DrawingObject*> children;
    for (const auto& object : after)
        if (object.concentricOuterID) children.push_back(&object);
    if (children.empty()) return false;
    const auto changed = ids();
    return std::ranges::any_of(children, [&](const DrawingObject* child) {
        return changed.contains(child->id) || changed.contains(*child->concentricOuterID);
    });
}

bool ObjectChanges::touchRepeats() const {
    if (removed.empty() && added.empty()) return false;
    std::vector<const DrawingObject*> owners;
    for (const auto& object : after)
        if (object.circularRepeat) owners.push_back(&object);
    if (owners.empty()) return false;
    const auto changed = ids();
    const auto isChanged = [&](const UUID& id) { return changed.contains(id); };
    return std::ranges::any_of(owners, [&](const DrawingObject* owner) {
        return isChanged(owner->id) || owner->circularRepeat->anyMember(isChanged);
    });
}

}  // namespace zerafin
