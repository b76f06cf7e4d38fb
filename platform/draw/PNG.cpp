/*
 * Reads and writes PNG files with libpng, between files with straight alpha and pictures in memory
 * with premultiplied alpha. readPNGHeader() walks the chunks without libpng; its result gives
 * decode() the size of the buffers, so both must be given the same file. A Reader goes through
 * readInfo(), then convertToRGB() where needed, then readPixels(); a Writer through writeHeader(),
 * writeRow() for each row from the top, and finish(). The methods that may fail call setjmp anew,
 * since a jump may only lead into a function that is still running, and after a false result the
 * object is fit only to be destroyed.
 */
#include <png.h>
#include <zlib.h>

#include <algorithm>
#include <cmath>
#include <csetjmp>
#include <cstring>
#include <stdexcept>

#include "platform/color/Colorimetry.h"
#include "platform/color/ScreenProfile.h"
#include "platform/draw/ImageCodecs.h"

namespace zerafin {
namespace {

constexpr std::uint8_t signature[] = {0x89, 'P', 'N', 'G', '\r', '\n', 0x1a, '\n'};
// 1,048,576 pixels, beyond which libpng refuses the picture.
constexpr png_uint_32 longestSide = 1 << 20;

std::uint32_t bigEndian(const std::uint8_t* bytes) {
    // The first byte is widened before the shift, as 0x89 << 24 wouldn't fit an int. The bytes 0,
    // 0, 1, 44 give 300.
    return std::uint32_t{bytes[0]} << 24 | bytes[1] << 16 | bytes[2] << 8 | bytes[3];
}

// Errors come back by longjmp: nothing with a destructor may be created between setjmp and the
// calls that may fail.
void fail(png_structp png, png_const_charp) {
    // libpng requires that its error function doesn't return.
    png_longjmp(png, 1);
}
void ignore(png_structp, png_const_charp) {}

struct Reader {
    // Members are initialized in the order of their declaration, so png has to stand before info.
    // Either may be null, which readInfo() tests and the destructor bears.
    png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, fail, ignore);
    png_infop info = png ? png_create_info_struct(png) : nullptr;
    std::span<const std::uint8_t> rest;
    std::vector<std::uint8_t> encodedValues;

    explicit Reader(std::span<const std::uint8_t> bytes) : rest(bytes) {}
    ~Reader() { png_destroy_read_struct(&png, &info, nullptr); }
    // libpng keeps a pointer to this object, and a copy would free the same structures twice.
    Reader(const Reader&) = delete;

    static void read(png_structp png, png_bytep to, std::size_t count) {
        auto& rest = static_cast<Reader*>(png_get_io_ptr(png))->rest;
        // Leaves by a jump to the setjmp of the method that is reading, so the copy below never
        // goes past the end of the file.
        if (count > rest.size()) png_error(png, "end of data");
        std::memcpy(to, rest.data(), count);
        rest = rest.subspan(count);
    }

