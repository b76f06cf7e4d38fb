/*
 * Keeps a picture as one immutable Storage shared by its copies, and makes new pictures by
 * decoding, turning and halving. Decoding first reads the header for format and orientation, then
 * runs the codec of that format on the stored pixels, then lets upright() rearrange them. For a
 * JPEG whose bytes can be taken over, the same turn is also recorded as a transform beside those
 * bytes. The helpers at the end serve the codecs: one finds the orientation in Exif data, the
 * other chooses a colour space.
 */
#include "platform/draw/Image.h"

#include <cstring>

#include "platform/draw/ImageCodecs.h"
#include "platform/draw/PixelSheet.h"
#include "platform/draw/ReducedImage.h"

namespace zerafin {

struct Image::Storage {
    int width, height;
    ColorSpace space;
    SharedList<std::uint8_t> pixels;
    std::optional<JPEGFile> jpeg = {};
    // Computed from the two members declared above, which are initialized first. Only halved()
    // passes a value of its own.
    Size extent = {double(width), double(height)};
    // The storage is const but what this points to is not, so reduced() can hand out a changeable
    // cache from a const picture.
    std::shared_ptr<ReducedImages> reduced = std::make_shared<ReducedImages>();
};

Image::Image(int width, int height, ColorSpace space, SharedList<std::uint8_t> pixels)
    : Image(Storage{width, height, std::move(space), std::move(pixels)}) {}
Image::Image(Storage parts) : storage(std::make_shared<const Storage>(std::move(parts))) {}

int Image::width() const {
    return storage->width;
}
int Image::height() const {
    return storage->height;
}
Size Image::extent() const {
    return storage->extent;
}
const ColorSpace& Image::colorSpace() const {
    return storage->space;
}
std::span<const std::uint8_t> Image::pixels() const {
    return storage->pixels;
}

const std::optional<JPEGFile>& Image::jpeg() const {
    return storage->jpeg;
}

ReducedImages& Image::reduced() const {
    return *storage->reduced;
}

// Extent and JPEG file don't count: pictures 3 and 4 columns wide may halve to equal ones, though
// their extents are 1.5 and 2.
bool Image::operator==(const Image& other) const {
    return width() == other.width() && height() == other.height() &&
           colorSpace() == other.colorSpace() && storage->pixels == other.storage->pixels;
}

Image Image::halved() const {
    ReducedImage half(*this, {2, 2, colorSpace()});
    half.prepare(*this, 0, half.height());
    const std::size_t rowBytes = half.width() * (colorSpace().componentCount() + std::size_t{1});
    std::vector<std::uint8_t> pixels;
    pixels.reserve(rowBytes * half.height());
    for (int y = 0; y < half.height(); y++)
        pixels.insert(pixels.end(), half.row(y), half.row(y) + rowBytes);
    invertInks(colorSpace().model(), std::span(pixels));  // as sheets keep them
    // The extent is halved without rounding: 5 columns become 3 with an extent of 2.5, and then 2
    // with 1.25. The JPEG file is left out, as its bytes hold the picture at full size.
    return Image(Storage{half.width(),
                         half.height(),
                         colorSpace(),
                         std::move(pixels),
                         {},
                         {extent().width / 2, extent().height / 2}});
}

std::optional<ImageHeader> Image::header(const Data& encoded) {
    if (const auto header = codecs::readPNGHeader(encoded.span())) return header;
    return codecs::readJPEGHeader(encoded.span());
}

namespace {

// How to come from the stored picture to the upright one.
struct Turn {
    // Right and bottom are those of the stored picture. Orientation 6 swaps sides and starts from
    // the bottom: each upright row is a stored column read upwards.
    bool swapsSides, fromRight, fromBottom;

    explicit Turn(int orientation)
        : swapsSides(orientation >= 5),
          fromRight(orientation == 2 || orientation == 3 || orientation == 7 || orientation == 8),
          fromBottom(orientation == 3 || orientation == 4 || orientation == 6 || orientation == 7) {
    }

