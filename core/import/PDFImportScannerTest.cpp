/*
 * Scans one-page PDFs made from short content streams and compares the resulting objects, issues,
 * coverage and outcomes with what is expected. Tables of cases cover painting, equivalent
 * spellings and omissions, and the tests of limits go just up to a budget and then one step beyond
 * it. Issues begin with the number of their operator, counted from 1 through the content, so
 * adding an operator to a case shifts the numbers that it expects.
 */
#include "core/import/PDFImportScanner.h"

#include <gmock/gmock.h>

#include "core/document/NativeDocumentContent.h"
#include "core/import/TestScan.h"
#include "platform/path/TestPathMeasures.h"

namespace zerafin {
namespace {

using test::PageScan;
using test::scanPage;
using testing::Contains;
using testing::ElementsAre;
using testing::EndsWith;
using testing::IsEmpty;
using testing::Not;
using testing::Pair;

using Strings = std::vector<std::string>;

std::string repeated(std::string_view text, int count) {
    std::string result;
    while (count-- > 0) result += text;
    return result;
}

// The page is 200 × 100 points.
TEST(PDFImportScanner, makesObjectsOfPaintedAreas) {
    // An artwork string gives left, top, width and height, then the number of contours if there
    // are several, the colour, and alpha with blend mode if they aren't plain. The top is measured
    // downwards, so 0 0 9 9 re gives 0 91 9 9. Numbers are rounded: the stroke around that square,
    // cut at the page's edge, is 9.5 wide and shows as 10.
    const struct {
        const char *name, *content;
        // In the order of painting, the lowest first.
        Strings artwork;
    } cases[] = {
        {"fill", "0 0 100 50 re f", {"0 50 100 50 sRGB 0 0 0"}},
        {"colours and their range",
         "1.2 .5 -3 rg 0 0 9 9 re f .25 g 0 0 9 9 re f",
         {"0 91 9 9 sRGB 1 0.5 0", "0 91 9 9 Gray · gamma 2.2 0.25"}},
        {"CMYK with the generic profile",
         "0 1 .5 0 k 0 0 9 9 re f",
         {"0 91 9 9 ICC CMYK 0 1 0.5 0"}},
        {"the stroke is an area above the fill",
         "1 0 0 RG 10 w 20 20 60 40 re B",
         {"20 40 60 40 sRGB 0 0 0", "15 35 70 50 ×2 sRGB 1 0 0"}},
        {"non-zero", "0 0 90 90 re 10 10 9 9 re f", {"0 10 90 90 sRGB 0 0 0"}},
        {"even-odd", "0 0 90 90 re 10 10 9 9 re f*", {"0 10 90 90 ×2 sRGB 0 0 0"}},
        {"dashes", "4 w[6 3]0 d 0 50 m 30 50 l S", {"0 48 30 4 ×4 sRGB 0 0 0"}},
        {"square caps", "4 w 2 J 50 50 m 50 50 l S 10 50 m 20 50 l S", {"8 48 14 4 sRGB 0 0 0"}},
        {"a phase", "4 w[6 3]6 d 0 50 m 12 50 l S", {"3 48 6 4 sRGB 0 0 0"}},
        {"solid again", "4 w[6 3]0 d[]0 d 0 50 m 30 50 l S", {"0 48 30 4 sRGB 0 0 0"}},
        {"a pen of the user's space",
         "10 0 0 1 0 0 cm 2 w 5 20 m 5 80 l S",
         {"40 20 20 60 sRGB 0 0 0"}},
        {"caps",
         "10 w 2 J 50 50 m 60 50 l S 1.5 J 3 J 50 50 m 60 50 l S",
         {"45 45 20 10 sRGB 0 0 0", "45 45 20 10 sRGB 0 0 0"}},
        {"a clip works after its own operator",
         "0 0 50 50 re W f 0 0 90 90 re f q 10 10 5 5 re W* n 0 0 90 90 re f Q 0 0 90 90 re f 60 "
         "60 9 9 re f",
         {"0 50 50 50 sRGB 0 0 0", "0 50 50 50 sRGB 0 0 0", "10 85 5 5 sRGB 0 0 0",
          "0 50 50 50 sRGB 0 0 0"}},
        {"what the page shows", "-50 -50 100 100 re f", {"0 50 50 50 sRGB 0 0 0"}},
        {"a path ends with its paint",
         "0 0 m 9 0 l 9 9 l f 50 50 l 60 60 l 70 0 l f h f",
         {"0 91 9 9 sRGB 0 0 0"}},
        {"a path outlives colours and states",
         "0 0 9 9 re q 1 0 0 rg Q 0 1 0 rg f",
         {"0 91 9 9 sRGB 0 1 0"}},
        {"alpha and blending",
         "/G gs 0 0 9 9 re B",
         {"0 91 9 9 sRGB 0 0 0 /0.5 color-burn", "0 90 10 10 ×2 sRGB 0 0 0 /0.25 color-burn"}},
    };
    // Some cases in numbers. Dashes of 6 with gaps of 3 on a line of 30 start at 0, 9, 18 and 27,
    // which makes four contours with the last cut short. With a phase of 6 the line starts in a
    // gap, and its dash runs from 3 to 9. Square caps of a pen of 4 add 2 at both ends, so a line
    // from 10 to 20 covers 8 to 22, while the line without length next to it leaves nothing.
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // The graphics state G is there for every case, but works only where the content calls it.
        const PageScan scan =
            scanPage(onePagePDF(c.content, "/ExtGState<</G<</ca .5/CA .25/BM/ColorBurn>>>>"));
        EXPECT_EQ(scan.artwork(), c.artwork);
        // Paint outside the clip or the page must vanish without an issue, like the last rectangle
        // of the clip case, which lies at 60 60 while the clip ends at 50.
        EXPECT_THAT(scan.issues, IsEmpty());
        for (const auto& object : scan.objects) EXPECT_TRUE(object.isValid());
    }
}

TEST(PDFImportScanner, drawsEquivalentPathsAlike) {
    // In the case with a transform, x becomes 2x + 5 and y becomes 3y + 5: (9, 9) goes to (23,
    // 32), (20, 30) to (45, 95) and (40, 20) to (85, 65). The last case differs from whole numbers
    // by 0.0000004, which snapping removes.
    const std::pair<const char*, const char*> cases[] = {
        {"9 9 m 20 90 90 20 v f", "9 9 m 9 9 20 90 90 20 c f"},
        {"9 9 m 20 90 90 20 y f", "9 9 m 20 90 90 20 90 20 c f"},
        {"2 0 0 3 5 5 cm 9 9 m 20 30 40 20 v f", "23 32 m 23 32 45 95 85 65 c f"},
        {"9 8 -7 6 re f", "9 8 m 2 8 l 2 14 l 9 14 l h f"},
        {"9 9 m 50 9 l 50 50 l s", "9 9 m 50 9 l 50 50 l h S"},
        {"9 9 m 50 9 l 50 50 l b*", "9 9 m 50 9 l 50 50 l h B*"},
        {"9 9 m 50 9 l 50 50 l F", "9 9 m 50 9 l 50 50 l f"},
        {"9.9999996 9 m 50 9 l 50 50 l f", "10 9 m 50 9 l 50 50 l f"},
    };
    for (const auto& [one, other] : cases) {
        SCOPED_TRACE(one);
        const PageScan a = scanPage(onePagePDF(one)), b = scanPage(onePagePDF(other));
        // Two empty pages would agree as well, so at least one object is required.
        ASSERT_FALSE(a.objects.empty());
        ASSERT_EQ(a.objects.size(), b.objects.size());
        for (std::size_t i = 0; i < a.objects.size(); ++i)
            EXPECT_EQ(a.objects[i].path(), b.objects[i].path());
    }
    // The counterpart to the last case: a difference of 0.00001 is real and must survive the
    // snapping.
    EXPECT_NE(scanPage(onePagePDF("9.99999 9 m 50 9 l 50 50 l f")).objects[0].path(),
              scanPage(onePagePDF("10 9 m 50 9 l 50 50 l f")).objects[0].path());
}

// Clip and paint are the same dots, but for the rounding of their numbers.
TEST(PDFImportScanner, fillsDotsThatAreClippedToThemselves) {
    // Writes 20 circles in five columns and four rows, with numbers divided by the unit and
    // rounded to four places. All lie within the page: the last one ends at 174.1 across and 92
    // up.
    const auto dots = [](double unit) {
        std::string content;
        for (int i = 0; i < 20; ++i) {
            // i / 5 is a whole-number division and gives the row, while i % 5 gives the column.
            const Path dot = Path::ellipse({10.3 + i % 5 * 36.7, 5.1 + i / 5 * 23.3, 17, 17});
            for (const PathElement& element : dot.elements()) {
                for (int k = 0; k < element.pointCount(); ++k)
                    for (const double value : {element.points[k].x, element.points[k].y})
                        content += std::to_string(std::round(value / unit * 1e4) / 1e4) + " ";
                content += element.kind == PathElement::move    ? "m "
                           : element.kind == PathElement::cubic ? "c "
                                                                : "h ";
            }
        }
        return content;
    };
    // The clip is written in page units and the paint in units of 0.24, which the transform scales
    // back. The same circles thus arrive with slightly different rounding, and their edges nearly
    // coincide.
    const PageScan scan =
        scanPage(onePagePDF(dots(1) + "W n .24 0 0 .24 0 0 cm " + dots(0.24) + "f"));
    EXPECT_THAT(scan.issues, IsEmpty());
    // One fill operator makes one object, however many circles it has.
    ASSERT_EQ(scan.objects.size(), 1u);
    // A circle with radius 8.5 has an area of about 227, and 20 of them about 4540. Losing even
    // one would go far beyond the tolerance of 2.
    EXPECT_NEAR(area(scan.objects[0].path()), 20 * M_PI * 8.5 * 8.5, 2);
}

TEST(PDFImportScanner, omitsWhatItCannotKeep) {
    constexpr const char* omitted =
        "Path paint depends on unsupported graphics state and was omitted.";
    // Names the colour although only the width is at fault, since paintStroke has one message for
    // its reasons and puts the stroke's failure text into it.
    constexpr const char* hairline =
        "Stroke using unsupported color space or pattern or a device-dependent hairline was "
        "omitted.";
    constexpr const char* flat =
        "A filled shape without width or height, which shows as a thin line, was omitted.";
    const struct {
        std::string content;
        Strings issues;  // each with the number of its operator
        // Cases that leave this out expect that nothing is painted.
        std::size_t objects = 0;
    } cases[] = {
        {"Q 0 0 9 9 re f", {"1: Unbalanced graphics-state restore.", std::string("3: ") + omitted}},
        {"0 0 0 0 0 0 cm", {"1: Singular or excessive transform."}},
        {"1000000 0 0 1000000 0 0 cm 1000000 0 0 1000000 0 0 cm",
         {"2: Singular or excessive transform."}},
        {"10000000 0 m", {}},
        {"20000000 0 m", {"1: Invalid or excessive numeric operand."}},
        {"1 (2) m", {"1: Invalid or excessive numeric operand."}},
        {"/RelativeColorimetric ri 0 0 9 9 re f", {}, 1},
        {"/Perceptual ri", {"1: A non-default rendering intent requires preserved appearance."}},
        {"0 w 0 0 9 9 re S", {std::string("3: ") + hairline}},
        // Shapes without area show as thin lines, unless they are cut away or stroked, too.
        {"20 50 160 0 re 0 0 9 9 re f", {std::string("3: ") + flat}, 1},
        {"60 50 m 47.273 50.018 34.545 50.035 21.818 50.053 c 34.545 50.035 47.273 50.018 60 50 c "
         "f",
         {std::string("4: ") + flat}},
        {"20 50 m 60 90 l 90 50 l 60 90 l f", {std::string("5: ") + flat}},
        {"20 50 160 .0001 re f 20 50 m 60 90 l 60 50 l 20 90 l f", {}, 2},
        // Many tiny ones are still none that anybody sees. What counts is their size on the page.
        {repeated("50 50 m 50.4 50 l h 50 50 m 50 49.7 50.3 49.5 50.4 49.3 c "
                  "50.3 49.5 50 49.7 50 50 c ",
                  20) +
             "0 0 9 9 re f",
         {},
         1},
        {"9 0 0 9 0 0 cm 5 5 .1 0 re f 5 5 .2 0 re f", {std::string("5: ") + flat}},
        {"0 0 9 9 re W n 20 50 160 0 re f", {}},
        {"20 50 m 90 50 l B", {}, 1},
        {"[.0001]0 d 0 0 m 200 0 l S", {std::string("4: ") + hairline}},
        {"[0 0]0 d", {"1: Zero-length dash array."}},
        {"[1 -1]0 d", {"1: Invalid dash lengths."}},
        {"1 0 d", {"1: Unsupported dash array."}},
        {"[" + repeated("1 ", 129) + "]0 d", {"1: Unsupported dash array."}},
        {".5 M 7 j", {}},
        {"/Pattern cs/P scn 0 0 9 9 re f",
         {"4: Fill using color space /Pattern (including unsupported pattern/spot/calibrated "
          "colors) was omitted."}},
        // Paint comes back with a state that was saved before.
        {"q /No gs 0 0 9 9 re f Q 0 0 9 9 re f",
         {"2: Unresolved graphics state.", std::string("4: ") + omitted},
         1},
        // The path remembers that a part of it is missing.
        {"q /No gs 0 0 9 9 re Q f 0 0 9 9 re f",
         {"2: Unresolved graphics state.", std::string("5: ") + omitted},
         1},
        {"q /No gs 0 0 9 9 re Q W n 0 0 9 9 re f",
         {"2: Unresolved graphics state.",
          "6: An unsupported clip prevents later editable paint until graphics-state restoration.",
          std::string("8: ") + omitted}},
        {"0 0 9 9 re f BI/W 1/H 1 ID \1 EI 0 0 9 9 re f",
         {"3: Inline image content requires preserved PDF appearance."},
         1},
        {"q 0 0 9 9 re f", {"3: An unbalanced graphics-state stack was encountered."}, 1},
        {repeated("q ", 129) + "0 0 9 9 re f",
         {"129: Graphics-state depth limit reached.",
          "129: An unbalanced graphics-state stack was encountered."}},
    };
    // Some cases in numbers. The two large scales are fine one by one, but together make
    // 1,000,000,000,000. Under a scale of 9 a flat shape of 0.1 is 0.9 long on the page and goes
    // unnoticed, while one of 0.2 is 1.8 long and is reported. 129 dash lengths are one too many.
    // The 129th save ends the scan, so the rectangle after it isn't painted.
    for (const auto& c : cases) {
        // Some contents are generated and long; their beginning is enough to tell them apart.
        SCOPED_TRACE(c.content.substr(0, 60));
        const PageScan scan = scanPage(onePagePDF(c.content));
        Strings expected;
        for (const auto& issue : c.issues) expected.push_back("op " + issue);
        // Compares the whole list, so an additional issue fails a case just as a missing one does.
        EXPECT_EQ(scan.issues, expected);
        EXPECT_EQ(scan.objects.size(), c.objects);
    }
}

TEST(PDFImportScanner, stopsAtThePagesBudgets) {
    const std::string complexity = "Editable import complexity limit reached.";
    const auto isStopped = [](const PageScan& scan) { return !scan.isComplete; };

    // With the rectangle and its fill these are exactly 100,000 operators, the most that a page
    // may have.
    const PageScan full = scanPage(onePagePDF(repeated("n ", 99'998) + "0 0 9 9 re f"));
    EXPECT_EQ(full.objects.size(), 1);
    EXPECT_FALSE(isStopped(full));
    // One more, and the fill is operator 100,001: the scan ends before it, and the rectangle is
    // never painted.
    const PageScan over = scanPage(onePagePDF(repeated("n ", 99'999) + "0 0 9 9 re f"));
    EXPECT_THAT(over.objects, IsEmpty());
    EXPECT_TRUE(isStopped(over));
    EXPECT_THAT(over.issues, ElementsAre("op 100001: " + complexity));

    // A rectangle counts as four segments, so these are 20,000 and just fit. The extra move goes
    // over, and the issue is expected at the operator after it, which is number 5002.
    const std::string segments = repeated("0 0 9 9 re ", 5000);
    EXPECT_THAT(scanPage(onePagePDF(segments + "n")).issues, IsEmpty());
    EXPECT_THAT(scanPage(onePagePDF(segments + "0 0 m n")).issues,
                ElementsAre("op 5002: " + complexity));

    // One fill more than there are places for outcomes. The objects are all kept; only the list of
    // outcomes is cut.
    const PageScan crowded = scanPage(onePagePDF(repeated("0 0 9 9 re f ", 2001)));
    EXPECT_EQ(crowded.objects.size(), 2001);
    ASSERT_EQ(crowded.outcomes.size(), 2001);
    // The last outcome that is listed as itself. The next place holds the notice, whose text also
    // becomes the page's only note.
    EXPECT_EQ(crowded.outcomes[1999].feature, "solid color");
    EXPECT_EQ(crowded.outcomes[2000].feature, "outcome detail limit");
    EXPECT_EQ(crowded.outcomes[2000].status, CoverageStatus::unassessed);
    EXPECT_THAT(crowded.notes, ElementsAre(crowded.outcomes[2000].detail));
}

// Few operators can make very many vertices.
TEST(PDFImportScanner, stopsAtWhatADocumentHolds) {
    // Eight lines of 190 units, each with a dash starting at every eighth unit, make 24 dashes a
    // line and 192 for each use of the form. The round caps add further vertices to every dash.
    std::string dashes = "2 w 1 J [4 4] 0 d ";
    for (int y = 5; y < 85; y += 10)
        dashes += "5 " + std::to_string(y) + " m 195 " + std::to_string(y) + " l ";
    // The form is drawn 200 times in a row and not within itself, so it isn't taken for a cycle.
    const PageScan scan =
        scanPage(onePagePDF(repeated("/X Do ", 200), "/XObject<</X 5 0 R>>",
                            {pdfStream(dashes + "S", "/Subtype/Form/BBox[0 0 200 100]")}));
    std::size_t vertices = 0;
    for (const auto& object : scan.objects) vertices += object.geometry.vertices().size();
    // Shows that the scan went on until the budget was nearly used up.
    EXPECT_GT(vertices, 98'000);
    // The object that would have gone over was counted but not stored.
    EXPECT_LE(vertices, NativeDocumentContent::maximumVertices);
    EXPECT_FALSE(scan.isComplete);
    EXPECT_THAT(scan.issues, Contains(EndsWith("Editable import complexity limit reached.")));
}

TEST(PDFImportScanner, tellsWhatItKept) {
    // The first fill is operator 6 and succeeds. The second is operator 11 and fails for its
    // pattern colour, and the stroke at the end fails for its width of zero.
    const PageScan scan = scanPage(onePagePDF(
        "1 0 0 1 0 0 cm 0 0 9 9 re W n 0 0 9 9 re f /Pattern cs 0 0 m 9 9 l 9 0 l f 0 w 0 0 m S"));
    const std::map<std::string, bool> coverage = {
        {"transforms", true},     {"rectangle-paths", true}, {"path-moves", true},
        {"line-segments", true},  {"clipping", true},        {"painted-paths", false},
        {"filled-paths", false},  {"color-spaces", false},   {"stroke-style", true},
        {"stroked-paths", false},
    };
    // Compares the whole map, so a feature recorded in addition fails the test. filled-paths is
    // false because one of the two fills was lost.
    EXPECT_EQ(scan.coverage, coverage);
    // The fill that was kept still counts here. Colour spaces and strokes had no success at all on
    // this page.
    EXPECT_THAT(scan.supportedCoverage, Contains("filled-paths"));
    for (const char* lost : {"color-spaces", "stroked-paths"})
        EXPECT_THAT(scan.supportedCoverage, Not(Contains(lost)));

    const ImportOutcome kept{
        .page = 1,
        .location = "page 1/op 6",
        .feature = "solid color",
        .status = CoverageStatus::supported,
        .appearance = "Managed source paint",
        .editability = "Editable path/color or gradient",
        .detail = "Editable sRGB components/profile and paint alpha retained."};
    const ImportOutcome omitted{
        .page = 1,
        .location = "page 1/op 11",
        .feature = "color/pattern",
        .status = CoverageStatus::unsupported,
        .appearance = "Available only via whole-page fallback, if offered",
        .editability = "Omitted from editable subset; review before importing",
        .detail = "color space /Pattern (including unsupported pattern/spot/calibrated colors)"};
    // Fill, fill and stroke give one outcome each; the clip gives none.
    ASSERT_EQ(scan.outcomes.size(), 3);
    EXPECT_EQ(scan.outcomes[0], kept);
    EXPECT_EQ(scan.outcomes[1], omitted);
    EXPECT_EQ(scan.outcomes[2].feature, "stroke color/pattern");
}

TEST(PDFImportScanner, limitsIssues) {
    const PageScan scan = scanPage(onePagePDF(repeated("/No gs ", 90)));
    // 80 issues and the closing line. As all 90 are of one kind, none of the later ones replaces
    // an earlier one, and those of operators 81 to 90 are left out.
    ASSERT_EQ(scan.issues.size(), 81);
    EXPECT_EQ(scan.issues[79], "op 80: Unresolved graphics state.");
    EXPECT_EQ(scan.issues[80], "Additional import issues were encountered.");
}

TEST(PDFImportScanner, namesEveryKindOfIssue) {
    std::string content;
    // Three operators a round, so the fill with ink number i is operator 3i, and the 90 rounds end
    // at operator 270. The names differ only in their number and make one kind of issue.
    for (int i = 1; i <= 90; ++i) content += "/Ink" + std::to_string(i) + " cs 0 0 9 9 re f ";
    // Adds three new kinds at operators 271, 272 and 275. The second unresolved state at 273 is of
    // a known kind and gets no place.
    const PageScan scan = scanPage(onePagePDF(content + "[0]0 d /No gs /No gs 0 0 9 9 re f"));
    const std::string ink = " (including unsupported pattern/spot/calibrated colors) was omitted.";
    ASSERT_EQ(scan.issues.size(), 81);
    EXPECT_EQ(scan.issues[0], "op 3: Fill using color space /Ink1" + ink);
    // Operator 231 is 3 times 77. The list first held inks 1 to 80, and the three new kinds then
    // took the places of 80, 79 and 78.
    EXPECT_EQ(scan.issues[76], "op 231: Fill using color space /Ink77" + ink);
    // The new kinds keep the order in which they came, as each is put last, before the closing
    // line.
    EXPECT_EQ(scan.issues[77], "op 271: Zero-length dash array.");
    EXPECT_EQ(scan.issues[78], "op 272: Unresolved graphics state.");
    EXPECT_EQ(scan.issues[79],
              "op 275: Path paint depends on unsupported graphics state and was omitted.");
    EXPECT_EQ(scan.issues[80], "Additional import issues were encountered.");
}

TEST(PDFImportScanner, appliesExtendedGraphicsStates) {
    const struct {
        // refused lists the reasons in alphabetical order, whatever the order of the entries. It
        // is empty if the whole dictionary is accepted.
        std::string entries, refused;
    } cases[] = {
        {"/Type/ExtGState/ca 1/CA 1/BM/Normal/SA false/OP false/op false/OPM 1/AIS false/TK "
         "true/RI/RelativeColorimetric/SMask/None/LW 0/ML 1/LC 2/LJ 1",
         ""},
        {"/BM/Multiply", ""},
        {"/BM/Multiply/D[[3]0]", "blend mode Multiply, extended graphics-state /D"},
        {"/BM[/Multiply/Normal]", "blend mode array/unknown"},
        {"/BM/Compatible", "blend mode Compatible"},
        {"/ca 1.5/CA -1", "invalid paint alpha"},
        {"/LW -1/ML .5/LC 3/LJ 1.5/SA 1",
         "invalid LC, invalid LJ, invalid LW, invalid ML, invalid SA"},
        {"/OPM 2/OP true/op 1/TK false/AIS true/RI/Perceptual/SMask<<>>",
         "alpha-is-shape compositing, non-knockout text compositing, overprint, overprint mode, "
         "rendering intent, soft mask"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.entries);
        // The state is set between q and Q, so the second rectangle is painted either way. Two
        // objects mean that the state was accepted, and one that it stopped the first fill.
        const PageScan scan = scanPage(onePagePDF("q/G gs 0 0 9 9 re f Q 0 0 9 9 re f",
                                                  "/ExtGState<</G<<" + c.entries + ">>>>"));
        if (c.refused.empty()) {
            EXPECT_THAT(scan.issues, IsEmpty());
            EXPECT_EQ(scan.objects.size(), 2);
            continue;
        }
        ASSERT_FALSE(scan.issues.empty());
        // Operator 2 is the gs after the q. The paint that is lost because of it is reported after
        // this issue.
        EXPECT_EQ(scan.issues[0], "op 2: Unsupported " + c.refused +
                                      "; dependent paint requires preserved appearance.");
        // The refusal is recorded when the state is set, before the outcome of the rectangle that
        // follows.
        EXPECT_EQ(scan.outcomes[0].feature, "unsupported compositing/state");
        EXPECT_EQ(scan.outcomes[0].detail, c.refused);
        EXPECT_EQ(scan.objects.size(), 1);
    }

    // 65 keys, from X10 to X74, are more than a graphics state may have. They are expected to give
    // a single issue, which names their number as excessive before it goes on to the keys.
    std::string many;
    for (int i = 10; i < 75; ++i) many += "/X" + std::to_string(i) + " 1";
    EXPECT_THAT(scanPage(onePagePDF("/G gs", "/ExtGState<</G<<" + many + ">>>>")).issues,
                ElementsAre(testing::StartsWith(
                    "op 1: Unsupported excessive extended graphics-state keys, extended")));
}

}  // namespace
}  // namespace zerafin
