/*
 * Tests the PNG export from option checks to files on disk. Most picture tests build a small
 * artboard, export it through png() and decode the result, so they compare real pixels instead of
 * drawing calls. Others cover warnings, concurrent use, cancelling and the rules for replacing
 * files. Colors are pure channel values, which lets the pixel comparisons be exact.
 */
#include "core/export/png/PNGExporter.h"

#include <gmock/gmock.h>

#include <limits>
#include <thread>

#include "core/export/pdf/PDFExporter.h"
#include "core/model/TestObjects.h"
#include "platform/draw/Image.h"
#include "platform/files/TestFolder.h"
#include "platform/pdf/TestPDF.h"

namespace zerafin {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;

using Options = PNGExportOptions;
using Scale = Options::Scale;
constexpr double infinity = std::numeric_limits<double>::infinity();

DrawingObject filled(const Rect& bounds, const SourceColor& color) {
    auto object = test::rectangle(1, bounds);
    object.appearance.fill = color;
    object.appearance.stroke = Paint();
    return object;
}

PNGExportResult png(const ArtboardArtwork& artwork, const Options& options = {}) {
    return PNGExporter::export_(artwork, options, Task());
}
// Rows follow one another without padding, four bytes to a pixel: (9, 4) in a picture 20 wide
// starts at byte (4 * 20 + 9) * 4 = 356.
std::vector<int> pixel(const Image& image, int x, int y) {
    const auto at = image.pixels().subspan((std::size_t(y) * image.width() + x) * 4, 4);
    return {at.begin(), at.end()};
}

TEST(PNGExportOptions, sizesThePicture) {
    // Covers plain scaling, a side under a point raised to one pixel, a half rounded up (2.5 to
    // 3), and the two limits met exactly: 4096 by 4096 is 16,777,216 pixels and 16384 is the
    // longest side.
    const struct {
        Size artboard;
        Options::Size size;
        PixelSize pixels;
    } cases[] = {
        {{100, 50}, Scale{2}, {200, 100}},
        {{0.4, 0.4}, Scale{1}, {1, 1}},
        {{2.5, 2.5}, Scale{1}, {3, 3}},
        {{9, 9}, PixelSize{4096, 4096}, {4096, 4096}},
        {{9, 9}, PixelSize{16384, 1}, {16384, 1}},
    };
    for (const auto& c : cases) EXPECT_EQ(Options{.size = c.size}.dimensions(c.artboard), c.pixels);
}

TEST(PNGExportOptions, refusesSizesAndBackgrounds) {
    // An alpha of 0.999 shows that a background has to be fully opaque, not nearly so.
    const auto opaque = SourceColor::rgb(1, 1, 1), clear = SourceColor::rgb(1, 1, 1, 0.999);
    // Some cases have two faults to pin the order of the checks: a width of 0 with a translucent
    // background reports the dimensions, and an artboard of no width with a scale of 0 reports the
    // artwork.
    const struct {
        Size artboard;
        Options options;
        PNGExportError::Reason reason;
    } cases[] = {
        {{100, 50}, {.size = Scale{0.004}}, PNGExportError::invalidDimensions},
        {{100, 50}, {.size = Scale{0}}, PNGExportError::invalidDimensions},
        {{0.1, 0.1}, {.size = Scale{-1}}, PNGExportError::invalidDimensions},
        {{1, 1}, {.size = Scale{infinity}}, PNGExportError::invalidDimensions},
        {{1, 1}, {.size = Scale{std::nan("")}}, PNGExportError::invalidDimensions},
        {{1, 1}, {.size = PixelSize{4097, 4096}}, PNGExportError::invalidDimensions},
        {{1, 1}, {.size = PixelSize{16385, 1}}, PNGExportError::invalidDimensions},
        {{1, 1}, {.size = PixelSize{0, 5}, .background = clear}, PNGExportError::invalidDimensions},
        {{1, 1}, {.background = clear}, PNGExportError::invalidBackground},
        {{1, 1}, {.background = SourceColor::rgb(2, 0, 0)}, PNGExportError::invalidBackground},
        {{0, 1}, {.size = Scale{0}}, PNGExportError::invalidArtwork},
        {{1, infinity}, {.background = opaque}, PNGExportError::invalidArtwork},
    };
    for (const auto& c : cases) {
        // Names the failing case by its index in the table.
        SCOPED_TRACE(&c - cases);
        try {
            c.options.dimensions(c.artboard);
            ADD_FAILURE() << "accepted";
        } catch (const PNGExportError& error) {
            EXPECT_EQ(error.reason, c.reason) << error.what();
        }
    }
}

TEST(PNGExporter, stretchesTheArtboardOverThePicture) {
    // The rectangle starts 5 points left of the artboard, so the part from x 0 to 5 and y 0 to 5
    // shows. Scaled by 2 and 1 it covers the pixels 0 to 9 across and 0 to 4 down.
    const ArtboardArtwork artwork{
        {10, 10}, {filled({-5, 0, 10, 5}, SourceColor::rgb(1, 0, 0))}, {}};
    for (const auto& background : {std::optional<SourceColor>(), {SourceColor::rgb(0, 0, 1)}}) {
        const auto result = png(artwork, {.size = PixelSize{20, 10}, .background = background});
        EXPECT_EQ(result.width, 20);
        EXPECT_EQ(result.height, 10);
        const Image image = *Image::decode(result.data);
        // The last red pixel; the next two expectations look one step to the right and one step
        // down. Red in the upper half also proves that the picture isn't upside down.
        EXPECT_EQ(pixel(image, 9, 4), (std::vector{255, 0, 0, 255}));
        // Without a background the rest stays transparent, which reads as four zeros.
        const auto beside = background ? std::vector{0, 0, 255, 255} : std::vector(4, 0);
        EXPECT_EQ(pixel(image, 10, 4), beside);
        EXPECT_EQ(pixel(image, 9, 5), beside);
    }
}

TEST(PNGExporter, leavesReferencesOutOfEveryBoard) {
    const Data picture = Image(1, 1, ColorSpace::sRGB(), {1, 2, 3, 255}).png();
    const DrawingObjects objects{test::object(1, ReferenceImage{{0, 0, 9, 9}, picture})};
    // Runs without and with a CMYK profile, because drawObjects groups the objects differently in
    // the two cases and references must be missing from both.
    for (const auto& profile : {std::optional<Data>(), {SourceColor::defaultCMYKProfile()}}) {
        const Image image = *Image::decode(png({{9, 9}, objects, profile}).data);
        EXPECT_EQ(pixel(image, 4, 4), std::vector(4, 0));
    }
}

TEST(PNGExporter, warnsOfWhatLooksDifferent) {
    const SourceColor green{.space = SourceColor::Space::displayP3, .components = {0, 1, 0}};
    const auto page = test::object(3, PreservedPDF{{0, 0, 10, 10}, Data(onePagePDF("", "", {}))});
    const auto text = test::object(
        4, NativeText::placed({0, 0}, {{.text = "a", .font = {.family = "No Such Font"}}}, false));
    // The text is there twice, yet its warning is expected once.
    const ArtboardArtwork artwork{{9, 9}, {page, text, text, filled({0, 0, 5, 5}, green)}, {}};
    const auto fonts = StartsWith("Missing fonts use"), pages = StartsWith("Preserved PDF pages");
    // Warnings come out in alphabetical order. The pure Display P3 green lies outside sRGB, so the
    // color warning appears here but not in the Display P3 export below.
    EXPECT_THAT(png(artwork).warnings,
                ElementsAre(StartsWith("Colors outside sRGB are"), fonts, pages));
    EXPECT_THAT(png(artwork, {.profile = Options::Profile::displayP3}).warnings,
                ElementsAre(fonts, pages));
    EXPECT_THAT(png({{9, 9}, {}, {}}, {.background = SourceColor::rgb(1, 1, 1)}).warnings,
                IsEmpty());
}

// Equal preserved pages are one opened document.
TEST(PNGExporter, runsOnSeveralThreads) {
    const std::string page =
        onePagePDF("/P gs 1 0 0 rg BT /F 40 Tf 9 9 Td (Page) Tj ET",
                   "/Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>/ExtGState<</P<</ca "
                   ".5>>>>");
    // Builds new objects on each call, so the threads share the page's bytes but no DrawingObject.
    const auto artwork = [&] {
        const DrawingObjects objects{test::object(1, PreservedPDF{{0, 0, 200, 100}, Data(page)})};
        return ArtboardArtwork{{200, 100}, objects, {}};
    };
    // Sized before the threads start: each thread keeps a reference to its own element, and a
    // vector that grew would leave those references dangling.
    std::vector<PNGExportResult> results(8);
    std::vector<std::thread> threads;
    for (PNGExportResult& result : results)
        threads.emplace_back([&] {
            for (int i = 0; i < 20; ++i) {
                // Exporting a PDF of the same page in between makes the two exporters overlap
                // across threads.
                PDFExporter::export_({artwork()}, Task());
                result = png(artwork());
            }
        });
    for (std::thread& thread : threads) thread.join();
    // Compares with a picture made on one thread after the others have been joined, byte for byte.
    for (const PNGExportResult& result : results) EXPECT_EQ(result.data, png(artwork()).data);
}

TEST(PNGExporter, keepsTheProfile) {
    const SourceColor green{.space = SourceColor::Space::displayP3, .components = {0, 1, 0}};
    const ArtboardArtwork artwork{{2, 2}, {filled({0, 0, 2, 2}, green)}, {}};
    const Image image = *Image::decode(png(artwork, {.profile = Options::Profile::displayP3}).data);
    // The green keeps its full value because the picture stays in Display P3; the next line checks
    // that the file carries that profile too.
    EXPECT_EQ(pixel(image, 0, 0), (std::vector{0, 255, 0, 255}));
    EXPECT_EQ(image.colorSpace().iccProfile(), ColorSpace::displayP3().iccProfile());
}

TEST(PNGExporter, stopsWhenCancelled) {
    std::vector<DrawingObject> objects(20, filled({0, 0, 2, 2}, SourceColor::rgb(1, 0, 0)));
    int yields = 0;
    // The callback needs the task it is passed to, which doesn't exist yet, so it goes through a
    // pointer set afterwards.
    Task* running = nullptr;
    Task task([&] {
        if (++yields == 2) running->cancel();  // after the ninth object
    });
    running = &task;
    EXPECT_THROW(PNGExporter::export_({{9, 9}, objects, {}}, {}, task), Cancelled);
    // Yields come at the indexes 0 and 8. The second one cancels, and the check at index 9 throws
    // before a third yield.
    EXPECT_EQ(yields, 2);
}

TEST(PNGExporter, replacesOneFileButNoneOfMany) {
    const TestFolder folder;
    const auto old = folder.write("old.png", "old"), fresh = folder.path() / "new.png";
    const PNGExportResult result{Data(std::string_view("new")), 1, 1, {}};
    // The destination is itself in the protected list, so even a write that may replace files is
    // refused.
    EXPECT_THROW(PNGExporter::write(result, old, {old}), ExportFileError);
    // The new file comes first and the existing one second; the expectations below show that the
    // first isn't left behind when the second is refused.
    EXPECT_THROW(PNGExporter::writeBatch({{fresh, result.data}, {old, result.data}}, {}),
                 ExportFileError);
    EXPECT_EQ(readFile(old, 9).view(), "old");
    EXPECT_FALSE(std::filesystem::exists(fresh));
    PNGExporter::write(result, old, {fresh});
    EXPECT_EQ(readFile(old, 9).view(), "new");
}

}  // namespace
}  // namespace zerafin
