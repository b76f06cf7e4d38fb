#pragma once

#include <cstdint>
#include <initializer_list>
#include <optional>
#include <vector>

#include "platform/base/UUID.h"

namespace zerafin {

// Numbers by id, or just a set of ids. Made in a fraction of the time that the standard containers
// take, which counts where thousands of ids are looked up with every edit.
class IDTable {
  public:
    IDTable() = default;
    IDTable(std::initializer_list<UUID> ids) {
        for (const auto& id : ids) insert(id);
    }
    void reserve(std::size_t count);

    // False for an id that is there already, which keeps its number.
    bool insert(const UUID&, std::uint32_t number = 0);
    std::optional<std::size_t> find(const UUID&) const;
    std::size_t at(const UUID& existing) const { return find(existing).value(); }
    bool contains(const UUID& id) const { return find(id).has_value(); }
    std::size_t size() const { return count; }

  private:
    struct Place {
        UUID id;
        std::uint32_t number = 0;
        bool isUsed = false;
    };
    // That of the id, or the free one where it belongs. There is always a free one.
    std::size_t placeFor(const UUID&) const;

    std::vector<Place> places;  // a power of two, at most half of them used
    std::size_t count = 0;
};

}  // namespace zerafin
