/*
 * Builds small PDF files in memory, draws their pages into bitmaps, and checks the result against
 * fixed pixel values, against direct drawing calls or against a second page that must look the
 * same. `document` supplies objects 1 to 4, so the objects a test adds start at 5, and references
 * such as "5 0 R" depend on their order. Pixels are four bytes each, from the top row down; a
 * sheet from `pictureOf` begins white, one from `BitmapContext::create` transparent.
 * PageDrawingLimit serves both to count the steps of a drawing and to stop it. Tests that change
 * or leave behind state of the whole process run in a child process, whose exit code tells whether
 * an expectation failed.
 */
#include <GlobalParams.h>
#include <gmock/gmock.h>

#include <cmath>
#include <cstdlib>

#include "platform/draw/KeptPictures.h"
#include "platform/draw/TestPictures.h"
#include "platform/pages/DrawablePage.h"
#include "platform/pages/PageDrawingLimit.h"
#include "platform/pdf/PDFDocument.h"
#include "platform/pdf/TestPDF.h"

namespace zerafin {
namespace {

// A page of 100 × 100 points.
PDFDocument document(const std::string& content, const std::string& pageEntries = "",
                     const std::string& catalogEntries = "",
                     const std::vector<std::string>& further = {}) {
    // An object's number is its place in this list, counted from 1: catalog 1, page tree 2, page
    // 3, content 4. The references between them are written out, so nothing may be inserted or
    // reordered here.
    std::vector<std::string> objects = {
        "<</Type/Catalog/Pages 2 0 R" + catalogEntries + ">>",
        "<</Type/Pages/Kids[3 0 R]/Count 1>>",
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 100 100]/Contents 4 0 R" + pageEntries + ">>",
        pdfStream(content)};
    // The first of these becomes object 5, the next 6, and so on. The entries for the page and the
    // catalog point to them by these numbers.
    objects.insert(objects.end(), further.begin(), further.end());
    return *PDFDocument::open(Data(pdfFile(objects)));
}

// With the even-odd rule an area that a path covers twice would be a hole. Paths that overlap
// themselves are therefore no use as a reference here; draw their parts one by one instead.
void fill(DrawingContext& context, const Color& color, const Path& path) {
    context.setFillColor(color);
    context.fill(path, FillRule::evenOdd);
}
Color rgb(double red, double green, double blue, double alpha = 1) {
    return {ColorSpace::sRGB(), {red, green, blue}, alpha};
}

std::string repeated(const std::string& text, int count) {
    std::string result;
    for (int i = 0; i < count; i++) result += text;
    return result;
}

// The same curve as `waveContent`, once as a path and once as page content. Whoever changes the
// numbers of one must change the other, or the comparisons below fail.
Path wave() {
    PathBuilder path;
    path.move({10, 10});
    path.cubic({40, 90}, {60, -30}, {90, 80});
    return path.build();
}
// Ends in a blank and without a painting operator, so that each case can append its own: S to
// stroke, f to fill, W n to clip.
constexpr const char* waveContent = "10 10 m 40 90 60 -30 90 80 c ";

// Imports are accepted when they look like their source: pages must be drawn as our artwork is.
TEST(PageRenderer, drawsPagesLikeOurOwnArtwork) {
    // Each case pairs page content with the drawing calls that should give the same picture. The
    // calls work in the page's coordinates, in points from the lower left, so numbers can be
    // compared directly.
    const struct {
        const char* name;
        std::string content;
        std::function<void(DrawingContext&)> draw;
    } cases[] = {
        {"curves and small shapes",
         "1 0.3 0.1 rg 10 10 m 40 90 60 -30 90 80 c f .1 .5 .9 rg 20.3 70.2 .4 .7 re f 30 70 1.5 "
         "1.5 re f",
         [](DrawingContext& c) {
             fill(c, rgb(1, 0.3, 0.1), wave());
             fill(c, rgb(0.1, 0.5, 0.9), Path::rectangle({20.3, 70.2, 0.4, 0.7}));
             fill(c, rgb(0.1, 0.5, 0.9), Path::rectangle({30, 70, 1.5, 1.5}));
         }},
        {"a hairline", std::string(".2 w ") + waveContent + "S",
         [](DrawingContext& c) { fill(c, rgb(0, 0, 0), wave().stroked({.width = 0.2})); }},
        {"a broad stroke under a skewed transform",
         std::string("q 1 .2 .4 .6 5 5 cm 6 w 1 J 1 j ") + waveContent + "S Q",
         [](DrawingContext& c) {
             // The matrix applies before the wave is stroked, as cm does in the content. So the
             // pen is skewed along with the curve, and the stroke's breadth varies with its
             // direction.
             c.concatenate({1, 0.2, 0.4, 0.6, 5, 5});
             fill(c, rgb(0, 0, 0), wave().stroked({6, LineCap::round, LineJoin::round}));
         }},
        {"dashes", std::string("3 w [7 2] 3 d ") + waveContent + "S",
         [](DrawingContext& c) {
             // A phase of 3 starts inside the first dash: 7 - 3 = 4 points of it are left, then
             // come a gap of 2 and full dashes of 7.
             fill(c, rgb(0, 0, 0),
                  wave().dashed(3, std::vector<double>{7, 2}).stroked({.width = 3}));
         }},
        {"more dashes than anybody draws",
         "8 w [" + repeated(".6 ", 20) + "] 0 d 0 50 m " + repeated("100 50 l 0 50 l ", 2000) + "S",
         [](DrawingContext& c) {
             // The line runs 4000 times across the page, 400000 points in all, which dashes and
             // gaps of 0.6 would cut into some 333000 dashes. What remains to be seen is a solid
             // bar, 4 points to either side of y = 50.
             fill(c, rgb(0, 0, 0), Path::rectangle({0, 46, 100, 8}));
         }},
        {"dashes too fine to be seen", std::string("3 w [.000001] 0 d ") + waveContent + "S",
         [](DrawingContext& c) { fill(c, rgb(0, 0, 0), wave().stroked({.width = 3})); }},
        {"only the line of two square caps, not the point", "8 w 2 J 9 9 m 9 9 l 30 50 m 60 50 l S",
         [](DrawingContext& c) {
             // Square caps add half the width at both ends: 30 - 4 = 26 and 60 + 4 = 64, which
             // makes 38. The line from 9 9 to 9 9 has no length, and nothing is expected there.
             fill(c, rgb(0, 0, 0), Path::rectangle({26, 46, 38, 8}));
         }},
        {"the thinnest line there is", std::string("0 w ") + waveContent + "S",
         [](DrawingContext& c) {
             // A width of 0 stands for one pixel, whatever the scale. In the page's units that is
             // 1 / a: at scale 3, a third of a point.
             fill(c, rgb(0, 0, 0), wave().stroked({.width = 1 / c.transform().a}));
         }},
        {"a shape without height", "20 50.3 60 0 re 30 60 9 9 re f",
         [](DrawingContext& c) {
             // A filled rectangle of height 0 still shows as a line one pixel thick, centred on
             // its y of 50.3. The square after it belongs to the same path and must be filled as
             // usual.
             const double thin = 1 / c.transform().a;
             fill(c, rgb(0, 0, 0), Path::rectangle({20, 50.3 - thin / 2, 60, thin}));
             fill(c, rgb(0, 0, 0), Path::rectangle({30, 60, 9, 9}));
         }},
        {"plain inks and gray", "1 .2 0 .1 k 0 0 50 100 re f .3 g 50 0 50 100 re f",
         [](DrawingContext& c) {
             fill(c, {ColorSpace::genericCMYK(), {1, 0.2, 0, 0.1}},
                  Path::rectangle({0, 0, 50, 100}));
             fill(c, {ColorSpace::genericGray(), {0.3}}, Path::rectangle({50, 0, 50, 100}));
         }},
        {"alpha and blend modes", "1 .5 0 rg 10 10 60 60 re f /G gs 0 .5 1 rg 30 30 60 60 re f",
         [](DrawingContext& c) {
             fill(c, rgb(1, 0.5, 0), Path::rectangle({10, 10, 60, 60}));
             // Alpha and blend mode are set only after the first square, just as /G gs stands
             // between the two in the content. The first square is therefore opaque, and the
             // second multiplies with it where they overlap.
             c.setAlpha(0.4);
             c.setBlendMode(BlendMode::multiply);
             fill(c, rgb(0, 0.5, 1), Path::rectangle({30, 30, 60, 60}));
         }},
        {"a gradient in a clip", std::string(waveContent) + "W n /S sh",
         [](DrawingContext& c) {
             // W clips by the nonzero rule, W* would by even-odd. The shading extends at both
             // ends, so it fills the clip to the left of x = 20 and beyond x = 80 too.
             c.clip(wave(), FillRule::nonZero);
             c.drawLinearGradient({ColorSpace::sRGB(), {{0, {1, 0, 0}, 1}, {1, {0, 0, 1}, 1}}},
                                  {20, 0}, {80, 30});
         }},
    };
    // All cases share these resources, though only two use them: /G in the case of alpha and blend
    // modes, /S in that of the gradient.
    const std::string resources =
        "/Resources<</ExtGState<</G<</ca .4/BM/Multiply>>>>/Shading<</S<</ShadingType 2"
        "/ColorSpace/DeviceRGB/Coords[20 0 80 30]/Extend[true true]"
        "/Function<</FunctionType 2/Domain[0 1]/C0[1 0 0]/C1[0 0 1]/N 1>>>>>>>>";
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto page = *document(c.content, resources).page(1);
        // One scale makes a point smaller than a pixel, the other larger. That matters for
        // hairlines and tiny shapes, whose look depends on how they fall on the pixels.
        for (const double scale : {0.7, 3.0}) {
            const PictureDifference difference(
                pictureOf(100, 100, scale, [&](auto& context) { context.draw(page); }),
                pictureOf(100, 100, scale, c.draw));
            EXPECT_LT(difference.mean, 0.05);
            EXPECT_LT(difference.severe, 1e-4);
        }
    }
}

