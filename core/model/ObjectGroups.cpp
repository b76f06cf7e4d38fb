#include "core/model/ObjectGroups.h"

#include <algorithm>
#include <unordered_map>

#include "core/base/NativeDocumentError.h"
#include "core/model/MovedObject.h"
#include "core/model/ObjectChanges.h"

namespace zerafin {

bool groupsNest(const DrawingObjects& objects) {
    // Nesting is the same everywhere when each group lies directly in the same one, or in none.
    // That also rules out a group inside itself.
    std::unordered_map<UUID, std::optional<UUID>> enclosing;
    for (const auto& object : objects) {
        const auto& path = object.groupPath;
        for (std::size_t i = 0; i < path.size(); ++i) {
            const auto outer = i + 1 < path.size() ? std::optional(path[i + 1]) : std::nullopt;
            if (enclosing.try_emplace(path[i], outer).first->second != outer) return false;
        }
    }
    return true;
}

std::vector<UUID> selectionUnits(const DrawingObjects& objects) {
    std::vector<UUID> units;
    units.reserve(objects.size());
    for (const auto& object : objects) units.push_back(selectionUnit(object));
    if (std::ranges::none_of(objects, [](const auto& o) { return o.circularRepeat.has_value(); }))
        return units;

    const IDTable positions = positionsByID(objects);
    for (const auto& owner : objects) {
        if (!owner.circularRepeat) continue;
        const IDSet members = owner.circularRepeat->members();
        if (!std::ranges::all_of(members, [&](const UUID& id) { return positions.contains(id); }))
            continue;
        for (const auto& id : members) units[positions.at(id)] = owner.id;
    }
    return units;
}

void validateGroupPaths(const DrawingObjects& objects, const IDTable& usedIDs) {
    const auto isUsed = [&](const UUID& group) { return usedIDs.contains(group); };
    const auto isSound = [&](const DrawingObject& object) {
        return std::ranges::none_of(object.groupPath, isUsed);
    };
    if (!groupsNest(objects) || !std::ranges::all_of(objects, isSound))
        throw NativeDocumentError(NativeDocumentError::invalidContent);
}

DrawingObjects normalizedGroupPaths(const DrawingObjects& objects, const DrawingObjects& before) {
    DrawingObjects result = objects;
    for (const auto i : ObjectChanges(before, objects).added) {
        const auto& path = objects[i].groupPath;
        if (path.size() < 2) continue;
        std::vector<UUID> distinct;
        for (const auto& group : path)
            if (std::find(distinct.begin(), distinct.end(), group) == distinct.end())
                distinct.push_back(group);
        if (distinct.size() != path.size()) result.edit(i).groupPath = std::move(distinct);
    }
    return result;
}

std::vector<SharedList<UUID>> remapGroupPaths(std::vector<SharedList<UUID>> paths) {
    std::unordered_map<UUID, UUID> fresh;
    for (auto& path : paths) {
        if (path.empty()) continue;
        for (auto& group : path.edit())
            group = fresh.try_emplace(group, UUID::random()).first->second;
    }
    return paths;
}

DrawingObjects remapConcentricLinks(const DrawingObjects& objects, Point offset) {
    std::unordered_map<UUID, UUID> fresh;
    std::vector<SharedList<UUID>> groupPaths;
    for (const auto& object : objects) {
        fresh.emplace(object.id, UUID::random());
        groupPaths.push_back(object.groupPath);
    }
    groupPaths = remapGroupPaths(std::move(groupPaths));

    DrawingObjects copies;
    for (std::size_t i = 0; i < objects.size(); ++i) {
        DrawingObject copy = offset == Point{} ? objects[i] : moved(objects[i], offset);
        copy.id = fresh.at(copy.id);
        copy.geometry = copy.geometry.withFreshVertexIDs();
        copy.groupPath = std::move(groupPaths[i]);
        copy.circularRepeat.reset();
        if (copy.concentricOuterID) {
            const auto parent = fresh.find(*copy.concentricOuterID);
            copy.concentricOuterID =
                parent == fresh.end() ? std::nullopt : std::optional(parent->second);
        }
        copies.push_back(std::move(copy));
    }
    return copies;
}

}  // namespace zerafin
