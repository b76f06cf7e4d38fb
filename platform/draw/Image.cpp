#include "platform/draw/Image.h"

#include <cstring>

#include "platform/draw/ImageCodecs.h"

namespace zerafin {

struct Image::Storage {
    int width, height;
    ColorSpace space;
    SharedList<std::uint8_t> pixels;
};

Image::Image(int width, int height, ColorSpace space, SharedList<std::uint8_t> pixels)
    : storage(std::make_shared<const Storage>(width, height, std::move(space), std::move(pixels))) {
}

int Image::width() const {
    return storage->width;
}
int Image::height() const {
    return storage->height;
}
const ColorSpace& Image::colorSpace() const {
    return storage->space;
}
std::span<const std::uint8_t> Image::pixels() const {
    return storage->pixels;
}

std::optional<ImageHeader> Image::header(const Data& encoded) {
    if (const auto header = codecs::readPNGHeader(encoded.span())) return header;
    return codecs::readJPEGHeader(encoded.span());
}

namespace {

// Orientations 2 to 8 say how to come from the stored picture to the upright one.
Image upright(const Image& stored, int orientation) {
    if (orientation == 1) return stored;
    const int width = stored.width(), height = stored.height();
    const bool turned = orientation >= 5;
    const int newWidth = turned ? height : width, newHeight = turned ? width : height;
    const std::size_t size = stored.colorSpace().componentCount() + 1;
    const bool fromRight =
        orientation == 2 || orientation == 3 || orientation == 7 || orientation == 8;
    const bool fromBottom =
        orientation == 3 || orientation == 4 || orientation == 6 || orientation == 7;

    std::vector<std::uint8_t> pixels(stored.byteCount());
    std::uint8_t* to = pixels.data();
    for (int y = 0; y < newHeight; y++) {
        for (int x = 0; x < newWidth; x++, to += size) {
            const int column = turned ? y : x, row = turned ? x : y;
            const std::size_t index =
                static_cast<std::size_t>(fromBottom ? height - 1 - row : row) * width +
                (fromRight ? width - 1 - column : column);
            std::memcpy(to, stored.pixels().data() + index * size, size);
        }
    }
    return {newWidth, newHeight, stored.colorSpace(), std::move(pixels)};
}

}  // namespace

std::optional<Image> Image::decode(const Data& encoded) {
    const auto header = Image::header(encoded);
    if (!header) return std::nullopt;
    const auto stored = header->format == ImageFormat::png ? codecs::decodePNG(encoded, *header)
                                                           : codecs::decodeJPEG(encoded, *header);
    if (!stored) return std::nullopt;
    return upright(*stored, header->orientation);
}

int codecs::exifOrientation(std::span<const std::uint8_t> tiff) {
    const bool little = tiff.size() >= 8 && tiff[0] == 'I' && tiff[1] == 'I';
    if (!little && !(tiff.size() >= 8 && tiff[0] == 'M' && tiff[1] == 'M')) return 1;
    const auto number = [&](std::size_t at, int bytes) {
        std::size_t value = 0;
        for (int i = 0; i < bytes; i++)
            value |= std::size_t{tiff[at + i]} << 8 * (little ? i : bytes - 1 - i);
        return value;
    };
    const std::size_t directory = number(4, 4);
    if (directory + 2 > tiff.size()) return 1;
    const std::size_t count = number(directory, 2);
    for (std::size_t i = 0; i < count; i++) {
        const std::size_t entry = directory + 2 + 12 * i;
        if (entry + 12 > tiff.size()) break;
        constexpr std::size_t orientationTag = 0x0112, shortType = 3;
        if (number(entry, 2) != orientationTag || number(entry + 2, 2) != shortType) continue;
        const std::size_t value = number(entry + 8, 2);
        return value >= 1 && value <= 8 ? static_cast<int>(value) : 1;
    }
    return 1;
}

ColorSpace codecs::spaceOfPixels(ColorModel model, std::span<const std::uint8_t> profile) {
    if (!profile.empty())
        if (const auto space = ColorSpace::icc(Data(profile)); space && space->model() == model)
            return *space;
    return model == ColorModel::cmyk ? ColorSpace::genericCMYK() : ColorSpace::sRGB();
}

}  // namespace zerafin
