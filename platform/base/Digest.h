#pragma once

#include <cstdint>
#include <span>
#include <string>

namespace zerafin {

// 64 lower-case hexadecimal digits.
std::string sha256(std::span<const std::uint8_t>);

}  // namespace zerafin
