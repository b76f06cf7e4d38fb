#include "core/model/ObjectChanges.h"

#include <algorithm>

namespace zerafin {

namespace {

// Takes out the records that both lists hold at different places.
void dropMoved(const DrawingObjects& before, std::vector<std::size_t>& removed,
               const DrawingObjects& after, std::vector<std::size_t>& added) {
    const auto records = [](const DrawingObjects& objects, std::span<const std::size_t> positions) {
        std::vector<const DrawingObject*> records;
        for (const auto i : positions) records.push_back(&objects[i]);
        std::ranges::sort(records);
        return records;
    };
    const auto old = records(before, removed), current = records(after, added);
    std::erase_if(removed, [&](auto i) { return std::ranges::binary_search(current, &before[i]); });
    std::erase_if(added, [&](auto i) { return std::ranges::binary_search(old, &after[i]); });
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

std::unordered_set<UUID> ObjectChanges::ids() const {
    std::unordered_set<UUID> ids;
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
