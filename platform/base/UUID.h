#pragma once

#include <array>
#include <compare>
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

    auto operator<=>(const UUID&) const = default;
};

bool areDistinct(std::vector<UUID>);

}  // namespace zerafin

template <>
struct std::hash<zerafin::UUID> {
    std::size_t operator()(const zerafin::UUID& id) const noexcept {
        std::uint64_t high, low;
        __builtin_memcpy(&high, id.bytes.data(), 8);
        __builtin_memcpy(&low, id.bytes.data() + 8, 8);
        return high ^ (low * 0x9E3779B97F4A7C15u);
    }
};