    // Prepares for pixels of gray and alpha or of RGB and alpha, 8 bits each.
    bool readInfo(bool inSmallSteps) {
        // The test of info comes first, because without png there is no jump buffer to set.
        if (!info || setjmp(png_jmpbuf(png))) return false;
        png_set_read_fn(png, this, read);
        png_set_user_limits(png, longestSide, longestSide);
        // Faults that leave every pixel whole.
        png_set_crc_action(png, PNG_CRC_WARN_USE, PNG_CRC_WARN_DISCARD);
        // The wrong checksum of all pixels is one only when it is met after the last of them, and
        // not along with it: no step may hold more than the four bytes of the checksum.
        if (inSmallSteps) png_set_compression_buffer_size(png, 4);
        // Lets streams unpack that reach back farther than the window size they state. It has to
        // be set before png_read_info(), which may already unpack a profile.
        png_set_option(png, PNG_MAXIMUM_INFLATE_WINDOW, PNG_OPTION_ON);
        png_read_info(png, info);
        png_set_expand(png);
        // Can be asked only once the info is read. With another curve the samples are brought to
        // 16 bits for the table and made 8 bits by useCurveOfSRGB(), as the 8 announces; the 0
        // leaves the number of channels as it is. Otherwise libpng scales 16 bits down itself.
        if (hasOtherCurve()) {
            png_set_expand_16(png);
            png_set_read_user_transform_fn(png, useCurveOfSRGB);
            png_set_user_transform_info(png, this, 8, 0);
        } else {
            png_set_scale_16(png);
        }
        // Applies to pictures that have no alpha, which become opaque.
        png_set_add_alpha(png, 0xffff, PNG_FILLER_AFTER);
        png_set_interlace_handling(png);
        return true;
    }
    // Profiles and the mark of sRGB count more than the gamma, and primaries count only beside it.
    bool hasGamma() const {
        return !png_get_valid(png, info, PNG_INFO_iCCP | PNG_INFO_sRGB) &&
               png_get_valid(png, info, PNG_INFO_gAMA);
    }
    // Notes what sRGB has in place of each 16-bit value. Alone, a gamma near 2.2 stands for sRGB.
    bool hasOtherCurve() {
        constexpr double tolerance = 0.05;
        double gamma;
        if (!hasGamma() || !png_get_gAMA(png, info, &gamma)) return false;
        // The gamma of a file is the exponent of its encoding, about 0.4545 for a screen of 2.2:
        // anything from 0.433 to 0.477 passes as sRGB. With primaries given, the table is made
        // however near the gamma is.
        if (!png_get_valid(png, info, PNG_INFO_cHRM) && std::abs(gamma * 2.2 - 1) < tolerance)
            return false;
        // A member, not a local, so that a later jump can't skip its destructor. For a linear
        // file, of gamma 1, the value 32768 is half the light and becomes 188.
        encodedValues.resize(1 << 16);
        for (std::size_t i = 0; i < encodedValues.size(); i++)
            encodedValues[i] = static_cast<std::uint8_t>(
                std::lround(255 * encodedFromLinear(std::pow(i / 65535.0, 1 / gamma))));
        return true;
    }
    // From 16 bits, of which dark linear pictures need all, to 8.
    static void useCurveOfSRGB(png_structp png, png_row_infop row, png_bytep data) {
        // libpng calls this for each row after its other transformations, so alpha is already
        // there as the last channel.
        const auto& encoded = static_cast<Reader*>(png_get_user_transform_ptr(png))->encodedValues;
        const std::size_t channels = row->channels, count = row->width * channels;
        // Works in place: the byte written at i never lies beyond the pair read at 2i, so no value
        // is overwritten before its turn.
        for (std::size_t i = 0; i < count; i++) {
            const int value = data[2 * i] << 8 | data[2 * i + 1];
            const bool isAlpha = i % channels == channels - 1;
            // Alpha is a share, not light, and has no curve. It is only divided by 257, rounded:
            // 65535 gives 255 and 32768 gives 128.
            data[i] = isAlpha ? static_cast<std::uint8_t>((value + 128) / 257) : encoded[value];
        }
    }
    // Has effect only between readInfo() and readPixels(), which fixes the transformations.
    void convertToRGB() { png_set_gray_to_rgb(png); }
    bool readPixels(png_bytepp rows, std::size_t rowBytes) {
        // The rows belong to the caller and were made before this setjmp, so a jump leaves their
        // destructors alone.
        if (setjmp(png_jmpbuf(png))) return false;
        png_read_update_info(png, info);
        // The real length of a row is known only now. If it differs from what the caller has room
        // for, reading would write past the rows or leave gaps.
        if (png_get_rowbytes(png, info) != rowBytes) return false;
        png_read_image(png, rows);
        return true;
    }
    // An embedded profile comes first, then one made from the primaries, if there is a gamma
    // beside them. Empty data means that the file says nothing usable, and leaves the choice to
    // spaceOfPixels().
    Data profile() const {
        png_charp name;
        png_bytep bytes;
        png_uint_32 size;
        int compression;
        if (png_get_iCCP(png, info, &name, &compression, &bytes, &size))
            return Data(std::span(bytes, size));
        Chromaticity white, red, green, blue;
        if (!hasGamma() || !png_get_cHRM(png, info, &white.x, &white.y, &red.x, &red.y, &green.x,
                                         &green.y, &blue.x, &blue.y))
            return {};
        return screenProfile(white, {red, green, blue}).value_or(Data());
    }
};

struct Writer {
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, fail, ignore);
    png_infop info = png ? png_create_info_struct(png) : nullptr;
    std::vector<std::uint8_t> bytes;
    bool outOfMemory = false;

