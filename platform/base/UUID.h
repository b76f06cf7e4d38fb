/*
 * A 16-byte id as a plain value that can be compared, ordered and used as a key in hashed
 * containers. Without an initializer all its bytes are 0.
 */
#pragma once

#include <array>
#include <bit>
#include <compare>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace zerafin {

struct UUID {
    std::array<std::uint8_t, 16> bytes{};

    static UUID random();
    // Exactly 8-4-4-4-12 hexadecimal digits, in either case.
    static std::optional<UUID> parse(std::string_view);

    std::string string() const;  // upper case

    bool operator==(const UUID& other) const {
        return __builtin_memcmp(bytes.data(), other.bytes.data(), 16) == 0;
    }
    // By the order of the bytes.
    std::strong_ordering operator<=>(const UUID& other) const {
        const std::uint64_t a = half(0), b = other.half(0);
        return a != b ? a <=> b : half(8) <=> other.half(8);
    }

  private:
    // Eight bytes as a number whose first byte weighs most. Little-endian machines load them the
    // other way round, hence the swap; without it the order would not be that of the bytes.
    std::uint64_t half(std::size_t start) const {
        std::uint64_t bits;
        __builtin_memcpy(&bits, bytes.data() + start, 8);
        return std::endian::native == std::endian::little ? __builtin_bswap64(bits) : bits;
    }
};

bool areDistinct(std::vector<UUID>);

}  // namespace zerafin

template <>
struct std::hash<zerafin::UUID> {
    std::size_t operator()(const zerafin::UUID& id) const noexcept {
        std::uint64_t high, low;
        __builtin_memcpy(&high, id.bytes.data(), 8);
        __builtin_memcpy(&low, id.bytes.data() + 8, 8);
        // Multiplying one half first keeps equal halves from cancelling out to 0.
        return high ^ (low * 0x9E3779B97F4A7C15u);
    }
};
