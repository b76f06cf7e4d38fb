/*
 * Feeds arbitrary bytes to the header reader, and to the decoder when neither side exceeds 4096,
 * which bounds memory.
 */
#include "platform/draw/Image.h"

// Pictures come from anywhere.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size) {
    const zerafin::Data file(std::span(bytes, size));
    const auto header = zerafin::Image::header(file);
    if (header && header->width <= 4096 && header->height <= 4096) zerafin::Image::decode(file);
    return 0;
}
