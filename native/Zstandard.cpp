/*
 * Checks the arguments and the extent of the frame before decompressing, and turns every failure
 * into 0.
 */
#include "native/Zstandard.h"

#include <zstd.h>

namespace zerafin {

std::size_t zi_decode_zstd(const void* source, std::size_t length, void* destination,
                           std::size_t capacity) {
    if (!source || length == 0 || !destination || capacity == 0) return 0;
    // For damaged input zstd returns an error code, a huge number that can't equal the length, so
    // one comparison refuses both that and trailing bytes.
    if (ZSTD_findFrameCompressedSize(source, length) != length) return 0;
    const std::size_t size = ZSTD_decompress(destination, capacity, source, length);
    return ZSTD_isError(size) ? 0 : size;
}

}  // namespace zerafin