    // A factor of -1 needs an offset of 1 to stay in the unit square. As y grows upwards here,
    // swapping sides maps (x, y) to (1 - y, 1 - x). With orientation 6 the stored top left (0, 1)
    // is first mirrored to (0, 0), then goes to (1, 1), the top right.
    AffineTransform ofUnitSquare() const {
        const double x = fromRight ? -1 : 1, y = fromBottom ? -1 : 1;
        const AffineTransform mirrored{x, 0, 0, y, fromRight ? 1.0 : 0, fromBottom ? 1.0 : 0};
        return swapsSides ? mirrored.concatenating({0, -1, -1, 0, 1, 1}) : mirrored;
    }
};

Image upright(const Image& stored, const Turn& turn) {
    if (!turn.swapsSides && !turn.fromRight && !turn.fromBottom) return stored;
    const int width = stored.width(), height = stored.height();
    const int newWidth = turn.swapsSides ? height : width,
              newHeight = turn.swapsSides ? width : height;
    const std::size_t size = stored.colorSpace().componentCount() + 1;

    std::vector<std::uint8_t> pixels(stored.byteCount());
    std::uint8_t* to = pixels.data();
    for (int y = 0; y < newHeight; y++) {
        for (int x = 0; x < newWidth; x++, to += size) {
            const int column = turn.swapsSides ? y : x, row = turn.swapsSides ? x : y;
            // Orientation 6 on 3 × 2 pixels: the first upright pixel has row 0, taken from the
            // bottom as 2 - 1 - 0 = 1, so its index is 1 × 3 + 0 = 3.
            const std::size_t index =
                static_cast<std::size_t>(turn.fromBottom ? height - 1 - row : row) * width +
                (turn.fromRight ? width - 1 - column : column);
            std::memcpy(to, stored.pixels().data() + index * size, size);
        }
    }
    return {newWidth, newHeight, stored.colorSpace(), std::move(pixels)};
}

}  // namespace

std::optional<Image> Image::decode(const Data& encoded) {
    const auto header = Image::header(encoded);
    if (!header) return std::nullopt;
    const Turn turn(header->orientation);
    std::optional<JPEGFile> jpeg;
    const auto stored = header->format == ImageFormat::png
                            ? codecs::decodePNG(encoded, *header)
                            : codecs::decodeJPEG(encoded, *header, jpeg);
    if (!stored) return std::nullopt;
    const Image image = upright(*stored, turn);
    if (!jpeg) return image;
    // The file's bytes stay as stored while the pixels are already turned, so whoever places the
    // bytes needs this transform.
    jpeg->toUpright = turn.ofUnitSquare();
    return Image(Storage{image.width(), image.height(), image.colorSpace(), image.storage->pixels,
                         std::move(jpeg)});
}

int codecs::exifOrientation(std::span<const std::uint8_t> tiff) {
    const bool little = tiff.size() >= 8 && tiff[0] == 'I' && tiff[1] == 'I';
    if (!little && !(tiff.size() >= 8 && tiff[0] == 'M' && tiff[1] == 'M')) return 1;
    // Checks no bounds: at + bytes must lie within the block, which the tests before each call
    // ensure. The bytes 01 02 give 0x0201 in little order and 0x0102 in big.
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
        // A directory is a count of two bytes followed by entries of 12: tag, type, number of
        // values, and the value at offset 8.
        const std::size_t entry = directory + 2 + 12 * i;
        if (entry + 12 > tiff.size()) break;
        constexpr std::size_t orientationTag = 0x0112, shortType = 3;
        if (number(entry, 2) != orientationTag || number(entry + 2, 2) != shortType) continue;
        // A short fills the first two bytes of the four-byte value field in either byte order.
        const std::size_t value = number(entry + 8, 2);
        return value >= 1 && value <= 8 ? static_cast<int>(value) : 1;
    }
    return 1;
}

ColorSpace codecs::spaceOfPixels(ColorModel model, std::span<const std::uint8_t> profile) {
    if (!profile.empty())
        if (const auto space = ColorSpace::icc(Data(profile)); space && space->model() == model)
            return *space;
    // Gray pixels without a usable profile get sRGB too, so the space may have more components
    // than the file; codecs must compare the two.
    return model == ColorModel::cmyk ? ColorSpace::genericCMYK() : ColorSpace::sRGB();
}

}  // namespace zerafin
