#pragma once

#include <algorithm>
#include <initializer_list>
#include <iterator>
#include <ranges>
#include <vector>

#include "platform/base/SharedList.h"
#include "platform/base/UUID.h"

namespace zerafin {

// A set of ids, in their order. Copies share everything until one is changed, so that a selection
// can be kept with every step of the history.
class IDSet {
  public:
    using value_type = UUID;
    using const_iterator = std::vector<UUID>::const_iterator;
    using iterator = const_iterator;

    IDSet() = default;
    IDSet(std::initializer_list<UUID> ids) : IDSet(std::vector<UUID>(ids)) {}
    IDSet(std::vector<UUID> unsorted) {
        std::ranges::sort(unsorted);
        const auto repeated = std::ranges::unique(unsorted);
        unsorted.erase(repeated.begin(), repeated.end());
        ids = std::move(unsorted);
    }
    // The ids of objects, layers, vertices and the like.
    template <std::ranges::input_range Records>
    static IDSet of(const Records& records) {
        std::vector<UUID> all;
        for (const auto& record : records) all.push_back(record.id);
        return all;
    }

    std::size_t size() const { return ids.size(); }
    bool empty() const { return ids.empty(); }
    const UUID& front() const { return ids.front(); }
    const_iterator begin() const { return ids.begin(); }
    const_iterator end() const { return ids.end(); }
    bool contains(const UUID& id) const { return std::binary_search(begin(), end(), id); }

    // One at a time; many are put together in a vector first. Whether anything changed.
    bool insert(const UUID& id) {
        const auto place = std::lower_bound(begin(), end(), id) - begin();
        if (place < end() - begin() && ids[place] == id) return false;
        auto& all = ids.edit();
        all.insert(all.begin() + place, id);
        return true;
    }
    bool erase(const UUID& id) {
        const auto place = std::lower_bound(begin(), end(), id) - begin();
        if (place == end() - begin() || ids[place] != id) return false;
        auto& all = ids.edit();
        all.erase(all.begin() + place);
        return true;
    }

    IDSet united(const IDSet& other) const { return combined(other, std::ranges::set_union); }
    IDSet intersected(const IDSet& other) const {
        return combined(other, std::ranges::set_intersection);
    }
    IDSet subtracting(const IDSet& other) const {
        return combined(other, std::ranges::set_difference);
    }

    bool operator==(const IDSet&) const = default;

  private:
    template <class Combine>
    IDSet combined(const IDSet& other, Combine combine) const {
        std::vector<UUID> result;
        combine(ids.vector(), other.ids.vector(), std::back_inserter(result));
        IDSet set;
        set.ids = std::move(result);
        return set;
    }

    SharedList<UUID> ids;
};

}  // namespace zerafin
