/*
 * Open addressing: from the place its hash gives, an id moves on to the next, round the end, until
 * it meets itself or a free place, a walk that insertion and lookup share and that ends because
 * reserve keeps half the places free.
 */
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

std::size_t IDTable::placeFor(const UUID& id) const {
    const std::size_t mask = places.size() - 1;
    std::size_t i = hash(id) & mask;
    while (places[i].isUsed && places[i].id != id) i = (i + 1) & mask;
    return i;
}

void IDTable::reserve(std::size_t newCount) {
    // Room for 8 ids is 16 places; the ninth asks for 18 and gets 32.
    if (2 * newCount <= places.size()) return;
    std::vector<Place> old(std::bit_ceil(std::max<std::size_t>(2 * newCount, 16)));
    old.swap(places);
    for (const Place& place : old)
        if (place.isUsed) places[placeFor(place.id)] = place;
}

bool IDTable::insert(const UUID& id, std::uint32_t number) {
    // Comes before the reference is taken, since growing replaces the vector.
    reserve(count + 1);
    Place& place = places[placeFor(id)];
    if (place.isUsed) return false;
    place = {id, number, true};
    ++count;
    return true;
}

std::optional<std::size_t> IDTable::find(const UUID& id) const {
    // With no places the mask would wrap round and the walk would read outside the vector.
    if (places.empty()) return std::nullopt;
    const Place& place = places[placeFor(id)];
    return place.isUsed ? std::optional<std::size_t>(place.number) : std::nullopt;
}

}  // namespace zerafin
