#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>

#include "platform/base/Data.h"
#include "platform/color/Color.h"

namespace zerafin {

enum class ImageFormat { png, jpeg };

// What the header of an encoded picture promises, read without decoding it.
struct ImageHeader {
    ImageFormat format;
    int width = 0, height = 0;  // as stored
    int orientation = 1;        // 1…8 as cameras write it; 5…8 exchange width and height

    int uprightWidth() const { return orientation >= 5 ? height : width; }
    int uprightHeight() const { return orientation >= 5 ? width : height; }
};

// Immutable pixels, shared by all copies: colour components and alpha, premultiplied, the top row
// first.
class Image {
  public:
    // 8 bits a component; `pixels` holds width × height × (components + 1) bytes.
    Image(int width, int height, ColorSpace, std::vector<std::uint8_t> pixels);

    int width() const;
    int height() const;
    const ColorSpace& colorSpace() const;
    std::span<const std::uint8_t> pixels() const;
    std::size_t byteCount() const { return pixels().size(); }

    // Exactly one PNG or JPEG picture, complete to its end. Nothing otherwise.
    static std::optional<ImageHeader> header(const Data& encoded);
    // Upright and in its embedded profile's space. Test the header first: memory goes with the size
    // it tells. Damaged or truncated pictures give nothing.
    static std::optional<Image> decode(const Data& encoded);

    // With the colour space recorded and no other metadata. Throws std::runtime_error.
    Data png() const;

  private:
    struct Storage;
    std::shared_ptr<const Storage> storage;
};

}  // namespace zerafin
