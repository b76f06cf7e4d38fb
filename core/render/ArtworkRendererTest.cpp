/*
 * Tests the drawing of single objects and whole boards by rendering small bitmaps and reading
 * pixels back. Helpers build an object, give an ink the default CMYK profile, and turn a y-down
 * board into a picture. Expected values come from a second way of drawing the same thing, from
 * geometry computed per sample, or from colours worked out by hand. The cases cover threads,
 * tiles, ink blending, strokes, pixel alignment, gradients and placement. The memory case lowers a
 * limit of the whole process and therefore runs in a child process.
 */
#include "core/render/ArtworkRenderer.h"

#include <gmock/gmock.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <fstream>
#include <random>

#include "core/export/TestSheet.h"
#include "platform/draw/PDFContext.h"
#include "platform/draw/TestPictures.h"
#include "platform/pdf/TestPDF.h"

namespace zerafin {
namespace {

using testing::ElementsAre;

// Whatever is not passed keeps its default, and the tests rely on that: a stroke is 1 wide and
// lies inside the edge unless a test changes it. An empty Paint leaves its part unpainted.
DrawingObject object(DrawingGeometry geometry, Paint fill, Paint stroke = {}) {
    DrawingObject result{.id = UUID::random(), .geometry = std::move(geometry)};
    result.appearance.fill = std::move(fill);
    result.appearance.stroke = std::move(stroke);
    return result;
}

// Amounts run from 0 to 1. The colour carries its own profile, so it can be converted for the
// screen even when the board is drawn without a blending profile.
SourceColor ink(double cyan, double magenta, double yellow, double black, double alpha = 1) {
    return {.space = SourceColor::Space::iccCMYK,
            .components = {cyan, magenta, yellow, black},
            .alpha = alpha,
            .iccProfile = SourceColor::defaultCMYKProfile()};
}

// The board's top left corner is that of the picture.
Image picture(int width, int height, const std::function<void(DrawingContext&)>& draw) {
    // Bitmap contexts have y up, so the board is flipped: a board point at y lands at height - y
    // above the bottom, which is row y counted from the top. Tests can thus use board coordinates
    // as pixel indices.
    return pictureOf(width, height, 1, [&](DrawingContext& context) {
        context.translate(0, height);
        context.scale(1, -1);
        draw(context);
    });
}
// Also expects the drawing to be complete, so a test that uses this overload fails when a part was
// left out for want of memory.
Image picture(int width, int height, const DrawingObjects& objects,
              const std::optional<Data>& profile = {},
              const ArtworkRenderer::Options& options = {}) {
    return picture(width, height, [&](DrawingContext& context) {
        EXPECT_TRUE(ArtworkRenderer::draw(objects, context, profile, options));
    });
}
// Red, green and blue only. Pixels take four bytes, and the alpha in the last one is left out, so
// tests that need it read the bytes themselves.
std::vector<int> pixel(const Image& image, int x, int y) {
    const auto at = image.pixels().subspan((std::size_t(y) * image.width() + x) * 4, 3);
    return {at.begin(), at.end()};
}

// Also where a page, which threads can't share, lies between other objects.
TEST(ArtworkRenderer, drawsBoardsAsTheirObjectsOneByOne) {
    // Work is measured in device pixels, so zooming by 4 makes areas count 16 times and brings
    // runs of objects to the 400'000 from which they are spread over threads. An object of 160 by
    // 160 points is enough alone: 25'600 * 16 = 409'600.
    constexpr int scale = 4;
    DrawingObjects objects = test::Sheet::artwork().objects;
    DrawingObject page = object(
        PreservedPDF{{30, 30, 300, 250}, Data(onePagePDF("0 .5 0 rg 20 20 70 70 re f", "", {}))},
        {});
    page.appearance.opacity = 0.5;
    std::vector<DrawingObject> mixed(objects.begin(), objects.end());
    // Splits the board into a run of 20 objects, the page by itself, and a run of the rest. The
    // sheet must hold at least 20 objects for this position to exist.
    mixed.insert(mixed.begin() + 20, page);
    objects = mixed;
    const auto zoomed = [&](const std::function<void(DrawingContext&)>& draw) {
        return picture(400 * scale, 350 * scale, [&](DrawingContext& context) {
            context.scale(scale, scale);
            draw(context);
        });
    };
    const Image together = zoomed(
        [&](DrawingContext& context) { EXPECT_TRUE(ArtworkRenderer::draw(objects, context, {})); });
    // The reference: single objects go straight to the context, without runs, parts or threads.
    // The comparison is exact, so seams between parts or a changed order would show.
    const Image one = zoomed([&](DrawingContext& context) {
        for (const DrawingObject& each : objects) ArtworkRenderer::draw(each, context);
    });
    EXPECT_TRUE(together == one);
}

// An import is accepted when it looks like the page that it came from.
TEST(ArtworkRenderer, looksLikeTheSourcePage) {
    const GradientPaint gradient = [] {
        auto paint =
            GradientPaint::linear({1, 0.5}, {{UUID::random(), 0, SourceColor::rgb(1, 0, 0)},
                                             {UUID::random(), 1, SourceColor::rgb(0, 0, 1)}});
        // The shading on the page interpolates plain DeviceRGB components, so the gradient has to
        // do the same to be comparable.
        paint.interpolation = GradientPaint::Interpolation::sourceComponents;
        return paint;
    }();
    DrawingObjects objects;
    std::string content;
    // Each square is written twice, as an object and as PDF operators. PDF has y up on a page 100
    // high, hence 100 - y - side: for i = 10 the square at (43, 21) with side 9 gets y = 70. The
    // last ones reach over the lower edge and are cut there in both pictures.
    for (int i = 0; i < 40; i++) {
        const double x = 4.3 * i, y = 2.1 * i, side = 2 + 0.7 * i;
        objects.push_back(
            object(RectangleGeometry{{x, y, side, side}}, ink(i / 40.0, 0.3, 0.6, 0.1)));
        content += std::to_string(i / 40.0) + " .3 .6 .1 k " + std::to_string(x) + " " +
                   std::to_string(100 - y - side) + " " + std::to_string(side) + " " +
                   std::to_string(side) + " re f\n";
    }
    auto frame =
        object(RectangleGeometry{{100, 10, 80, 60}}, gradient, SourceColor::rgb(0, 0.4, 0.2));
    // PDF strokes are centred on their path, while the default here is inside.
    frame.appearance.strokeStyle.alignment = StrokeAlignment::center;
    frame.appearance.strokeStyle.weight = 3;
    frame.appearance.opacity = 0.7;
    objects.push_back(frame);
    // The page below cuts these five characters off again and paints the form after /H instead, so
    // this text and the 5 there must change together.
    content += "/X Do";
    // The frame at y = 10 with height 60 starts at 100 - 10 - 60 = 30 here. The form is a
    // transparency group, so the 0.7 of /H applies to fill and stroke together, as an object's
    // opacity does.
    const std::string form = "q 100 30 80 60 re W n /S sh Q 0 .4 .2 RG 3 w 100 30 80 60 re S";
    const auto page =
        *PDFDocument::open(
             Data(onePagePDF(
                 "/G gs " + content.substr(0, content.size() - 5) + "/H gs /X Do",
                 "/ExtGState<</G<</ca 1>>/H<</ca .7>>>>/XObject<</X 5 0 R>>",
                 {pdfStream(form,
                            "/Subtype/Form/BBox[0 0 200 100]/Group<</S/Transparency>>"
                            "/Resources<</Shading<</S<</ShadingType 2/ColorSpace/DeviceRGB"
                            "/Coords[100 0 180 0]/Function<</FunctionType 2/Domain[0 1]"
                            "/C0[1 0 0]/C1[0 0 1]/N 1>>>>>>>>")})))
             ->page(1);

    const PictureDifference difference(
        picture(200, 100, objects),
        pictureOf(200, 100, 1, [&](DrawingContext& context) { context.draw(page); }));
    EXPECT_LT(difference.mean, 0.1);  // 0.5 would be accepted
    EXPECT_EQ(difference.severe, 0);
}

TEST(ArtworkRenderer, compositesAnObjectAsAWhole) {
    auto square = object(RectangleGeometry{{2, 2, 6, 6}}, SourceColor::rgb(0, 0, 0),
                         SourceColor::rgb(0, 0, 0));
    // The stroke covers 2 to 4 inside the edge, so pixel 2 lies on stroke and fill, and pixel 5 on
    // the fill alone. Half black on white gives 127; were the two blended separately, pixel 2
    // would be near 64.
    square.appearance.strokeStyle.weight = 2;
    square.appearance.opacity = 0.5;
    const Image image = picture(10, 10, {square});
    EXPECT_EQ(pixel(image, 2, 5), pixel(image, 5, 5));  // under the stroke no darker than inside
    EXPECT_EQ(pixel(image, 5, 5)[0], 127);
}

// Strokes whose outline is refused are painted in pieces that overlap thousands of times.
TEST(ArtworkRenderer, paintsTangledStrokesAsOneShape) {
    constexpr double weight = 2, scale = 4;
    constexpr int side = 40, left = 4800, bottom = 4800;
    // The engine's sequence is fixed by the standard, and braces evaluate x before y, so the
    // tangle is the same on every run.
    std::mt19937 random(1);
    std::vector<PathVertex> vertices;
    OpenCurve scribble;
    for (int i = 0; i < 3000; i++) {
        const PathVertex vertex{UUID::random(), {random() % 10000 + 0.5, random() % 10000 + 0.5}};
        vertices.push_back(vertex);
        scribble.nodes.push_back({.anchor = vertex});
    }
    // The same vertices serve as a closed polygon and as an open curve. The window of 40 by 40
    // points, from 4800 on, shows just a small part near the middle of the tangle.
    const PolygonGeometry tangle{vertices};
    const std::vector<UUID> ids{UUID::random(), UUID::random(), UUID::random(), UUID::random()};
    const ClosedCurve disc = ClosedCurve::ellipse({4810, 4810, 20, 20}, ids);
    const CompoundPath both{.contours = {disc}, .openContours = {scribble}};

    const struct {
        const char* name;
        DrawingGeometry geometry;
        StrokeAlignment alignment;
        Path closed, open;
    } cases[] = {
        {"inside", tangle, StrokeAlignment::inside, DrawingGeometry(tangle).path(), {}},
        {"outside", tangle, StrokeAlignment::outside, DrawingGeometry(tangle).path(), {}},
        {"both", both, StrokeAlignment::inside, disc.path(), scribble.path()},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        auto drawn = object(c.geometry, Paint(), SourceColor::rgb(0, 0, 0, 0.5));
        drawn.appearance.strokeStyle.weight = weight;
        drawn.appearance.strokeStyle.alignment = c.alignment;
        // Makes sure that the outline is really refused. Otherwise the case would pass without
        // reaching the painting in pieces.
        ASSERT_THROW(drawn.localStrokePath(), PathTooComplex);
        const Image image = pictureOf(side, side, scale, [&](DrawingContext& context) {
            context.translate(-left, -bottom);
            EXPECT_TRUE(ArtworkRenderer::draw(DrawingObjects{drawn}, context, {}, {}));
        });

        int painted = 0, blank = 0, wrong = 0;
        for (int y = 0; y < image.height(); y += 7) {
            for (int x = 0; x < image.width(); x += 7) {
                // The centre of the pixel in user space. This picture is not flipped, so row 0 is
                // the top: at a scale of 4 its centre lies at 4800 + 40 - 0.125 = 4839.875.
                const Point p{left + (x + 0.5) / scale, bottom + side - (y + 0.5) / scale};
                // One device pixel, 0.25 points. Samples this close to a stroke's edge may be
                // softened and count neither as covered nor as free.
                constexpr double margin = 1 / scale;
                // Closed contours are stroked on one side over the full weight, open ones on both
                // sides over half of it. Where a case has no open path, the checks need the
                // distance to the empty path to be large.
                const bool isOutside = !c.closed.contains(p, FillRule::evenOdd);
                const bool isRightSide = isOutside == (c.alignment == StrokeAlignment::outside);
                const double toClosed = c.closed.distance(p), toOpen = c.open.distance(p);
                const bool isCovered =
                    (isRightSide && toClosed > margin && toClosed < weight - margin) ||
                    toOpen < weight / 2 - margin;
                // Sharp corners reach further.
                const bool isFree =
                    toOpen > weight / 2 + margin &&
                    (isRightSide ? toClosed > weight + margin : toClosed > margin) &&
                    std::ranges::none_of(vertices, [&](const PathVertex& vertex) {
                        // Leaves out all samples within 20 points of a vertex, where a corner may
                        // or may not reach.
                        return length(vertex.position - p) < 10 * weight;
                    });
                const int light = pixel(image, x, y)[0];
                painted += isCovered;
                blank += isFree;
                // Paint of half opacity leaves 127 when laid on once, give or take rounding.
                // Pieces that were blended one over the other would be darker, about 64 after two.
                wrong += (isCovered && std::abs(light - 127) > 1) || (isFree && light != 255);
            }
        }
        // Without these counts the case would also pass if hardly any sample could be judged.
        EXPECT_GT(painted, 50);
        EXPECT_GT(blank, 10);
        EXPECT_EQ(wrong, 0);
    }
}

TEST(ArtworkRenderer, keepsUprightEdgesSharpInActualPixels) {
    const auto edges = [](const DrawingObject& object) {
        const Image image = picture(12, 12, {object}, {}, {.actualPixels = true});
        std::string row;
        for (int x = 0; x < 12; x++) {
            const int light = pixel(image, x, 6)[0];
            // A plus stands for a pixel that is neither white nor black, which here means a
            // softened edge.
            row += light == 255 ? '.' : light == 0 ? '#' : '+';
        }
        return row;
    };
    const RectangleGeometry square{{2.4, 2, 5.2, 8}};
    // The edges at 2.4 and 7.6 move to 2 and 8, which fills columns 2 to 7 completely.
    EXPECT_EQ(edges(object(square, SourceColor::rgb(0, 0, 0))), "..######....");
    auto stroked = object(RectangleGeometry{{3, 2, 6, 8}}, Paint(), SourceColor::rgb(0, 0, 0));
    // Moves the edges to 3.3 and 9.3, which are drawn at 3 and 9. A stroke of 1 inside them fills
    // columns 3 and 8.
    stroked.transform.tx = 0.3;
    EXPECT_EQ(edges(stroked), "...#....#...");  // inside
    stroked.appearance.strokeStyle.alignment = StrokeAlignment::center;
    EXPECT_EQ(edges(stroked), "..++....++..");  // half a pixel on either side can't be sharp
    stroked.appearance.strokeStyle.weight = 2;
    // With a weight of 2, a whole pixel lies on either side of the edges at 3 and 9, so the
    // centred stroke is sharp again.
    EXPECT_EQ(edges(stroked), "..##....##..");
}

TEST(ArtworkRenderer, mixesInksOnProfiledBoards) {
    // Multiplied as inks, full magenta over full cyan keeps both amounts and equals the single ink
    // (1, 1, 0, 0). Without the profile each ink is converted to a screen colour first, and the
    // product of those differs.
    auto above = object(RectangleGeometry{{0, 0, 4, 4}}, ink(0, 1, 0, 0));
    above.appearance.storedBlendMode = ArtworkBlendMode::multiply;
    const DrawingObjects both{object(RectangleGeometry{{0, 0, 4, 4}}, ink(1, 0, 0, 0)), above};
    const DrawingObjects mixed{object(RectangleGeometry{{0, 0, 4, 4}}, ink(1, 1, 0, 0))};
    const Data& profile = SourceColor::defaultCMYKProfile();
    EXPECT_EQ(pixel(picture(4, 4, both, profile), 1, 1),
              pixel(picture(4, 4, mixed, profile), 1, 1));
    EXPECT_NE(pixel(picture(4, 4, both), 1, 1), pixel(picture(4, 4, mixed), 1, 1));
    // A profile for screens changes nothing.
    EXPECT_EQ(pixel(picture(4, 4, both, ColorSpace::displayP3().iccProfile()), 1, 1),
              pixel(picture(4, 4, both), 1, 1));
}

TEST(ArtworkRenderer, leavesNoSeamsBetweenTiles) {
    const DrawingObjects objects{
        object(RectangleGeometry{{-9000, -9000, 18000, 18000}}, ink(0.4, 0.2, 0, 0, 0.5))};
    // A width of 2100 exceeds the tile side of 2048, so a tile border crosses the bitmap. The
    // second angle checks that the border stays clean when the board is turned.
    for (const double angle : {0.0, 0.3}) {
        const auto context = BitmapContext::create(2100, 8, ColorSpace::sRGB());
        context->concatenate(AffineTransform::rotation(angle));
        EXPECT_TRUE(ArtworkRenderer::draw(objects, *context, SourceColor::defaultCMYKProfile()));
        // The one colour is half transparent, so overlapping tiles would be more opaque at the
        // border and a gap less so. Each byte is compared with the same component of the first
        // pixel.
        const Image image = context->image();
        for (std::size_t i = 4; i < image.byteCount(); i++)
            ASSERT_EQ(image.pixels()[i], image.pixels()[i % 4]) << i;
    }
}

#ifndef __SANITIZE_ADDRESS__  // which has its own idea of memory

// Whether a board is reported as incomplete for want of memory, and can then be drawn on as before.
bool survivesMissingMemory(const std::optional<Data>& profile) {
    constexpr int side = 6000;
    const auto context = BitmapContext::create(side, side, ColorSpace::sRGB());
    // Fill, stroke and an opacity below 1 have to be composited as a whole, over 36 million
    // pixels, which needs far more memory than the limit set below leaves.
    auto huge = object(RectangleGeometry{{0, 0, side, side}}, ink(0, 1, 0, 0), ink(0, 1, 0, 0));
    huge.appearance.opacity = 0.5;
    const auto small = object(RectangleGeometry{{0, 0, 4, 4}}, ink(0, 0, 0, 1));

    rlimit usual;
    getrlimit(RLIMIT_AS, &usual);
    std::size_t pages = 0;
    // The first number in statm is the size of the address space in pages, the quantity that
    // RLIMIT_AS bounds.
    std::ifstream("/proc/self/statm") >> pages;
    rlimit tight = usual;
    // Leaves 256 KiB beyond what is mapped now. The bitmap is created before this, so that only
    // the drawing runs short. Just the soft limit is lowered, because it can be raised again
    // afterwards.
    tight.rlim_cur = pages * sysconf(_SC_PAGESIZE) + (1 << 18);
    setrlimit(RLIMIT_AS, &tight);
    const bool isComplete = ArtworkRenderer::draw({huge}, *context, profile);
    setrlimit(RLIMIT_AS, &usual);

    // Shows that the failed drawing left no clip, layer or opacity behind in the context.
    const bool isSmallComplete = ArtworkRenderer::draw({small}, *context, profile);
    const Image image = context->image();
    const auto alpha = [&](int x) {
        // The context is not flipped, so the small square at the origin lies in the last row of
        // the picture.
        return image.pixels()[(std::size_t{side - 1} * side + x) * 4 + 3];
    };
    // Column 1 is inside the small square and must be opaque. Column 5 is outside it and must be
    // empty, so nothing of the huge object may remain there.
    return !isComplete && isSmallComplete && alpha(1) == 255 && alpha(5) == 0;
}

TEST(ArtworkRenderer, reportsMissingMemory) {
    // This style starts the test program afresh for the child instead of continuing in a copy of
    // the running process.
    GTEST_FLAG_SET(death_test_style, "threadsafe");  // other tests leave memory that can be used
    for (const auto& profile :
         {std::optional<Data>(), std::optional(SourceColor::defaultCMYKProfile())})
        EXPECT_EXIT(std::exit(survivesMissingMemory(profile) ? 0 : 1), testing::ExitedWithCode(0),
                    "")
            << profile.has_value();
}

#endif

TEST(ArtworkRenderer, standsPicturesAndPagesUpright) {
    // One pixel wide, red above blue. The page shows the same: with y up, its red rectangle from
    // 50 to 100 is the upper half.
    const Image halves(1, 2, ColorSpace::sRGB(), {255, 0, 0, 255, 0, 0, 255, 255});
    const Data page(onePagePDF("1 0 0 rg 0 50 200 50 re f 0 0 1 rg 0 0 200 50 re f"));
    for (const DrawingGeometry& geometry :
         {DrawingGeometry(ReferenceImage{{2, 2, 6, 6}, halves.png()}),
          DrawingGeometry(PreservedPDF{{2, 2, 6, 6}, page})}) {
        auto placed = object(geometry, Paint());
        // Shifts the object to columns 3 to 8, so column 2 stays white only if the transform is
        // applied to pictures and pages too.
        placed.transform.tx = 1;
        const Image image = picture(10, 10, {placed});
        EXPECT_THAT(pixel(image, 4, 2), ElementsAre(255, 0, 0));
        EXPECT_THAT(pixel(image, 4, 7), ElementsAre(0, 0, 255));
        EXPECT_THAT(pixel(image, 2, 5), ElementsAre(255, 255, 255));
    }
}

TEST(ArtworkRenderer, placesGradientsInTheObject) {
    // Two stops at 0.25 make a hard change from red to transparent blue. The transparent stop is
    // blue as well, so the fade to the last stop takes on no other hue.
    auto paint =
        GradientPaint::linear({1, 0.5}, {{UUID::random(), 0.25, SourceColor::rgb(1, 0, 0)},
                                         {UUID::random(), 0.25, SourceColor::rgb(0, 0, 1, 0)},
                                         {UUID::random(), 1, SourceColor::rgb(0, 0, 1)}});
    auto square = object(RectangleGeometry{{0, 0, 40, 10}}, paint);
    // Maps (x, y) to (10 - y, x), so the gradient runs down the picture and changes at 0.25 * 40 =
    // 10. Row 11 is then only 5% blue, with red near 242, and row 39 is about 98% blue.
    square.transform = ObjectTransform::from({0, 1, -1, 0, 10, 0});  // a quarter turn
    const Image image = picture(10, 40, {square});
    EXPECT_THAT(pixel(image, 5, 2), ElementsAre(255, 0, 0));
    EXPECT_THAT(pixel(image, 5, 11), ElementsAre(testing::Gt(230), testing::Gt(230), 255));
    EXPECT_THAT(pixel(image, 5, 39), ElementsAre(testing::Lt(8), testing::Lt(8), 255));

    paint = GradientPaint::radial({0.75, 0.5}, {{UUID::random(), 0, SourceColor::rgb(1, 0, 0)},
                                                {UUID::random(), 1, SourceColor::rgb(0, 0, 1)}});
    // The radius runs from the centre to 0.75 of the width, 20 points, and the aspect halves it to
    // 10 vertically. Pixels (60, 40) and (40, 50) lie just beyond those ends and show the last
    // colour; rows 29 and 50 are equally far from the centre at 40.
    paint.radialAspect = 0.5;
    const Image round = picture(80, 80, {object(RectangleGeometry{{0, 0, 80, 80}}, paint)});
    EXPECT_THAT(pixel(round, 60, 40), ElementsAre(testing::Lt(16), testing::_, testing::Gt(240)));
    EXPECT_EQ(pixel(round, 39, 50), pixel(round, 39, 29));
    EXPECT_THAT(pixel(round, 40, 50), ElementsAre(testing::Lt(16), testing::_, testing::Gt(240)));
}

}  // namespace
}  // namespace zerafin
