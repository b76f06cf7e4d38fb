#include "platform/base/IDTable.h"

#include <algorithm>
#include <bit>

namespace zerafin {

namespace {

// Files choose their ids. Without knowing the seed nobody can choose them to collide.
std::size_t hash(const UUID& id) {
    static const UUID seed = UUID::random();
    std::uint64_t halves[2], seeds[2];
    __builtin_memcpy(halves, id.bytes.data(), 16);
    __builtin_memcpy(seeds, seed.bytes.data(), 16);
    const auto product =
        static_cast<unsigned __int128>(halves[0] ^ seeds[0]) * (halves[1] ^ seeds[1]);
    return static_cast<std::uint64_t>(product) ^ static_cast<std::uint64_t>(product >> 64);
}

}  // namespace

std::size_t IDTable::slotFor(const UUID& id) const {
    const std::size_t mask = slots.size() - 1;
    std::size_t i = hash(id) & mask;
    while (slots[i].isUsed && slots[i].id != id) i = (i + 1) & mask;
    return i;
}

void IDTable::reserve(std::size_t newCount) {
    if (2 * newCount <= slots.size()) return;
    std::vector<Slot> old(std::bit_ceil(std::max<std::size_t>(2 * newCount, 16)));
    old.swap(slots);
    for (const Slot& slot : old)
        if (slot.isUsed) slots[slotFor(slot.id)] = slot;
}

bool IDTable::insert(const UUID& id, std::uint32_t number) {
    reserve(count + 1);
    Slot& slot = slots[slotFor(id)];
    if (slot.isUsed) return false;
    slot = {id, number, true};
    ++count;
    return true;
}

std::optional<std::size_t> IDTable::find(const UUID& id) const {
    if (slots.empty()) return std::nullopt;
    const Slot& slot = slots[slotFor(id)];
    return slot.isUsed ? std::optional<std::size_t>(slot.number) : std::nullopt;
}

}  // namespace zerafin
