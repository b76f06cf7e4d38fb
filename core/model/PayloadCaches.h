#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <unordered_map>

#include "platform/base/Cache.h"
#include "platform/base/Data.h"
#include "platform/base/Digest.h"

// Large payloads (pictures, embedded documents) are shared by every copy of a document, and looked
// at again with every edit and every drawing.
namespace zerafin {

// What opening payloads gave. Equal bytes are one payload; what was opened of it is closed when the
// last of them are gone, or when others have been used since and there is no room for all.
template <class Opened>
class OpenedPayloads {
  public:
    // `heldBytes` tells how much memory something takes by now.
    OpenedPayloads(std::size_t maximumBytes, std::size_t (*heldBytes)(const Opened&))
        : opened(SIZE_MAX, maximumBytes), heldBytes(heldBytes) {}

    // Failures are not kept.
    template <class Open>
    std::optional<Opened> find(const Data& data, Open open) {
        const std::shared_ptr<Payload> payload = payloadOf(data);
        const std::lock_guard turn(payload->opening);  // other threads wait for what is being made
        std::optional<Opened> found = opened.find(payload.get());
        // What is opened has bytes of its own: it may hold them, and mustn't keep the payload.
        if (!found) found = open(Data(data.span()));
        // Also what was known: it has grown since, when it was drawn.
        if (found) opened.store(payload.get(), *found, heldBytes(*found));
        return found;
    }

    // False also for bytes that weren't asked for yet, though equal ones may have been.
    bool holds(const Data& data) {
        const auto known = std::dynamic_pointer_cast<Payload>(data.companion());
        return known && opened.find(known.get());
    }

  private:
    struct Payload : Data::Companion {
        explicit Payload(OpenedPayloads& all) : all(all) {}
        ~Payload() override {
            all.opened.removeIf([&](const Payload* other) { return other == this; });
        }
        OpenedPayloads& all;
        std::mutex opening;
    };

    std::shared_ptr<Payload> payloadOf(const Data& data) {
        if (auto known = std::dynamic_pointer_cast<Payload>(data.companion())) return known;
        std::shared_ptr<Payload> payload;
        {
            const std::string digest = sha256(data.span());
            const std::lock_guard lock(mutex);
            std::erase_if(payloads, [](const auto& entry) { return entry.second.expired(); });
            auto& equal = payloads[digest];
            payload = equal.lock();
            if (!payload) equal = payload = std::make_shared<Payload>(*this);
        }
        data.setCompanion(payload);
        return payload;
    }

    Cache<const Payload*, Opened> opened;
    std::size_t (*const heldBytes)(const Opened&);
    std::mutex mutex;
    std::unordered_map<std::string, std::weak_ptr<Payload>> payloads;  // by their digests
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
