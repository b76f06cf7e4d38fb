#pragma once

#include <algorithm>
#include <cstddef>
#include <list>
#include <mutex>
#include <optional>
#include <unordered_map>
#include <utility>

namespace zerafin {

// A cache safe on any thread. When it holds too many entries or too much cost, those that were not
// used for longest go first. Values are copied out, so hold shared pointers or small values. Their
// destructors may use the cache.
template <class Key, class Value, class Hash = std::hash<Key>>
class Cache {
  public:
    explicit Cache(std::size_t maximumCount, std::size_t maximumCost = SIZE_MAX)
        : maximumCount(maximumCount), maximumCost(maximumCost) {}

    std::optional<Value> find(const Key& key) {
        const std::lock_guard lock(mutex);
        const auto found = index.find(key);
        if (found == index.end()) return std::nullopt;
        entries.splice(entries.begin(), entries, found->second);
        return found->second->value;
    }

    void store(const Key& key, Value value, std::size_t cost = 0) {
        Entries removed;
        const std::lock_guard lock(mutex);
        if (const auto found = index.find(key); found != index.end())
            remove(found->second, removed);
        if (cost > maximumCost || maximumCount == 0) return;
        entries.push_front({key, std::move(value), cost});
        index.emplace(key, entries.begin());
        totalCost += cost;
        while (entries.size() > maximumCount || totalCost > maximumCost)
            remove(std::prev(entries.end()), removed);
    }

    // Something less wanted: it replaces nothing, is the first to go, and isn't taken when all
    // would cost more than this.
    void storeIfRoom(const Key& key, Value value, std::size_t cost, std::size_t greatestTotal) {
        const std::lock_guard lock(mutex);
        if (index.contains(key) || entries.size() >= maximumCount ||
            totalCost + cost > std::min(greatestTotal, maximumCost))
            return;
        entries.push_back({key, std::move(value), cost});
        index.emplace(key, std::prev(entries.end()));
        totalCost += cost;
    }

    // All entries whose keys pass the test.
    template <class Test>
    void removeIf(Test isUnwanted) {
        Entries removed;
        const std::lock_guard lock(mutex);
        for (auto next = entries.begin(); next != entries.end();) {
            const auto entry = next++;
            if (isUnwanted(entry->key)) remove(entry, removed);
        }
    }

  private:
    struct Entry {
        Key key;
        Value value;
        std::size_t cost;
    };
    using Entries = std::list<Entry>;

    // Values end with `removed`, after the lock.
    void remove(typename Entries::iterator entry, Entries& removed) {
        totalCost -= entry->cost;
        index.erase(entry->key);
        removed.splice(removed.end(), entries, entry);
    }

    const std::size_t maximumCount, maximumCost;
    std::size_t totalCost = 0;
    std::mutex mutex;
    Entries entries;  // last used first
    std::unordered_map<Key, typename Entries::iterator, Hash> index;
};

}  // namespace zerafin
