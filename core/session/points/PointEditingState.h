#pragma once

#include <array>

#include "platform/base/IDSet.h"
#include "platform/base/UUID.h"

namespace zerafin {

// The object whose points are being edited, and the selected ones.
struct PointEditingState {
    explicit PointEditingState(UUID objectID, IDSet selectedVertexIDs = {})
        : objectID(objectID), selectedVertexIDs(std::move(selectedVertexIDs)) {
        for (auto& id : primitiveVertexIDs) id = UUID::random();
    }

    UUID objectID;
    IDSet selectedVertexIDs;
    // For the corners of shapes that store none. They last as long as this state and its copies.
    std::array<UUID, 8> primitiveVertexIDs;

    bool operator==(const PointEditingState&) const = default;
};

}  // namespace zerafin
