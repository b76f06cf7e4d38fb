#pragma once

#include <cstddef>

namespace zerafin {

// Decodes exactly one zstd frame with nothing after it. Returns the number of bytes written; 0 for
// anything else, also for a frame that doesn't fit.
std::size_t zi_decode_zstd(const void* source, std::size_t length, void* destination,
                           std::size_t capacity);

}  // namespace zerafin