TEST(PageRenderer, showsWhatThePageShows) {
    // Each draws black all over the lower left quarter of what is to be seen.
    const std::string quarter = "0 0 50 50 re f";
    // Turned by 90 degrees clockwise, the lower right quarter comes to the lower left. The crop
    // box is 50 points wide and shown at 100, so the square of 25 at its corner becomes 50, while
    // the strip below y = 20 lies outside. The annotation and the hidden layer would each blacken
    // the whole sheet if they were drawn.
    const struct {
        const char* name;
        PDFDocument document;
    } cases[] = {
        {"plain", document(quarter)},
        {"turned to the right", document("50 0 50 50 re f", "/Rotate 90")},
        {"cropped", document("20 20 25 25 re f 0 0 100 20 re f", "/CropBox[20 20 70 70]")},
        {"without annotations",
         document(quarter, "/Annots[5 0 R]", "",
                  {"<</Type/Annot/Subtype/Square/Rect[0 0 100 100]/F 4/AP<</N 6 0 R>>>>",
                   pdfStream("0 0 100 100 re f", "/Subtype/Form/BBox[0 0 100 100]")})},
        {"without hidden layers", document(quarter + " /OC /L BDC 0 0 100 100 re f EMC",
                                           "/Resources<</Properties<</L 5 0 R>>>>",
                                           "/OCProperties<</OCGs[5 0 R]/D<</OFF[5 0 R]>>>>",
                                           {"<</Type/OCG/Name(Hidden)>>"})},
    };
    const Image expected = pictureOf(100, 100, 1, [](auto& c) {
        fill(c, rgb(0, 0, 0), Path::rectangle({0, 0, 50, 50}));
    });
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto page = *c.document.page(1);
        const PictureDifference difference(
            pictureOf(
                100, 100, 1,
                [&](auto& context) {
                    // Drawing a page leaves its rotation and the place of its crop box to the
                    // caller. This transform brings both into account and maps the crop box to the
                    // full sheet.
                    context.concatenate(page.drawingTransform(page.cropBox(), {0, 0, 100, 100}));
                    context.draw(page);
                }),
            expected);
        // Exact equality is possible since all edges fall between pixels, so none of them is
        // softened.
        EXPECT_EQ(difference.mean, 0);
    }
}

// The page brings no white paper along. The content paints the left half only, so in the first row
// the alpha of pixel 0 is full and that of pixel 99 is zero.
TEST(PageRenderer, leavesTheSheetTransparentWhereThePageIs) {
    const auto context = BitmapContext::create(100, 100, ColorSpace::sRGB());
    context->draw(*document("1 0 0 rg 0 0 50 100 re f").page(1));
    const Image image = context->image();
    EXPECT_EQ(image.pixels()[3], 255);
    EXPECT_EQ(image.pixels()[4 * 99 + 3], 0);
}

// Unless it is isolated, what a group holds mixes with what lies below.
TEST(PageRenderer, mixesGroupsWithWhatLiesBelow) {
    // Below the group lies yellow (255, 255, 0), and the group multiplies cyan (0, 255, 255) onto
    // it. A group that isn't isolated sees the yellow, which gives green (0, 255, 0). An isolated
    // one has nothing to multiply with and stays cyan. /H then paints the finished group at half
    // strength: green over yellow is (128, 255, 0), cyan over yellow (128, 255, 128).
    const struct {
        const char *group, *state;
        int red, green, blue;
    } cases[] = {
        {"", "", 0, 255, 0},
        {"/K true", "", 0, 255, 0},
        {"/I true", "", 0, 255, 255},
        {"", "/H gs", 128, 255, 0},
        {"/K true", "/H gs", 128, 255, 0},
        {"/I true", "/H gs", 128, 255, 128},
        {"", "/G gs", 0, 255, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.group) + c.state);
        // Given to the page and to the form alike, since a form with resources of its own looks up
        // names there. The page's /H or /G applies to the group as a whole, the /G inside to the
        // rectangle in it.
        const std::string states = "/ExtGState<</G<</BM/Multiply>>/H<</ca .5>>>>";
        const auto page =
            *document("1 1 0 rg 0 0 100 100 re f " + std::string(c.state) + " /X Do",
                      "/Resources<</XObject<</X 5 0 R>>" + states + ">>", "",
                      {pdfStream("/G gs 0 1 1 rg 0 0 100 100 re f",
                                 "/Subtype/Form/BBox[0 0 100 100]/Group<</S/Transparency" +
                                     std::string(c.group) + ">>/Resources<<" + states + ">>")})
                 .page(1);
        // The page has one colour all over, so ten by ten pixels suffice, and the first stands for
        // the rest.
        const Image image = pictureOf(100, 100, 0.1, [&](auto& context) { context.draw(page); });
        EXPECT_NEAR(image.pixels()[0], c.red, 1);
        EXPECT_NEAR(image.pixels()[1], c.green, 1);
        EXPECT_NEAR(image.pixels()[2], c.blue, 1);
    }
}

// Each shows what the group began with, and nothing of what the group got before. Edges stay soft.
TEST(PageRenderer, hidesEarlierPartsOfKnockoutGroups) {
    const std::string states = "/ExtGState<</H<</ca .5>>/M<</BM/Multiply>>>>";
    const std::string pattern =
        "/Pattern<</P<</PatternType 2/Shading<</ShadingType 2/ColorSpace/DeviceRGB/Coords[0 0 1 0]"
        "/Extend[true true]/Function<</FunctionType 2/Domain[0 1]/C0[1 0 0]/C1[1 0 0]/N 1>>>>>>>>";
    // Each part paints red from x = 30.5 on, over blue that ends at 60. In a knockout group the
    // blue must not count: half of red on yellow gives (255, 128, 0), and red multiplied with
    // yellow (255, 0, 0). With the blue beneath, half of red would be (128, 0, 128) instead. The
    // parts are a plain fill, one in an isolated group, one with a blend mode, a gradient and a
    // nested group.
    const struct {
        const char *group, *part;
        std::vector<int> color;  // over blue, on yellow
    } cases[] = {
        {"", "/H gs 30.5 0 60 100 re f", {255, 128, 0}},
        {"/I true", "/H gs 30.5 0 60 100 re f", {255, 128, 0}},
        {"", "/M gs 30.5 0 60 100 re f", {255, 0, 0}},
        {"", "/H gs /Pattern cs /P scn 30.5 0 60 100 re f", {255, 128, 0}},
        {"", "/H gs /Y Do", {255, 128, 0}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.group) + c.part);
        const std::string form = "/Subtype/Form/BBox[0 0 100 100]/Group<</S/Transparency";
        const auto page =
            *document("1 1 0 rg 0 0 100 100 re f /X Do", "/Resources<</XObject<</X 5 0 R>>>>", "",
                      {pdfStream("0 0 1 rg 0 0 60 100 re f 1 0 0 rg " + std::string(c.part),
                                 form + "/K true" + c.group + ">>/Resources<<" + states + pattern +
                                     "/XObject<</Y 6 0 R>>>>"),
                       pdfStream("1 0 0 rg 30.5 0 60 100 re f 40 0 9 9 re f", form + ">>")})
                 .page(1);
        const Image image = pictureOf(100, 100, 1, [&](auto& context) { context.draw(page); });
        // Looks at four places in the first row: x = 10 has only blue, x = 30 is the pixel that
        // the edge at 30.5 halves, x = 45 has the part over blue, and x = 80 the part beside it.
        // The last two must agree, or the blue shows through.
        for (int i = 0; i < 3; i++) {
            const int blue = i == 2 ? 255 : 0;
            EXPECT_NEAR(image.pixels()[4 * 10 + i], blue, 1);
            // Half of this pixel is still blue and half has the new colour, so the mean is
            // expected. Knocking out the entire pixel would leave the yellow below shining through
            // at the edge.
            EXPECT_NEAR(image.pixels()[4 * 30 + i], (blue + c.color[i]) / 2, 1);
            EXPECT_NEAR(image.pixels()[4 * 45 + i], c.color[i], 1);
            EXPECT_NEAR(image.pixels()[4 * 80 + i], c.color[i], 1);
        }
    }
}

