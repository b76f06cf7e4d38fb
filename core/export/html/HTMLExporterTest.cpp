/*
 * Exports small artboards in memory and compares the page, the style sheet, the report and the
 * warnings with expected text. page() wraps the usual case of one artboard of 200 × 100, and Page
 * splits the result into strings. The tests cover which form an object takes, how document text is
 * escaped, where text lands, which input is refused with which error, and how a task is cancelled.
 * Many expectations are exact pieces of CSS or HTML, so a change in number format or in the order
 * of declarations shows up here.
 */
#include "core/export/html/HTMLExporter.h"

#include <gmock/gmock.h>

#include "core/model/TestObjects.h"
#include "platform/pdf/TestPDF.h"

namespace zerafin {
namespace {

using test::blackText;
using testing::Contains;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

using TextPolicy = HTMLExportOptions::TextPolicy;

// Without a stroke and with a plain fill, this can be written as a CSS box. The tests change one
// thing at a time from here.
DrawingObject rectangle(const Paint& fill = SourceColor::rgb(1, 0, 0), double cornerRadius = 0) {
    auto object = test::rectangle(1, {0, 0, 50, 40}, cornerRadius);
    // In the order a, b, c, d, tx, ty: no scaling, moved by 10 and 20.
    object.transform = {1, 0, 0, 1, 10, 20};
    object.appearance.fill = fill;
    object.appearance.stroke = Paint();
    return object;
}

DrawingObject pdfPage() {
    return test::object(1, PreservedPDF{{0, 0, 200, 100}, Data(onePagePDF("0 0 9 9 re f"))});
}

// Reads the three files that every export has; at() throws if one is missing, which fails the
// test.
struct Page {
    explicit Page(const HTMLExportResult& result)
        : files(result.files),
          warnings(result.warnings),
          html(files.at("index.html").view()),
          css(files.at("styles.css").view()),
          report(files.at("export-report.txt").view()) {}