    Writer() = default;
    ~Writer() { png_destroy_write_struct(&png, &info); }
    Writer(const Writer&) = delete;

    static void write(png_structp png, png_bytep from, std::size_t count) {
        auto& writer = *static_cast<Writer*>(png_get_io_ptr(png));
        // No exception may pass through libpng, which is C. The failure is noted and reported
        // after the handler has ended, because a jump out of the handler would skip the release of
        // the exception.
        try {
            writer.bytes.insert(writer.bytes.end(), from, from + count);
        } catch (const std::bad_alloc&) {
            writer.outOfMemory = true;
        }
        if (writer.outOfMemory) png_error(png, "out of memory");
    }

    // No profile stands for sRGB, which has a mark of its own that takes less room than a profile.
    bool writeHeader(int width, int height, bool isGray, const Data* profile) {
        if (!info || setjmp(png_jmpbuf(png))) return false;
        png_set_write_fn(png, this, write, nullptr);
        png_set_IHDR(png, info, width, height, 8,
                     isGray ? PNG_COLOR_TYPE_GRAY_ALPHA : PNG_COLOR_TYPE_RGB_ALPHA,
                     PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
        if (profile)
            png_set_iCCP(png, info, "profile", PNG_COMPRESSION_TYPE_BASE, profile->data(),
                         profile->size());
        else
            png_set_sRGB(png, info, PNG_sRGB_INTENT_RELATIVE);
        png_write_info(png, info);
        return true;
    }
    bool writeRow(const std::uint8_t* row) {
        if (setjmp(png_jmpbuf(png))) return false;
        png_write_row(png, row);
        return true;
    }
    bool finish() {
        if (setjmp(png_jmpbuf(png))) return false;
        // Writes what is still held back and the closing chunk; bytes is a whole file only after
        // this.
        png_write_end(png, nullptr);
        return true;
    }
};

}  // namespace

std::optional<ImageHeader> codecs::readPNGHeader(std::span<const std::uint8_t> file) {
    if (file.size() < 8 || !std::equal(signature, signature + 8, file.begin())) return std::nullopt;
    std::optional<ImageHeader> header;
    bool hasPixels = false;
    // A chunk is a length, a type, the content and a checksum, 12 bytes besides the content. IHDR
    // at 8 with its 13 bytes thus puts the next chunk at 33.
    for (std::size_t at = 8; at + 12 <= file.size();) {
        const std::size_t length = bigEndian(&file[at]);
        // Subtracts on the side known to be large enough, by the condition of the loop, so a huge
        // length can't overflow.
        if (length > file.size() - at - 12) break;
        const std::uint8_t* content = &file[at + 8];
        const std::string_view type(reinterpret_cast<const char*>(content) - 4, 4);
        if (!header) {
            if (type != "IHDR" || length != 13) break;
            // The checksum covers type and content. It is tested for this chunk alone, as the size
            // of everything depends on it.
            if (crc32(0, content - 4, length + 4) != bigEndian(content + length)) break;
            const std::uint32_t width = bigEndian(content), height = bigEndian(content + 4);
            if (width == 0 || height == 0 || width > INT32_MAX || height > INT32_MAX) break;
            header = {ImageFormat::png, static_cast<int>(width), static_cast<int>(height)};
        } else if (type == "eXIf") {
            header->orientation = exifOrientation({content, length});
        } else if (type == "acTL") {
            // One frame is a still picture. The length is tested first, so that the number is
            // there to be read.
            if (length != 8 || bigEndian(content) != 1) break;  // animated
        } else if (type == "IDAT") {
            hasPixels = true;
        } else if (type == "IEND") {
            // Without this chunk the file is cut off, and the loop ends with no header.
            return hasPixels ? header : std::nullopt;
        }
        at += length + 12;
    }
    return std::nullopt;
}

