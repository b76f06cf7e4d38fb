/*
 * Scans small PDF pages built in the test and checks the native artwork, gradients, issues and
 * coverage flags that come out. scanForm puts a form at object 5 and a shading at object 6,
 * scanShading puts a lone shading at object 5, and both hand the file to scanPage. Pages are 200
 * by 100 points and results count y from the top, so a 9-point square at the PDF origin reads "0
 * 91 9 9". The refusal tests also compare the reason given, because whatever is left out has to be
 * reported.
 */
#include <gmock/gmock.h>

#include "core/import/TestScan.h"

// Forms, shadings and transparency groups.
namespace zerafin {
namespace {

using test::PageScan;
using test::scanPage;
using testing::Contains;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Pair;

using Strings = std::vector<std::string>;

// Passing entries replaces the default box rather than adding to it, so callers give a /BBox of
// their own along with a matrix or group.
std::string form(std::string_view content, std::string_view entries = "/BBox[0 0 50 50]") {
    return pdfStream(content, "/Subtype/Form" + std::string(entries));
}

// The form's object can be any string, so a case can also pass a plain dictionary or an image. The
// shading runs from red at x = 0 to blue at x = 50, /G sets Screen with half the fill alpha, and
// the last parameter adds entries such as /Group to the page itself. Tests that need only the
// shading pass an empty form, which keeps the shading at object 6.
PageScan scanForm(std::string_view content, const std::string& form, std::string_view page = "") {
    return scanPage(onePagePDF(
        content, "/XObject<</X 5 0 R>>/ExtGState<</G<</BM/Screen/ca .5>>>>/Shading<</S 6 0 R>>",
        {form,
         "<</ShadingType 2/ColorSpace/DeviceRGB/Coords[0 0 50 0]/Extend[true "
         "true]/Function<</FunctionType 2/Domain[0 1]/N 1/C0[1 0 0]/C1[0 0 1]>>>>"},
        page));
}

// In the first case the reversed box [50 50 0 0] is read as 0 to 50, the matrix moves it to 10 to
// 60, and the page's cm doubles x only: 20 to 120 across, with its top at 100 - 60 = 40. In the
// second the form leaves two open q, a green fill, a clip and a stray operand behind, and still
// the page's next square must come out red and uncut.
TEST(PDFImportForms, areDrawnInPlace) {
    // In the third case the page's W takes effect only with its painting operator, so the form's
    // square at 20 20 isn't clipped, while the later 20-point square is cut to 9. The form's
    // unpainted rectangle must not join the page's path. The fourth form has no /Resources and
    // finds /G on the page.
    const struct {
        const char *name, *content;
        std::string form;
        Strings artwork;
    } cases[] = {
        {"placed by their matrix and cut at their box",
         "2 0 0 1 0 0 cm/X Do",
         form("0 0 90 90 re f", "/BBox[50 50 0 0]/Matrix[1 0 0 1 10 10]"),
         {"20 40 100 50 sRGB 0 0 0"}},
        {"inherit the state and keep theirs",
         "1 0 0 rg/X Do 0 0 9 9 re f",
         form("0 0 5 5 re f 0 1 0 rg 0 0 1 1 re W n q q /No"),
         {"0 95 5 5 sRGB 1 0 0", "0 91 9 9 sRGB 1 0 0"}},
        {"leave the path alone",
         "0 0 9 9 re W/X Do f 0 0 20 20 re f",
         form("20 20 5 5 re f 1 1 2 2 re"),
         {"20 75 5 5 sRGB 0 0 0", "0 91 9 9 sRGB 0 0 0", "0 91 9 9 sRGB 0 0 0"}},
        {"find the page's resources",
         "/X Do",
         form("/G gs 0 0 9 9 re f"),
         {"0 91 9 9 sRGB 0 0 0 /0.5 screen"}},
        {"outside the clip", "60 60 9 9 re W n/X Do", form("0 0 9 9 re f"), {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const PageScan scan = scanForm(c.content, c.form);
        EXPECT_EQ(scan.artwork(), c.artwork);
        EXPECT_THAT(scan.issues, IsEmpty());
        // The form outside the clip paints nothing but still counts as imported, since nothing
        // visible of it is lost.
        EXPECT_THAT(scan.coverage, Contains(Pair("form-xobjects", true)));
    }
}

// A refusal may cost no more than the form: the page's own square after Do must appear in each
// case. A form that fails part-way keeps what it painted before the failure, here the 5-point
// square at "0 95 5 5".
TEST(PDFImportForms, areRefusedWithTheirReason) {
    const struct {
        // The form that draws /X has no /Resources, so it finds the page's /X, which is itself.
        // The matrix [1 1 1 1 0 0] has the determinant 1 * 1 - 1 * 1 = 0 and would flatten
        // everything to a line. The form that begins with EMC is left at once, before its square
        // is painted.
        std::string form, issue;
        Strings artwork;  // after which the page paints 0 0 9 9
    } cases[] = {
        {"<<>>", "Unresolved XObject.", {}},
        {pdfStream("", "/Subtype/Image"),
         "Image/XObject paint is not imported as editable artwork.",
         {}},
        {form("0 0 9 9 re f", "/BBox[0 0 9 9]/OC 7"),
         "The XObject was omitted because its layer visibility could not be resolved.",
         {}},
        {form("0 0 9 9 re f", "/BBox[0 0 9 9]/OC<<>>"),
         "Optional content with unresolved or conditional visibility was omitted.",
         {}},
        {form("", "/BBox[0 0 9 9]/Matrix[1 0 0 1 10]"), "Invalid Form matrix.", {}},
        {form("", "/BBox[0 0 9 9]/Matrix[1 0 0 1 10000001 0]"), "Invalid Form transform.", {}},
        {form("", "/BBox[0 0 9 9]/Matrix[1 1 1 1 0 0]"), "Singular Form transform.", {}},
        {form("", "/BBox[0 0 9]"), "Missing Form bounding box.", {}},
        {form("", "/BBox[0 0 9/A]"), "Invalid Form bounding box.", {}},
        {form("", "/BBox[0 0 9 9]/Group<</S/Transparency>>"),
         "Form transparency group requires preserved appearance.",
         {}},
        {form("", "/BBox[0 0 9 9]/Filter/Unknown"), "Unreadable Form stream.", {}},
        {form("0 0 5 5 re f/X Do"),
         "Cyclic or excessively nested Form XObject.",
         {"0 95 5 5 sRGB 0 0 0"}},
        {form("EMC 0 0 5 5 re f"), "Unbalanced marked-content scope.", {}},
        {form("0 0 5 5 re f BT"),
         "Unterminated Form text or marked-content scope prevents complete text coverage.",
         {"0 95 5 5 sRGB 0 0 0"}},
        {form("/P BMC"),
         "Unterminated Form text or marked-content scope prevents complete text coverage.",
         {}},
        {form("0 0 5 5 re f BI"),
         "Content scan stopped; later artwork may be omitted.",
         {"0 95 5 5 sRGB 0 0 0"}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.form);
        // The page keeps a scope open around the form, so an EMC inside the form would have
        // something to close. It must be refused all the same, as a form may not end the page's
        // scope.
        const PageScan scan = scanForm("/P BMC/X Do 0 0 9 9 re f EMC", c.form);
        Strings artwork = c.artwork;
        artwork.push_back("0 91 9 9 sRGB 0 0 0");
        EXPECT_EQ(scan.artwork(), artwork);
        // Messages start with the operator's number. Matching from the colon on ignores that
        // number but still compares the whole reason.
        EXPECT_THAT(scan.issues, Contains(EndsWith(": " + c.issue)));
    }
}

TEST(PDFImportForms, nestSixteenDeep) {
    std::vector<std::string> forms;
    // Twenty forms, objects 5 to 24, each paint a square and draw the next. The chain is longer
    // than the limit, so the reference to object 25 at its end is not reached.
    for (int i = 5; i < 25; ++i)
        forms.push_back(form("0 0 9 9 re f/X Do", "/BBox[0 0 9 9]/Resources<</XObject<</X " +
                                                      std::to_string(i + 1) + " 0 R>>>>"));
    const PageScan scan = scanPage(onePagePDF("/X Do", "/XObject<</X 5 0 R>>", forms));
    EXPECT_EQ(scan.objects.size(), 16);
    // Operators are counted through the page and its forms together: one Do on the page and three
    // operators in each of 16 forms make 49, so the sixteenth form's Do is the one refused.
    EXPECT_THAT(scan.issues, ElementsAre("op 49: Cyclic or excessively nested Form XObject."));
}

TEST(PDFImportForms, countTowardsThePagesBytes) {
    // The spaces bring the form to just over 3 MiB. Its bytes count again at each Do although the
    // stream is the same, so two draws pass with about 6 MiB and the third, at about 9, ends the
    // scan.
    const std::string content = "0 0 9 9 re f" + std::string(3 << 20, ' ');
    const PageScan scan = scanForm("/X Do/X Do/X Do/X Do", form(content));
    EXPECT_EQ(scan.objects.size(), 2);
    EXPECT_FALSE(scan.isComplete);
    EXPECT_THAT(scan.issues, Contains(EndsWith("Editable import complexity limit reached.")));
}

// At the points (x, 0).
std::vector<double> parametersAlongAxis(const DrawingObject& object, std::vector<double> xs) {
    // A gradient's coordinates are fractions of its object's box, so page points are converted
    // first. They may lie outside the box: x = 10 with a box from 20 to 170 becomes -10 / 150.
    const Rect box = object.geometry.bounds();
    for (double& x : xs)
        x = object.appearance.fill.gradient()->parameter(
            {(x - box.minX()) / box.width, (0 - box.minY()) / box.height});
    return xs;
}

TEST(PDFImportShading, becomesAGradientInTheClip) {
    // The cm takes the clip to 20 to 170 across and 0 to 90 up, and the axis from 0 to 50 to 10 to
    // 110. The axis thus starts left of the object, and cutting the object must not move it.
    const PageScan scan = scanForm("2 0 0 2 10 0 cm 5 0 75 45 re W n/G gs/S sh", form(""));
    ASSERT_EQ(scan.artwork(), Strings{"20 10 150 90 gradient screen"});
    EXPECT_THAT(scan.issues, IsEmpty());
    const DrawingObject& object = scan.objects[0];
    EXPECT_TRUE(object.transform.isIdentity());  // strokes and sizes are those of the page
    const GradientPaint& gradient = *object.appearance.fill.gradient();
    EXPECT_EQ(gradient.interpolation, GradientPaint::Interpolation::sourceComponents);
    EXPECT_THAT(parametersAlongAxis(object, {10, 60, 110}),
                ElementsAre(testing::DoubleNear(0, 1e-12), testing::DoubleNear(0.5, 1e-12),
                            testing::DoubleNear(1, 1e-12)));
    ASSERT_EQ(gradient.stops.size(), 2);
    // Without a transparency group, the fill alpha of /G goes into the stops themselves.
    EXPECT_EQ(gradient.stops[0].color, SourceColor::rgb(1, 0, 0, 0.5));
    EXPECT_EQ(gradient.stops[1].color, SourceColor::rgb(0, 0, 1, 0.5));
    EXPECT_EQ(scan.outcomes.back().feature, "axial gradient");

    // This clip lies to the right of the 200-point page. Nothing visible is lost, so there is no
    // issue and the coverage stays true.
    const PageScan elsewhere = scanForm("250 0 9 9 re W n/S sh", form(""));
    EXPECT_THAT(elsewhere.artwork(), IsEmpty());
    EXPECT_THAT(elsewhere.issues, IsEmpty());
    EXPECT_THAT(elsewhere.coverage, Contains(Pair("shadings", true)));
}

constexpr const char* redToBlue = "<</FunctionType 2/Domain[0 1]/N 1/C0[1 0 0]/C1[0 0 1]>>";

// The default content sets no clip, so the gradient fills the whole page or the shading's own
// /BBox.
PageScan scanShading(const std::string& entries, std::string_view content = "/S sh") {
    return scanPage(onePagePDF(content, "/Shading<</S 5 0 R>>", {"<<" + entries + ">>"}));
}

// Keeps the colour lines across a slanted axis in a box that is not square.
TEST(PDFImportShading, keepsSlantedAxesAndCircles) {
    const std::string common =
        std::string("/Extend[true true]/ColorSpace/DeviceRGB/Function") + redToBlue;
    const PageScan axial = scanShading("/ShadingType 2/Coords[0 0 100 100]" + common);
    const PageScan radial =
        scanShading("/ShadingType 3/Coords[50 50 0 50 50 40]/BBox[10 10 90 90]" + common);
    ASSERT_EQ(axial.objects.size(), 1);
    ASSERT_EQ(radial.objects.size(), 1);
    EXPECT_EQ(radial.artwork(), Strings{"10 10 80 80 gradient"});

    const GradientPaint &line = *axial.objects[0].appearance.fill.gradient(),
                        &circle = *radial.objects[0].appearance.fill.gradient();
    // On the 200 by 100 page the parameter is (x + y) / 200, which in fractions of the box, with v
    // down, is u + 0.5 - 0.5v. From the start (0, 1) the axis must run straight across the colour
    // lines: (0, 1) + (1, -0.5) / 1.25 = (0.8, 0.6). Converting the end point (100, 100) directly
    // would give (0.5, 0), which has the right colour but tilts the lines.
    EXPECT_NEAR(line.end.x, 0.8, 1e-12);
    EXPECT_NEAR(line.end.y, 0.6, 1e-12);
    EXPECT_NEAR(line.parameter({0.5, 0}), 1, 1e-12);
    EXPECT_EQ(circle.kind, GradientPaint::Kind::radial);
    // The radius of 40 is half the 80-point box, so the middle of an edge has parameter 1 and a
    // point 20 away from the centre has 0.5.
    EXPECT_NEAR(circle.parameter({0.5, 0.5}), 0, 1e-12);
    EXPECT_NEAR(circle.parameter({0.5, 1}), 1, 1e-12);
    EXPECT_NEAR(circle.parameter({0.25, 0.5}), 0.5, 1e-12);

    // No gradient of a box holds ellipses that lie aslant in it.
    const PageScan aslant = scanShading("/ShadingType 3/Coords[50 50 0 50 50 40]" + common,
                                        "1 0 .5 1 0 0 cm 10 10 80 80 re W n/S sh");
    ASSERT_EQ(aslant.objects.size(), 1);
    // The skew stays in the object's transform, together with the flip to y down. The geometry
    // therefore keeps the clip's untransformed numbers, and the gradient is still a circle within
    // them.
    EXPECT_EQ(aslant.objects[0].transform, (ObjectTransform{1, 0, 0.5, -1, 0, 100}));
    EXPECT_EQ(aslant.objects[0].geometry.bounds(), (Rect{10, 10, 80, 80}));
    EXPECT_NEAR(aslant.objects[0].appearance.fill.gradient()->parameter({0.5, 1}), 1, 1e-12);
}

TEST(PDFImportShading, stitchesStops) {
    const std::string green = "<</FunctionType 2/Domain[0 1]/N 1/C0[0 1 0]/C1[1 1 1]>>";
    const PageScan scan =
        scanShading(std::string("/ShadingType 2/Coords[0 0 1 0]/Extend[true "
                                "true]/ColorSpace/DeviceRGB/Function<</FunctionType 3/Domain[0 "
                                "1]/Bounds[.25]/Encode[0 1 1 0]/Functions[") +
                    redToBlue + green + "]>>");
    ASSERT_EQ(scan.objects.size(), 1);
    std::vector<std::pair<double, std::string>> stops;
    for (const auto& stop : scan.objects[0].appearance.fill.gradient()->stops)
        stops.emplace_back(stop.location, stop.color.hex());
    // The bound .25 ends the first function and starts the second, whose /Encode of 1 0 runs it
    // backwards, from white to green. The two stops at 0.25 keep the sudden change from blue to
    // white.
    EXPECT_THAT(stops, ElementsAre(Pair(0, "#FF0000"), Pair(0.25, "#0000FF"), Pair(0.25, "#FFFFFF"),
                                   Pair(1, "#00FF00")));
}

TEST(PDFImportShading, isRefusedWithItsReason) {
    // Replaces the first match only. Text that isn't found makes std::string::replace throw, so a
    // mistyped case can't pass unnoticed.
    const auto replaced = [](std::string text, std::string_view from, std::string_view to) {
        return text.replace(text.find(from), from.size(), to);
    };
    const std::string sound =
        "/ShadingType 2/ColorSpace/DeviceRGB/Coords[0 0 9 0]/Extend[true true]/BBox[0 0 9 "
        "9]/Function<</FunctionType 2/Domain[0 1]/N 1/C0[1 0 0]/C1[0 0 1]>>";
    // The unchanged shading is accepted, so each refusal below comes from its one replacement.
    ASSERT_EQ(scanShading(sound).objects.size(), 1);
    // Renaming /Extend takes the key away, and PDF's default is then no extension at either end.
    // Without /C0 the default is a single 0, which doesn't fit three colour components. A box with
    // its x values reversed is refused here, although a form's reversed box is put in order.
    const struct {
        const char *from, *to, *issue;
    } cases[] = {
        {"ShadingType 2", "ShadingType 1", "Only axial (type 2) and concentric radial"},
        {"/DeviceRGB", "/Pattern", "The shading color space/profile is unsupported"},
        {"/Coords", "/Domain[0 2]/Coords", "Non-default shading domains"},
        {"true true", "true false", "Non-extended or one-sided shading"},
        {"/Extend", "/Extended", "Non-extended or one-sided shading"},
        {"/Function<<", "/Function[<<>>]/F<<", "Function arrays and sampled/PostScript"},
        {"/Domain[0 1]", "/Domain[0 .5]", "Unsupported shading function domain/depth."},
        {"/N 1", "/N 2", "Nonlinear exponential shading functions"},
        {"/N 1", "/N 1/Range[0 .5 0 1 0 1]", "Clamped/non-default shading function ranges"},
        {"FunctionType 2", "FunctionType 4", "Sampled, calculator/PostScript or unknown"},
        {"FunctionType 2", "X 2", "Missing shading function type."},
        {"/C0[1 0 0]", "", "Unsupported shading function components."},
        {"/C0[1 0 0]", "/C0[1.5 0 0]", "Unsupported shading function components."},
        {"/C0[1 0 0]", "/C0 1", "Malformed shading function components."},
        {"[0 0 9 0]", "[5 5 5 5]", "Degenerate axial gradient."},
        {"[0 0 9 0]", "[0 0 9]", "Invalid shading coordinates."},
        {"2/ColorSpace/DeviceRGB/Coords[0 0 9 0]", "3/ColorSpace/DeviceRGB/Coords[5 5 1 5 5 9]",
         "Off-center or annular radial shading"},
        {"[0 0 9 9]", "[9 0 0 9]", "Invalid shading bounding box."},
        {"FunctionType 2", "FunctionType 3/Functions[]/Bounds[]/Encode[]",
         "Invalid or excessive stitching function."},
        // A gradient that would be 100,000 times longer than its object.
        {"[0 0 9 0]", "[0 0 1000000 0]",
         "Shading geometry/stops exceed editable path/gradient limits."},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.to);
        const PageScan scan = scanShading(replaced(sound, c.from, c.to));
        // A refused shading leaves no partial object behind and gives exactly one issue.
        EXPECT_THAT(scan.objects, IsEmpty());
        EXPECT_THAT(scan.issues, ElementsAre(HasSubstr(c.issue)));
        EXPECT_EQ(scan.outcomes.at(0).feature, "unsupported shading");
    }
    EXPECT_THAT(scanShading(sound, "/No sh").issues,
                ElementsAre("op 1: Unresolved shading resource."));
}

// A group whose only paint is one shading can become a single object that blends as the group
// would. Balanced q and Q, a clip, a colour and BX/EX around the shading don't prevent that, and
// the 40-point clip gives "0 60 40 40".
TEST(PDFImportForms, keepABlendedGradient) {
    constexpr const char* page = "/Group<</S/Transparency/CS/DeviceRGB>>";
    // The group's dictionary is left open, so that each case can finish it with its own entries
    // and closing brackets.
    const std::string entries = "/BBox[0 0 50 50]/Group<</S/Transparency";
    const PageScan kept =
        scanForm("/G gs/X Do",
                 form("q 0 0 40 40 re W n q 0 g BX/S sh EX Q Q", entries + "/I false>>"), page);
    EXPECT_THAT(kept.issues, IsEmpty());
    ASSERT_EQ(kept.artwork(), Strings{"0 60 40 40 gradient screen"});
    // The group's alpha becomes the object's opacity while the stops stay opaque. If both held it,
    // the gradient would show at 0.5 * 0.5 = 0.25.
    EXPECT_EQ(kept.objects[0].appearance.opacity, 0.5);
    EXPECT_EQ(kept.objects[0].appearance.fill.maximumAlpha(), 1);
    EXPECT_EQ(kept.outcomes.back().detail,
              "Live Screen shading with editable source stops and group opacity.");

    const std::pair<const char*, const char*> refused[] = {
        {"/S sh", "/I true>>"}, {"/S sh", "/CS/DeviceRGB>>"}, {"q/S sh", ">>"},
        {"/S sh/S sh", ">>"},   {"/S sh 0 0 9 9 re f", ">>"}, {"", ">>"},
        {"/G gs/S sh", ">>"},
    };
    for (const auto& [content, group] : refused) {
        SCOPED_TRACE(std::string(content) + group);
        const PageScan scan = scanForm("/G gs/X Do", form(content, entries + group), page);
        EXPECT_THAT(scan.objects, IsEmpty());
        // With a bare ">>" the group itself is acceptable and its content is the reason: an open
        // q, a second paint, no paint, or a gs of its own. In the other cases the isolation or the
        // colour space already rules the group out.
        EXPECT_THAT(
            scan.issues,
            Contains(EndsWith(std::string_view(group) == ">>"
                                  ? "could not be represented as a single editable shading."
                                  : "Form transparency group requires preserved appearance.")));
    }
}

// The refused group is still read to learn what was lost, so the features of its triangle become
// false. Filled paths are both lost and supported, since the page's own fill came through, and
// stroked paths stay true because the group holds no stroke.
TEST(PDFImportForms, countWhatRefusedGroupsHold) {
    const PageScan scan =
        scanForm("0 0 9 9 re f 0 0 9 9 re S/X Do",
                 form("0 0 m 9 0 l 9 9 l f", "/BBox[0 0 9 9]/Group<</S/Transparency>>"));
    EXPECT_EQ(scan.objects.size(), 2);
    for (const char* feature :
         {"form-xobjects", "line-segments", "painted-paths", "filled-paths", "transparency-group"})
        EXPECT_EQ(scan.coverage.at(feature), false) << feature;
    EXPECT_TRUE(scan.supportedCoverage.contains("filled-paths"));
    EXPECT_TRUE(scan.coverage.at("stroked-paths"));
}

// Without a colour operator the fill is PDF's initial black in DeviceGray, so the same square
// fails in an RGB group and passes in a gray one. Knockout, a missing /CS or a missing /S refuse
// the group as a whole, which is reported as op 0, before the first operator.
TEST(PDFImportPageGroup, admitsPaintOfItsOwnSpace) {
    constexpr const char* refusedGroup =
        "op 0: Page transparency groups with unsupported blending require preserved PDF "
        "appearance.";
    constexpr const char* refusedPaint =
        ": Paint with transparency or a different color space in the page group was omitted.";
    const struct {
        const char *group, *content;
        std::size_t objects;
        const char* issue = "";
    } cases[] = {
        {"/S/Transparency/I true/K false/CS/DeviceRGB", "1 0 0 rg 0 0 9 9 re f", 1},
        {"/S/Transparency/CS/DeviceRGB", "1 0 0 rg/G gs 0 0 9 9 re f", 0, refusedPaint},
        {"/S/Transparency/CS/DeviceRGB", "0 0 0 1 k 0 0 9 9 re f", 0, refusedPaint},
        {"/S/Transparency/CS/DeviceRGB", "0 0 9 9 re f", 0, refusedPaint},
        {"/S/Transparency/CS/DeviceGray", "0 0 9 9 re f", 1},
        {"/S/Transparency/K true/CS/DeviceRGB", "1 0 0 rg 0 0 9 9 re f", 0, refusedGroup},
        {"/S/Transparency", "1 0 0 rg 0 0 9 9 re f", 0, refusedGroup},
        {"/CS/DeviceRGB", "1 0 0 rg 0 0 9 9 re f", 0, refusedGroup},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.group) + c.content);
        const PageScan scan =
            scanForm(c.content, form(""), "/Group<<" + std::string(c.group) + ">>");
        EXPECT_EQ(scan.objects.size(), c.objects);
        // An empty expected issue means that none may be raised. EndsWith then matches the empty
        // string it is given.
        EXPECT_EQ(scan.issues.empty(), !*c.issue);
        EXPECT_THAT(scan.issues.empty() ? "" : scan.issues[0], EndsWith(c.issue));
    }
}

TEST(PDFImportPageGroup, countsRefusedPaintAsLost) {
    const std::pair<const char*, const char*> cases[] = {
        {"0 0 9 9 re f", "filled-paths"},
        {"0 0 9 9 re S", "stroked-paths"},
        {"0 0 9 9 re f", "transparency-group"},
        {"/S sh", "shadings"},
        {"1 0 0 rg/G gs 0 0 9 9 re f", "transparency"},
        {"1 0 0 rg/G gs 0 0 9 9 re f", "blend-modes"},
    };
    for (const auto& [content, feature] : cases) {
        SCOPED_TRACE(feature);
        // The squares without a colour operator are gray and so don't fit an RGB group. The
        // shading does fit one, and needs a gray group to be refused.
        const bool isShading = std::string_view(feature) == "shadings";  // of red, green and blue
        const PageScan scan = scanForm(content, form(""),
                                       isShading ? "/Group<</S/Transparency/CS/DeviceGray>>"
                                                 : "/Group<</S/Transparency/CS/DeviceRGB>>");
        EXPECT_THAT(scan.objects, IsEmpty());
        EXPECT_THAT(scan.coverage, Contains(Pair(feature, false)));
        // Nothing else on the page uses the feature, so it may not appear as supported either.
        EXPECT_FALSE(scan.supportedCoverage.contains(feature));
    }
}

// The preserved page blends in the same inks, so translucent paint can be shown as it shows it.
TEST(PDFImportPageGroup, blendsInks) {
    // The default CMYK profile becomes object 5, which both the paint's colour space and the page
    // group refer to, so paint and group share the same inks.
    const std::string profile(SourceColor::defaultCMYKProfile().view());
    const auto scan = [&](std::string_view page) {
        return scanPage(
            onePagePDF("/C cs 1 0 0 0 sc/G gs 0 0 9 9 re f",
                       "/ColorSpace<</C[/ICCBased 5 0 R]>>/ExtGState<</G<</ca .5>>>>",
                       {pdfStream(profile, "/N 4")},
                       "/Group<</S/Transparency/I true/CS[/ICCBased 5 0 R]>>" + std::string(page)));
    };
    const PageScan confirmed = scan("");
    // The half-transparent paint is kept, unlike in an RGB page group. The scan also records the
    // profile to blend in, marks the colour's preview as that of a CMYK group and leaves a note.
    EXPECT_EQ(confirmed.artwork(), Strings{"0 91 9 9 ICC CMYK 1 0 0 0 /0.5"});
    EXPECT_EQ(confirmed.cmykBlendingProfile, SourceColor::defaultCMYKProfile());
    EXPECT_EQ(confirmed.objects.at(0).appearance.fill.solid()->color.previewEncoding,
              SourceColor::PreviewEncoding::pdfCMYKGroup);
    EXPECT_THAT(confirmed.notes, ElementsAre(HasSubstr("Quartz transparency-group preview")));
}

}  // namespace
}  // namespace zerafin
