/*
 * Groups and ungroups by editing the path of group ids that each object carries, with the
 * innermost group first and the outermost last. Grouping appends one id and ungrouping takes the
 * last one off, so nested groups come apart level by level.
 */
#include <unordered_set>

#include "core/model/ObjectGroups.h"
#include "core/session/DocumentSession.h"

namespace zerafin {

std::optional<std::string> DocumentSession::groupUnavailableReason() const {
    if (isInteracting() || pointEditing() || hasCurrentColorPickerDraft())
        return "Finish the current edit before grouping artwork.";
    const auto isSelected = [&](const UUID& id) { return selectedIDs().contains(id); };

    // A group counts as one unit however many members it has. Two objects of one group give one
    // unit and are refused; with a third, loose object there are two. Objects on other artboards
    // don't count.
    std::unordered_set<UUID> units;
    for (const auto& object : objects())
        if (object.artboardID == activeArtboardID() && isSelected(object.id))
            units.insert(selectionUnit(object));
    if (units.size() < 2) return "Select two or more objects or groups.";
    if (!selectedLinkedObjectIDs().empty()) return "Unlink fitted objects before grouping them.";
    for (const auto& object : objects())
        if (object.circularRepeat && object.circularRepeat->anyMember(isSelected))
            return "Expand the circular repeat to objects before grouping it.";
    return std::nullopt;
}

bool DocumentSession::groupSelection() {
    const Attempt attempt(*this);
    if (const auto reason = groupUnavailableReason()) return refuse(*reason);
    // Made once outside the function below, because the members belong together only by sharing
    // this id.
    const UUID group = UUID::random();
    const auto grouped = changing(objects(), selectedIDs(),
                                  [&](auto& object) { object.groupPath.push_back(group); });
    if (!grouped || !commitEdit(*grouped, selectedIDs(), "Group")) return false;
    setTool(EditorTool::selection);
    return true;
}

// One grouped object in the selection is enough; loose ones may be selected with it.
bool DocumentSession::canUngroupSelection() const {
    return !isInteracting() && !pointEditing() && !hasCurrentColorPickerDraft() &&
           std::ranges::any_of(objects(), [&](const auto& object) {
               return !object.groupPath.empty() && selectedIDs().contains(object.id);
           });
}

bool DocumentSession::ungroupSelection() {
    const Attempt attempt(*this);
    if (!canUngroupSelection()) return false;
    const auto ungrouped = changing(objects(), selectedIDs(), [](auto& object) {
        // Loose objects in a mixed selection have an empty path, from which nothing may be popped.
        if (!object.groupPath.empty()) object.groupPath.edit().pop_back();
    });
    return ungrouped && commitEdit(*ungrouped, selectedIDs(), "Ungroup");
}

}  // namespace zerafin
