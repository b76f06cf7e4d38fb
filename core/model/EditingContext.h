#pragma once

#include <functional>

#include "core/model/DrawingObject.h"
#include "platform/base/IDSet.h"

namespace zerafin {

// What questions about the selection need to know of the editing session.
struct EditingContext {
    const DrawingObjects& objects;
    const IDSet& selectedIDs;
    UUID activeArtboardID;
    bool isInteracting = false;  // a gesture is running
    bool isPointEditing = false;
    std::function<bool(const DrawingObject&)> isEditable;

    bool isSelected(const DrawingObject& object) const { return selectedIDs.contains(object.id); }
    bool isUsable(const DrawingObject& object) const {
        return object.artboardID == activeArtboardID && isEditable(object);
    }
};

}  // namespace zerafin
