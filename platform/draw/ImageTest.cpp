/*
 * Checks that pictures survive being written as PNG and read again, that orientations are applied,
 * which damaged files are refused and which are still shown, and how PNG gamma and primaries
 * change colours. The files are built in memory, from small pictures written by png() or from the
 * jpeg() helper, and then cut, changed by a bit or given an extra piece. withChunk() gives its
 * chunk a valid sum, so that a test depends on the chunk's content.
 */
#include "platform/draw/Image.h"

#include <gmock/gmock.h>
#include <zlib.h>

#include "platform/draw/TestJPEG.h"

namespace zerafin {
namespace {

// Six pixels, each with a red of its own: 10, 20, 30 above 40, 50, 60.
Image sixPixels(const ColorSpace& space = ColorSpace::sRGB()) {
    std::vector<std::uint8_t> pixels;
    for (int i = 1; i <= 6; i++) pixels.insert(pixels.end(), {std::uint8_t(10 * i), 0, 0, 255});
    return {3, 2, space, pixels};
}

std::string bytes(const Data& data) {
    return std::string(data.view());
}

// PNG stores its numbers this way: 100,000 is 0x000186a0 and becomes the bytes 00 01 86 a0.
void appendBigEndian(std::string& text, std::uint32_t value) {
    for (int shift = 24; shift >= 0; shift -= 8) text.push_back(static_cast<char>(value >> shift));
}

// The file with another chunk right behind its header.
std::string withChunk(const std::string& png, const std::string& type, const std::string& content) {
    // The signature takes 8 bytes and the header chunk 25: 4 for the length, 4 for the type, 13 of
    // content and 4 for the sum.
    constexpr std::size_t headerEnd = 33;
    std::string chunk;
    appendBigEndian(chunk, static_cast<std::uint32_t>(content.size()));
    chunk += type + content;
    // The sum covers type and content but not the length, so the first four bytes are skipped.
    appendBigEndian(chunk,
                    crc32(0, reinterpret_cast<const Bytef*>(chunk.data()) + 4, chunk.size() - 4));
    return png.substr(0, headerEnd) + chunk + png.substr(headerEnd);
}

TEST(Image, comesBackFromPNG) {
    for (const ColorSpace& space : {ColorSpace::sRGB(), ColorSpace::displayP3()}) {
        // PNG keeps colours unmultiplied, so the second pixel is divided by its alpha and
        // multiplied again. These numbers come out even: 40 × 255 / 51 = 200, and 200 × 51 / 255 =
        // 40.
        const Image image(2, 1, space, {200, 100, 50, 255, 40, 20, 10, 51});
        const auto decoded = Image::decode(image.png());
        ASSERT_TRUE(decoded);
        EXPECT_EQ(decoded->colorSpace().iccProfile(), space.iccProfile());
        EXPECT_THAT(decoded->pixels(), testing::ElementsAreArray(image.pixels()));
    }
    // PNG has no way to store inks.
    EXPECT_THROW(Image(1, 1, ColorSpace::genericCMYK(), {0, 0, 0, 0, 255}).png(),
                 std::runtime_error);
}

TEST(Image, standsUpright) {
    // The reds of the upright picture, row by row.
    const struct {
        // Orientation 5 exchanges rows and columns, so the three columns of sixPixels() become
        // three rows: 10 40, 20 50 and 30 60.
        int orientation, width;
        std::vector<int> reds;
    } cases[] = {
        {1, 3, {10, 20, 30, 40, 50, 60}}, {2, 3, {30, 20, 10, 60, 50, 40}},
        {3, 3, {60, 50, 40, 30, 20, 10}}, {4, 3, {40, 50, 60, 10, 20, 30}},
        {5, 2, {10, 40, 20, 50, 30, 60}}, {6, 2, {40, 10, 50, 20, 60, 30}},
        {7, 2, {60, 30, 50, 20, 40, 10}}, {8, 2, {30, 60, 20, 50, 10, 40}},
    };
    const std::string png = bytes(sixPixels().png());
    for (const auto& c : cases) {
        SCOPED_TRACE(c.orientation);
        const Data file(withChunk(png, "eXIf", exif(c.orientation)));
        const auto header = Image::header(file);
        ASSERT_TRUE(header);
        // The header alone must already tell the upright width, before pixels are decoded.
        EXPECT_EQ(header->uprightWidth(), c.width);
        const auto image = Image::decode(file);
        ASSERT_TRUE(image);
        EXPECT_EQ(image->width(), c.width);
        for (int i = 0; i < 6; i++) EXPECT_EQ(image->pixels()[4 * i], c.reds[i]);
    }
}

TEST(Image, readsJPEG) {
    const Data file(jpeg(6));
    const auto header = Image::header(file);
    ASSERT_TRUE(header);
    EXPECT_EQ(header->width, 16);
    EXPECT_EQ(header->uprightWidth(), 8);
    const auto image = Image::decode(file);
    ASSERT_TRUE(image);
    EXPECT_EQ(image->height(), 16);
    EXPECT_NEAR(image->pixels()[0], 255, 2);  // the left half is on top now
    // The first pixel of the last of 16 rows, each 8 pixels of 4 bytes. The tolerance is there
    // because JPEG doesn't keep exact values.
    EXPECT_NEAR(image->pixels()[8 * 15 * 4], 0, 2);
}

TEST(Image, refusesWhatIsNotOneCompletePicture) {
    const std::string png = bytes(sixPixels().png()), photo = jpeg(1);
    std::string flipped = png;
    // Width starts at byte 16 and height at byte 20, so this changes the height's highest byte,
    // and the chunk's sum no longer fits.
    flipped[20] ^= 1;  // in the header
    // Two frames, repeated without end. The length is given because the text would otherwise end
    // at its first zero.
    const std::string animation("\0\0\0\x02\0\0\0\0", 8);
    // The cuts remove just the end: a PNG's last chunk has 12 bytes, length, type and sum without
    // content, and a JPEG's end marker has 2.
    const std::pair<const char*, std::string> cases[] = {
        {"empty", ""},
        {"another format", "GIF89a\x01\0\x01\0\0\0\0;"},
        {"a PNG without its end", png.substr(0, png.size() - 12)},
        {"a damaged PNG", flipped},
        {"an animated PNG", withChunk(png, "acTL", animation)},
        {"a JPEG without its end", photo.substr(0, photo.size() - 2)},
        {"half a JPEG", photo.substr(0, photo.size() / 2)},
    };
    for (const auto& [name, file] : cases) {
        SCOPED_TRACE(name);
        // The header reader must refuse these as well, so it has to walk to the end of a file and
        // not stop once it knows the size.
        EXPECT_FALSE(Image::header(Data(file)));
        EXPECT_FALSE(Image::decode(Data(file)));
    }
}

TEST(Image, passesOverFaultsThatLeavePixelsToShow) {
    const std::string png = bytes(sixPixels().png()), photo = jpeg(1);
    // Flips the lowest bit of the byte at an offset from the part. A negative offset wraps around
    // as unsigned and so counts backwards: 9 before IEND lie the last byte of the pixel data, then
    // 4 bytes of sum and 4 of length.
    const auto changed = [](std::string file, std::string_view part, std::size_t offset) {
        file[file.find(part) + offset] ^= 1;
        return file;
    };
    const auto withSegment = [&](const std::string& segment) {
        // 20 bytes are the start marker with 2 and the JFIF segment with 18, so the new segment
        // follows directly behind them.
        return photo.substr(0, 20) + segment + photo.substr(20);
    };
    using namespace std::string_literals;
    // The half profile calls itself part 1 of 2, and no second part follows. In the Adobe segment,
    // byte 11 from the name is the colour transform.
    const std::pair<const char*, std::string> cases[] = {
        {"a later JFIF", changed(photo, "JFIF", 5)},
        {"half a profile", withSegment("\xff\xe2\0\x14ICC_PROFILE\0\x01\x02half"s)},
        {"an unknown colour transform", changed(jpeg(1, 4), "Adobe", 11)},
        {"bytes between segments", withSegment("\0\0"s)},
        {"a shortened JPEG", photo.substr(0, photo.size() - 6) + "\xff\xd9"},
        {"a wrong sum of a PNG's chunk", changed(png, "IEND", 4)},
        {"a wrong sum of a PNG's pixels", changed(png, "IEND", -9)},
    };
    for (const auto& [name, file] : cases) {
        SCOPED_TRACE(name);
        EXPECT_TRUE(Image::decode(Data(file)));
    }
}

// The numbers are those that a browser shows.
TEST(Image, showsPNGWithItsGammaAndPrimaries) {
    const std::string plain =
        bytes(Image(2, 1, ColorSpace::sRGB(), {80, 60, 175, 255, 255, 60, 0, 255}).png());
    // The sRGB chunk takes 13 bytes, 12 around one of content, and is expected right behind the
    // header, from 33 to 46. It has to go because it outranks gamma and primaries, as the case
    // marked as sRGB shows.
    const std::string unlabelled = plain.substr(0, 33) + plain.substr(46);  // without sRGB
    const auto numbers = [](std::initializer_list<std::uint32_t> values) {
        std::string text;
        for (const auto value : values) appendBigEndian(text, value);
        return text;
    };
    // In units of 1/100,000: a gamma of 1, one of 1/2.2, and x and y of the white point, then of
    // red, green and blue.
    const std::string linear = numbers({100'000}), usual = numbers({45'455}),
                      displayP3 =
                          numbers({31'270, 32'900, 68'000, 32'000, 26'500, 69'000, 15'000, 6'000});
    const struct {
        const char* name;
        std::string file;
        // With linear gamma, 80 / 255 = 0.314 is an amount of light, which sRGB encodes as 0.596,
        // or 152. Primaries without a gamma are expected to change nothing.
        std::vector<int> first, second;
    } cases[] = {
        {"linear", withChunk(unlabelled, "gAMA", linear), {152, 133, 216}, {255, 133, 0}},
        {"usual", withChunk(unlabelled, "gAMA", usual), {80, 60, 175}, {255, 60, 0}},
        {"marked as sRGB", withChunk(plain, "gAMA", linear), {80, 60, 175}, {255, 60, 0}},
        {"primaries alone", withChunk(unlabelled, "cHRM", displayP3), {80, 60, 175}, {255, 60, 0}},
        {"wide and linear",
         withChunk(withChunk(unlabelled, "cHRM", displayP3), "gAMA", linear),
         {156, 132, 222},
         {255, 124, 0}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto image = Image::decode(Data(c.file));
        ASSERT_TRUE(image);
        for (int pixel = 0; pixel < 2; pixel++) {
            Color color{image->colorSpace()};
            for (int i = 0; i < 3; i++)
                color.components[i] = image->pixels()[4 * pixel + i] / 255.0;
            // Compared in sRGB, so the test doesn't depend on the space that the decoder chose.
            // Alpha is 255, so the components need no division first.
            const auto shown = color.converted(ColorSpace::sRGB()).components;
            for (int i = 0; i < 3; i++)
                EXPECT_NEAR(255 * shown[i], (pixel == 0 ? c.first : c.second)[i], 1.5);
        }
    }
}

}  // namespace
}  // namespace zerafin
