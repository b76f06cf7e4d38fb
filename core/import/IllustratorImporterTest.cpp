/*
 * Checks prepare from the bytes of a file to the decoded drawings. The tests build PDFs in memory,
 * often with one red square on each page; import writes them into a folder and runs prepare on
 * that path. What comes back is read on several levels: the failure, the editable and the
 * preserved document after decoding, and the warnings, notes, findings and outcomes that tell what
 * was lost. Failure and documents are checked apart from each other, because a drawing that is too
 * much to edit can still give preserved pages.
 */
#include "core/import/IllustratorImporter.h"

#include <gmock/gmock.h>

#include "core/document/NativeDocumentFormat.h"
#include "core/render/ArtworkRenderer.h"
#include "platform/draw/TestPictures.h"
#include "platform/files/TestFolder.h"
#include "platform/pdf/TestPDF.h"

namespace zerafin {
namespace {

using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// Spans x 10 to 40 and, counted up from the bottom of the page, y 20 to 50. The bounds expected
// below follow from these numbers.
constexpr const char* square = "1 0 0 rg 10 20 30 30 re f";

// The folder is a local object that lives until prepare has returned, so what is checked later
// comes from the result and not from the file.
IllustratorImportResult import(std::string_view pdf, bool padArtboards = false) {
    const TestFolder folder;
    return IllustratorImporter::prepare(folder.write("drawing.pdf", pdf), padArtboards);
}

// A document with one square on each page; the entries are those of the pages.
std::string pages(const std::vector<std::string>& entries) {
    std::string kids;
    // An object's number is its index plus one. Index 1 is held free for the page tree, whose Kids
    // can be written only when the numbers of the pages are known.
    std::vector<std::string> objects{"<</Type/Catalog/Pages 2 0 R>>", "", pdfStream(square)};
    for (const auto& entry : entries) {
        objects.push_back("<</Type/Page/Parent 2 0 R/Contents 3 0 R" + entry + ">>");
        // After the page was added, the size is its object number: 4 for the first page.
        kids += std::to_string(objects.size()) + " 0 R ";
    }
    // Pages without a MediaBox of their own inherit this one.
    objects[1] = "<</Type/Pages/MediaBox[0 0 200 100]/Kids[" + kids + "]/Count " +
                 std::to_string(entries.size()) + ">>";
    return pdfFile(objects);
}

// An absent document gives empty content, so counting its objects yields 0.
NativeDocumentContent content(const std::optional<Data>& document) {
    return document ? NativeDocumentFormat::decode(document->span()) : NativeDocumentContent();
}

TEST(IllustratorImporter, makesArtboardsOfPages) {
    // The artboards stand in a row with 80 points between them: the first ends at 200, the second
    // starts at 280 and ends at 380.5, and the third starts at 461 instead of 460.5, on a whole
    // point. Turned by -90, the last page swaps its sides and is 100 by 200.
    const auto result = import(pages({"", "/CropBox[0 0 100.5 50]", "/Rotate -90"}));
    ASSERT_EQ(result.failure, std::nullopt);
    EXPECT_FALSE(result.hasOmissions());
    for (const auto* document : {&result.editableDocument, &result.preservedDocument}) {
        const auto drawing = content(*document);
        ASSERT_EQ(drawing.artboards.size(), 3);
        EXPECT_EQ(drawing.artboards[0].name, "Page 1");
        EXPECT_EQ(drawing.artboards[1].frame(), (Rect{280, 0, 100.5, 50}));
        EXPECT_EQ(drawing.artboards[2].frame(), (Rect{461, 0, 100, 200}));
        EXPECT_EQ(drawing.artboards[2].layers.front().name, "Imported PDF paths");
        ASSERT_EQ(drawing.objects.size(), 3);
    }
    const auto editable = content(result.editableDocument);
    // Bounds are relative to the artboard, y down: 100 - 20 - 30 = 50 on the full page and 50 - 20
    // - 30 = 0 on the cropped one. On the page turned counterclockwise the square's left edge is
    // at 100 - 50 = 50 and its top at 200 - 40 = 160.
    EXPECT_EQ(editable.objects[0].bounds(), (Rect{10, 50, 30, 30}));
    EXPECT_EQ(editable.objects[1].bounds(), (Rect{10, 0, 30, 30}));
    EXPECT_EQ(editable.objects[2].bounds(), (Rect{50, 160, 30, 30}));
    EXPECT_TRUE(content(result.preservedDocument).objects[0].geometry.is<PreservedPDF>());

    // Padding widens 100.5 to 101 but must leave the square where it was.
    const auto padded = import(pages({"/CropBox[0 0 100.5 50]"}), true);
    EXPECT_EQ(content(padded.editableDocument).artboards[0].bounds, (Rect{0, 0, 101, 50}));
    EXPECT_EQ(content(padded.editableDocument).objects[0].bounds(), (Rect{10, 0, 30, 30}));
    EXPECT_THAT(padded.importWarnings(), ElementsAre(HasSubstr("padded to whole pixels")));
    EXPECT_TRUE(padded.preservedDocument);
}

TEST(IllustratorImporter, placesPreservedPagesLikeTheirArtworkOnPaddedArtboards) {
    // The height of 49.25 is padded to 50, so the two documents would come apart by 0.75 points if
    // they put the extra space on different sides.
    const auto result = import(pages({"/CropBox[0 0 100 49.25]"}), true);
    const auto picture = [](const std::optional<Data>& document) {
        return pictureOf(100, 50, 1, [&](DrawingContext& context) {
            // Together with the scale this maps y to 50 - y, since the document's y runs down from
            // the top of the artboard.
            context.translate(0, 50);
            context.scale(1, -1);
            ArtworkRenderer::draw(content(document).objects, context, {});
        });
    };
    // Slight differences pass; severe ones must not occur.
    EXPECT_EQ(PictureDifference(picture(result.editableDocument), picture(result.preservedDocument))
                  .severe,
              0);
}

// Preserved pages are offered for the whole file or not at all: the annotation on page 2 takes
// them from pages 1 and 3, too. The empty Annots array of page 3 is no obstacle.
TEST(IllustratorImporter, offersPreservedPagesOnlyForAllOfThem) {
    const auto result =
        import(pages({"", "/Annots[<</Subtype/Text/Rect[0 0 9 9]>>]", "/Annots[]"}));
    EXPECT_TRUE(result.editableDocument);
    EXPECT_FALSE(result.preservedDocument);
    EXPECT_THAT(result.pages[0].issues, IsEmpty());
    EXPECT_THAT(result.importWarnings(), ElementsAre("Page 2: PDF annotations are omitted."));
    EXPECT_THAT(*result.pages[1].notes, Contains(HasSubstr("Preserve PDF Pages is unavailable")));

    std::vector<CoverageStatus> fallbacks;
    for (const auto& outcome : *result.report.importOutcomes)
        if (outcome.feature == "whole-page fallback") fallbacks.push_back(outcome.status);
    EXPECT_THAT(fallbacks, ElementsAre(CoverageStatus::partial, CoverageStatus::unsupported,
                                       CoverageStatus::partial));
}

TEST(IllustratorImporter, saysWhyAFileIsNotImported) {
    const char* const ineligible = "This file does not contain eligible PDF-compatible artwork.";
    // The far page measures only 100 by 100 points; it is refused for its position. A UserUnit of
    // 1 is the default and passes even when it is written out.
    const struct {
        const char* name;
        std::string file;
        const char* failure;
        // Pages finished before the failing one stay in the result: a bad third page leaves 2,
        // while a file refused as a whole leaves 0.
        std::size_t finishedPages;
    } cases[] = {
        {"no PDF", "%!PS-Adobe-3.0", ineligible, 0},
        {"too many pages", pages(std::vector<std::string>(101)),
         "The source changed during inspection, is encrypted, or exceeds the 100-page limit.", 0},
        {"a far page", pages({"", "/MediaBox[20000000 0 20000100 100]"}),
         "A page has invalid or excessive dimensions.", 1},
        {"a unit of its own", pages({"/UserUnit 1", "", "/UserUnit 2"}),
         "Non-default PDF UserUnit is unsupported in this import slice. The original is unchanged.",
         2},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto result = import(c.file);
        EXPECT_EQ(result.failure, c.failure);
        EXPECT_EQ(result.pages.size(), c.finishedPages);
        EXPECT_FALSE(result.editableDocument || result.preservedDocument);
    }
    // 2 is ENOENT, the system's error number for a file that doesn't exist.
    EXPECT_THAT(IllustratorImporter::prepare("missing.ai", false).failure,
                testing::Optional(testing::StartsWith("The file could not be read (2).")));
}

// Neither page is too large, but both together are.
TEST(IllustratorImporter, saysOfEachPageThatThePreservedOnesAreTooLarge) {
    // The image is listed in the resources but never drawn, so it weighs on the preserved pages
    // and not on the editable drawing. Both pages name the same object 4 of 13 MiB.
    const std::string page =
        "<</Type/Page/Parent 2 0 R/Contents 3 0 R/Resources<</XObject<</Unused 4 0 R>>>>>>";
    const auto result = import(pdfFile(
        {"<</Type/Catalog/Pages 2 0 R>>",
         "<</Type/Pages/MediaBox[0 0 200 100]/Kids[5 0 R 6 0 R]/Count 2>>", pdfStream(square),
         pdfStream(std::string(13 << 20, 'x'), "/Subtype/Image/Filter/DCTDecode"), page, page}));
    EXPECT_TRUE(result.editableDocument);
    EXPECT_FALSE(result.preservedDocument);
    for (const auto& each : result.pages)
        EXPECT_THAT(*each.notes, ElementsAre(HasSubstr("Preserve PDF Pages is unavailable")));
    // An outcome that still promised a preserved page would contradict the notes.
    for (const auto& outcome : *result.report.importOutcomes)
        EXPECT_NE(outcome.appearance, "Preserved PDF page available");
}

// Its pages can still be looked at.
TEST(IllustratorImporter, preservesPagesOfADrawingThatIsTooMuch) {
    // Three pages share this one stream, so its 3,400 squares become 10,200 in the drawing.
    std::string squares;
    for (int i = 0; i < 3'400; ++i) squares += "0 0 1 1 re f ";
    const auto result = import(pdfFile(
        {"<</Type/Catalog/Pages 2 0 R>>",
         "<</Type/Pages/MediaBox[0 0 9 9]/Kids[4 0 R 5 0 R 6 0 R]/Count 3>>", pdfStream(squares),
         "<</Type/Page/Parent 2 0 R/Contents 3 0 R>>", "<</Type/Page/Parent 2 0 R/Contents 3 0 R>>",
         "<</Type/Page/Parent 2 0 R/Contents 3 0 R>>"}));
    // Here a failure comes along with a document, so callers can't take one as the absence of the
    // other. The preserved document has one object for each page.
    EXPECT_EQ(result.failure, "This Zerafin document exceeds the supported complexity limits.");
    EXPECT_FALSE(result.editableDocument);
    EXPECT_EQ(content(result.preservedDocument).objects.size(), 3);
}

TEST(IllustratorImporter, replacesWhatTheInspectionCouldOnlyGuess) {
    // The second rectangle is painted with a soft mask in force. That makes fills partial, while
    // the shape itself remains supported.
    const auto result = import(
        onePagePDF("1 0 0 rg 0 0 9 9 re f /G gs 0 0 9 9 re f", "/ExtGState<</G<</SMask<<>>>>>>"));
    std::map<std::string, CoverageStatus> status;
    for (const auto& finding : result.report.findings) status[finding.feature] = finding.status;
    EXPECT_EQ(status.at("rectangle-paths"), CoverageStatus::supported);
    EXPECT_EQ(status.at("filled-paths"), CoverageStatus::partial);
    EXPECT_EQ(status.at("soft-masks"), CoverageStatus::unsupported);
    EXPECT_EQ(status.at("color-spaces"), CoverageStatus::partial);  // never all: some aren't used
    EXPECT_THAT(result.report.warnings.back(), HasSubstr("Editable import is limited"));
}

// The second page has a line, too, which nobody has seen. What was imported is what it is.
TEST(IllustratorImporter, countsNoFeatureAsSupportedWhereAScanEndedEarly) {
    // Each q saves the graphics state. Without a Q, 129 of them nest too deep for the scan, so it
    // ends before the line.
    std::string endless = "0 0 9 9 re f ";
    for (int i = 0; i < 129; ++i) endless += "q ";
    endless += "0 0 m 9 9 l S";
    // The same content is once the page's own stream and once a form that the page draws, so an
    // early end inside a form has to count as well.
    for (const std::string& second : {endless, std::string("/X Do")}) {
        SCOPED_TRACE(second.substr(0, 5));
        const auto result = import(
            pdfFile({"<</Type/Catalog/Pages 2 0 R>>",
                     "<</Type/Pages/MediaBox[0 0 9 9]/Kids[3 0 R 4 0 R]/Count 2>>",
                     "<</Type/Page/Parent 2 0 R/Contents 5 0 R>>",
                     "<</Type/Page/Parent 2 0 R/Contents 6 0 R/Resources<</XObject<</X 7 0 R>>>>>>",
                     pdfStream("1 0 0 1 0 0 cm 0 0 9 9 re f 0 0 m 9 9 l S"), pdfStream(second),
                     pdfStream(endless, "/Subtype/Form/BBox[0 0 9 9]")}));
        std::map<std::string, CoverageStatus> status;
        for (const auto& finding : result.report.findings) status[finding.feature] = finding.status;
        EXPECT_EQ(status.at("transforms"), CoverageStatus::supported);
        for (const char* feature : {"rectangle-paths", "filled-paths", "stroked-paths"})
            EXPECT_EQ(status.at(feature), CoverageStatus::partial);
        // The rectangle stands before the first q and is still imported.
        ASSERT_EQ(result.pages[1].editableObjects, 1);
        for (const auto& outcome : *result.report.importOutcomes)
            if (outcome.feature == "solid color") {
                EXPECT_EQ(outcome.status, CoverageStatus::supported);
            }
    }
}

TEST(IllustratorImporter, omitsThePaintOfPagesWithUnknownContent) {
    const auto result = import(onePagePDF("0 0 9 9 re f"));
    EXPECT_EQ(result.pages[0].editableObjects, 1);
    // One unknown operator costs the page all its paint, even the rectangle that was complete
    // before it.
    const auto unknown = import(onePagePDF("0 0 9 9 re f 1 2 unheard"));
    EXPECT_EQ(unknown.pages[0].editableObjects, 0);
    EXPECT_THAT(unknown.pages[0].issues, Contains(HasSubstr("op 0: Unknown operators")));
}

// A page without private data uses that of the others if they share one.
TEST(IllustratorImporter, givesPagesTheirGuides) {
    // Two artboards of 200 by 100, like the pages, start at x 0 and 300. The level guide at y -40
    // runs from 0 to 500 and crosses both; the upright one at x 320 lies in the second alone.
    const std::string text =
        "%!PS-Adobe-3.0\n%%EndComments\n%_/Array :\n"
        "%_0 0 /RealPointRelToROrigin\n%_ (PositionPoint1) ,\n"
        "%_200 -100 /RealPointRelToROrigin\n%_ (PositionPoint2) ,\n%_; ,\n"
        "%_300 0 /RealPointRelToROrigin\n%_ (PositionPoint1) ,\n"
        "%_500 -100 /RealPointRelToROrigin\n%_ (PositionPoint2) ,\n%_; ,\n"
        "%_; (ArtboardArray) ,\n%%EndSetup\n%AI5_BeginLayer\n"
        "0 -40 m\n500 -40 L\n(N) *\n320 0 m\n320 -9 L\n(N) *\n%AI5_EndLayer--\n";
    const auto result = import(pdfFile(
        {"<</Type/Catalog/Pages 2 0 R>>",
         "<</Type/Pages/MediaBox[0 0 200 100]/Kids[3 0 R 4 0 R]/Count 2>>",
         "<</Type/Page/Parent 2 0 R/Contents 5 0 R/PieceInfo<</Illustrator<</Private<</NumBlock "
         "1/AIPrivateData1 6 0 R>>>>>>>>",
         "<</Type/Page/Parent 2 0 R/Contents 5 0 R>>", pdfStream(square), pdfStream(text)}));
    const auto drawing = content(result.editableDocument);
    ASSERT_EQ(drawing.artboards.size(), 2);
    const auto& first = drawing.artboards[0].layout.guides;
    const auto& second = drawing.artboards[1].layout.guides;
    // Positions count from the artboard's own corner: 0 - (-40) = 40 from the top, 320 - 300 = 20
    // from the left.
    ASSERT_EQ(first.size(), 1);
    EXPECT_EQ(first[0].position, 40);
    ASSERT_EQ(second.size(), 2);
    EXPECT_EQ(second[1].orientation, GuideOrientation::vertical);
    EXPECT_EQ(second[1].position, 20);
}

}  // namespace
}  // namespace zerafin
