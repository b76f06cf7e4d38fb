/*
 * Works out what the selection means for linked groups from the editing context and the resolved
 * pairs of parent and child, without changing either. Both are held by reference, so they must
 * outlive the object. The reason methods return the first obstacle they meet, going from the state
 * of the session to the selection and its links. Where a fit is planned, they end with a trial of
 * the real operation, whose failure message becomes the reason.
 */
#include "core/model/LinkedSelection.h"

#include <algorithm>

namespace zerafin {

namespace {

constexpr char mustBeEditable[] = "All linked objects must be visible and unlocked.";

// Why a trial failed, or nothing.
template <class Trial>
std::optional<std::string> failureOf(Trial trial) {
    // The result of the trial is thrown away. Exceptions other than ConcentricFailure pass through
    // to the caller.
    try {
        trial();
    } catch (const ConcentricFailure& failure) {
        return failure.what();
    }
    return std::nullopt;
}

}  // namespace

// Takes two passes, since a selected child leads to its siblings only through the parent. With the
// pairs 1-2 and 1-3 and only 3 selected, the first pass finds 1 and the second adds 2 and 3.
IDSet LinkedSelection::selectedLinkedObjectIDs() const {
    const auto& selected = context.selectedIDs;
    std::vector<UUID> parents;
    for (const auto& pair : pairs)
        if (selected.contains(pair.outerID) || selected.contains(pair.innerID))
            parents.push_back(pair.outerID);
    const IDSet groups = std::move(parents);

    std::vector<UUID> members(groups.begin(), groups.end());
    for (const auto& pair : pairs)
        if (groups.contains(pair.outerID)) members.push_back(pair.innerID);
    return members;
}

// Gives an empty set, not the object itself, for an ID that is in no pair.
IDSet LinkedSelection::linkedObjectIDs(const UUID& id) const {
    const auto found = std::find_if(pairs.begin(), pairs.end(), [&](const auto& pair) {
        return pair.outerID == id || pair.innerID == id;
    });
    if (found == pairs.end()) return {};
    std::vector<UUID> members{found->outerID};
    for (const auto& pair : pairs)
        if (pair.outerID == found->outerID) members.push_back(pair.innerID);
    return members;
}

std::optional<ResolvedConcentricCorners> LinkedSelection::selectedConcentricPair() const {
    if (context.selectedIDs.empty()) return std::nullopt;
    // Any selected object would do to find the group, because the whole selection has to lie
    // within it.
    const auto group = linkedObjectIDs(context.selectedIDs.front());
    // std::includes needs both ranges sorted alike, so it relies on the order in which IDSet
    // iterates. An unlinked first object gives an empty group and ends here, so the search below
    // has a pair to find.
    if (!std::includes(group.begin(), group.end(), context.selectedIDs.begin(),
                       context.selectedIDs.end()))
        return std::nullopt;
    return *std::find_if(pairs.begin(), pairs.end(),
                         [&](const auto& pair) { return group.contains(pair.outerID); });
}

DrawingObjects LinkedSelection::selectedOnArtboard() const {
    return context.objects.filtered([&](const DrawingObject& object) {
        return context.isSelected(object) && object.artboardID == context.activeArtboardID;
    });
}

// The first selected rectangle in list order becomes the parent, whatever order they were selected
// in. There must be at least one, as front() is read without a check.
DrawingObjects LinkedSelection::fittedAndLinked() const {
    const auto rectangles = selectedOnArtboard();
    return fitAndLinkRectangles(rectangles.front(), rectangles.filtered([&](const auto& object) {
        return object.id != rectangles.front().id;
    }));
}

std::optional<std::string> LinkedSelection::linkedObjectEditUnavailableReason() const {
    const auto linked = selectedLinkedObjectIDs();
    if (linked.empty()) return std::nullopt;
    // Looks at whole groups, so a locked sibling stands in the way even when it is not selected
    // itself.
    for (const auto& object : context.objects)
        if (linked.contains(object.id) && !context.isEditable(object)) return mustBeEditable;
    return std::nullopt;
}

std::optional<std::string> LinkedSelection::concentricGeometryUnavailableReason() const {
    if (const auto reason = linkedObjectEditUnavailableReason()) return reason;
    // A child may be selected only along with its parent, since its size is derived from the
    // parent's. With the pair 1-2, selecting 2 is refused, and selecting 1 and 2 is not.
    for (const auto& pair : pairs)
        if (context.selectedIDs.contains(pair.innerID) &&
            !context.selectedIDs.contains(pair.outerID))
            return "Child size follows the parent padding. Resize the parent or unlink objects.";
    return std::nullopt;
}

// Neither grouped nor linked yet.
std::optional<std::string> LinkedSelection::independenceReason() const {
    for (const auto& object : context.objects)
        if (context.isSelected(object) && !object.groupPath.empty())
            return "Ungroup the artwork before fitting and linking rectangles.";
    if (!selectedLinkedObjectIDs().empty())
        return "Unlink the existing group before fitting these objects.";
    return std::nullopt;
}

std::optional<std::string> LinkedSelection::fitAndLinkObjectsUnavailableReason() const {
    if (isBusy()) return "Finish the current edit before linking objects.";
    const auto candidates = selectedOnArtboard();
    // Being on the active artboard is settled by selectedOnArtboard, so isEditable is enough here.
    // The count also makes sure that the trial below has a first rectangle.
    if (candidates.size() < 2 ||
        !std::all_of(candidates.begin(), candidates.end(), context.isEditable))
        return "Select at least two editable rectangles on the active artboard.";
    if (const auto reason = independenceReason()) return reason;
    return failureOf([&] { fittedAndLinked(); });
}

std::optional<std::string> LinkedSelection::unlinkObjectsUnavailableReason() const {
    if (isBusy()) return "Finish the current edit first.";
    if (selectedLinkedObjectIDs().empty()) return "Select a linked object to unlink its group.";
    return linkedObjectEditUnavailableReason();
}

std::optional<std::string> LinkedSelection::concentricLinkUnavailableReason(
    const UUID& outerID, const UUID& innerID) const {
    if (isBusy()) return "Finish the current edit before linking rectangles.";
    const auto find = [&](const UUID& id) -> const DrawingObject* {
        // An object that exists but is locked or on another artboard is treated like a missing
        // one.
        for (const auto& object : context.objects)
            if (object.id == id) return context.isUsable(object) ? &object : nullptr;
        return nullptr;
    };
    const auto *outer = find(outerID), *inner = find(innerID);
    // Comparing the whole set refuses a third selected object. Equal IDs need a check of their
    // own, because the set built from 4 and 4 could match a selection of just 4.
    if (outerID == innerID || context.selectedIDs != IDSet{outerID, innerID} || !outer || !inner)
        return "Select two editable rectangles on the active artboard and choose their roles.";
    if (const auto reason = independenceReason()) return reason;
    return failureOf([&] { fitConcentricPair(*outer, *inner); });
}

std::optional<std::string> LinkedSelection::concentricPairEditUnavailableReason() const {
    if (isBusy()) return "Finish the current edit first.";
    if (!selectedConcentricPair()) return "Select one linked group or any of its members.";
    return linkedObjectEditUnavailableReason();
}

}  // namespace zerafin
