/*
 * Reads JPEG files in two passes: readJPEGHeader() walks through the markers by itself for size,
 * orientation and a proper end, and decodeJPEG() lets libjpeg decode the pixels. Decoder holds
 * libjpeg's state and turns its errors into a result of false. Its methods run in the order
 * start(), startPixels(), then readRow() for each row; the output colour space must be set between
 * the first two. After a failure the decoder is only destroyed.
 */
#include <csetjmp>
#include <cstddef>
#include <cstdio>
#include <cstring>

#include <jpeglib.h>

#include "platform/draw/ImageCodecs.h"

namespace zerafin {
namespace {

// A picture needs ten or so; a file of empty ones would keep the decoder busy for hours.
constexpr int maximumScans = 200;

// Errors come back by longjmp: nothing with a destructor may be created between setjmp and the
// calls that may fail.
struct Decoder {
    jpeg_decompress_struct jpeg{};
    jpeg_error_mgr errors{};
    jpeg_progress_mgr progress{};
    std::jmp_buf failed;
    // Allocated by libjpeg with malloc, so the destructor releases it with free; null when there
    // is no complete profile.
    JOCTET* profileBytes = nullptr;
    unsigned profileSize = 0;

    Decoder() {
        jpeg.err = jpeg_std_error(&errors);
        jpeg.client_data = this;
        // libjpeg's own handler ends the process. A replacement must not return either, hence the
        // jump.
        errors.error_exit = [](j_common_ptr state) { self(state).fail(); };
        errors.emit_message = [](j_common_ptr, int) {};  // everybody shows what is left
        progress.progress_monitor = [](j_common_ptr state) {
            if (self(state).jpeg.input_scan_number > maximumScans) self(state).fail();
        };
    }
    ~Decoder() {
        std::free(profileBytes);
        jpeg_destroy_decompress(&jpeg);
    }
    Decoder(const Decoder&) = delete;

    static Decoder& self(j_common_ptr state) { return *static_cast<Decoder*>(state->client_data); }
    [[noreturn]] void fail() { std::longjmp(failed, 1); }

