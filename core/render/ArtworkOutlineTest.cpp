#include "core/render/ArtworkOutline.h"

#include <gmock/gmock.h>

#include "core/model/TestObjects.h"
#include "platform/draw/TestPictures.h"
#include "platform/pdf/TestPDF.h"

namespace zerafin {
namespace {

const Color black{ColorSpace::genericGray(), {0}};

TEST(ArtworkOutline, showsThickLinesFromEndToEnd) {
    auto line = test::object(1, test::line({1, 2}, {5, 2}, 30));
    line.transform.tx = 10;
    PathBuilder expected;
    expected.move({11, 2}), expected.line({15, 2});
    EXPECT_EQ(ArtworkOutline::path(line), expected.build());
}

TEST(ArtworkOutline, standsOutFromTheBackground) {
    const auto gray = [](double linear) {
        return SourceColor{SourceColor::Space::linearSRGB, {linear, linear, linear}};
    };
    for (const auto& [background, expected] :
         {std::pair{gray(1), 0.0}, {gray(0), 1.0}, {gray(0.18), 0.0}, {gray(0.17), 1.0}})
        EXPECT_EQ(ArtworkOutline::color(background),
                  (Color{ColorSpace::genericGray(), {expected}}));
}

// How many pixels are dark, counting partly covered ones in part.
double ink(double zoom, const std::function<void(DrawingContext&)>& draw) {
    const Image image = pictureOf(100, 100, 1, [&](DrawingContext& context) {
        context.translate(0, 100);
        context.scale(zoom, -zoom);
        draw(context);
    });
    double sum = 0;
    for (std::size_t i = 0; i < image.byteCount(); i += 4) sum += 1 - image.pixels()[i] / 255.0;
    return sum;
}

// Lines and dashes are as wide and as long on the screen at any zoom, also where a frame is
// millions of them long.
TEST(ArtworkOutline, keepsItsSizeOnTheScreen) {
    for (const double zoom : {0.5, 1.0, 1e6}) {
        SCOPED_TRACE(zoom);
        PathBuilder across;
        across.move({-1000 / zoom, 50 / zoom}), across.line({1e5, 50 / zoom});
        const Path line = across.build();
        // The scan converter counts in fifteenths of a pixel.
        EXPECT_NEAR(ink(zoom, [&](auto& c) { ArtworkOutline::drawPath(line, zoom, c, black); }), 75,
                    100 / 15.0);
        // Four of seven points, and the round ends.
        EXPECT_NEAR(ink(zoom, [&](auto& c) { ArtworkOutline::drawFrame(line, zoom, c, black); }),
                    75 * (4 + 0.75 * 3.14 / 4) / 7, 3);
    }
    // Dashes finer than the coordinates come to an end.
    const Path farAway = Path::rectangle({-1e12, 50e-6, 2e12, 1});
    ink(1e6, [&](auto& c) { ArtworkOutline::drawFrame(farAway, 1e6, c, black); });
    for (const double zoom : {0.0, -1.0, double(INFINITY)})
        EXPECT_EQ(ink(1,
                      [&](auto& c) {
                          ArtworkOutline::draw(test::object(1, ReferenceImage{{10, 10, 50, 50}}),
                                               zoom, c, black);
                      }),
                  0);
}

TEST(ArtworkOutline, tellsWhatCannotBeEdited) {
    const auto plain = test::blackText("A"), emoji = test::blackText("\U0001F600");
    EXPECT_FALSE(ArtworkOutline::limitation(plain));
    EXPECT_EQ(ArtworkOutline::limitation(emoji), ArtworkOutline::missingOutlinesCaption);
    EXPECT_TRUE(ArtworkOutline::limitation(test::object(1, ReferenceImage{})));
    const auto page = test::object(1, PreservedPDF{{10, 10, 50, 50}, Data(onePagePDF(""))});
    EXPECT_THAT(std::string(*ArtworkOutline::limitation(page)), testing::StartsWith("Preserved"));
    // The caption covers what is below it.
    const Image image = pictureOf(300, 100, 1, [&](DrawingContext& context) {
        context.translate(0, 100);
        context.scale(1, -1);
        ArtworkOutline::draw(page, 1, context, black);
    });
    EXPECT_NEAR(image.pixels()[(12 * 300 + 12) * 4], 0.09 * 255, 1);
}

}  // namespace
}  // namespace zerafin
