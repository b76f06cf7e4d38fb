#pragma once

#include <tuple>

#include "platform/base/Geometry.h"
#include "platform/base/UUID.h"
#include "platform/json/Coding.h"

namespace zerafin {

// A point that stays itself while it moves: selections, snapping and welds refer to its id.
struct PathVertex {
    UUID id;
    Point position;

    static constexpr auto fields() {
        return std::tuple{json::field("id", &PathVertex::id),
                          json::field("position", &PathVertex::position)};
    }
    bool operator==(const PathVertex&) const = default;
};

}  // namespace zerafin
