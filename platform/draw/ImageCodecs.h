#pragma once

#include <optional>
#include <span>

#include "platform/draw/Image.h"

// The two picture formats, each in a file of its own.
namespace zerafin::codecs {

// These walk through the parts of a file to its end, without decoding pixels.
std::optional<ImageHeader> readPNGHeader(std::span<const std::uint8_t>);
std::optional<ImageHeader> readJPEGHeader(std::span<const std::uint8_t>);

// As stored, not upright.
std::optional<Image> decodePNG(const Data&, const ImageHeader&);
// Tells about the file all but how to turn it, unless it can't be taken over.
std::optional<Image> decodeJPEG(const Data&, const ImageHeader&, std::optional<JPEGFile>&);

// The orientation in a block of Exif data, 1 when it has none.
int exifOrientation(std::span<const std::uint8_t> tiff);

// The profile's space if it suits pixels of the model, otherwise the space of unlabelled ones.
ColorSpace spaceOfPixels(ColorModel, std::span<const std::uint8_t> profile);

}  // namespace zerafin::codecs