    bool start(const Data& file) {
        // A jump target is valid only while the function that set it is running, so each method
        // sets its own.
        if (setjmp(failed)) return false;
        jpeg_create_decompress(&jpeg);
        // Creating the decoder clears the struct except for err and client_data, so this can't
        // move to the constructor as those could.
        jpeg.progress = &progress;
        jpeg_mem_src(&jpeg, file.data(), file.size());
        // Profiles lie in APP2 segments, which libjpeg drops unless told before reading the header
        // to keep them.
        jpeg_save_markers(&jpeg, JPEG_APP0 + 2, 0xffff);
        jpeg_read_header(&jpeg, TRUE);
        jpeg_read_icc_profile(&jpeg, &profileBytes, &profileSize);
        return true;
    }
    bool startPixels() {
        if (setjmp(failed)) return false;
        return jpeg_start_decompress(&jpeg);
    }
    bool readRow(JSAMPLE* row) {
        if (setjmp(failed)) return false;
        return jpeg_read_scanlines(&jpeg, &row, 1) == 1;
    }
};

}  // namespace

std::optional<ImageHeader> codecs::readJPEGHeader(std::span<const std::uint8_t> file) {
    if (file.size() < 4 || file[0] != 0xff || file[1] != 0xd8) return std::nullopt;
    ImageHeader header{ImageFormat::jpeg};
    bool hasPixels = false;
    std::size_t at = 2;
    while (at + 2 <= file.size()) {
        // Within coded pixels, 0xff is followed by 0; anywhere, it may be repeated.
        if (file[at] != 0xff || file[at + 1] == 0 || file[at + 1] == 0xff) {
            // Going on by one byte also passes over stray bytes between segments. In ff ff d9 the
            // first ff is skipped, then ff d9 is read as a marker.
            at++;
            continue;
        }
        const int marker = file[at + 1];
        at += 2;
        // The end marker is the only way to a result, so a file that breaks off before it gives
        // nothing.
        if (marker == 0xd9)
            return hasPixels && header.width > 0 && header.height > 0 ? std::optional(header)
                                                                      : std::nullopt;
        // These markers stand alone, without a length behind them.
        if (marker == 0x01 || (marker >= 0xd0 && marker <= 0xd7)) continue;

        if (at + 2 > file.size()) break;
        // The length counts its own two bytes, so less than 2 is impossible and the content is 2
        // shorter.
        const std::size_t length = file[at] << 8 | file[at + 1];
        if (length < 2 || length > file.size() - at) break;
        const auto content = file.subspan(at + 2, length - 2);
        // Markers c4, c8 and cc lie in the range of frames but aren't frames: c4 and cc define
        // tables for coding, and c8 is reserved.
        const bool isFrame =
            marker >= 0xc0 && marker <= 0xcf && marker != 0xc4 && marker != 0xc8 && marker != 0xcc;
        if (isFrame && content.size() >= 5) {
            // Byte 0 is the precision, and height comes before width: 08 00 10 00 20 is 16 high
            // and 32 wide.
            header.height = content[1] << 8 | content[2];
            header.width = content[3] << 8 | content[4];
        } else if (marker == 0xe1 && content.size() > 6 &&
                   !std::memcmp(content.data(), "Exif\0", 6)) {
            // The literal's own terminator is the second of the two zeros behind the name, which
            // makes six bytes to skip.
            header.orientation = exifOrientation(content.subspan(6));
        } else if (marker == 0xda) {
            hasPixels = true;
        }
        at += length;
    }
    return std::nullopt;
}

std::optional<Image> codecs::decodeJPEG(const Data& encoded, const ImageHeader& header,
                                        std::optional<JPEGFile>& file) {
    Decoder decoder;
    if (!decoder.start(encoded)) return std::nullopt;
    auto& jpeg = decoder.jpeg;
    // The row buffer and the loop below go by the header's size while libjpeg writes rows of its
    // own width, so the two must agree.
    if (static_cast<int>(jpeg.image_width) != header.width ||
        static_cast<int>(jpeg.image_height) != header.height)
        return std::nullopt;

    const ColorModel model = jpeg.num_components == 1   ? ColorModel::gray
                             : jpeg.num_components == 4 ? ColorModel::cmyk
                                                        : ColorModel::rgb;
    ColorSpace space = spaceOfPixels(model, {decoder.profileBytes, decoder.profileSize});
    // Follows the space and not the file: gray pixels that were given sRGB are expanded to three
    // components by libjpeg.
    jpeg.out_color_space = space.model() == ColorModel::gray   ? JCS_GRAYSCALE
                           : space.model() == ColorModel::cmyk ? JCS_CMYK
                                                               : JCS_RGB;
    if (!decoder.startPixels()) return std::nullopt;

    const std::size_t components = space.componentCount();
    // With an Adobe marker, inks are taken as stored the other way round: 255 is no ink and
    // becomes 0.
    const bool inverted = model == ColorModel::cmyk && jpeg.saw_Adobe_marker;
    std::vector<std::uint8_t> row(header.width * components);
    std::vector<std::uint8_t> pixels;
    pixels.reserve(static_cast<std::size_t>(header.width) * header.height * (components + 1));
    for (int y = 0; y < header.height; y++) {
        if (!decoder.readRow(row.data())) return std::nullopt;
        for (std::size_t at = 0; at < row.size(); at += components) {
            for (std::size_t c = 0; c < components; c++)
                pixels.push_back(inverted ? 255 - row[at + c] : row[at + c]);
            pixels.push_back(255);
        }
    }
    // The bytes are passed on only if their components are those of the space; gray expanded to
    // sRGB has 3 against 1. The empty transform is filled in by Image::decode().
    if (!jpeg.arith_code && space.componentCount() == jpeg.num_components)
        file = {encoded,
                header.width,
                header.height,
                {},
                jpeg.jpeg_color_space == JCS_YCbCr || jpeg.jpeg_color_space == JCS_YCCK,
                inverted};
    return Image(header.width, header.height, std::move(space), std::move(pixels));
}

}  // namespace zerafin
