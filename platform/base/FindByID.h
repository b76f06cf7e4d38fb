#pragma once

#include <algorithm>

#include "platform/base/UUID.h"

namespace zerafin {

// The artboard, layer, swatch or the like with an id. Null when the list has none.
template <class List>
auto* findByID(List& list, const UUID& id) {
    const auto found =
        std::ranges::find_if(list, [&](const auto& record) { return record.id == id; });
    return found == list.end() ? nullptr : &*found;
}

}  // namespace zerafin
