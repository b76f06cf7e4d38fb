/*
 * Checks which PDF pages and pictures are accepted as payloads, with files built in memory that
 * sit right at the limits or break one rule at a time. The PDF tests compare isValid, which is
 * strict, with loadPage, which needs just an unencrypted document of one page, and then look at
 * sharing and at closing when the process ends. The picture tests cover the limits on size, the
 * bounds and the colour taken from a point.
 */
#include <gmock/gmock.h>
#include <zlib.h>
#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/lsan_interface.h>
#endif

#include "core/model/PreservedPDF.h"
#include "core/model/ReferenceImage.h"
#include "platform/pdf/TestPDF.h"

namespace zerafin {
namespace {

using testing::ElementsAre;

// A picture whose header claims this size.
Data png(std::uint32_t width, std::uint32_t height) {
    // A real file of one pixel is the start, so everything but the claimed size stays well formed.
    const Data one = Image(1, 1, ColorSpace::sRGB(), {0, 0, 0, 255}).png();
    std::vector<std::uint8_t> file(one.begin(), one.end());
    // Offsets in a PNG: 8 bytes of signature and 4 of length come before the type of the first
    // chunk at 12. Its data begins at 16 with width and height, and after 13 bytes of data the
    // checksum stands at 29.
    constexpr std::size_t type = 12, sizes = 16, checksum = 29;
    const auto put = [&](std::size_t at, std::uint32_t value) {
        // Highest byte first, as PNG wants it: 16'384 becomes 0, 0, 64, 0.
        for (int i = 0; i < 4; i++) file[at + i] = value >> (24 - 8 * i);
    };
    put(sizes, width);
    put(sizes + 4, height);
    // Comes last, since the checksum covers the type and the data, the new sizes among them: 17
    // bytes from 12 to 28.
    put(checksum, crc32(0, &file[type], checksum - type));
    return Data(std::move(file));
}

// A page whose content takes its length from another stream, and so on.
std::string chainOfLengths(int depth) {
    std::vector<std::string> streams;
    // The content is object 5, and each stream names the next object as its length. With depth 1,
    // object 5 asks object 6, which is the plain number 1, the length of "q". With 20'000 the
    // number is found only in object 20'005.
    for (int next = 6; next < depth + 6; ++next)
        streams.push_back("<</Length " + std::to_string(next) + " 0 R>>stream\nq\nendstream");
    streams.push_back("1");
    return onePagePDF("", "", streams, "/Contents 5 0 R");
}

TEST(PreservedPDF, acceptsExactlyOnePlainPage) {
    const std::string page = onePagePDF("0 0 9 9 re f");
    // Both page objects are in the file each time; the kids decide which belong to the document.
    // The Count stays 1 even for two kids or none, so that entry doesn't tell these files from a
    // plain one.
    const auto pages = [](const std::string& kids, const std::string& box,
                          const std::string& trailer = "") {
        return pdfFile(
            {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[" + kids + "]/Count 1>>",
             "<</Type/Page/Parent 2 0 R/MediaBox[" + box + "]>>",
             "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]>>"},
            trailer);
    };
    const struct {
        const char* name;
        Rect bounds;
        std::string data;
        // They differ where the document opens but breaks a rule of isValid: bytes before the
        // header, too many bytes, a media box that is empty or too wide, bad bounds, or lengths
        // nested too deep.
        bool valid, loads;
    } cases[] = {
        {"a page", {0, 0, 5, 5}, page, true, true},
        {"something before it", {0, 0, 5, 5}, "\n" + page, false, true},
        {"two pages", {0, 0, 5, 5}, pages("3 0 R 4 0 R", "0 0 9 9"), false, false},
        {"no page", {0, 0, 5, 5}, pages("", "0 0 9 9"), false, false},
        {"a page without height", {0, 0, 5, 5}, pages("3 0 R", "0 3 9 3"), false, true},
        {"an endless page", {0, 0, 5, 5}, pages("3 0 R", "0 0 2000000000000 9"), false, true},
        {"bounds without width", {0, 0, 0, 5}, page, false, true},
        {"bounds turned over", {5, 0, -5, 5}, page, false, true},
        {"bounds out of reach", {2e12, 0, 5, 5}, page, false, true},
        {"too many bytes",
         {0, 0, 5, 5},
         page + std::string(PreservedPDF::maximumBytes, '\n'),
         false,
         true},
        {"no document", {0, 0, 5, 5}, "%PDF-", false, false},
        {"a length elsewhere", {0, 0, 5, 5}, chainOfLengths(1), true, true},
        {"endless lengths", {0, 0, 5, 5}, chainOfLengths(20'000), false, true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const PreservedPDF preserved{c.bounds, Data(c.data)};
        EXPECT_EQ(preserved.isValid(), c.valid);
        EXPECT_EQ(preserved.isValid(), c.valid);  // the answer is kept
        EXPECT_EQ(preserved.loadPage().has_value(), c.loads);
    }
}

TEST(PreservedPDF, opensEqualBytesOnce) {
    const std::string page = onePagePDF("0 0 9 9 re f");
    const PreservedPDF first{{0, 0, 1, 1}, Data(page)}, second{{0, 0, 2, 2}, Data(page)};
    // The bounds differ and each Data is built on its own, so the bytes are all the two have in
    // common.
    EXPECT_EQ(first.loadPage()->dictionary(), second.loadPage()->dictionary());
}

// Documents need things for closing that end with the process.
TEST(PreservedPDF, mayStayOpenUntilTheProcessEnds) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");  // a process that has opened nothing yet
    const auto endWithOpenPage = [] {
#ifdef __SANITIZE_ADDRESS__
        const __lsan::ScopedDisabler leftOpenOnPurpose;
#endif
        const std::string page = onePagePDF("0 0 9 9 re f");
        // Static, so it is still there when std::exit starts and is destroyed during the exit,
        // with its page opened before.
        static const PreservedPDF preserved{{0, 0, 1, 1}, Data(page)};
        const bool isOpen = preserved.loadPage().has_value();
        PDFDocument::open(Data(page));
        // std::exit runs the destructors of statics, which is what is tested. The code tells a
        // page that never opened from a clean end.
        std::exit(isOpen ? 0 : 1);
    };
    EXPECT_EXIT(endWithOpenPage(), testing::ExitedWithCode(0), "");
}

TEST(ReferenceImage, limitsPixelsBeforeDecodingThem) {
    // The file still contains a single pixel, so the size can come only from the header.
    EXPECT_EQ(ReferenceImage::pixelSize(png(16'384, 1)), (Size{16'384, 1}));
    EXPECT_FALSE(ReferenceImage::pixelSize(png(16'385, 1)));
    EXPECT_FALSE(ReferenceImage::pixelSize(Data()));
    // Exactly 40 million pixels; one more row is refused, though both sides are far below the
    // limit.
    EXPECT_EQ(ReferenceImage::pixelSize(png(8'000, 5'000)), (Size{8'000, 5'000}));
    EXPECT_FALSE(ReferenceImage::pixelSize(png(8'000, 5'001)));

    const Data picture = png(2, 2);
    // A width of -1 is a mirrored picture with an extent of 1, the least that is allowed.
    EXPECT_TRUE((ReferenceImage{{0, 0, -1, 1}, picture}).isValid());
    EXPECT_FALSE((ReferenceImage{{0, 0, 0.5, 1}, picture}).isValid());
    EXPECT_FALSE((ReferenceImage{{2e12, 0, 1, 1}, picture}).isValid());
}

TEST(ReferenceImage, givesTheColourOfAPixel) {
    // Colours are stored multiplied by alpha: the first pixel is full red at alpha 128, the second
    // is clear, the third has 51 / 255 = 0.2 of green.
    const Image picture(3, 1, ColorSpace::sRGB(), {128, 0, 0, 128, 0, 0, 0, 0, 0, 51, 255, 255});
    const ReferenceImage image{{10, 10, 3, 0.3}, picture.png()};
    EXPECT_EQ(image.sampleColor({10, 10}), SourceColor::rgb(1, 0, 0, 128 / 255.0));
    EXPECT_EQ(image.sampleColor({11.5, 10}), SourceColor::rgb(0, 0, 0, 0));
    // The last point before both far edges must still give the last pixel, even if its share of
    // the box rounds up to 1.
    EXPECT_EQ(image.sampleColor({std::nextafter(13, 0), std::nextafter(10.3, 0)}),
              SourceColor::rgb(0, 0.2, 1));
    EXPECT_FALSE(image.sampleColor({13, 10}));
}

}  // namespace
}  // namespace zerafin