// The four colours are the same light gray: the inks leave 1 - 0.4 = 0.6 of the light. Black drawn
// through a mask of 0.6 on white leaves 0.4 x 255 = 102. The colour space of the mask's group must
// make no difference.
TEST(PageRenderer, letsThroughAsMuchAsAMaskIsLight) {
    for (const std::string space : {"Gray", "RGB", "CMYK"}) {
        for (const char* color : {".6 g", ".6 .6 .6 rg", "0 0 0 .4 k", ".4 .4 .4 0 k"}) {
            SCOPED_TRACE(space + color);
            const auto page =
                *document("/M gs 0 0 100 100 re f",
                          "/Resources<</ExtGState<</M<</SMask<</S/Luminosity/G 5 0 R>>>>>>>>", "",
                          {pdfStream(std::string(color) + " 0 0 100 100 re f",
                                     "/Subtype/Form/BBox[0 0 100 100]/Group<</S/Transparency"
                                     "/CS/Device" +
                                         space + ">>")})
                     .page(1);
            const Image image = pictureOf(100, 100, 0.1, [&](auto& c) { c.draw(page); });
            EXPECT_NEAR(image.pixels()[0], 0.4 * 255, 1);
        }
    }
}

// Where nothing is drawn on the mask, its backdrop counts.
TEST(PageRenderer, passesTheLightOfMasksThroughTheirFunction) {
    // The backdrop of the mask is white (/BC[1]), and its content paints the right half black. On
    // the left the mask is thus fully light and lets the black of the page through, on the right
    // it hides it. The function maps 0 to 1 and 1 to 0, which swaps the halves.
    for (const char* space : {"/CS/DeviceGray", ""}) {
        for (const auto& [function, expected] :
             {std::pair("", 0),
              std::pair("/TR<</FunctionType 2/Domain[0 1]/C0[1]/C1[0]/N 1>>", 255)}) {
            SCOPED_TRACE(std::string(space) + function);
            const auto page =
                *document("/M gs 0 0 100 100 re f",
                          "/Resources<</ExtGState<</M<</SMask<</S/Luminosity/G 5 0 R/BC[1]" +
                              std::string(function) + ">>>>>>>>",
                          "",
                          {pdfStream("0 g 50 0 50 100 re f",
                                     "/Subtype/Form/BBox[0 0 100 100]/Group<</S/Transparency" +
                                         std::string(space) + ">>")})
                     .page(1);
            const Image image = pictureOf(100, 100, 0.1, [&](auto& c) { c.draw(page); });
            // Pixel 0 is in the left half, where only the backdrop counts; pixel 9 ends the first
            // row of ten and lies in the right half.
            EXPECT_EQ(image.pixels()[0], expected);
            EXPECT_EQ(image.pixels()[4 * 9], 255 - expected);
        }
    }
}

TEST(PageRenderer, showsPicturesThroughTheirOwnMasksOnly) {
    const std::string picture =
        "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray";
    // The mask /M comes from an empty group, so it hides whatever is drawn through it. A picture's
    // own /SMask or /Mask stream takes its place: 0x80 leaves 127 of white under black, and a
    // stencil bit of 0 paints in full. A range of transparent colours is no such mask, so /M still
    // hides the picture; as the sample is 0, the range [9 9] doesn't touch it.
    const std::pair<const char*, int> cases[] = {
        {"", 255}, {"/SMask 7 0 R", 127}, {"/Mask 8 0 R", 0}, {"/Mask[9 9]", 255}};
    for (const auto& [mask, expected] : cases) {
        SCOPED_TRACE(mask);
        const auto page =
            *document("/M gs q 100 0 0 50 0 50 cm /I Do Q 0 0 100 50 re f",
                      "/Resources<</XObject<</I 6 0 R>>/ExtGState<</M<</SMask<</S/Alpha/G 5 0 R"
                      ">>>>>>>>",
                      "",
                      {pdfStream("", "/Subtype/Form/BBox[0 0 9 9]/Group<</S/Transparency>>"),
                       pdfStream(std::string(1, '\0'), picture + mask), pdfStream("\x80", picture),
                       pdfStream(std::string(1, '\0'),
                                 "/Subtype/Image/ImageMask true/Width 1/Height 1")})
                 .page(1);
        const Image image = pictureOf(100, 100, 0.1, [&](auto& c) { c.draw(page); });
        EXPECT_EQ(image.pixels()[0], expected);
        // Row 9 of 10, in the lower half. The rectangle there is painted after the picture and
        // must be hidden by /M again.
        EXPECT_EQ(image.pixels()[4 * 95], 255);  // the mask is back for what follows
    }
}

TEST(PageRenderer, fillsAStencilWithEachColour) {
    // One stencil is painted twice, each time in the colour that is current then. A stencil kept
    // together with its first colour would come out red on the right as well. Its only bit is 0,
    // which means paint.
    const auto page =
        *document(
             "1 0 0 rg q 50 0 0 100 0 0 cm /I Do Q "
             "0 0 1 rg q 50 0 0 100 50 0 cm /I Do Q",
             "/Resources<</XObject<</I 5 0 R>>>>", "",
             {pdfStream(std::string(1, '\0'), "/Subtype/Image/ImageMask true/Width 1/Height 1")})
             .page(1);
    // At this scale the sheet is two by two pixels, so the first eight bytes are the red and the
    // blue half of the top row.
    const Image image = pictureOf(100, 100, 0.02, [&](auto& c) { c.draw(page); });
    EXPECT_THAT(image.pixels().first(8), testing::ElementsAre(255, 0, 0, 255, 0, 0, 255, 255));
}

// The page that an import preserves is compared with its source.
TEST(PageRenderer, decodesPicturesOnceForAllDocumentsOfAWorker) {
    // Draws a picture with a mask and returns how often the drawing asked whether to stop. With
    // 900 rows in the picture and as many in the mask, the count tells whether they were decoded
    // or taken from what was kept.
    const auto stepsFor = [](char mask, int maskNumber) {
        const std::string picture =
            "/Subtype/Image/Width 1/Height 900/BitsPerComponent 8/ColorSpace/DeviceGray";
        // Fills the numbers from 5 up to the mask's. For 6 that is picture and mask; for 7 a null
        // object stands between them, so the same mask gets another number.
        std::vector<std::string> objects(maskNumber - 4, "null");
        objects.front() = pdfStream(std::string(900, 'x'),
                                    picture + "/SMask " + std::to_string(maskNumber) + " 0 R");
        objects.back() = pdfStream(std::string(900, mask), picture);
        const auto page =
            *document("/I Do", "/Resources<</XObject<</I 5 0 R>>>>", "", objects).page(1);
        int count = 0;
        // The function counts the question and then answers false, which lets the drawing go on.
        const PageDrawingLimit counting([&] { return count++, false; });
        BitmapContext::create(1, 1, ColorSpace::sRGB())->draw(page);
        return count;
    };
    // The second document has the same bytes as the first but another number for the mask, and
    // must find the decoded picture. The third has the numbers of the first but other bytes in the
    // mask, so it must decode again. What was kept may be recognised by its content only, never by
    // object numbers.
    const auto drawInWorker = [&] {
        keptPictures::limitForWorker();
        EXPECT_GT(stepsFor('y', 6), 900);
        EXPECT_LT(stepsFor('y', 7), 100);
        EXPECT_GT(stepsFor('z', 6), 900);
        // Expectations that fail in the child process are known only there. The exit code carries
        // them to the parent, which expects 0.
        std::_Exit(testing::Test::HasFailure());
    };
    EXPECT_EXIT(drawInWorker(), testing::ExitedWithCode(0), "");
}

