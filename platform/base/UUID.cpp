/*
 * Makes, reads and writes 16-byte ids. Random ids come from a generator per thread, seeded from
 * the system's random device and seeded anew once the process finds itself in a forked child.
 * Reading and writing share one rule for where the dashes stand, so the two agree on the format.
 */
#include "platform/base/UUID.h"

#include <pthread.h>

#include <algorithm>
#include <atomic>
#include <random>

#include "platform/base/Text.h"

namespace zerafin {

namespace {

// How often this process and its ancestors were forked. A child gets copies of its parent's
// generators, and must not repeat their ids.
std::atomic<unsigned> forks = 0;
// Exists for its initializer, which registers the handler at start-up. The handler runs in the
// child only, so the parent keeps its count and its generator.
[[maybe_unused]] const int isCounting = ::pthread_atfork(nullptr, nullptr, [] { ++forks; });

struct Generator {
    std::mt19937_64 next = seeded();
    unsigned seededAfter = forks;

    static std::mt19937_64 seeded() {
        std::random_device device;
        std::seed_seq seed{device(), device(), device(), device(),
                           device(), device(), device(), device()};
        return std::mt19937_64(seed);
    }
};

}  // namespace

UUID UUID::random() {
    thread_local Generator generator;
    // A generator copied by fork still carries the parent's count and is replaced before it yields
    // anything.
    if (generator.seededAfter != forks) generator = {};
    UUID id;
    for (int half = 0; half < 2; ++half) {
        const std::uint64_t bits = generator.next();
        __builtin_memcpy(id.bytes.data() + 8 * half, &bits, 8);
    }
    // Keeps the low four bits and sets the high ones: 0xAB becomes 0x4B.
    id.bytes[6] = (id.bytes[6] & 0x0F) | 0x40;  // version 4
    id.bytes[8] = (id.bytes[8] & 0x3F) | 0x80;  // the standard variant
    return id;
}

namespace {

bool dashBefore(std::size_t byte) {
    return byte == 4 || byte == 6 || byte == 8 || byte == 10;
}

}  // namespace

std::optional<UUID> UUID::parse(std::string_view text) {
    // 32 digits and 4 dashes. With the length settled here, the index below cannot leave the text.
    if (text.size() != 36) return std::nullopt;
    UUID id;
    std::size_t at = 0;
    for (std::size_t i = 0; i < id.bytes.size(); ++i) {
        if (dashBefore(i) && text[at++] != '-') return std::nullopt;
        const int high = hexDigit(text[at++]), low = hexDigit(text[at++]);
        if (high < 0 || low < 0) return std::nullopt;
        id.bytes[i] = static_cast<std::uint8_t>(high << 4 | low);
    }
    return id;
}

std::string UUID::string() const {
    static constexpr char digits[] = "0123456789ABCDEF";
    std::string text;
    text.reserve(36);
    for (std::size_t i = 0; i < bytes.size(); ++i) {
        if (dashBefore(i)) text += '-';
        text += digits[bytes[i] >> 4];
        text += digits[bytes[i] & 15];
    }
    return text;
}

bool areDistinct(std::vector<UUID> ids) {
    // Sorting brings equal ids side by side. The list was passed by value, so the caller's order
    // is not disturbed.
    std::sort(ids.begin(), ids.end());
    return std::adjacent_find(ids.begin(), ids.end()) == ids.end();
}

}  // namespace zerafin