    // Has to stay before the strings: members are initialised in the order of declaration, and
    // html, css and report are read from it.
    std::map<std::string, Data> files;
    std::vector<std::string> warnings;
    std::string html, css, report;
};

// Errors of the export pass through to the test. The Task made here has no host to yield to.
Page page(const DrawingObjects& objects, const HTMLExportOptions& options = {},
          const std::string& name = "Artboard 1", const std::optional<Data>& profile = {}) {
    return Page(HTMLExporter::export_({{name, {{200, 100}, objects, profile}}}, options, Task()));
}

TEST(HTMLExporter, writesAPage) {
    const Page one = page({rectangle()});
    EXPECT_THAT(one.html, StartsWith("<!doctype html>\n<html lang=\"en\">"));
    EXPECT_THAT(
        one.html,
        EndsWith("<body>\n<section class=\"artboard\" id=\"artboard-1\" aria-label=\"Artboard "
                 "1\">\n<div class=\"object\" id=\"artboard-1-object-1\"></div>\n"
                 "</section>\n</body></html>"));
    // The geometry gives width and height, the transform stays a matrix of its own. Zero is
    // written as 0, other whole numbers with a decimal, as in 200.0.
    EXPECT_THAT(one.css,
                EndsWith("#artboard-1{width:200.0px;height:100.0px;}\n"
                         "#artboard-1-object-1{width:50.0px;height:40.0px;opacity:1.0;transform:"
                         "matrix(1.0,0,0,1.0,10.0,20.0);border-radius:0px;background:rgba(255.0,0,"
                         "0,1.0);}\n"));
    // Without warnings the report ends right after the heading of the notes.
    EXPECT_THAT(one.report, EndsWith("beside it.\n\nArtboard 1: Artboard 1 (200.0 × 100.0 CSS px)\n"
                                     "  Object 1: CSS box, resolved radius 0 px.\n\n"
                                     "Conversion notes:\n"));
    EXPECT_THAT(one.warnings, IsEmpty());
    // The page, the sheet and the report; a CSS box needs no asset.
    EXPECT_EQ(one.files.size(), 3u);
}

TEST(HTMLExporter, choosesTheSimplestFormThatLooksTheSame) {
    auto stroked = rectangle();
    stroked.appearance.stroke = SourceColor::rgb(0, 0, 0);
    auto tracked = blackText("Hello");
    // The text is edited as a copy and then put back. Spacing on the first run is enough to turn
    // live text into an SVG.
    auto spaced = *tracked.geometry.as<NativeText>();
    spaced.runs.edit()[0].spacing = TextSpacing{.tracking = 10};
    tracked.geometry = spaced;
    const auto gradient =
        GradientPaint::initial(GradientPaint::Kind::linear, SourceColor::rgb(0, 0, 1));
    // Phrases that the report uses for each form. The table refers to these variables, not to
    // literals of its own.
    const char *box = "CSS box", *clusters = "positioned HTML text", *svg = "SVG fallback",
               *png = "PNG fallback";
    // Each row is an object, a policy and the form expected for it. The form depends on both: an
    // emoji has no outlines and becomes a PNG under that policy, but an SVG as live text. Live
    // text stays HTML only in the plain row; tracking, a second line, an accent or a font that
    // isn't installed each lead to an SVG.
    const struct {
        const char* name;
        DrawingObject object;
        TextPolicy policy;
        const char* form;
    } cases[] = {
        {"rounded", rectangle({}, 8), TextPolicy::outlines, box},
        {"stroked", stroked, TextPolicy::outlines, svg},
        {"gradient", rectangle(gradient), TextPolicy::outlines, svg},
        {"ellipse", test::object(1, EllipseGeometry{{0, 0, 9, 9}}), TextPolicy::outlines, svg},
        {"outlines", blackText("Hello"), TextPolicy::outlines, svg},
        {"live", blackText("Hello"), TextPolicy::live, clusters},
        {"embedded", blackText("Hello"), TextPolicy::embedded, clusters},
        {"tracked", tracked, TextPolicy::live, svg},
        {"two lines", blackText("a\nb"), TextPolicy::live, svg},
        {"accented", blackText("é"), TextPolicy::live, svg},
        {"font not installed", blackText("Hello", "No Such Font"), TextPolicy::live, svg},
        {"emoji", blackText("\U0001F600"), TextPolicy::outlines, png},
        {"emoji as text", blackText("\U0001F600"), TextPolicy::live, svg},
        {"PDF page", pdfPage(), TextPolicy::outlines, png},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // Fallback is allowed in all rows, as the emoji and the PDF page would otherwise throw
        // instead of becoming a PNG.
        const Page found = page({c.object}, {.text = c.policy, .allowRasterFallback = true});
        EXPECT_THAT(found.report, HasSubstr(c.form));
        const std::string asset = "assets/artboard-1-object-1", source = " src=\"" + asset;
        // This compares pointers, which works because the rows hold these very variables. A
        // literal with the same text in a row might not compare equal.
        EXPECT_EQ(found.files.contains(asset + ".svg"), c.form == svg);
        EXPECT_EQ(found.files.contains(asset + ".png"), c.form == png);
        // The page must refer to an asset exactly when there is one.
        EXPECT_EQ(found.html.find(source) != std::string::npos, c.form == svg || c.form == png);
    }
}

TEST(HTMLExporter, keepsDocumentTextInItsQuotes) {
    // The zero byte is added as a char, since a string made from a literal would end before it.
    // HTML can't hold it, so U+FFFD is expected in its place.
    const std::string hostile = std::string("\"><b>&'") + '\0';
    const Page found = page({blackText("<i>&")}, {.text = TextPolicy::live}, hostile);
    EXPECT_THAT(found.html, HasSubstr("aria-label=\"&quot;&gt;&lt;b&gt;&amp;&apos;\uFFFD\">"));
    // The first cluster holds just the first character, escaped by itself.
    EXPECT_THAT(found.html, HasSubstr("id=\"artboard-1-object-1-cluster-1\">&lt;</span>"));
    // Letters of the font name are expected as CSS escapes, so that a quote in a name couldn't end
    // the string.
    EXPECT_THAT(found.css, HasSubstr("font-family:\"\\4c \\69 \\62 "));
    EXPECT_THAT(found.report, HasSubstr("Artboard 1: " + hostile + " ("));
}

TEST(HTMLExporter, setsTextWhereItWasLaidOut) {
    auto object = blackText("Hi");
    auto wide = *object.geometry.as<NativeText>();
    // Only the bounds grow, the layout inside stays as it was. The text is thus stretched to twice
    // its width, hence the scale of 2.0 by 1.0 below.
    wide.bounds.width *= 2;
    object.geometry = wide;
    const Page live = page({object}, {.text = TextPolicy::live}),
               embedded = page({object}, {.text = TextPolicy::embedded});
    EXPECT_THAT(live.css,
                HasSubstr("#artboard-1-object-1 .text-layout{transform:scale(2.0,1.0);}"));
    EXPECT_THAT(live.css, HasSubstr("#artboard-1-object-1-cluster-1{left:0px;top:1.875px;"));
    EXPECT_THAT(live.css, HasSubstr("font-size:32.0px;line-height:32.0px;}"));
    // Live text names a font on the reader's machine through local(); embedded text, further
    // below, uses a family name of the export's own.
    EXPECT_THAT(live.css, StartsWith("@font-face{font-family:\"\\4c \\69 "));
    EXPECT_THAT(live.css, HasSubstr("\";src:local(\"\\4c \\69 "));
    EXPECT_THAT(live.warnings, ElementsAre(StartsWith("Live text uses installed fonts")));
    EXPECT_THAT(embedded.css, StartsWith("@font-face{font-family:'ZerafinFont1'"));
    EXPECT_THAT(embedded.css, HasSubstr("line-height:32.0px;font-optical-sizing:none;"));
    EXPECT_THAT(embedded.report, HasSubstr("Fonts are embedded in CSS and SVG assets."));

    object.appearance.opacity = 0.5;  // all letters fade together
    object.appearance.fill = SourceColor::rgb(0, 0, 0, 0.5);
    const Page faded = page({object}, {.text = TextPolicy::live});
    // The opacity 0.5 of the object times the alpha 0.5 of the fill gives 0.25. It applies to the
    // whole object while the letters keep alpha 1, so overlapping letters don't look darker where
    // they meet.
    EXPECT_THAT(faded.css, HasSubstr("opacity:0.25;"));
    EXPECT_THAT(faded.css, HasSubstr("color:rgba(0,0,0,1.0);"));
}

TEST(HTMLExporter, leavesReferenceImagesOut) {
    const Data picture = Image(1, 1, ColorSpace::sRGB(), {0, 0, 0, 255}).png();
    // The image comes first and takes number 1, so the rectangle after it must still be number 2.
    const Page found = page({test::object(1, ReferenceImage{{0, 0, 9, 9}, picture}), rectangle()});
    EXPECT_THAT(found.html,
                HasSubstr("\"Artboard 1\">\n<div class=\"object\" id=\"artboard-1-object-2\""));
    EXPECT_THAT(found.report, testing::Not(HasSubstr("Object 1")));
}

TEST(HTMLExporter, letsThePageBlend) {
    auto object = test::object(1, EllipseGeometry{{0, 0, 9, 9}});
    object.appearance.setBlendMode(ArtworkBlendMode::colorBurn);
    // The artboard has a CMYK profile, but the browser blends in RGB, which is what the warning
    // tells.
    const Page found = page({object}, {}, "", SourceColor::defaultCMYKProfile());
    EXPECT_THAT(found.css, HasSubstr("#artboard-1-object-1{mix-blend-mode:color-burn;}\n"));
    // The blend mode stands in the style sheet only. If the SVG had it too, it would be applied in
    // two places.
    EXPECT_THAT(found.files.at("assets/artboard-1-object-1.svg").view(),
                testing::Not(HasSubstr("blend")));
    EXPECT_THAT(found.warnings, Contains(StartsWith("Browsers render live blend modes in RGB.")));
}

TEST(HTMLExporter, writesPaddingAndBackground) {
    auto object = rectangle({}, 8);
    object.padding = ObjectPadding{4, 0, 4, 0};
    const Page found = page({object}, {.background = SourceColor::rgb(1, 1, 1)});
    // Colour parts from 0 to 1 are written as 0 to 255, while alpha stays from 0 to 1.
    EXPECT_THAT(found.css, HasSubstr("height:100.0px;background:rgba(255.0,255.0,255.0,1.0);}"));
    EXPECT_THAT(found.css, HasSubstr("border-radius:8.0px;padding:4.0px 0px 4.0px 0px;}"));
}

TEST(HTMLExporter, refusesWhatItCannotWrite) {
    const auto board = [](Size size, const DrawingObjects& objects = {},
                          const std::string& name = "") {
        return HTMLExportArtboard{name, {size, objects, {}}};
    };
    const DrawingObject plain = rectangle();
    auto far = plain;
    // One beyond the limit, which itself would still fit.
    far.transform.tx = -1'000'001;
    auto invalid = plain;
    invalid.appearance.opacity = 2;
    // A part above 1 gives no platform colour, and export_() refuses such a background before it
    // starts a run.
    const SourceColor noColor = SourceColor::rgb(2, 0, 0);
    // Each row breaks one rule, mostly by the smallest step: 4,097 bytes of name, 129 artboards,
    // 100,001 objects. Those objects are split over two artboards, since the sum counts; the first
    // has no size, yet tooLarge is expected because totals are checked before any artboard. The
    // PDF page is the second object of the second artboard, so the error must say 2 and 2. The
    // 4,097 ellipses are few enough as objects but need a file each.
    const struct {
        const char* name;
        std::vector<HTMLExportArtboard> artboards;
        HTMLExportOptions options;
        HTMLExportError error;
    } cases[] = {
        {"no artboard", {}, {}, HTMLExportError::invalidArtwork},
        {"background", {board({1, 1})}, {.background = noColor}, HTMLExportError::invalidArtwork},
        {"long name",
         {board({1, 1}, {}, std::string(4097, 'a'))},
         {},
         HTMLExportError::invalidArtwork},
        {"no width", {board({0, 1})}, {}, HTMLExportError::invalidArtwork},
        {"invalid object", {board({1, 1}, {invalid})}, {}, HTMLExportError::invalidArtwork},
        {"129 artboards", std::vector(129, board({1, 1})), {}, HTMLExportError::tooLarge},
        {"100,001 objects",
         {board({0, 0}, std::vector(50'000, plain)), board({1, 1}, std::vector(50'001, plain))},
         {},
         HTMLExportError::tooLarge},
        {"long page", std::vector(2, board({1, 600'000})), {}, HTMLExportError::browserRange},
        {"far object", {board({1, 1}, {far})}, {}, HTMLExportError::browserRange},
        {"PDF page",
         {board({1, 1}), board({1, 1}, {plain, pdfPage()})},
         {},
         HTMLExportError::rasterNeeded(2, 2)},
        {"emoji",
         {board({1, 1}, {blackText("\U0001F600")})},
         {},
         HTMLExportError::rasterNeeded(1, 1)},
        {"too many files",
         {board({1, 1}, std::vector(4097, test::object(1, EllipseGeometry{{0, 0, 9, 9}})))},
         {},
         HTMLExportError::tooLarge},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        try {
            HTMLExporter::export_(c.artboards, c.options, Task());
            // Reached only if nothing was thrown. An exception of another type isn't caught here
            // and fails the test as well.
            ADD_FAILURE();
        } catch (const HTMLExportError& error) {
            // Equality covers the reason and both numbers, not the sentence.
            EXPECT_EQ(error, c.error) << error.what();
        }
    }
    EXPECT_THAT(HTMLExportError::rasterNeeded(2, 7).what(),
                StartsWith("Artboard 2, object 7 needs raster output"));
}

TEST(HTMLExporter, letsTheHostRunAndCancel) {
    // The callback has to cancel the very task that it is handed to, so it goes through a pointer
    // that is set once the task exists.
    Task* running = nullptr;
    int yields = 0;
    Task task([&] {
        if (++yields == 2) running->cancel();
    });
    running = &task;
    // 20 objects would yield three times, after the 1st, 9th and 17th. Cancelling in the second
    // yield stops the export before the third, so the count must stay at 2.
    const HTMLExportArtboard board{"", {{100, 100}, std::vector(20, rectangle()), {}}};
    EXPECT_THROW(HTMLExporter::export_({board}, {}, task), Cancelled);
    EXPECT_EQ(yields, 2);
}

}  // namespace
}  // namespace zerafin