TEST(PageRenderer, leavesOutInvisibleLetters) {
    // Rendering mode 3 hides text. It must do so both for letters drawn by content, as in /F, and
    // for those from an ordinary font. The drawn letter would otherwise be a black square of 50
    // points.
    const auto page =
        *document("BT 3 Tr /F 50 Tf (a) Tj /G 50 Tf (a) Tj ET",
                  "/Resources<</Font<</F 5 0 R/G<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>>>",
                  "",
                  {"<</Type/Font/Subtype/Type3/FontBBox[0 0 1 1]/FontMatrix[1 0 0 1 0 0]"
                   "/FirstChar 97/LastChar 97/Widths[1]/Encoding<</Differences[97/a]>>"
                   "/CharProcs<</a 6 0 R>>>>",
                   pdfStream("1 0 d0 0 0 1 1 re f")})
             .page(1);
    const Image image = pictureOf(100, 100, 1, [&](auto& context) { context.draw(page); });
    EXPECT_THAT(image.pixels(), testing::Each(255));
}

// Letters that are drawings: after d1 they have the text's colour, after d0 their own.
TEST(PageRenderer, colorsDrawnLetters) {
    // Every letter sets green for filling and for stroking. At a font size of 50, a thousand units
    // are 50 points: the rectangle is 25 wide, and the stroke of 400 units around 800 reaches from
    // 30 to 50.
    const std::string shapes = " 0 1 0 rg 0 1 0 RG 400 w 0 0 500 1000 re f 800 0 m 800 1000 l S";
    const auto page =
        *document(
             "1 0 0 rg 0 0 1 RG BT /F 50 Tf (ab) Tj ET", "/Resources<</Font<</F 5 0 R>>>>", "",
             {"<</Type/Font/Subtype/Type3/FontBBox[0 0 1000 1000]/FontMatrix[.001 0 0 .001 0 0]"
              "/FirstChar 97/LastChar 98/Widths[1000 1000]/Encoding<</Differences[97/a/b]>>"
              "/CharProcs<</a 6 0 R/b 7 0 R>>>>",
              pdfStream("1000 0 0 0 1000 1000 d1" + shapes), pdfStream("1000 0 d0" + shapes)})
             .page(1);
    const PictureDifference difference(
        pictureOf(100, 100, 1, [&](auto& context) { context.draw(page); }),
        pictureOf(100, 100, 1, [](auto& context) {
            // The first letter begins with d1 and is red in its fill and its stroke alike: the
            // blue that the page sets for strokes isn't used. The second begins with d0 and keeps
            // its own green. It starts at 50, the width of the first.
            for (const double x : {0, 50}) {
                const Color color = x == 0 ? rgb(1, 0, 0) : rgb(0, 1, 0);
                fill(context, color, Path::rectangle({x, 0, 25, 50}));
                fill(context, color, Path::rectangle({x + 30, 0, 20, 50}));
            }
        }));
    EXPECT_EQ(difference.mean, 0);
}

// Fonts without an object of their own are told apart by the list that they stand in.
TEST(PageRenderer, keepsTheFontsOfDifferentListsApart) {
    const std::string text = "BT /F 80 Tf 10 20 Td (W) Tj ET";
    const auto page = [&](const std::string& font) {
        return *document(text, "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/" + font +
                                   ">>>>>>")
                    .page(1);
    };
    // Both pages call their font /F, and both fonts are written directly into their list, objects
    // 6 and 7. Neither the name nor a number of the font itself can tell them apart.
    const auto together = PDFDocument::open(
        Data(pdfFile({"<</Type/Catalog/Pages 2 0 R>>",
                      "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2/MediaBox[0 0 100 100]>>",
                      "<</Type/Page/Parent 2 0 R/Contents 5 0 R/Resources<</Font 6 0 R>>>>",
                      "<</Type/Page/Parent 2 0 R/Contents 5 0 R/Resources<</Font 7 0 R>>>>",
                      pdfStream(text), "<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>",
                      "<</F<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>"})));
    const auto picture = [](const PDFPage& page) {
        return pictureOf(100, 100, 1, [&](auto& context) { context.draw(page); });
    };
    // Page 1 is drawn first. If its font were found again for page 2, that page would show the W
    // of Helvetica and differ from the document that has Courier alone.
    for (const auto& [number, font] : {std::pair(1, "Helvetica"), std::pair(2, "Courier")})
        EXPECT_TRUE(picture(*together->page(number)) == picture(page(font))) << font;
}

TEST(PageRenderer, replacesFontsThatCannotBeRead) {
    const std::string widths = "/FirstChar 72/LastChar 73/Widths[722 278]";
    const auto picture = [&](const std::string& font, const std::string& descriptor) {
        const auto page =
            *document("BT /F 80 Tf 10 20 Td (HI) Tj ET", "/Resources<</Font<</F 5 0 R>>>>", "",
                      {"<</Type/Font" + font + widths + "/FontDescriptor 6 0 R>>",
                       "<</Type/FontDescriptor/Flags 32" + descriptor + ">>", pdfStream("no font")})
                 .page(1);
        return pictureOf(100, 100, 1, [&](auto& context) { context.draw(page); });
    };
    // The reference names Helvetica and has no font file. The others point to object 7, which is
    // no font at all, and must look the same, be it without a name or with the prefix of a subset.
    const Image expected = picture("/Subtype/Type1/BaseFont/Helvetica", "");
    for (const std::string key : {"/Subtype/Type1", "/Subtype/TrueType"}) {
        for (const std::string name : {"", "/BaseFont/ABCDEF+Helvetica"}) {
            SCOPED_TRACE(key + name);
            // Type 1 programs are found under /FontFile and TrueType programs under /FontFile2.
            // With the wrong key the broken stream would not even be looked at.
            const std::string file =
                key == "/Subtype/Type1" ? "/FontFile 7 0 R" : "/FontFile2 7 0 R";
            EXPECT_EQ(PictureDifference(picture(key + name, file), expected).severe, 0);
        }
    }
}

// No single font has all scripts: these are two letters that Helvetica lacks.
TEST(PageRenderer, findsAFontForEachCharacter) {
    // Draws code 1 of a font that isn't embedded; only /ToUnicode tells which character it means.
    const auto picture = [](const std::string& character) {
        const auto page =
            *document("BT /F 80 Tf 10 20 Td <0001> Tj ET", "/Resources<</Font<</F 5 0 R>>>>", "",
                      {"<</Type/Font/Subtype/Type0/BaseFont/Helvetica/Encoding/Identity-H"
                       "/ToUnicode 6 0 R/DescendantFonts[<</Type/Font/Subtype/CIDFontType2"
                       "/BaseFont/Helvetica/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)"
                       "/Supplement 0>>/FontDescriptor<</Type/FontDescriptor/Flags 32>>>>]>>",
                       pdfStream("1 begincodespacerange <0000> <FFFF> endcodespacerange "
                                 "1 beginbfchar <0001> <" +
                                 character + "> endbfchar")})
                 .page(1);
        return pictureOf(100, 100, 1, [&](auto& context) { context.draw(page); });
    };
    // If no font were found for them, both letters would show the same blank or the same sign for
    // a missing glyph, and the pictures would be equal.
    EXPECT_FALSE(picture("0E01") == picture("0E04"));
}

