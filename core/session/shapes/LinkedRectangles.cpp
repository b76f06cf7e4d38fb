/*
 * Links rectangles so that their corners stay concentric, and edits the radius and padding they
 * share. Questions about links go through aboutLinks to a LinkedSelection made for the occasion,
 * and those about availability answer with a reason to refuse, or with nothing if the edit may go
 * ahead. An edit asks for that reason first, as the steps after it rely on the answer, and then
 * commits changed copies under one name.
 */
#include "core/geometry/Coordinates.h"
#include "core/model/LinkedSelection.h"
#include "core/model/ReplacedObjects.h"
#include "core/session/CanvasObjectIndex.h"
#include "core/session/DocumentSession.h"

namespace zerafin {

// Asks the questions of LinkedSelection about what is on display.
template <class Question>
auto DocumentSession::aboutLinks(Question question) const {
    // The context has a name so that it lives until the question is answered. Returning auto gives
    // the answer as a value, so no reference into the temporary LinkedSelection gets out.
    const EditingContext context = editingContext();
    return question(LinkedSelection(context, concentricPairs()));
}

// Hands on a reference, not a copy, so a caller must not hold it for longer than the index keeps
// the list.
const std::vector<ResolvedConcentricCorners>& DocumentSession::concentricPairs() const {
    return displayedObjectIndex().concentricPairs();
}

std::optional<ResolvedConcentricCorners> DocumentSession::selectedConcentricPair() const {
    return aboutLinks([](const auto& links) { return links.selectedConcentricPair(); });
}

IDSet DocumentSession::linkedObjectIDs(const UUID& id) const {
    return aboutLinks([&](const auto& links) { return links.linkedObjectIDs(id); });
}

IDSet DocumentSession::selectedLinkedObjectIDs() const {
    return aboutLinks([](const auto& links) { return links.selectedLinkedObjectIDs(); });
}

std::optional<std::string> DocumentSession::linkedObjectEditUnavailableReason() const {
    return aboutLinks([](const auto& links) { return links.linkedObjectEditUnavailableReason(); });
}

std::optional<std::string> DocumentSession::concentricGeometryUnavailableReason() const {
    return aboutLinks(
        [](const auto& links) { return links.concentricGeometryUnavailableReason(); });
}

std::optional<std::string> DocumentSession::concentricPairEditUnavailableReason() const {
    return aboutLinks(
        [](const auto& links) { return links.concentricPairEditUnavailableReason(); });
}

std::optional<std::string> DocumentSession::fitAndLinkObjectsUnavailableReason() const {
    return aboutLinks([](const auto& links) { return links.fitAndLinkObjectsUnavailableReason(); });
}

std::optional<std::string> DocumentSession::unlinkObjectsUnavailableReason() const {
    return aboutLinks([](const auto& links) { return links.unlinkObjectsUnavailableReason(); });
}

// The two IDs can't be swapped, since the padding has to be the outer object's.
std::optional<std::string> DocumentSession::concentricLinkUnavailableReason(
    const UUID& outerID, const UUID& innerID) const {
    return aboutLinks(
        [&](const auto& links) { return links.concentricLinkUnavailableReason(outerID, innerID); });
}

bool DocumentSession::fitAndLinkObjects() {
    if (const auto reason = fitAndLinkObjectsUnavailableReason()) return refuse(*reason);
    const auto linked = aboutLinks([](const auto& links) { return links.fittedAndLinked(); });
    return commitEdit(replacing(objects(), linked), selectedIDs(), "Fit and Link Objects");
}

bool DocumentSession::linkConcentricCorners(UUID outerID, UUID innerID) {
    if (const auto reason = concentricLinkUnavailableReason(outerID, innerID))
        return refuse(*reason);
    const auto& index = committedObjectIndex();
    // Both lookups are dereferenced unchecked, which relies on the reason above to have turned
    // away unsuitable IDs. Fitting can change parent and child alike, so both go into the same
    // commit.
    const auto pair = fitConcentricPair(*index.find(outerID), *index.find(innerID));
    return commitEdit(replacing(objects(), DrawingObjects{pair.parent, pair.child}), selectedIDs(),
                      "Link Concentric Corners");
}

bool DocumentSession::unlinkObjects() {
    if (const auto reason = unlinkObjectsUnavailableReason()) return refuse(*reason);
    // This holds the whole group, even if only one of its members is selected.
    const IDSet linked = selectedLinkedObjectIDs();
    DrawingObjects edited = objects();
    // A link is stored in the child alone, as the ID of its parent, so there is nothing to clear
    // in the parent. Geometry and radii stay as they are.
    for (std::size_t i = 0; i < edited.size(); ++i)
        if (edited[i].concentricOuterID && linked.contains(edited[i].id))
            edited.edit(i).concentricOuterID.reset();
    return commitEdit(std::move(edited), selectedIDs(), "Unlink Objects");
}

// The parent's radius follows in the commit.
bool DocumentSession::setConcentricInnerRadius(double radius) {
    if (const auto reason = concentricPairEditUnavailableReason()) return refuse(*reason);
    // Without a selected pair there would be nothing to dereference, so the reason has to be asked
    // first.
    DrawingObject child = *committedObjectIndex().find(selectedConcentricPair()->innerID);
    // A radius that is too large is refused here because withCornerRadius would quietly reduce it.
    if (!isWholeFrom(0, radius) || radius > child.geometry.maximumCornerRadius())
        return refuse("The inner radius must fit without clamping.");
    child.geometry = child.geometry.withCornerRadius(radius);
    // Only the child is handed over. With a padding of 10, an inner radius of 12 makes the
    // parent's 22.
    return commitEdit(replacing(objects(), std::move(child)), selectedIDs(),
                      "Set Concentric Inner Radius");
}

// And here the children.
bool DocumentSession::setConcentricPadding(double inset) {
    if (const auto reason = concentricPairEditUnavailableReason()) return refuse(*reason);
    DrawingObject parent = *committedObjectIndex().find(selectedConcentricPair()->outerID);
    parent.padding = ObjectPadding::uniform(inset);
    // The padding is tried on a copy of the parent, so a refusal changes nothing. In a parent of
    // 200 by 100, a padding of 5 is valid and leaves 190 by 90 for the children.
    if (!parent.padding->isValid(parent.geometry.bounds()))
        return refuse(
            "Use whole nonnegative padding that leaves room for the inner rectangle and radius.");
    return commitEdit(replacing(objects(), std::move(parent)), selectedIDs(),
                      "Set Concentric Padding");
}

}  // namespace zerafin