namespace {

std::optional<Image> decode(const Data& encoded, const ImageHeader& header, bool inSmallSteps) {
    Reader reader(encoded.span());
    if (!reader.readInfo(inSmallSteps)) return std::nullopt;

    // Pictures with a palette have this bit as well, and count as RGB.
    const bool isGray = !(png_get_color_type(reader.png, reader.info) & PNG_COLOR_MASK_COLOR);
    ColorSpace space =
        codecs::spaceOfPixels(isGray ? ColorModel::gray : ColorModel::rgb, reader.profile().span());
    // Here the space decides: gray pixels are tripled if their space has three components. The
    // size of a pixel below follows the space, and readPixels() fails if the two still disagree.
    if (isGray && space.model() != ColorModel::gray) reader.convertToRGB();

    const std::size_t size = space.componentCount() + 1, rowBytes = header.width * size;
    std::vector<std::uint8_t> pixels(rowBytes * header.height);
    std::vector<png_bytep> rows(header.height);
    // libpng writes straight into the one block of pixels by these pointers.
    for (int y = 0; y < header.height; y++) rows[y] = pixels.data() + y * rowBytes;
    if (!reader.readPixels(rows.data(), rowBytes)) return std::nullopt;

    for (std::size_t at = 0; at < pixels.size(); at += size) {
        const int alpha = pixels[at + size - 1];
        // Multiplying by full alpha changes nothing.
        if (alpha == 255) continue;
        for (std::size_t c = 0; c + 1 < size; c++)
            pixels[at + c] = premultiplied(pixels[at + c], alpha);
    }
    return Image(header.width, header.height, std::move(space), std::move(pixels));
}

}  // namespace

// The second attempt starts over with a new Reader, as the first has used up its input and
// libpng's state.
std::optional<Image> codecs::decodePNG(const Data& encoded, const ImageHeader& header) {
    if (auto image = decode(encoded, header, false)) return image;
    return decode(encoded, header, true);  // which forgives a wrong checksum, but takes longer
}

Data Image::png() const {
    const bool isGray = colorSpace().model() == ColorModel::gray;
    // PNG knows only gray and RGB, so CMYK and Lab end here.
    if (!isGray && colorSpace().model() != ColorModel::rgb)
        throw std::runtime_error("The picture's colors can't be stored as PNG.");

    Writer writer;
    const Data* profile = colorSpace() == ColorSpace::sRGB() ? nullptr : &colorSpace().iccProfile();
    bool good = writer.writeHeader(width(), height(), isGray, profile);
    const std::size_t size = isGray ? 2 : 4, rowBytes = width() * size;
    std::vector<std::uint8_t> row(rowBytes);
    // Stops at the first failure, after which libpng must not be called again for this file. One
    // row serves as buffer throughout, so the picture itself stays premultiplied.
    for (int y = 0; good && y < height(); y++) {
        const std::uint8_t* from = pixels().data() + y * rowBytes;
        for (std::size_t at = 0; at < rowBytes; at += size) {
            const int alpha = from[at + size - 1];
            for (std::size_t c = 0; c + 1 < size; c++)
                row[at + c] = unpremultiplied(from[at + c], alpha);
            row[at + size - 1] = alpha;
        }
        good = writer.writeRow(row.data());
    }
    if (!good || !writer.finish()) throw std::runtime_error("The picture could not be encoded.");
    return Data(std::move(writer.bytes));
}

}  // namespace zerafin
