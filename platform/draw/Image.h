#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>

#include "platform/base/Data.h"
#include "platform/base/Geometry.h"
#include "platform/base/SharedList.h"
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

// Colours are mostly kept multiplied with their opacity. Of numbers in bytes, and of those up to 1.
inline std::uint8_t premultiplied(int component, int alpha) {
    return static_cast<std::uint8_t>((component * alpha + 127) / 255);
}
inline std::uint8_t unpremultiplied(int component, int alpha) {
    return alpha == 0
               ? 0
               : static_cast<std::uint8_t>(std::min(255, (component * 255 + alpha / 2) / alpha));
}
inline float premultiplied(float component, float alpha) {
    return component * alpha;
}
inline float unpremultiplied(float component, float alpha) {
    return alpha > 0 ? component / alpha : 0;
}

class ReducedImages;

// The file that a picture was decoded from, for formats that take over its bytes.
struct JPEGFile {
    Data bytes;
    int width, height;          // as stored
    AffineTransform toUpright;  // both ways of placing it fill the unit square, y up
    bool hasLumaAndChroma;      // in place of red, green and blue, or of the inks
    bool hasInvertedInks;
};

// Immutable pixels, shared by all copies: colour components and alpha, premultiplied, the top row
// first.
class Image {
  public:
    // 8 bits a component; `pixels` holds width × height × (components + 1) bytes.
    Image(int width, int height, ColorSpace, SharedList<std::uint8_t> pixels);

    int width() const;
    int height() const;
    // How many of its pixels the picture fills: less than there are when some were left over in
    // halving it.
    Size extent() const;
    const ColorSpace& colorSpace() const;
    std::span<const std::uint8_t> pixels() const;
    std::size_t byteCount() const { return pixels().size(); }
    bool operator==(const Image&) const;

    // Absent for pictures from elsewhere, and for files that don't hold the same components.
    const std::optional<JPEGFile>& jpeg() const;

    // Exactly one PNG or JPEG picture, complete to its end. Nothing otherwise.
    static std::optional<ImageHeader> header(const Data& encoded);
    // Upright and in its embedded profile's space. Test the header first: memory goes with the size
    // it tells. Damaged or truncated pictures give nothing.
    static std::optional<Image> decode(const Data& encoded);

    // Whoever draws the picture keeps here what it has prepared for that.
    ReducedImages& reduced() const;

    // With half as many columns and rows, rounded up.
    Image halved() const;

    // With the colour space recorded and no other metadata. Throws std::runtime_error.
    Data png() const;

  private:
    struct Storage;
    explicit Image(Storage);
    std::shared_ptr<const Storage> storage;
};

}  // namespace zerafin
