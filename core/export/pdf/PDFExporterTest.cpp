/*
 * Exports small artboards and opens the resulting documents again to see what is in them. Page
 * sizes and the kinds of embedded objects show how the artwork was drawn, and the warnings are
 * compared as complete lists. Refusals are recognized by the reason in the error, and cancellation
 * by the number of yields before it.
 */
#include "core/export/pdf/PDFExporter.h"

#include <gmock/gmock.h>

#include "core/model/TestObjects.h"
#include "platform/pdf/PDFDocument.h"

namespace zerafin {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;

PDFExportResult pdf(const std::vector<ArtboardArtwork>& artboards) {
    return PDFExporter::export_(artboards, Task());
}

// Gradient fill and no stroke, so the export has to treat it as gradient text. The family decides
// whether the glyphs have outlines or are bitmaps.
DrawingObject text(const std::string& characters, const std::string& family, Point at = {5, 5}) {
    auto object = test::object(
        1, NativeText::placed(at, {{.text = characters, .font = {.family = family}}}, false));
    object.appearance.fill =
        GradientPaint::initial(GradientPaint::Kind::linear, SourceColor::rgb(0, 0, 1));
    object.appearance.stroke = Paint();
    return object;
}

// Of all forms and pictures that the page names itself.
std::vector<std::string> objectKinds(const PDFDocument& document) {
    // Looks at the first page only. An entry without a subtype still counts, as an empty string.
    std::vector<std::string> kinds;
    for (const auto& [name, object] : document.page(1)->resources()["XObject"].entries())
        kinds.push_back(object.streamDictionary()["Subtype"].name().value_or(""));
    return kinds;
}

TEST(PDFExporter, makesAPageOfEveryArtboard) {
    // An artboard without objects still gets its page, and neither a fraction nor a very long side
    // is rounded or cut.
    const auto result =
        pdf({{{100, 50}, {}, {}}, {{20.5, 1e6}, {test::rectangle(1, {0, 0, 5, 5})}, {}}});
    EXPECT_THAT(result.warnings, IsEmpty());
    const auto document = *PDFDocument::open(result.data);
    ASSERT_EQ(document.pageCount(), 2u);
    EXPECT_EQ(document.page(1)->mediaBox(), (Rect{0, 0, 100, 50}));
    EXPECT_EQ(document.page(2)->mediaBox(), (Rect{0, 0, 20.5, 1e6}));
}

TEST(PDFExporter, refusesInvalidArtboards) {
    auto invalid = test::rectangle(1, {0, 0, 5, 5});
    invalid.appearance.opacity = 2;
    const ArtboardArtwork good{{9, 9}, {}, {}};
    // No artboards, one without width, one far too high, and an object with an opacity above 1.
    // The good artboard stands before the bad ones to show that the check doesn't stop at the
    // first.
    for (const auto& artboards :
         std::vector<std::vector<ArtboardArtwork>>{{},
                                                   {good, {{0, 9}, {}, {}}},
                                                   {good, {{9, 1.1e12}, {}, {}}},
                                                   {{{9, 9}, {invalid}, {}}}})
        try {
            pdf(artboards);
            ADD_FAILURE() << "exported";
        } catch (const PDFExportError& error) {
            EXPECT_EQ(error.reason, PDFExportError::invalidArtwork);
        }
}

TEST(PDFExporter, keepsGradientTextUnlessItHoldsPictures) {
    // Outlines go straight into the page, so it names no picture.
    const auto letters = pdf({{{200, 100}, {text("abc", "Liberation Sans")}, {}}});
    EXPECT_THAT(letters.warnings, IsEmpty());
    EXPECT_THAT(objectKinds(*PDFDocument::open(letters.data)), IsEmpty());

    const auto pictures = pdf({{{200, 100}, {text("😀", "Noto Color Emoji")}, {}}});
    const auto warning = ElementsAre(StartsWith("Gradient text containing bitmap glyphs"));
    EXPECT_THAT(pictures.warnings, warning);
    EXPECT_THAT(objectKinds(*PDFDocument::open(pictures.data)), ElementsAre("Image"));

    // Placed at x = 300 on a page 200 wide, the emoji leaves nothing to render. The warning stays,
    // but there is no image.
    const auto outside = pdf({{{200, 100}, {text("😀", "Noto Color Emoji", {300, 0})}, {}}});
    EXPECT_THAT(outside.warnings, warning);
    EXPECT_THAT(objectKinds(*PDFDocument::open(outside.data)), IsEmpty());

    // Stretched a thousand times, the emoji reaches across the page, and the page is so wide that
    // even the part on it is too large for a picture.
    auto wide = text("😀", "Noto Color Emoji", {0, 0});
    wide.transform.a = 1000;
    try {
        pdf({{{16385, 100}, {wide}, {}}});
        ADD_FAILURE() << "exported";
    } catch (const PDFExportError& error) {
        EXPECT_EQ(error.reason, PDFExportError::maskTooLarge);
    }
}

TEST(PDFExporter, warnsOfWhatLooksDifferent) {
    // Causes two warnings, one for the blend mode and one for the stroke's colour. It appears
    // twice in the first export to show that a warning isn't repeated.
    auto object = test::rectangle(1, {0, 0, 5, 5});
    object.appearance.storedBlendMode = ArtworkBlendMode::multiply;
    object.appearance.stroke =
        SourceColor{.space = SourceColor::Space::displayP3, .components = {0, 1, 0}};
    const auto missing = text("a", "No Such Font");
    const auto colors = StartsWith("Colors outside sRGB are mapped to the PDF"),
               fonts = StartsWith("Missing fonts use this Mac’s");
    // Without a CMYK profile the blend mode is no reason to warn. The lists are in alphabetical
    // order, as the export sorts them.
    EXPECT_THAT(pdf({{{9, 9}, {object, missing, object}, {}}}).warnings,
                ElementsAre(colors, fonts));
    EXPECT_THAT(pdf({{{9, 9}, {object, missing}, SourceColor::defaultCMYKProfile()}}).warnings,
                ElementsAre(colors, fonts, StartsWith("PDF export blends artwork in RGB.")));
}

TEST(PDFExporter, stopsWhenCancelled) {
    const std::vector<DrawingObject> objects(20, test::rectangle(1, {0, 0, 5, 5}));
    int yields = 0;
    // The callback needs the task that it is itself passed to, so it gets it through a pointer set
    // afterwards.
    Task* running = nullptr;
    Task task([&] {
        if (++yields == 2) running->cancel();
    });
    running = &task;
    // The yields come after the first and the ninth object. The second one cancels, and the check
    // right behind it throws, so the remaining objects are never reached and the count stays at 2.
    EXPECT_THROW(PDFExporter::export_({{{9, 9}, objects, {}}}, task), Cancelled);
    EXPECT_EQ(yields, 2);
}

}  // namespace
}  // namespace zerafin