// A substitute has other glyphs under the codes of the font that is missing.
TEST(PageRenderer, showsNoOtherLettersForUnknownOnes) {
    const auto picture = [](const std::string& code, const std::string& system) {
        const auto page =
            *document("BT /F 80 Tf 10 20 Td <" + code + "> Tj ET",
                      "/Resources<</Font<</F 5 0 R>>>>", "",
                      {"<</Type/Font/Subtype/Type0/BaseFont/Helvetica/Encoding/Identity-H"
                       "/DescendantFonts[<</Type/Font/Subtype/CIDFontType2/BaseFont/Helvetica"
                       "/CIDSystemInfo<<" +
                       system +
                       "/Supplement 0>>"
                       "/FontDescriptor<</Type/FontDescriptor/Flags 32>>>>]>>"})
                 .page(1);
        return pictureOf(100, 100, 1, [&](auto& context) { context.draw(page); });
    };
    // Nothing in these files says what the codes mean: there is no /ToUnicode, and neither
    // character collection gives them a meaning. If the codes were used as glyph numbers of the
    // substitute, 0025 and 0030 would show two different letters.
    for (const char* system :
         {"/Registry(Other)/Ordering(Letters)", "/Registry(Adobe)/Ordering(Identity)"})
        EXPECT_TRUE(picture("0025", system) == picture("0030", system)) << system;
}

TEST(PageRenderer, showsWhatTheCodesOfMissingFontsMean) {
    // The text is put before Tj as it stands, so it may bring operators along, as "50 Tz (W)"
    // does. Object 5 is a mapping to Unicode: codes up to 00FF mean themselves, and 0100 means the
    // two letters s and t. Object 6 is the font.
    const auto picture = [](const std::string& text, const std::string& font) {
        const auto page = *document("BT /F 50 Tf 10 20 Td " + text + " Tj ET",
                                    "/Resources<</Font<</F 6 0 R>>>>", "",
                                    {pdfStream("1 begincodespacerange <0000> <FFFF> "
                                               "endcodespacerange 1 beginbfrange <0000> <00FF> "
                                               "<0000> endbfrange 1 beginbfchar <0100> <00730074> "
                                               "endbfchar"),
                                     "<</Type/Font" + font + ">>"})
                               .page(1);
        return pictureOf(100, 100, 1, [&](auto& context) { context.draw(page); });
    };
    const std::string simple = "/Subtype/Type1/BaseFont/Helvetica";
    const auto composite = [](const std::string& mapping) {
        return "/Subtype/Type0/BaseFont/Helvetica/Encoding/Identity-H/ToUnicode " + mapping +
               "/DescendantFonts[<</Type/Font/Subtype/CIDFontType2/BaseFont/Helvetica/W[87[472]]"
               "/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>"
               "/FontDescriptor<</Type/FontDescriptor/Flags 32>>>>]";
    };
    // Each text must look like its meaning in plain Helvetica. Control characters show nothing,
    // whether they come by code, by glyph name or by mapping. A soft hyphen (00AD) shows as a
    // hyphen, and one code may stand for two letters. W has code 87 and is given a width of 472,
    // half of Helvetica's 944, so it is squeezed to 50 percent. /Identity-H as a mapping takes the
    // codes for Unicode.
    const struct {
        std::string text, font, meaning;
    } cases[] = {
        {"(\t\n\r)", simple, "()"},
        {"(\001\002)", simple + "/Encoding<</Differences[1/tab/controlLF]>>", "()"},
        {"(\001)", simple + "/Encoding<</Differences[1/uni002D]>>", "(-)"},
        {"<0009000A>", composite("5 0 R"), "()"},
        {"<00AD>", composite("5 0 R"), "(-)"},
        {"<0100>", composite("5 0 R"), "(st)"},
        {"<0057>", composite("5 0 R"), "50 Tz (W)"},  // there is room for half of it
        {"<0041>", composite("/Identity-H"), "(A)"},
    };
    for (const auto& c : cases) {
        const PictureDifference difference(picture(c.text, c.font), picture(c.meaning, simple));
        EXPECT_EQ(difference.severe, 0) << c.text << c.font;
    }
}

TEST(PageRenderer, fillsNothingWhereTextIsBlank) {
    // A blank has no outline, so the area to paint is empty, which must not be taken for no limit
    // at all. Otherwise the gradient, black and extended at both ends, would cover the sheet. In
    // the second content the blank becomes the clip, and the rectangle after it must vanish.
    for (const char* content : {"/Pattern cs /P scn BT /F 50 Tf 10 10 Td ( ) Tj ET",
                                "BT /F 50 Tf 10 10 Td 7 Tr ( ) Tj ET 0 0 100 100 re f"}) {
        const auto page =
            *document(content,
                      "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>"
                      "/Pattern<</P<</PatternType 2/Shading<</ShadingType 2/ColorSpace/DeviceGray"
                      "/Coords[0 0 9 0]/Extend[true true]/Function<</FunctionType 2/Domain[0 1]"
                      "/N 1/C1[0]>>>>>>>>>>")
                 .page(1);
        const auto context = BitmapContext::create(100, 100, ColorSpace::sRGB());
        context->draw(page);
        const Image image = context->image();
        // The sheet began transparent, so any byte other than 0 is paint. ASSERT ends the test at
        // the first one instead of reporting thousands.
        for (const std::uint8_t component : image.pixels()) ASSERT_EQ(component, 0) << content;
    }
}

TEST(PageRenderer, strokesTextWithPatterns) {
    // The pattern is a gradient from one colour to the same colour. That makes it comparable to a
    // plain stroke in this colour.
    const auto picture = [](const std::string& content) {
        const auto page =
            *document(".1 .9 .2 rg 9 w BT /F 90 Tf 10 20 Td " + content,
                      "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>"
                      "/Pattern<</P<</PatternType 2/Shading<</ShadingType 2/ColorSpace/DeviceRGB"
                      "/Coords[0 0 9 0]/Extend[true true]/Function<</FunctionType 2/Domain[0 1]"
                      "/N 1/C0[.8 0 .3]/C1[.8 0 .3]>>>>>>>>>>")
                 .page(1);
        return pictureOf(100, 100, 1, [&](auto& context) { context.draw(page); });
    };
    for (const std::string mode : {"1 Tr ", "2 Tr "}) {
        const std::string text = mode + "(H) Tj 0 Tr (I) Tj ET";
        const PictureDifference difference(picture("/Pattern CS /P SCN " + text),
                                           picture(".8 0 .3 RG " + text));
        EXPECT_LT(difference.mean, 0.1) << mode;
        EXPECT_LT(difference.severe, 0.001) << mode;
    }
}

// Whatever its white point is, their white is that of the paper.
TEST(PageRenderer, showsCalibratedGraysAsGrays) {
    const auto page =
        *document("/C cs 1 sc 0 0 100 50 re f .5 sc 0 50 100 50 re f",
                  "/Resources<</ColorSpace<</C[/CalGray<</WhitePoint[.95 1 1.09]/Gamma 1.8>>]>>>>")
             .page(1);
    // Two by two pixels: the upper row has the gray of .5, the lower one white, which begins at
    // byte 8. With the gamma of 1.8, .5 becomes 0.287 of the light, which is about 146 in sRGB.
    // All three components must agree, without the tint of the white point.
    const Image image = pictureOf(100, 100, 0.02, [&](auto& context) { context.draw(page); });
    const auto component = [&](int i) { return int(image.pixels()[i]); };
    for (int i = 0; i < 3; i++) {
        EXPECT_NEAR(component(i), 145, 2);
        EXPECT_EQ(component(8 + i), 255);
    }
}

// Its triangles overlap.
TEST(PageRenderer, paintsMeshesAsOne) {
    // Flag, x and y of each corner, one byte each. Flag 0 begins a new triangle, and 0xFF is
    // decoded to 200, so the triangle reaches from 0 0 to 200 on both axes and covers the page.
    const std::string corners[] = {{0, 0, 0}, {0, '\xFF', 0}, {0, 0, '\xFF'}};
    std::string mesh;
    // Adds the colour, black, to each corner. Six corners make the same triangle twice.
    for (int i = 0; i < 6; i++) mesh += corners[i % 3] + '\0';
    const auto page =
        *document("/H gs /S sh", "/Resources<</Shading<</S 5 0 R>>/ExtGState<</H<</ca .5>>>>>>", "",
                  {pdfStream(mesh,
                             "/ShadingType 4/ColorSpace/DeviceGray"
                             "/BitsPerCoordinate 8/BitsPerComponent 8"
                             "/BitsPerFlag 8/Decode[0 200 0 200 0 1]")})
             .page(1);
    const Image image = pictureOf(100, 100, 0.1, [&](auto& context) { context.draw(page); });
    // Half of black on white gives 128. If each triangle were painted by itself at half strength,
    // the second would darken the first to 64.
    EXPECT_NEAR(image.pixels()[4 * 55], 128, 1);
}

