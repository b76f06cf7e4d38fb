#pragma once

#include <vector>

#include "core/model/DrawingObject.h"

// A group exists as long as some object carries its id in its group path.
namespace zerafin {

// Whatever follows a group in one path must follow it in all.
bool groupsNest(const DrawingObjects&);

// What is selected and moved as one: the outermost group of an object, or the object itself.
inline const UUID& selectionUnit(const DrawingObject& object) {
    return object.groupPath.empty() ? object.id : object.groupPath.back();
}
// The same for each object of a list. A circular repeat is a unit where all its members are listed.
std::vector<UUID> selectionUnits(const DrawingObjects&);

// Throws NativeDocumentError::invalidContent when groups don't nest or when one has an id that is
// in use elsewhere.
void validateGroupPaths(const DrawingObjects&, const IDTable& usedIDs);

// Without repeated groups within a path. The list comes back as it is when there are none. What it
// shares with a list that has none isn't looked at.
DrawingObjects normalizedGroupPaths(const DrawingObjects&, const DrawingObjects& before = {});

// With a fresh id for each group, the same one wherever it occurs.
std::vector<SharedList<UUID>> remapGroupPaths(std::vector<SharedList<UUID>>);

// Copies for Duplicate and the like, moved by the offset. Groups and links among the objects become
// groups and links among the copies; links to others go, and so do repeats.
DrawingObjects remapConcentricLinks(const DrawingObjects&, Point offset);

}  // namespace zerafin
