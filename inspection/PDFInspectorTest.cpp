/*
 * Checks the PDF inspector from the outside: the tests build small PDFs, mostly in memory, inspect
 * them and compare classification, findings and warnings with what is expected. The helpers look
 * up one finding, list the keys and take off the fixed notes. Locations name a page and the
 * running number of an operator, so a change in how operators are counted shows up in many tests.
 * Limits are set so low that a few operators or resources reach them.
 */
#include "inspection/PDFInspector.h"

#include <gmock/gmock.h>

#include <algorithm>

#include "platform/files/Files.h"
#include "platform/pdf/TestPDF.h"

namespace zerafin {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Optional;
using testing::UnorderedElementsAre;

constexpr auto stoppedScan =
    "A PDF content scan stopped or failed; later content may be uninspected.";

FileReport inspect(const std::string& file, const InspectionLimits& limits = {}) {
    return PDFInspector::inspect(Data(file), "test.pdf", limits);
}

// An absent feature gives an empty finding with count 0, so that a test fails on its expectations
// instead of stopping here.
Finding finding(const FileReport& report, const std::string& feature) {
    for (const Finding& finding : report.findings)
        if (finding.feature == feature) return finding;
    return {};
}

std::vector<std::string> features(const FileReport& report) {
    std::vector<std::string> keys;
    for (const Finding& finding : report.findings) keys.push_back(finding.feature);
    return keys;
}

// Without the three notes that every walked file has.
std::vector<std::string> warnings(const FileReport& report) {
    // Only for reports of walked files: with fewer than three warnings the range would be invalid.
    return {report.warnings.begin(), report.warnings.end() - 3};
}

// Each row ends before the page walk, so pages and warnings stay empty, the fixed notes included.
TEST(PDFInspector, tellsWhyAFileIsNotInspected) {
    const std::string page = onePagePDF("");
    // The late header starts at offset 1020, so its five characters end one byte beyond the 1024
    // that are searched. The encrypted file has no pages either, which shows that encryption is
    // tested first. Without a page budget the report is made anew and has no digest.
    const struct {
        const char* name;
        std::string file;
        const char* classification;
        std::optional<std::string> failure;
        bool hasDigest = true;
        std::int64_t maximumPages = 100;
    } cases[] = {
        {"PostScript", "%!PS-Adobe-3.0\n" + page, "legacy-postscript", std::nullopt},
        {"empty", "", "unknown", "No supported PDF or PostScript header was found."},
        {"late header", std::string(1020, ' ') + page, "unknown",
         "No supported PDF or PostScript header was found."},
        {"broken", "%PDF-1.7 and nothing else", "malformed-pdf",
         "The PDF container could not be parsed."},
        {"no pages", pdfFile({"<</Type/Catalog/Pages<</Type/Pages>>>>"}), "malformed-pdf",
         "The PDF container has no pages."},
        {"encrypted", pdfFile({"<</Type/Catalog>>"}, "/Encrypt<</Filter/Any>>"), "encrypted-pdf",
         "Encrypted documents are not inspected, even if a blank password can unlock them."},
        {"no budget", page, "inspection-failed", "Page budget must be positive.", false, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const FileReport report = inspect(c.file, {.maximumPages = c.maximumPages});
        EXPECT_EQ(report.classification, c.classification);
        EXPECT_EQ(report.failure, c.failure);
        EXPECT_EQ(report.sha256.has_value(), c.hasDigest);
        EXPECT_FALSE(report.inspectionComplete);
        EXPECT_THAT(report.pages, IsEmpty());
        EXPECT_THAT(report.warnings, IsEmpty());
    }
    EXPECT_THAT(finding(inspect("%!PS"), "legacy-ai").locations, ElementsAre("file"));
}

TEST(PDFInspector, readsFilesUpToTheirLimit) {
    const TemporaryFolder folder("zerafin-test-");
    const auto path = folder.path() / "page.pdf";
    const std::string page = onePagePDF("");
    writeFileAtomically(path, page);
    const auto size = static_cast<std::int64_t>(page.size());

    // Exactly the file's size is accepted; one byte less is refused below.
    const FileReport whole = PDFInspector::inspect(path, {.maximumFileBytes = size});
    EXPECT_EQ(whole.file, "page.pdf");
    EXPECT_EQ(whole.classification, "pdf-compatible-artwork");
    EXPECT_EQ(PDFInspector::inspect(path, {.maximumFileBytes = size - 1}).failure,
              "File exceeds the 32 MiB inspection limit.");
    EXPECT_THAT(PDFInspector::inspect(folder.path() / "missing.pdf", {}).failure,
                Optional(testing::StartsWith("The file could not be read (2).")));
}

TEST(PDFInspector, findsNothingOnABlankPage) {
    const FileReport report = inspect(onePagePDF("", "", {}, "/Rotate 90"));
    EXPECT_EQ(report.classification, "pdf-compatible-artwork");
    // Rotation is reported beside the size and doesn't swap it: the page stays 200 by 100.
    EXPECT_THAT(report.pages, ElementsAre(PageSummary{1, 200, 100, 90}));
    EXPECT_THAT(features(report), ElementsAre("private-semantics"));
    EXPECT_THAT(report.findings[0].locations, ElementsAre("page 1"));
    EXPECT_THAT(warnings(report), IsEmpty());
    EXPECT_TRUE(report.inspectionComplete);
}

TEST(PDFInspector, recordsWhatContentDraws) {
    struct Expected {
        const char* feature;
        std::int64_t count;
        const char* location;  // the first
        const char* detail;    // the first; "" for none
    };
    // Only operators are numbered, so in "0 0 m 9 9 l S" the S is number 3. In the second case f*
    // paints two rectangles and is compound; n clears the path after it, so B with its one
    // rectangle isn't. The colour case counts 4: the declared resource, then g, cs and CS. Its
    // first location is the resource, since resources are recorded before the content is scanned.
    const struct {
        const char* content;
        std::vector<Expected> findings;
    } cases[] = {
        {"0 0 m 9 9 l S",
         {{"line-segments", 1, "page 1/op 2 l", ""},
          {"painted-paths", 1, "page 1/op 3 S", "S"},
          {"path-moves", 1, "page 1/op 1 m", ""},
          {"stroked-paths", 1, "page 1/op 3 S", ""}}},
        {"0 0 9 9 re 1 1 2 2 re f* 0 0 1 1 re n 0 0 1 1 re B",
         {{"compound-paths", 1, "page 1/op 3 f*", ""},
          {"evenodd-fill", 1, "page 1/op 3 f*", ""},
          {"filled-paths", 2, "page 1/op 3 f*", ""},
          {"painted-paths", 2, "page 1/op 3 f*", "f*"},
          {"rectangle-paths", 4, "page 1/op 1 re", ""},
          {"stroked-paths", 1, "page 1/op 7 B", ""}}},
        {"1 2 3 4 v W* n W n 2 w 1 0 0 1 0 0 cm /Sh sh",
         {{"bezier-curves", 1, "page 1/op 1 v", ""},
          {"clipping", 2, "page 1/op 2 W*", "even-odd"},
          {"shadings", 1, "page 1/op 8 sh", ""},
          {"stroke-style", 1, "page 1/op 6 w", "w"},
          {"transforms", 1, "page 1/op 7 cm", ""}}},
        {"0 g /DeviceRGB cs /Profile CS /Half gs",
         {{"color-spaces", 4, "page 1/resource ColorSpace/Profile", "ICCBased"},
          {"transparency", 2, "page 1/resource ExtGState/Half", "fill alpha 0.5"}}},
        {"/F1 12 Tf (a)Tj [(b)]TJ /Layer BMC",
         {{"font-selection", 1, "page 1/op 1 Tf",
           "F1; nominal Tf size 12.0; transformed display size not evaluated"},
          {"marked-content", 1, "page 1/op 4 BMC", ""},
          {"text", 2, "page 1/op 2 Tj", ""}}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.content);
        // Only the case with gs gets resources, since declared ones would add findings of their
        // own to the others.
        const bool usesResources = std::string_view(c.content).find("gs") != std::string_view::npos;
        const FileReport report = inspect(onePagePDF(
            c.content,
            usesResources ? "/ColorSpace<</Profile[/ICCBased 5 0 R]>>/ExtGState<</Half<</ca 0.5>>>>"
                          : ""));
        std::vector<std::string> expected = {"private-semantics"};
        for (const Expected& e : c.findings) {
            SCOPED_TRACE(e.feature);
            expected.push_back(e.feature);
            const Finding found = finding(report, e.feature);
            EXPECT_EQ(found.count, e.count);
            ASSERT_THAT(found.locations, testing::Not(IsEmpty()));
            EXPECT_EQ(found.locations[0], e.location);
            EXPECT_EQ(found.details.empty() ? "" : found.details[0], e.detail);
            EXPECT_NE(found.title, "");
            EXPECT_NE(found.consequence, "");
        }
        // The whole list is compared, so a finding too many fails as well.
        std::sort(expected.begin(), expected.end());
        EXPECT_EQ(features(report), expected);
        EXPECT_THAT(warnings(report), IsEmpty());
    }
}

TEST(PDFInspector, inventoriesInheritedResources) {
    // These stand on the page tree node and both pages inherit them, so an entry that counts does
    // so twice. Some are there to be passed over: F3 is no dictionary, ca 1 is opaque, and an
    // SMask of None masks nothing.
    const std::string resources =
        "<</Font<</F1<</BaseFont/Sample/Subtype/TrueType/ToUnicode 5 0 "
        "R/FontDescriptor<</FontFile2 5 0 R>>>>/F2<<>>/F3 "
        "7>>/ColorSpace<</A/Pattern/B[7]/C<<>>>>/ExtGState<</G<</ca 1/CA "
        "0.00001/BM/Multiply/SMask<<>>/OP false/op "
        "true>>/H<</BM[/Screen]/SMask/None>>>>/Pattern<</P 1>>/Shading<</S 1>>/XObject<</I 6 0 R/N "
        "7 0 R/F 8 0 R/D<<>>>>>>";
    // Objects are numbered in the order given: 3 and 4 are the pages, 6 the image, 8 the form.
    // Private data, group and annotations belong to page 1 alone and so count once.
    const FileReport report = inspect(pdfFile(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Kids[3 0 R 4 0 R]/Resources " + resources + ">>",
         "<</Type/Page/PieceInfo<</Illustrator<<>>>>/Group<</S/Transparency>>/Annots[]>>",
         "<</Type/Page>>", pdfStream(""), pdfStream("", "/Subtype/Image/Width 640/Height 480.0"),
         pdfStream(""), pdfStream("", "/Subtype/Form")}));

    // Fonts make 4, F1 and F2 on two pages, with their texts kept once. The image's height is
    // written as a real number, 480.0, and is shown as 0.
    const struct {
        const char* feature;
        std::int64_t count;
        std::vector<std::string> details;
    } cases[] = {
        {"fonts",
         4,
         {"Sample (TrueType; embedded program declared; ToUnicode present)",
          "unnamed font (unknown type; embedded program not confirmed; ToUnicode absent)"}},
        {"color-spaces", 2, {"Pattern"}},
        {"color-spaces-unassessed", 2, {}},
        {"transparency", 2, {"stroke alpha 1e-05"}},
        {"blend-modes", 2, {"Multiply"}},
        {"soft-masks", 2, {}},
        {"overprint", 2, {}},
        {"patterns", 2, {}},
        {"shading-resources", 2, {}},
        {"image-resources", 2, {"640 × 0; image pixels are not decoded"}},
        {"unknown-xobject", 2, {}},
        {"illustrator-private-data", 1, {}},
        {"transparency-group", 1, {"Transparency"}},
        {"annotations", 1, {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.feature);
        EXPECT_EQ(finding(report, c.feature).count, c.count);
        EXPECT_EQ(finding(report, c.feature).details, c.details);
    }
    // The one more is private-semantics; the form is declared but never drawn and adds nothing.
    EXPECT_EQ(report.findings.size(), std::size(cases) + 1);
    EXPECT_THAT(finding(report, "patterns").locations,
                ElementsAre("page 1/resource Pattern/P", "page 2/resource Pattern/P"));
    EXPECT_EQ(report.classification, "pdf-with-private-data-no-confirmed-artwork");
    // The resource warnings arise on both pages, yet each is listed once.
    EXPECT_THAT(warnings(report),
                UnorderedElementsAre("Annotation appearance content was not traversed.",
                                     "Soft-mask internals were not traversed.",
                                     "Pattern content was not traversed.",
                                     "Unknown XObject content was not traversed.",
                                     testing::StartsWith("Private data is present but no path")));
    EXPECT_FALSE(report.inspectionComplete);
}

TEST(PDFInspector, warnsOfContentItCannotJudge) {
    // The first case surrounds its bare foo with a string, names, a number and a comment, none of
    // which is an operator. 1.5.2 can't be read as a number and is taken for one. A backslash
    // escapes the bracket after it: (\) never ends, while (a\)) is a whole string. A > inside a
    // string doesn't close the dictionary around it.
    const struct {
        std::string content;
        std::vector<std::string> warnings;
        const char* feature = nullptr;
        const char* detail = nullptr;
    } cases[] = {
        {"0 g foo (foo) <</foo/foo>> 1e3 true null % foo",
         {"Unknown operators prevent a complete semantic inventory."},
         "unknown-operators",
         "foo"},
        {"1.5.2 w",
         {"Unknown operators prevent a complete semantic inventory."},
         "unknown-operators",
         "1.5.2"},
        {"BI /W 1 ID x EI f",
         {"Inline image data stops inspection of the rest of its content stream.",
          "Inline image stream was not interpreted.", stoppedScan},
         "inline-images"},
        {"0 g (\\)", {"Unterminated PDF string.", stoppedScan}},
        {"(a\\))Tj", {}, "text"},
        {"/Span <</ActualText (a > b > foo)>> BDC EMC", {}, "marked-content"},
        {"/Gone Do", {"An XObject reference could not be resolved."}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.content);
        const FileReport report = inspect(onePagePDF(c.content));
        EXPECT_EQ(warnings(report), c.warnings);
        EXPECT_EQ(report.inspectionComplete, c.warnings.empty());
        if (c.feature) {
            EXPECT_THAT(features(report), Contains(c.feature));
        }
        if (c.detail) {
            EXPECT_THAT(finding(report, c.feature).details, ElementsAre(c.detail));
        }
    }
}

TEST(PDFInspector, followsForms) {
    // The form uses the page's font, draws itself and leaves the page's path alone.
    const std::string form = pdfStream("0 0 1 1 re f /Self Do /Shared cs",
                                       "/Subtype/Form/Resources<</XObject<</Self 5 0 R>>>>");
    const FileReport report =
        inspect(onePagePDF("0 0 m /X Do 1 1 m f /X Do",
                           "/XObject<</X 5 0 R>>/ColorSpace<</Shared[/Lab<<>>]>>", {form}));
    // X twice from the page and Self twice from inside it; Self is counted but not entered.
    EXPECT_EQ(finding(report, "form-xobjects").count, 4);
    // Numbering runs on through a form: the first Do is 2 and the form's re is 3. The form's four
    // operators and the page's next two put the second Do at 9.
    EXPECT_THAT(finding(report, "rectangle-paths").locations,
                ElementsAre("page 1/op 2 Do/op 3 re", "page 1/op 9 Do/op 10 re"));
    // The page's path has one move before the form and one after it. Had the form's painting
    // cleared the path, f would find a single move and this would be 0.
    EXPECT_EQ(finding(report, "compound-paths").count, 1);
    // The form's own resources lack Shared, so it is looked up in the page's; an unresolved name
    // would be listed as a detail itself.
    EXPECT_THAT(finding(report, "color-spaces").details, ElementsAre("Lab"));
    EXPECT_THAT(warnings(report), ElementsAre("Nested/cyclic Form XObject limit reached."));
}

// Five forms, objects 5 to 9, paint once each, and all but the last draw the next. With a depth of
// 4 the fifth isn't entered, so 4 paints are counted; a depth of 5 is just enough for a complete
// report.
TEST(PDFInspector, entersFormsToTheirDepth) {
    std::vector<std::string> forms;
    for (int next = 6; next < 10; ++next)
        forms.push_back(pdfStream("f /X Do", "/Subtype/Form/Resources<</XObject<</X " +
                                                 std::to_string(next) + " 0 R>>>>"));
    forms.push_back(pdfStream("f", "/Subtype/Form"));
    const std::string file = onePagePDF("/X Do", "/XObject<</X 5 0 R>>", forms);
    EXPECT_EQ(finding(inspect(file, {.maximumDepth = 4}), "painted-paths").count, 4);
    EXPECT_TRUE(inspect(file, {.maximumDepth = 5}).inspectionComplete);
}

TEST(PDFInspector, knowsPagesThatOnlySayWhatIsMissing) {
    // The notice is found whatever its letter case, in a string inside a TJ array and in
    // hexadecimal UTF-16 text. It must lie within one string: the last case splits it over two and
    // counts as ordinary text.
    const struct {
        const char* content;
        bool isPlaceholder;
    } cases[] = {
        {"(This file was SAVED without PDF Content.)Tj", true},
        {"[5(use Create PDF Compatible File)]TJ", true},
        {"0 0 "
         "<FEFF0073006100760065006400200077006900740068006F00750074002000500044004600200063006F006E"
         "00740065006E0074>\"",
         true},
        {"[(saved without )(PDF content)]TJ", false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.content);
        const FileReport report = inspect(onePagePDF(c.content));
        EXPECT_EQ(report.classification,
                  c.isPlaceholder ? "private-only-or-placeholder" : "pdf-compatible-artwork");
        EXPECT_EQ(report.failure.has_value(), c.isPlaceholder);
        EXPECT_EQ(report.inspectionComplete, !c.isPlaceholder);
    }
}

TEST(PDFInspector, staysWithinItsBudgets) {
    // Both pages are the same object, with three operators and two fonts. Together they take 6
    // operations and 4 resources, exactly what the first case allows.
    const std::string twoPages =
        pdfFile({"<</Type/Catalog/Pages 2 0 R>>",
                 "<</Kids[3 0 R 3 0 R]/Resources<</Font<</B<<>>/A<<>>>>>>>>",
                 "<</Type/Page/Contents 4 0 R>>", pdfStream("0 0 m 1 1 l S")});
    // 257 references to one stream, one more than the limit. The warning about foo comes before
    // the one about the count, so streams within the limit are scanned.
    const std::string manyStreams = [] {
        std::string contents;
        for (int i = 0; i < 257; ++i) contents += "4 0 R ";
        return pdfFile({"<</Type/Catalog/Pages 2 0 R>>", "<</Kids[3 0 R]>>",
                        "<</Type/Page/Contents[" + contents + "]>>", pdfStream("foo")});
    }();
    // With the f this makes 8 MiB and 2 bytes; the next one comes to exactly 8 MiB and passes.
    const std::string largeContent = onePagePDF(std::string((8 << 20) + 1, ' ') + "f");
    const std::string fullContent = onePagePDF(std::string((8 << 20) - 1, ' ') + "f");

    // Where operators or resources run out on page 1, page 2 isn't even listed, though the page
    // limit would allow it.
    const struct {
        const char* name;
        const std::string& file;
        InspectionLimits limits;
        std::vector<std::string> warnings;
        std::size_t pages;
    } cases[] = {
        {"enough",
         twoPages,
         {.maximumPages = 2, .maximumOperations = 6, .maximumResources = 4},
         {},
         2},
        {"pages",
         twoPages,
         {.maximumPages = 1},
         {"Only the first 1 of 2 pages were inspected."},
         1},
        {"operators",
         twoPages,
         {.maximumOperations = 2},
         {"Operator count limit reached.", stoppedScan},
         1},
        {"resources", twoPages, {.maximumResources = 1}, {"Resource inventory limit reached."}, 1},
        {"streams",
         manyStreams,
         {},
         {"Unknown operators prevent a complete semantic inventory.",
          "Page content stream count exceeded 256."},
         1},
        {"bytes", largeContent, {}, {"Decoded content exceeds 8 MiB."}, 1},
        {"just enough bytes", fullContent, {}, {}, 1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const FileReport report = inspect(c.file, c.limits);
        EXPECT_EQ(warnings(report), c.warnings);
        EXPECT_EQ(report.pages.size(), c.pages);
        EXPECT_EQ(report.inspectionComplete, c.warnings.empty());
    }
    // The first entries of a category are those that count.
    EXPECT_THAT(finding(inspect(twoPages, {.maximumResources = 1}), "fonts").locations,
                ElementsAre("page 1/resource Font/A"));
}

TEST(PDFInspector, reportsWhatAFileHasLost) {
    // Object 9 doesn't exist, and stream 5 has an unknown filter. Each costs a warning and the
    // rest goes on: the lost page stays page 1, and f, in the stream after the lost one, is
    // operator 1 of page 2.
    const FileReport report = inspect(pdfFile(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Kids[9 0 R 3 0 R]/MediaBox[0 0 5 5]>>",
         "<</Type/Page/Contents[5 0 R 4 0 R]>>", pdfStream("f"), pdfStream("x", "/Filter/Lost")}));
    EXPECT_EQ(report.pages.size(), 2u);
    EXPECT_THAT(warnings(report), ElementsAre("A page dictionary is unavailable.",
                                              "A content stream could not be decoded."));
    EXPECT_THAT(finding(report, "painted-paths").locations, ElementsAre("page 2/op 1 f"));
}

TEST(ScanState, capsTextsButNotCounts) {
    // 15 pages share one content of 16 operators: 15 colour spaces with names of over 200
    // characters, and f.
    std::string kids, contents;
    for (int i = 0; i < 15; ++i) {
        kids += "3 0 R ";
        contents += "/Name" + std::to_string(i) + std::string(200, 'x') + " cs ";
    }
    const FileReport report =
        inspect(pdfFile({"<</Type/Catalog/Pages 2 0 R>>", "<</Kids[" + kids + "]>>",
                         "<</Type/Page/Contents 4 0 R>>", pdfStream(contents + "f")}));
    const Finding spaces = finding(report, "color-spaces");
    // 15 names on each of 15 pages make 225, while 12 locations and 12 details are kept, each
    // detail cut to 180 characters.
    EXPECT_EQ(spaces.count, 15 * 15);
    EXPECT_EQ(spaces.locations.size(), 12u);
    ASSERT_EQ(spaces.details.size(), 12u);
    EXPECT_EQ(spaces.details[0].size(), 180u);
    // Operator numbers run on across pages: 12 pages of 16 make 192. Pages 13 to 15 are counted
    // without a location.
    EXPECT_EQ(finding(report, "painted-paths").locations.back(), "page 12/op 192 f");
}

}  // namespace
}  // namespace zerafin