TEST(PageRenderer, hidesTheBackgroundOfGradientsBehindThem) {
    // The gradient is white from x = 0 to 50 and doesn't extend; its background is black. Alpha is
    // set to .5 for fills and for strokes, as the contents use one each.
    constexpr const char* resources =
        "/Resources<</ExtGState<</H<</ca .5/CA .5>>>>/Pattern<</P<</PatternType 2/Shading"
        "<</ShadingType 2/ColorSpace/DeviceGray/Coords[0 0 50 0]/Background[0]"
        "/Function<</FunctionType 2/Domain[0 1]/C0[1]/C1[1]/N 1>>>>>>>>>>";
    for (const char* content : {"/H gs/Pattern cs/P scn 0 0 100 100 re f",
                                "/H gs/Pattern CS/P SCN 100 w 0 50 m 100 50 l S"}) {
        SCOPED_TRACE(content);
        const auto page = *document(content, resources).page(1);
        const Image image = pictureOf(100, 100, 0.1, [&](auto& context) { context.draw(page); });
        // At x = 25 the white gradient must replace the background. Painting the black at half
        // strength first and the white over it would give about 191.
        EXPECT_EQ(image.pixels()[4 * 52], 255);
        // At x = 75 there is only the background, so black at half strength gives 128.
        EXPECT_NEAR(image.pixels()[4 * 57], 128, 1);
    }
}

TEST(PageRenderer, drawsGradientsFromCircleToCircle) {
    // Centres on y = 50 and radii of the two circles, and which ends extend. Among them are
    // growing, shrinking and equal radii, circles with one centre, and one circle inside the
    // other.
    const struct {
        double x0, r0, x1, r1;
        bool extendsStart, extendsEnd;
    } cases[] = {
        {30, 10, 70, 25, false, false},   {30, 10, 70, 25, true, true},
        {30, 25, 70, 10, true, false},    {50, 40, 50, 10, false, true},
        {40, 5, 50, 40, true, true},      {30, 20, 70, 20, false, true},
        {90.0002, 0, 50, 40, true, true},  // touching, but for the last digit
    };
    for (const auto& c : cases) {
        std::ostringstream shading;
        shading << "/Resources<</Shading<</S<</ShadingType 3/ColorSpace/DeviceRGB/Coords[" << c.x0
                << " 50 " << c.r0 << ' ' << c.x1 << " 50 " << c.r1 << "]/Extend["
                << (c.extendsStart ? "true " : "false ") << (c.extendsEnd ? "true" : "false")
                << "]/Function<</FunctionType 2/Domain[0 1]/C0[1 0 0]/C1[0 0 1]/N 1>>>>>>>>";
        SCOPED_TRACE(shading.str());
        const auto page = *document("/S sh", shading.str()).page(1);
        const PictureDifference difference(
            pictureOf(100, 100, 1, [&](auto& context) { context.draw(page); }),
            pictureOf(100, 100, 1, [&](auto& context) {
                // The reference strokes hundreds of overlapping circles. Soft edges would add up
                // where they overlap; without them each pixel has the colour of the last circle
                // that reaches it.
                context.setAntialiasing(false);
                // From one circle to the other t takes 500 steps; an extended end goes ten times
                // as far. A step moves an edge by at most about 0.16 point, less than the stroke's
                // 0.5, so no gaps remain. Going upwards matters, since circles with a greater t
                // lie on top.
                for (int i = c.extendsStart ? -5000 : 0; i <= (c.extendsEnd ? 5000 : 500); i++) {
                    // Beyond the ends the colour stays that of the end, while centre and radius
                    // run on. At t = -0.4 the circles {30, 10} and {70, 25} give x = 14, r = 4 and
                    // plain red.
                    const double t = i / 500.0, color = std::clamp(t, 0.0, 1.0);
                    const double x = std::lerp(c.x0, c.x1, t), r = std::lerp(c.r0, c.r1, t);
                    context.setFillColor(rgb(1 - color, 0, color));
                    // A shrinking radius passes zero in the extensions: 10 + 15t is negative below
                    // t = -2/3. There is no circle from there on.
                    if (r >= 0)
                        context.stroke(Path::ellipse({x - r, 50 - r, 2 * r, 2 * r}),
                                       {.width = 0.5});
                }
            }));
        EXPECT_LT(difference.mean, 1.5);
        EXPECT_LT(difference.severe, 0.02);  // along the edges
    }
}

TEST(PageRenderer, drawsWhatFunctionsCompute) {
    // The function gets x and y, drops y and takes the fraction of x / 10: below .45 it gives
    // blue, otherwise red. The matrix moves the domain of 80 by 40 to x from 10 to 90 and, doubled
    // in height, y from 20 to 100.
    const auto page =
        *document("/S sh",
                  "/Resources<</Shading<</S<</ShadingType 1/ColorSpace/DeviceRGB"
                  "/Domain[0 80 0 40]/Matrix[1 0 0 2 10 20]/Function 5 0 R>>>>>>",
                  "",
                  {pdfStream("{pop 10 div dup floor sub .45 lt {0 0 1} {1 0 0} ifelse}",
                             "/FunctionType 4/Domain[0 80 0 40]/Range[0 1 0 1 0 1]")})
             .page(1);
    const PictureDifference difference(
        pictureOf(100, 100, 1, [&](auto& context) { context.draw(page); }),
        pictureOf(100, 100, 1, [](auto& context) {
            fill(context, rgb(1, 0, 0), Path::rectangle({10, 20, 80, 80}));
            // A blue stripe starts at each tenth point from 10 on and is 4.5 wide. Its right edge
            // halves a pixel, which is why the mean may differ a little.
            for (int x = 10; x < 90; x += 10)
                fill(context, rgb(0, 0, 1), Path::rectangle({double(x), 20, 4.5, 80}));
        }));
    EXPECT_LT(difference.mean, 0.1);
    EXPECT_EQ(difference.severe, 0);
}

// Tiles that meet between pixels leave no seams, and those that overlap count once.
TEST(PageRenderer, paintsPatternsAsOne) {
    // Tiles repeat every 7.3 points. The first box is just as large, so neighbours meet at
    // fractions of a pixel; the second is 10 wide and overlaps them by 2.7. The cell paints beyond
    // both, so it is the box that cuts the tile.
    for (const char* box : {"0 0 7.3 7.3", "-1 -1 9 9"}) {
        // The third matrix makes tiles far smaller than a pixel, the last two make them larger
        // than the page. Their offsets bring a joint into view: 200.3 x 7.3 - 1430 puts one at x =
        // 32.19.
        for (const char* matrix : {"1 0 0 1 0 0", ".9 .2 -.2 .9 0 0", ".01 0 0 .01 0 0",
                                   "200.3 0 0 200.3 -1430 -1420", "180 40 -40 180 -1000 -1550"}) {
            SCOPED_TRACE(std::string(box) + ", " + matrix);
            const auto page =
                *document("/H gs /Pattern cs /P scn 0 0 100 100 re f",
                          "/Resources<</Pattern<</P 5 0 R>>/ExtGState<</H<</ca .5>>>>>>", "",
                          {pdfStream("1 0 0 rg -5 -5 20 20 re f",
                                     "/PatternType 1/PaintType 1/TilingType 1/XStep 7.3/YStep 7.3"
                                     "/Resources<<>>/BBox[" +
                                         std::string(box) + "]/Matrix[" + matrix + "]")})
                     .page(1);
            const Image image = pictureOf(100, 100, 1, [&](auto& context) { context.draw(page); });
            // Looks at the green of each pixel. Red at half strength on white leaves 128; a seam
            // would be lighter, and tiles that count twice would bring it near 64.
            for (std::size_t i = 0; i < image.byteCount(); i += 4)
                ASSERT_NEAR(image.pixels()[i + 1], 128, 1) << i;
        }
    }
}

