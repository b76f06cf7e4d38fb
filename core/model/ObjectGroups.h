#pragma once

#include <unordered_set>
#include <vector>

#include "core/model/DrawingObject.h"

// A group exists as long as some object carries its id in its group path.
namespace zerafin {

// Throws NativeDocumentError::invalidContent when a group has an id that is in use elsewhere, or
// when groups don't nest: whatever follows a group in one path must follow it in all.
void validateGroupPaths(const DrawingObjects&, const std::unordered_set<UUID>& usedIDs);

// Without repeated groups within a path. The list comes back as it is when there are none.
DrawingObjects normalizedGroupPaths(const DrawingObjects&);

// With a fresh id for each group, the same one wherever it occurs.
std::vector<SharedList<UUID>> remapGroupPaths(std::vector<SharedList<UUID>>);

// Copies for Duplicate and the like, moved by the offset. Groups and links among the objects become
// groups and links among the copies; links to others go, and so do repeats.
DrawingObjects remapConcentricLinks(const DrawingObjects&, Point offset);

}  // namespace zerafin
