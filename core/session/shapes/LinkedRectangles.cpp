#include "core/model/LinkedSelection.h"
#include "core/session/CanvasObjectIndex.h"
#include "core/session/DocumentSession.h"

namespace zerafin {

// Asks the questions of LinkedSelection about what is on display.
template <class Question>
auto DocumentSession::aboutLinks(Question question) const {
    const EditingContext context = editingContext();
    return question(LinkedSelection(context, concentricPairs()));
}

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

std::optional<std::string> DocumentSession::concentricLinkUnavailableReason(
    const UUID& outerID, const UUID& innerID) const {
    return aboutLinks(
        [&](const auto& links) { return links.concentricLinkUnavailableReason(outerID, innerID); });
}

}  // namespace zerafin