TEST(PageRenderer, paintsFewTilesWhateverTheMatrix) {
    // In each case a plain count of tiles over the area runs out of hand. A flat tile is 100 x
    // .00002 = .002 points high, so a page of 100 points would take 50000 rows. The last offset is
    // some 10^16 tiles away, more than an int holds and more than a double can count one by one.
    const struct {
        const char *name, *matrix, *content = "0 0 100 100 re f";
    } cases[] = {
        {"flat", "1 0 1 .00002 0 0"},
        {"flat and huge", "1000 0 1000 .00002 0 0"},
        {"one side is endless", ".1 0 1000000000 1000 0 0"},
        {"in a flat user space", "1 0 0 1 0 0",
         "1 1 1 1.00002 0 0 cm 0 0 m 5000100 -5000000 l 100 0 l -5000000 5000000 l f"},
        {"too far to count", ".9 0 0 .9 0 1300000000000000000.0"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto page =
            *document(std::string("/Pattern cs /P scn ") + c.content,
                      "/Resources<</Pattern<</P 5 0 R>>>>", "",
                      {pdfStream("1 0 0 rg 0 0 100 100 re f",
                                 "/PatternType 1/PaintType 1/TilingType 1/XStep 100/YStep 100"
                                 "/Resources<<>>/BBox[0 0 100 100]/Matrix[" +
                                     std::string(c.matrix) + "]")})
                 .page(1);
        int steps = 0;
        // After 1000 steps this answers true, which ends the drawing with an exception. So the
        // test fails soon instead of running for hours.
        const PageDrawingLimit limit([&] { return ++steps > 1000; });
        EXPECT_NO_THROW(pictureOf(100, 100, 6, [&](auto& context) { context.draw(page); }));
    }
}

// A canvas draws what comes into view beside what is there.
TEST(PageRenderer, paintsPatternsAlikeInNarrowParts) {
    for (const char* matrix : {"1 0 0 1 0 0", "5 1 -1 5 0 0", "11 0 0 11 0 0", "300 0 0 300 7 7"}) {
        SCOPED_TRACE(matrix);
        const auto page =
            *document("/Pattern cs /P scn 0 0 100 100 re f", "/Resources<</Pattern<</P 5 0 R>>>>",
                      "",
                      {pdfStream("1 0 0 rg .3 0 m 1.5 3 l 3 1 l f 0 1 0 rg 2 2 .9 1.7 re f",
                                 "/PatternType 1/PaintType 1/TilingType 1/XStep 4/YStep 4"
                                 "/Resources<<>>/BBox[0 0 4 4]/Matrix[" +
                                     std::string(matrix) + "]")})
                 .page(1);
        // Draws the columns from `left` on, as a picture of its own. Tiles may be laid out or
        // rendered differently when less of the page is in view, and that must not show.
        const auto part = [&](int left, int width) {
            return pictureOf(width, 100, 1, [&](auto& context) {
                context.translate(-left, 0);
                context.draw(page);
            });
        };
        const Image whole = part(0, 100), narrow = part(40, 12);
        // A row has 12 x 4 = 48 bytes in the narrow picture and 400 in the whole one, where the
        // part starts at byte 40 x 4 = 160. Byte 100 is thus in row 2 at 4, and its counterpart is
        // 800 + 160 + 4 = 964.
        for (int i = 0; i < 12 * 100 * 4; i++)
            ASSERT_NEAR(narrow.pixels()[i], whole.pixels()[i / 48 * 400 + 160 + i % 48], 3) << i;
    }
}

// Few large tiles are drawn one by one, many small ones as pictures.
TEST(PageRenderer, beginsPatternsWithLinesOfTheirOwn) {
    // Line width, caps, joins, dashes and text settings, all far from their defaults, are in force
    // when the pattern is used. A tile must not inherit them: with 3 Tr, for one, its letters
    // would vanish.
    const std::string states = "8 w 1 J 1 j [3 2] 0 d 3 Tr 9 Tc 50 Tz 5 Ts /Pattern cs /P scn ";
    for (const int size : {9, 90}) {
        for (const std::string paint :
             {"0 0 100 100 re f", "/Pattern CS /P SCN 0 50 m 100 50 l S"}) {
            SCOPED_TRACE(std::to_string(size) + paint);
            const auto picture = [&](const std::string& first) {
                const std::string side = std::to_string(size);
                const std::string font = "<</Type/Font/Subtype/Type1/BaseFont/Courier>>";
                const auto page =
                    *document(states + paint, "/Resources<</Pattern<</P 5 0 R>>>>", "",
                              {pdfStream(first + "0 0 m 90 90 l 0 90 l S BT /F 9 Tf (MM) Tj ET",
                                         "/PatternType 1/PaintType 1/TilingType 1/XStep " + side +
                                             "/YStep " + side + "/BBox[0 0 " + side + ' ' + side +
                                             "]/Resources<</Font<</F" + font + ">>>>")})
                         .page(1);
                return pictureOf(100, 100, 1, [&](auto& context) { context.draw(page); });
            };
            const Image image = picture("");
            // The second tile sets the defaults itself before it draws. If the first gives the
            // same picture, it began with them too.
            EXPECT_TRUE(image == picture("1 w 0 J 0 j [] 0 d 0 Tr 0 Tc 100 Tz 0 Ts "));
            // Makes sure that something dark was drawn at all, since two blank pictures would be
            // equal as well.
            EXPECT_THAT(image.pixels(), testing::Contains(testing::Lt(128)));
        }
    }
}

TEST(PageRenderer, paintsLinesAsOpaqueAsLinesAre) {
    // Black at both ends, so the gradient and the tiles below give the same plain black and can
    // share one expectation.
    const std::string gradient =
        "<</PatternType 2/Shading<</ShadingType 2/ColorSpace/DeviceGray/Coords[0 0 1 0]"
        "/Extend[true true]/Function<</FunctionType 2/Domain[0 1]/C0[0]/C1[0]/N 1>>>>>>";
    const std::string tiles = pdfStream("0 0 9 9 re f",
                                        "/PatternType 1/PaintType 1/TilingType 1/XStep 9/YStep 9"
                                        "/BBox[0 0 9 9]/Resources<<>>");
    for (const std::string& pattern : {gradient, tiles}) {
        const auto page =
            *document("/H gs /Pattern CS /P SCN 100 w 0 50 m 100 50 l S",
                      "/Resources<</Pattern<</P 5 0 R>>/ExtGState<</H<</CA .2>>>>>>", "", {pattern})
                 .page(1);
        const Image image = pictureOf(100, 100, 0.1, [&](auto& context) { context.draw(page); });
        // The state sets only the alpha of strokes, /CA, to .2. If the alpha of fills were used
        // for the pattern, which is still 1, the result would be 0 instead of 204.
        EXPECT_NEAR(image.pixels()[0], 0.8 * 255, 1);
    }
}

// Colours that were mixed with black where the picture fades.
// A shadow is one colour in a soft mask.
TEST(PageRenderer, smoothsPicturesWhoseMaskIsSmooth) {
    const std::string picture =
        "/Subtype/Image/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray/Width ";
    // The picture is a single black pixel, its mask two pixels, transparent and opaque, to be
    // interpolated. The mask must keep its own size and smoothness though the picture has neither.
    const auto page =
        *document("100 0 0 100 0 0 cm /I Do", "/Resources<</XObject<</I 5 0 R>>>>", "",
                  {pdfStream(std::string(1, '\0'), picture + "1/SMask 6 0 R"),
                   pdfStream(std::string("\0\xFF", 2), picture + "2/Interpolate true")})
             .page(1);
    const Image image = pictureOf(100, 100, 1, [&](auto& context) { context.draw(page); });
    // In the middle between the two mask pixels, half of the black is expected. Without smoothing
    // there would be a jump from 255 to 0 here.
    EXPECT_NEAR(image.pixels()[4 * 50], 128, 5);
}

TEST(PageRenderer, undoesTheMatteOfPictures) {
    const auto page =
        *document("100 0 0 100 0 0 cm /I Do", "/Resources<</XObject<</I 5 0 R>>>>", "",
                  {pdfStream("\x80\x40\x20",
                             "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8"
                             "/ColorSpace/DeviceRGB/SMask 6 0 R"),
                   pdfStream("\x80",
                             "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8"
                             "/ColorSpace/DeviceGray/Matte[0 0 0]")})
             .page(1);
    const Image image = pictureOf(100, 100, 0.1, [&](auto& context) { context.draw(page); });
    // The samples were multiplied by the mask's alpha beforehand. Undone and then drawn with that
    // alpha, they contribute their stored value again, and white adds the remaining 0xff - 0x80 =
    // 0x7f. Without undoing it, the first component would be about 191 instead of 255.
    EXPECT_EQ(image.pixels()[0], 0x80 + 0x7f);
    EXPECT_EQ(image.pixels()[1], 0x40 + 0x7f);
    EXPECT_EQ(image.pixels()[2], 0x20 + 0x7f);
}

// A small file can hold a wide picture with a tall mask, which take hours together.
TEST(PageRenderer, asksWhetherToStopWhileAMaskEnlargesAPicture) {
    const auto page = *document("/I Do", "/Resources<</XObject<</I 5 0 R>>>>", "",
                                {pdfStream("x",
                                           "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8"
                                           "/ColorSpace/DeviceGray/SMask 6 0 R"),
                                 pdfStream("",
                                           "/Subtype/Image/Width 1/Height 1000/BitsPerComponent 8"
                                           "/ColorSpace/DeviceGray")})
                           .page(1);
    int count = 0;
    const PageDrawingLimit counting([&] { return count++, false; });
    BitmapContext::create(1, 1, ColorSpace::sRGB())->draw(page);
    // The picture has a single row, the mask 1000. The count must follow the mask's height, or
    // there would be long stretches in which nobody could stop the drawing.
    EXPECT_GT(count, 2000);
}

TEST(PageRenderer, drawsNothingOfPagesThatWouldEndTheProcess) {
    // Two bytes of run length code stand for 128 zeros: 257 - 0x81 = 128. 2^13 such pairs make one
    // megabyte out of 16 kilobytes, so the file stays small. The length is given to the string
    // since it contains a zero byte.
    const auto zeros = [](int megabytes) {
        return pdfStream(repeated(std::string("\x81\0", 2), megabytes << 13),
                         "/Filter/RunLengthDecode");
    };
    const std::string text = "0 0 9 9 re f BT /F 50 Tf 10 10 Td (X) Tj ET";
    // Fonts named /F, /FF, /FFF and so on, each a dictionary of its own, but all with stream 5 as
    // their font file.
    const auto fonts = [](int count) {
        std::string list;
        for (int i = 0; i < count; i++)
            list += "/F" + std::string(i, 'F') +
                    "<</Type/Font/Subtype/TrueType/BaseFont/Courier/FontDescriptor"
                    "<</FontName/Courier/Flags 32/FontFile2 5 0 R>>>>";
        return "/Font<<" + list + ">>";
    };
    // In the damaged file, object 5 is an empty stream at first, and the text of object 6 hides a
    // second object 5 with 140 megabytes. The missing object 9 makes Poppler search the file,
    // which changes what 5 is while the page is being checked, so the check has to be repeated.
    // The mesh claims 2^31 - 1 corners in a row but has data for three.
    const struct {
        const char* name;
        std::string content, resources;
        std::vector<std::string> objects;
    } cases[] = {
        {"a large font", text, fonts(1), {zeros(140)}},
        {"many that are one", text, fonts(11), {zeros(100)}},
        // Poppler finds the second object 5 when it looks for the missing object 9.
        {"one in a damaged file",
         text,
         "/ExtGState<</G 9 0 R>>" + fonts(1),
         {pdfStream(""), "null\nendobj\n5 0 obj\n" + zeros(140)}},
        {"a mesh without end",
         "0 0 9 9 re f /S sh",
         "/Shading<</S 5 0 R>>",
         {pdfStream("123456789",
                    "/ShadingType 5/VerticesPerRow 2147483647/BitsPerCoordinate 8/BitsPerComponent "
                    "8/ColorSpace/DeviceGray/Decode[0 99 0 99 0 1]")}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto page =
            *document(c.content, "/Resources<<" + c.resources + ">>", "", c.objects).page(1);
        EXPECT_FALSE(canBeDrawn(page));
        const Image image = pictureOf(100, 100, 1, [&](auto& context) { context.draw(page); });
        // Not even the small rectangle that comes before the text or the mesh may appear: such a
        // page is left out as a whole.
        EXPECT_THAT(image.pixels(), testing::Each(255));
    }
}

TEST(PageRenderer, stopsWhenItIsTold) {
    const auto context = BitmapContext::create(100, 100, ColorSpace::sRGB());
    const auto page = *document("q 2 0 0 2 0 0 cm 0 0 9 9 re f Q q /X Do Q",
                                "/Resources<</XObject<</X 5 0 R>>>>", "",
                                {pdfStream("q 0 0 9 9 re f 0 0 9 9 re f Q",
                                           "/Subtype/Form/BBox[0 0 9 9]/Group<</S/Transparency"
                                           "/I true>>")})
                           .page(1);
    // A first drawing counts the occasions to stop. The block ends this limit before the others
    // are made.
    int count = 0;
    {
        const PageDrawingLimit counting([&] { return count++, false; });
        context->draw(page);
    }
    // Fewer would mean that the loop below hardly gets into the nested states and the group.
    EXPECT_GT(count, 5);
    const AffineTransform before = context->transform();
    const auto stopEverywhere = [&] {
        for (int i = 0; i < count; i++) {
            SCOPED_TRACE(i);
            // The limit answers true at question i, counted from 0. Going through all numbers
            // stops the drawing once at each place where it can stop, inside q and Q, under the
            // changed matrix and within the group.
            int left = i;
            const PageDrawingLimit limit([&] { return left-- == 0; });
            EXPECT_THROW(context->draw(page), PageDrawingStopped);
            // The page's own changes to the transform must be undone even when an exception cuts
            // it off before its Q.
            EXPECT_EQ(context->transform(), before);
        }
        // After all these stops the same context must still draw the page to its end.
        context->draw(page);
        std::_Exit(testing::Test::HasFailure());
    };
    // In a process of its own, since a parser that is left loses some memory.
    EXPECT_EXIT(stopEverywhere(), testing::ExitedWithCode(0), "");
}

// Poppler's settings go with the last of its users, and the first one's hold for all. A host that
// makes them by itself is none.
TEST(PageRenderer, sharesPopplerWithItsHost) {
    const auto drawText = [](const PDFPage& page) {
        return pictureOf(100, 100, 1, [&](auto& context) { context.draw(page); });
    };
    const auto text = [](const std::string& font) {
        return document(
            "BT /F 40 Tf 10 40 Td (" + font + ") Tj ET",
            "/Resources<</Font<</F<</Type/Font/Subtype/TrueType/BaseFont/" + font + ">>>>>>");
    };
    const auto usePoppler = [] {
        return std::make_unique<GlobalParamsIniter>([](ErrorCategory, Goffset, const char*) {});
    };
    const auto test = [&] {
        // The host is the first user here, so its settings must stay in place when a page is
        // drawn.
        auto host = usePoppler();
        const GlobalParams* const settings = globalParams.get();
        const PDFDocument one = text("One");
        drawText(*one.page(1));
        EXPECT_EQ(globalParams.get(), settings);
        host.reset();
        // This user is gone at the end of the statement. If nobody else held the settings, they
        // would go with it, and the text below, whose font must be looked for, could not be drawn.
        usePoppler();
        const PDFDocument two = text("Two");
        EXPECT_THAT(drawText(*two.page(1)).pixels(), testing::Contains(testing::Lt(128)));
        // Unlike _Exit, this runs the destructors of static objects, so the way in which the
        // process ends is tested too.
        std::exit(testing::Test::HasFailure());
    };
    EXPECT_EXIT(test(), testing::ExitedWithCode(0), "");

    const auto testWithoutUser = [&] {
        // The host sets the global pointer directly and thus doesn't count as a user. Closing the
        // document of the next line must not take these settings away.
        globalParams = std::make_unique<GlobalParams>();
        drawText(*text("One").page(1));  // and closes its document
        EXPECT_TRUE(globalParams);
        std::exit(testing::Test::HasFailure());
    };
    EXPECT_EXIT(testWithoutUser(), testing::ExitedWithCode(0), "");
}

// A page that blends as inks is converted when it is finished.
TEST(PageRenderer, blendsInThePagesOwnColours) {
    // Multiplying cyan with magenta as inks keeps both in full, {1, 1, 0, 0}, and only this result
    // is converted. Converting each ink to RGB first and multiplying there would give another
    // blue.
    const auto page = *document("1 0 0 0 k 0 0 100 100 re f /G gs 0 1 0 0 k 0 0 100 100 re f",
                                "/Group<</S/Transparency/CS/DeviceCMYK>>/Resources<</ExtGState<</"
                                "G<</BM/Multiply>>>>>>")
                           .page(1);
    const Image blended = pictureOf(100, 100, 0.1, [&](auto& context) { context.draw(page); });
    const Image expected = pictureOf(100, 100, 0.1, [](auto& context) {
        fill(context, {ColorSpace::genericCMYK(), {1, 1, 0, 0}}, Path::rectangle({0, 0, 100, 100}));
    });
    EXPECT_LT(PictureDifference(blended, expected).mean, 1);
}

}  // namespace
}  // namespace zerafin
