#pragma once

#include <optional>
#include <span>
#include <string>

#include "core/model/ConcentricCorners.h"
#include "core/model/EditingContext.h"
#include "platform/base/IDSet.h"

namespace zerafin {

// Which groups of linked rectangles the selection touches, and what can be done with them. A reason
// is a sentence for the user; without one the edit is available.
class LinkedSelection {
  public:
    // The pairs are those of the objects on display.
    LinkedSelection(const EditingContext& context, std::span<const ResolvedConcentricCorners> pairs)
        : context(context), pairs(pairs) {}

    // All members of the groups with a selected member.
    IDSet selectedLinkedObjectIDs() const;
    IDSet linkedObjectIDs(const UUID& containing) const;
    // The first pair of the one group that holds the whole selection.
    std::optional<ResolvedConcentricCorners> selectedConcentricPair() const;

    // The selected rectangles of the active artboard, fitted into the first of them and linked to
    // it. Throws ConcentricFailure.
    DrawingObjects fittedAndLinked() const;

    std::optional<std::string> linkedObjectEditUnavailableReason() const;  // the radius, too
    std::optional<std::string> concentricGeometryUnavailableReason() const;
    std::optional<std::string> fitAndLinkObjectsUnavailableReason() const;
    std::optional<std::string> unlinkObjectsUnavailableReason() const;
    std::optional<std::string> concentricLinkUnavailableReason(const UUID& outerID,
                                                               const UUID& innerID) const;
    std::optional<std::string> concentricPairEditUnavailableReason() const;

  private:
    bool isBusy() const { return context.isInteracting || context.isPointEditing; }
    DrawingObjects selectedOnArtboard() const;
    std::optional<std::string> independenceReason() const;

    const EditingContext& context;
    std::span<const ResolvedConcentricCorners> pairs;
};

}  // namespace zerafin
