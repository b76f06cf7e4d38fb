#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <unordered_map>

namespace zerafin {

// What the character codes of a font say.
struct PDFTextCMap {
    std::unordered_map<int, std::string> values;

    static constexpr std::size_t maximumBytes = 512 << 10;

    // Every code must have the given number of bytes. Throws PDFAppearanceFailure.
    static PDFTextCMap parse(std::span<const std::uint8_t> text, int codeBytes);
};

}  // namespace zerafin
