#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <unordered_map>

#include "platform/base/Data.h"

// Large payloads (pictures, embedded documents) are shared by every copy of a document, and looked
// at again with every edit and every drawing.
namespace zerafin {

// What opening a payload gave, for the last few of them. Equal bytes count as the same payload.
template <class Opened>
class OpenedPayloads {
  public:
    static constexpr std::size_t maximumCount = 4;

    // The least recent ones go while all together cost more; the last one always stays.
    explicit OpenedPayloads(std::size_t maximumCost) : maximumCost(maximumCost) {}

    // Failures are not kept.
    template <class Open>
    std::optional<Opened> find(const Data& data, Open open) {
        const std::lock_guard lock(mutex);
        for (const Entry& entry : entries)
            if (entry.data == data) return entry.opened;
        std::optional<Opened> opened = open(data);
        if (!opened) return std::nullopt;
        entries.push_back({data, *opened});
        while (entries.size() > maximumCount || (entries.size() > 1 && cost() > maximumCost))
            entries.pop_front();
        return opened;
    }

  private:
    struct Entry {
        Data data;
        Opened opened;
    };
    static std::size_t decodedSize(const auto& opened) {
        if constexpr (requires { opened.byteCount(); })
            return opened.byteCount();
        else
            return 0;
    }
    std::size_t cost() const {
        std::size_t sum = 0;
        for (const Entry& entry : entries) sum += entry.data.size() + decodedSize(entry.opened);
        return sum;
    }

    const std::size_t maximumCost;
    std::mutex mutex;
    std::deque<Entry> entries;  // the last one is the newest
};

// What a check of a payload found, for as long as the payload lives. Safe on any thread.
template <class Finding>
class PayloadFindings {
  public:
    template <class Check>
    Finding find(const Data& data, Check check) {
        {
            const std::lock_guard lock(mutex);
            const auto entry = entries.find(data.data());
            if (entry != entries.end() && !entry->second.payload.expired())
                return entry->second.finding;
        }
        const Finding finding = check(data);
        const std::lock_guard lock(mutex);
        if (entries.size() >= nextSweep) {
            std::erase_if(entries,
                          [](const auto& entry) { return entry.second.payload.expired(); });
            nextSweep = std::max(entries.size() * 2, firstSweep);
        }
        entries.insert_or_assign(data.data(), Entry{data.identity(), finding});
        return finding;
    }

  private:
    struct Entry {
        std::weak_ptr<const void> payload;
        Finding finding;
    };
    static constexpr std::size_t firstSweep = 256;

    std::mutex mutex;
    std::unordered_map<const void*, Entry> entries;  // by the place of the bytes
    std::size_t nextSweep = firstSweep;
};

}  // namespace zerafin
