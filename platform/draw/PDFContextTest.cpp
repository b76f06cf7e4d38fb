/*
 * Draws on a PDF context, opens the bytes it gives and checks the result. Some tests compare the
 * page, drawn into a picture, with the picture that the same calls give directly; others look at
 * operators, resources and boxes in the file. Most of them get their page from one helper that
 * writes a document of a single page. Together they cover compositing, number formatting,
 * photographs, colour mixing and pages embedded from other documents.
 */
#include "platform/draw/PDFContext.h"

#include <gmock/gmock.h>

#include "platform/draw/PDFObjects.h"
#include "platform/draw/TestJPEG.h"
#include "platform/draw/TestPictures.h"
#include "platform/fonts/Font.h"
#include "platform/pdf/ContentScanner.h"
#include "platform/pdf/PDFDocument.h"
#include "platform/pdf/TestPDF.h"

namespace zerafin {
namespace {

Color rgb(double red, double green, double blue, double alpha = 1) {
    return {ColorSpace::sRGB(), {red, green, blue}, alpha};
}

// Writes one page and reads it back, so that what is tested has been through the file. Callers
// take it as page 1, since pages count from 1.
PDFDocument written(const Rect& mediaBox, const std::function<void(DrawingContext&)>& draw) {
    const auto context = PDFContext::create("Test");
    context->beginPage(mediaBox);
    draw(*context);
    context->endPage();
    return *PDFDocument::open(context->finish());
}

void fillCircles(DrawingContext& context) {
    for (int i = 0; i < 3; i++) {
        context.setFillColor(rgb(i == 0, i == 1, i == 2));
        // The boxes start at 10, 30 and 50 and are 50 wide, so neighbours overlap, and the order
        // and way of mixing show.
        context.fill(Path::ellipse({10.0 + 20 * i, 20.0 + 15 * (i % 2), 50, 50}),
                     FillRule::nonZero);
    }
}

Path letters(Point at, double size) {
    const Font font = Font::closest("Liberation Sans", "LiberationSans", 0, size).font;
    PathBuilder path;
    for (const char* name : {"g", "a", "R"}) {
        const auto glyph = font.glyph(name);
        // A glyph may have no outline; the place still moves on by its width.
        if (const auto outline = font.outline(*glyph, AffineTransform::translation(at.x, at.y)))
            path.append(*outline);
        at.x += font.advance(*glyph);
    }
    return path.build();
}

// Whoever draws needn't know on what: a page looks like the picture drawn by the same calls.
TEST(PDFContext, looksLikeThePicture) {
    // The two stops at 0.5 make a jump in colour and opacity. As the opacities differ, the writer
    // has to use a mask for it.
    const ColorRamp fading(ColorSpace::sRGB(), {{0.1, {1, 0.2, 0}, 1},
                                                {0.5, {1, 1, 0}, 0.5},
                                                {0.5, {0, 0.5, 0.3}, 1},
                                                {1, {0, 0, 1}, 0.1}});
    const struct {
        const char* name;
        std::function<void(DrawingContext&)> draw;
    } cases[] = {
        {"shapes", fillCircles},
        {"all blend modes",
         [](DrawingContext& c) {
             c.setFillColor(rgb(1, 1, 1));  // a page blends by itself, without the paper
             c.fill(Rect{0, 0, 100, 100});
             fillCircles(c);
             // Goes by the numbers of the modes up to luminosity; one added after that would not
             // be drawn. Each gets a stripe 5 wide, 6 from the last, across all three circles and
             // the white.
             for (int mode = 0; mode <= static_cast<int>(BlendMode::luminosity); mode++) {
                 const SavedState saved(c);
                 c.setBlendMode(static_cast<BlendMode>(mode));
                 c.setFillColor(rgb(0.8, 0.5, 0.3, 0.7));
                 c.fill(Rect{6.0 * mode, 0, 5, 100});
             }
         }},
        {"layers in layers",
         [](DrawingContext& c) {
             c.clip(Path::ellipse({5, 5, 90, 60}), FillRule::nonZero);
             // Applies to the outer layer as a whole: the circles don't show through each other,
             // as they would if each were drawn with 0.6.
             c.setAlpha(0.6);
             c.beginLayer();
             fillCircles(c);
             // Set inside the outer layer, for the inner one as a whole. The circles in the inner
             // layer cover each other normally.
             c.setBlendMode(BlendMode::multiply);
             c.beginLayer();
             fillCircles(c);
             c.endLayer();
             c.endLayer();
             // After both layers, the opacity of 0.6, normal blending and the clip must be back.
             // The rectangle reaches into the ellipse with its corner at (20, 20), so it shows if
             // they are not.
             c.setFillColor(rgb(0, 0, 0));
             c.fill(Rect{0, 0, 20, 20});
         }},
        {"gradients with alpha",
         [&](DrawingContext& c) {
             c.save();
             c.clip(Path::rectangle({0.5, 0, 50, 100}), FillRule::nonZero);
             c.drawLinearGradient(fading, {0, 20}, {50, 90});
             c.restore();
             // Halves the width, moves it to the right half and slants it, so that the round
             // gradient becomes a slanted oval: (100, 0) goes to (100, 10).
             c.concatenate({0.5, 0.1, 0, 1, 50, 0});
             c.clip(Path::ellipse({10, 10, 80, 80}), FillRule::nonZero);
             c.drawRadialGradient(fading, {50, 50}, 35);
         }},
        {"gradients that jump at their ends",
         [](DrawingContext& c) {
             // With two stops at either end, the colour beyond an end differs from the one just
             // inside it: red before blue, and black after green.
             const ColorRamp jumping(
                 ColorSpace::sRGB(),
                 {{0, {1, 0, 0}, 1}, {0, {0, 0, 1}, 1}, {1, {0, 1, 0}, 1}, {1, {0, 0, 0}, 1}});
             c.save();
             c.clip(Path::rectangle({0, 0, 50, 100}), FillRule::nonZero);
             // Runs from 10 to 40 in a clip from 0 to 50, so that the parts beyond both ends are
             // compared too.
             c.drawLinearGradient(jumping, {10, 0}, {40, 0});
             c.restore();
             c.clip(Path::rectangle({50, 0, 50, 100}), FillRule::nonZero);
             c.drawRadialGradient(jumping, {75, 50}, 20);
         }},
        {"a gradient in letters",
         [&](DrawingContext& c) {
             c.setFillColor(rgb(0, 0, 0));
             c.beginLayer();
             // The letters are there for their shape: the gradient that follows is painted where
             // the layer already has something.
             c.fill(letters({5, 30}, 50), FillRule::nonZero);
             c.setBlendMode(BlendMode::sourceIn);
             c.drawLinearGradient(fading, {0, 0}, {100, 0});
             c.setBlendMode(BlendMode::normal);
             // Drawn after the letters have gone into a mask. The writer has to set the colour
             // again, since the place where it was set went with them.
             c.fill(Rect{5, 5, 20, 10});
             c.endLayer();
         }},
        {"a turned picture with alpha",
         [](DrawingContext& c) {
             c.concatenate({0.9, 0.3, -0.3, 0.9, 30, 0});
             // One pixel each of red, translucent green and blue, and a clear one, so that a
             // picture that is flipped or loses its opacity is noticed.
             c.draw(Image(2, 2, ColorSpace::sRGB(),
                          {255, 0, 0, 255, 0, 128, 0, 128, 0, 0, 255, 255, 0, 0, 0, 0}),
                    {0, 0, 70, 60});
         }},
        {"colours of other spaces",
         [](DrawingContext& c) {
             // Three stripes, 33, 33 and 34 wide, fill the page, each in a space other than sRGB.
             c.setFillColor({ColorSpace::genericCMYK(), {0.9, 0.1, 0.3, 0.1}});
             c.fill(Rect{0, 0, 33, 100});
             c.setFillColor({ColorSpace::displayP3(), {0.2, 0.7, 0.4}});
             c.fill(Rect{33, 0, 33, 100});
             c.setFillColor({ColorSpace::genericGray(), {0.2}});
             c.fill(Rect{66, 0, 34, 100});
         }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto page = *written({0, 0, 100, 100}, c.draw).page(1);
        const PictureDifference difference(
            pictureOf(100, 100, 2, [&](auto& context) { context.draw(page); }),
            pictureOf(100, 100, 2, [&](auto& context) {
                context.beginLayer();  // the paper takes no part in a page
                c.draw(context);
                context.endLayer();
            }));
        EXPECT_LT(difference.mean, 0.5);
        EXPECT_LT(difference.severe, 5e-4);
    }
}

TEST(PDFContext, givesEveryPageItsBox) {
    const auto context = PDFContext::create();
    // An ordinary box, a very wide one, and one that starts off the origin with a fraction for its
    // width.
    for (const Rect box : {Rect{0, 0, 100, 50}, Rect{0, 0, 1e9, 3}, Rect{-5, 5, 0.25, 7}}) {
        context->beginPage(box);
        // Far wider than two of the boxes: what is drawn must not change the box of a page.
        context->fill(Rect{0, 0, 1e9, 2});
        context->endPage();
    }
    const auto document = PDFDocument::open(context->finish());
    ASSERT_TRUE(document);
    ASSERT_EQ(document->pageCount(), 3u);
    EXPECT_EQ(document->page(2)->mediaBox(), (Rect{0, 0, 1e9, 3}));
    EXPECT_EQ(document->page(3)->mediaBox(), (Rect{-5, 5, 0.25, 7}));
}

TEST(PDFContext, writesCoordinates) {
    // Numbers have at most five decimals, no zeros at their end and a space after them. -0.000004
    // rounds to 0 and must lose its sign, and 99.999996 carries over to 100. Large ones are
    // written out, because PDF has no exponents.
    const std::pair<double, const char*> cases[] = {
        {0, "0 "},
        {-0.5, "-0.5 "},
        {-0.000004, "0 "},
        {0.00001, "0.00001 "},
        {99.999996, "100 "},
        {-12345.67891, "-12345.67891 "},
        {1e9 + 0.25, "1000000000.25 "},
        {-2e15, "-2000000000000000 "},
    };
    for (const auto& [value, expected] : cases) {
        std::string text;
        appendPDFCoordinate(text, value);
        EXPECT_EQ(text, expected);
    }
}

TEST(PDFContext, keepsLongPagesWhole) {
    constexpr int count = 100'000;
    const auto page = *written({0, 0, 9, 9}, [](DrawingContext& context) {
                           // Dividing by 7 gives most of the numbers all their decimals. A
                           // rectangle with its fill takes at most 23 bytes, so the page has about
                           // 2.3 million, well below the 1 << 24 given for reading.
                           for (int i = 0; i < count; i++) context.fill(Rect{i / 7.0, 0, 1, 1});
                       }).page(1);
    const ContentStream stream = ContentStream::ofPage(page, 1 << 24);
    ContentScanner scanner(stream);
    int rectangles = 0;
    while (const auto name = scanner.next()) rectangles += *name == "re";
    EXPECT_EQ(rectangles, count);
}

// A photograph must not grow to many times its size.
TEST(PDFContext, keepsTheBytesOfPhotographs) {
    // The orientations 1 to 8 are the turns and mirrorings that a camera can note in a JPEG. The
    // writer has to bring them about by the map, as the bytes stay as they are.
    for (const int components : {3, 4})
        for (int orientation = 1; orientation <= 8; orientation++) {
            SCOPED_TRACE(components);
            SCOPED_TRACE(orientation);
            const std::string file = jpeg(orientation, components);
            const Image picture = *Image::decode(Data(file));
            const auto draw = [&](DrawingContext& context) {
                context.draw(picture, {0, 0, 64, 64});
            };
            const auto page = *written({0, 0, 64, 64}, draw).page(1);
            // The whole JPEG file, its headers included, must be found in the document unchanged.
            EXPECT_THAT(std::string(page.document().data().view()), testing::HasSubstr(file));
            const PictureDifference difference(
                pictureOf(64, 64, 1, [&](auto& context) { context.draw(page); }),
                pictureOf(64, 64, 1, draw));
            EXPECT_LT(difference.mean, 1);
        }
}

TEST(PDFContext, writesEqualPicturesOnce) {
    const auto picture = [](std::uint8_t blue) {
        // Each call makes a new picture, so the first and the third are equal in their pixels
        // without being the same object.
        return Image(1, 2, ColorSpace::sRGB(), {0, 0, 255, 255, 0, 0, blue, 255});
    };
    const auto page = *written({0, 0, 9, 9}, [&](DrawingContext& context) {
                           for (const std::uint8_t blue : {1, 2, 1})
                               context.draw(picture(blue), {0, 0, 1, 2});
                       }).page(1);
    // Three were drawn, with blue at 1, 2 and 1. One byte of difference is enough for a second
    // entry, and the repeated one adds none.
    EXPECT_EQ(page.resources()["XObject"].entries().size(), 2u);
}

// Readers for print would mix them as inks otherwise.
TEST(PDFContext, mixesColorsAsScreensDoAndKeepsInksElsewhere) {
    // The colour stays the same and the opacity falls from 1 to 0, so it is the mask alone that
    // makes this page one that mixes.
    const ColorRamp fading(ColorSpace::sRGB(), {{0, {1, 0, 0}, 1}, {1, {1, 0, 0}, 0}});
    const struct {
        const char* name;
        std::function<void(DrawingContext&)> prepare;
        bool mixes;
    } cases[] = {
        {"opaque", [](auto&) {}, false},
        {"opacity", [](auto& c) { c.setAlpha(0.5); }, true},
        {"blending", [](auto& c) { c.setBlendMode(BlendMode::multiply); }, true},
        {"a fading gradient",
         [&](auto& c) {
             c.drawLinearGradient(fading, {0, 0}, {9, 0});
         },
         true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto page = *written({0, 0, 9, 9}, [&](DrawingContext& context) {
                               c.prepare(context);
                               // In the opaque case the layer needs no group and its text goes
                               // straight into the page, which then has no entries that call for
                               // mixing in RGB.
                               context.beginLayer();
                               context.setFillColor({ColorSpace::genericCMYK(), {0, 0, 0, 1}});
                               context.fill(Rect{0, 0, 9, 9});
                               context.endLayer();
                           }).page(1);
        // A page without a group gives no name here, which is what the opaque case expects.
        EXPECT_EQ(page.dictionary()["Group"]["CS"].name(),
                  c.mixes ? std::optional<std::string>("DeviceRGB") : std::nullopt);
    }
}

// Embedded pages stay drawings. Who reads the file finds nothing but their place, and the group.
TEST(PDFContext, embedsPagesAsForms) {
    const std::string content =
        "/OC /L BDC 1 0 0 rg 0 0 200 100 re f EMC 0 1 0 rg 20 20 40 40 re f";
    // The page has much that copying could lose: its resources are inherited from the parent, its
    // content is the same stream twice, and its crop box doesn't start at the origin. All layers
    // are off but the second, so the red rectangle, which belongs to the first, is hidden.
    const Data source(pdfFile(
        {"<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[5 0 R 6 0 R]/D<</BaseState/OFF/ON[6 0 "
         "R]>>>>>>",
         "<</Type/Pages/Kids[3 0 R]/Count 1/Resources<</Properties<</L 5 0 R>>>>>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]/CropBox[10 10 110 110]/Contents[4 0 R 4 "
         "0 R]"
         "/Group<</S/Transparency/CS/DeviceCMYK/I false>>/PieceInfo<</Private 1>>/Annots[]>>",
         pdfStream(content), "<</Type/OCG/Name(Hidden)>>", "<</Type/OCG/Name(Shown)>>"}));
    const auto original = *PDFDocument::open(source)->page(1);
    const auto draw = [&](DrawingContext& context) {
        context.clip(Path::rectangle({0, 0, 90, 90}), FillRule::nonZero);
        // Brings the crop box exactly onto the new page: 0.9 * 10 - 9 is 0, and 0.9 * 110 - 9 is
        // 90.
        context.concatenate({0.9, 0, 0, 0.9, -9, -9});
        context.draw(original);
    };
    const auto page = *written({0, 0, 90, 90}, draw).page(1);

    const ContentStream stream = ContentStream::ofPage(page, 4096);
    ContentScanner scanner(stream);
    std::vector<std::string> operators;
    while (const auto name = scanner.next()) operators.emplace_back(*name);
    // The first three are the clip, and the rest is the form with its map. There is no gs, since
    // opacity and blending are what a page starts with.
    EXPECT_THAT(operators, testing::ElementsAre("re", "W", "n", "q", "cm", "Do", "Q"));

    const auto forms = page.resources()["XObject"].entries();
    ASSERT_EQ(forms.size(), 1u);
    const PDFObject form = forms[0].second.streamDictionary();
    // The page said false. As a form it must be isolated, so that it blends by itself and not with
    // what lies below, while its colour space is kept.
    EXPECT_EQ(form["Group"]["I"].boolean(), true);
    EXPECT_EQ(form["Group"]["CS"].name(), "DeviceCMYK");
    // Private data of other programs is left behind.
    EXPECT_TRUE(form["PieceInfo"].isNull());
    const auto bytes = forms[0].second.streamData(1000);
    ASSERT_TRUE(bytes);
    EXPECT_THAT(std::string(bytes->view()), testing::HasSubstr(content));

    const Image expected = pictureOf(90, 90, 1, draw);
    EXPECT_EQ(
        PictureDifference(pictureOf(90, 90, 1, [&](auto& c) { c.draw(page); }), expected).mean, 0);
    EXPECT_EQ(expected.pixels()[0], 255);  // the hidden layer is no part of it
}

TEST(PDFContext, embedsPagesWithTheHighestObjectNumber) {
    std::string file = onePagePDF("/G gs 0 0 200 100 re f", "/ExtGState<</G<</ca .5>>>>", {"null"},
                                  "", "/OutputIntents[<</S/GTS_PDFX>>]");
    // The highest number that a signed 32-bit integer holds. Counting on from it for a new object
    // would overflow.
    file.replace(file.find("5 0 obj"), 1, "2147483647");
    const auto draw = [&](DrawingContext& context) {
        context.draw(*PDFDocument::open(Data(file))->page(1));
    };
    const auto page = *written({0, 0, 9, 9}, draw).page(1);
    const Image image = pictureOf(9, 9, 1, [&](auto& context) { context.draw(page); });
    // Black at half opacity on white is 127.5; a value of 0 would mean that the graphics state was
    // lost in copying.
    EXPECT_NEAR(image.pixels()[0], 128, 1);
}

// The parent is tried with its type and without it, so that copying can't depend on the type to
// tell where to stop.
TEST(PDFContext, embedsPagesWhoseResourcesLeadBackToThem) {
    for (const std::string type : {"/Type/Pages", ""}) {
        SCOPED_TRACE(type);
        // The resources of the page name its parent, whose Kids lead to the page again. Whoever
        // follows every reference would go round for ever.
        const auto source = *PDFDocument::open(Data(pdfFile(
            {"<</Type/Catalog/Pages 2 0 R>>",
             "<<" + type + "/MediaBox[0 0 9 9]/Kids[3 0 R]/Count 1>>",
             "<</Type/Page/Parent 2 0 R/Contents[4 0 R]/Resources<</Properties<</P 2 0 R>>>>>>",
             pdfStream("0 0 9 9 re f")})));
        const auto page =
            *written({0, 0, 9, 9}, [&](auto& context) { context.draw(*source.page(1)); }).page(1);
        const Image image = pictureOf(9, 9, 1, [&](auto& context) { context.draw(page); });
        // Black shows that the content came along, and not merely that copying came to an end.
        EXPECT_EQ(image.pixels()[0], 0);
    }
}

}  // namespace
}  // namespace zerafin
