/*
 * Exports small artboards and compares the SVG text, the warnings or the reason for a refusal with
 * what is expected. Most tests look for substrings or count elements, so a change in the order of
 * attributes or the format of numbers shows up here as well. The helpers svg() and warnings() each
 * run a whole export and keep one half of its result. The last test exports nothing and checks how
 * finished data is written to a folder.
 */
#include "core/export/svg/SVGExporter.h"

#include <gmock/gmock.h>

#include <cmath>

#include "core/export/svg/SVGValues.h"
#include "core/model/TestObjects.h"
#include "core/text/SVGTextCluster.h"
#include "platform/files/TestFolder.h"
#include "platform/pdf/TestPDF.h"

namespace zerafin {
namespace {

using test::blackText;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

using Options = SVGExportOptions;

constexpr auto live = Options::TextPolicy::live;
constexpr auto embedded = Options::TextPolicy::embedded;

// The offset of 10, 20 is in the transform and not in the geometry, so that tests can tell path
// coordinates from measured bounds. The empty stroke paint keeps the object at one path and free
// of the warning about strokes.
DrawingObject redRectangle() {
    auto object = test::rectangle(1, {0, 0, 100, 50});
    object.transform = {1, 0, 0, 1, 10, 20};
    object.appearance.fill = SourceColor::rgb(1, 0, 0);
    object.appearance.stroke = Paint();
    return object;
}

Paint gradient() {
    return GradientPaint::initial(GradientPaint::Kind::linear, SourceColor::rgb(0, 0, 1));
}

// The last member of the artwork, the ink profile, stays empty. The text is copied because the
// result it is viewed in dies with this statement.
std::string svg(const DrawingObjects& objects, const Options& options = {}) {
    return std::string(SVGExporter::export_({{800, 600}, objects, {}}, options).data.view());
}

std::vector<std::string> warnings(const ArtboardArtwork& artwork, const Options& options = {}) {
    return SVGExporter::export_(artwork, options).warnings;
}

// The search goes on one character after each hit, so overlapping hits count too: "aa" is found
// twice in "aaa".
std::size_t count(std::string_view text, std::string_view part) {
    std::size_t found = 0;
    for (auto at = text.find(part); at != text.npos; at = text.find(part, at + 1)) found++;
    return found;
}

TEST(SVGExporter, writesAnArtboard) {
    // Compares the whole document, unlike the other tests. Zeros are a bare 0 while other whole
    // numbers keep their ".0", and the offset appears in the matrix only, with the path still
    // starting at 0 0.
    EXPECT_EQ(svg({redRectangle()}), R"svg(<?xml version="1.0" encoding="UTF-8"?>
<svg xmlns="http://www.w3.org/2000/svg" width="800.0" height="600.0" viewBox="0 0 800.0 600.0" color-interpolation="sRGB">
<defs><clipPath id="artboard-clip"><rect width="800.0" height="600.0"/></clipPath></defs>
<g clip-path="url(#artboard-clip)">
<g id="object-1" opacity="1.0" transform="matrix(1.0 0 0 1.0 10.0 20.0)">
<path d="M0 0 L100.0 0 L100.0 50.0 L0 50.0 Z" fill-rule="evenodd" fill="rgb(100.0%,0%,0%)" fill-opacity="1.0"/>
</g>
</g>
</svg>)svg");
    EXPECT_THAT(warnings({{800, 600}, {redRectangle()}, {}}), IsEmpty());
}

TEST(SVGExporter, measuresTheArtworkThatShows) {
    // At ten millimetres a point the width of 100 becomes 1000.0mm, while the viewBox stays in
    // points.
    const Options options{.area = Options::Area::artwork,
                          .scale = Options::Scale::blender,
                          .background = SourceColor::rgb(1, 1, 1)};
    // Lies far to the right of the red rectangle. If its transparent fill counted as artwork, the
    // measured width would be 500 and not 100.
    auto clear = test::rectangle(2, {500, 0, 10, 10});
    clear.appearance.fill = SourceColor::rgb(0, 0, 0, 0);
    clear.appearance.stroke = Paint();
    const std::string document = svg({redRectangle(), clear}, options);
    EXPECT_THAT(document, HasSubstr("width=\"1000.0mm\" height=\"500.0mm\" "
                                    "viewBox=\"10.0 20.0 100.0 50.0\""));
    EXPECT_THAT(document, HasSubstr("<rect x=\"10.0\" y=\"20.0\" width=\"100.0\" height=\"50.0\" "
                                    "fill=\"rgb(100.0%,100.0%,100.0%)\" fill-opacity=\"1.0\"/>"));
    EXPECT_THAT(document, HasSubstr("fill-opacity=\"0\"/>"));  // written all the same
    // With nothing visible to measure, the area falls back to the artboard.
    EXPECT_THAT(svg({clear}, options), HasSubstr("viewBox=\"0 0 800.0 600.0\""));
}

TEST(SVGExporter, writesStrokesAsShapesAndSkipsReferences) {
    const Data png = Image(1, 1, ColorSpace::sRGB(), {1, 2, 3, 255}).png();
    // Has a fill as well, yet only one path is expected below. An opacity of zero doesn't drop the
    // object either.
    auto line = test::object(2, test::line({0, 5}, {10, 5}, 2));
    line.appearance.fill = SourceColor::rgb(0, 1, 0);
    line.appearance.strokeStyle.alignment = StrokeAlignment::center;
    line.appearance.storedBlendMode = ArtworkBlendMode::colorBurn;
    line.appearance.opacity = 0;
    const ArtboardArtwork artwork{
        {20, 20}, {test::object(1, ReferenceImage{{0, 0, 1, 1}, png}), line}, {}};
    const auto result = SVGExporter::export_(artwork, {});
    EXPECT_THAT(result.data.view(), Not(HasSubstr("object-1")));
    EXPECT_THAT(result.data.view(),
                HasSubstr("<g id=\"object-2\" opacity=\"0\" style=\"mix-blend-mode:color-burn\" "));
    EXPECT_EQ(count(result.data.view(), "<path"), 1u);
    // The one warning is about the line. Leaving out the reference image adds none.
    EXPECT_THAT(result.warnings, ElementsAre(StartsWith("Strokes and editable lines")));
}

// So tangled that its stroke has no clean outline.
TEST(SVGExporter, writesTangledStrokesInPieces) {
    std::vector<PathVertex> vertices;
    OpenCurve scribble;
    // The remainders keep the points on an 800 by 600 board and give the same tangle in every run.
    // Point 2, for example, is at 1509.754 - 800 = 709.754 and 1139.68 - 600 = 539.68. Polygon and
    // scribble get the same points.
    for (int i = 0; i < 3000; ++i) {
        vertices.push_back(
            test::vertex(i, {std::fmod(i * 754.877, 800), std::fmod(i * 569.84, 600)}));
        scribble.nodes.push_back({.anchor = vertices.back()});
    }
    auto tangle = test::object(1, PolygonGeometry{std::move(vertices)});
    tangle.appearance = ObjectAppearance::line();
    const std::string document = svg({tangle});
    // The three counts belong together: one clip path is defined, one shape is filled by the
    // nonzero rule, and one element uses the clip.
    EXPECT_EQ(count(document, "<clipPath id=\"stroke-clip-1\"><path d=\"M"), 1u);
    EXPECT_EQ(count(document, "fill-rule=\"nonzero\""), 1u);
    EXPECT_EQ(count(document, "clip-path=\"url(#stroke-clip-1)\"/>"), 1u);

    // Parts of one translucent stroke are painted together.
    const std::vector<UUID> ids{test::id(4001), test::id(4002), test::id(4003), test::id(4004)};
    tangle.geometry = CompoundPath{.contours = {ClosedCurve::ellipse({0, 0, 50, 50}, ids)},
                                   .openContours = {scribble}};
    const std::string both = svg({tangle});
    // White lets paint through a mask in full, so ellipse and scribble are both drawn white in one
    // mask and the paint is laid through it once. Painted one after the other at an opacity of
    // 0.5, they would reach 0.75 where they cross.
    EXPECT_EQ(count(both, "fill=\"white\""), 2u);
    EXPECT_EQ(count(both, "<mask id=\"stroke-mask-1\""), 1u);
    EXPECT_EQ(count(both, " mask=\"url(#stroke-mask-1)\"/>"), 1u);
}

TEST(SVGExporter, warnsOfBlendingInInks) {
    auto object = redRectangle();
    const auto blends = StartsWith("SVG renders live blend modes in RGB.");
    const auto& profile = SourceColor::defaultCMYKProfile();
    // The warning needs both an ink profile and a blend mode: here the mode is missing, in the
    // last check the profile. Two objects with the same trouble still give one warning.
    EXPECT_THAT(warnings({{800, 600}, {object}, profile}), IsEmpty());
    object.appearance.storedBlendMode = ArtworkBlendMode::multiply;
    EXPECT_THAT(warnings({{800, 600}, {object, object}, profile}), ElementsAre(blends));
    EXPECT_THAT(warnings({{800, 600}, {object}, {}}), IsEmpty());
}

TEST(SVGExporter, writesTextAsChosen) {
    const auto object = blackText("a<b");
    const std::string outlined = svg({object}), living = svg({object}, {.text = live}),
                      carrying = svg({object}, {.text = embedded});
    // Outlines and live text both come letter by letter here, hence three of each. In the font
    // family, "\20 " is the CSS escape for a space.
    EXPECT_EQ(count(outlined, "<path"), 3u);
    EXPECT_EQ(count(living, "</text>"), 3u);
    EXPECT_THAT(living,
                HasSubstr("font-family=\"LiberationSans,Liberation\\20 Sans\" font-size=\"32.0\" "
                          "direction=\"ltr\""));
    EXPECT_THAT(living, HasSubstr(">&lt;</text>"));
    EXPECT_THAT(carrying, HasSubstr("</clipPath><style>@font-face{font-family:'ZerafinFont1'"));
    EXPECT_THAT(carrying, HasSubstr("font-family=\"ZerafinFont1\""));

    auto shining = object;
    shining.appearance.fill = gradient();
    EXPECT_EQ(count(svg({shining}), "<path"), 1u);  // one gradient through all letters
}

TEST(SVGExporter, paintsTranslucentLettersTogether) {
    auto text = blackText("VV");
    text.appearance.fill = SourceColor::rgb(0, 0, 0, 0.5);
    // Opaque letters had a path each in the test above. Translucent ones share a path, or
    // overlapping parts would be painted twice and look darker.
    EXPECT_EQ(count(svg({text}), "<path"), 1u);
    auto stroked = text;  // letter by letter
    // Moves the translucent paint from the fill to the stroke and leaves the fill empty, so the
    // one path counted below can only be the stroke.
    stroked.appearance.stroke = std::exchange(stroked.appearance.fill, Paint());
    stroked.appearance.strokeStyle = {.weight = 9, .alignment = StrokeAlignment::center};
    EXPECT_EQ(count(svg({stroked}), "<path"), 1u);
    EXPECT_EQ(count(svg({stroked}), "fill-rule=\"nonzero\" fill="), 1u);
    const std::string living = svg({text}, {.text = live});
    // Live letters can't be merged into one path, so the opacity of 0.5 moves to an element around
    // them and each letter is painted opaque.
    EXPECT_EQ(count(living, " opacity=\"0.5\">"), 1u);
    EXPECT_EQ(count(living, "fill-opacity=\"1.0\">V<"), 2u);

    text.appearance.fill =
        GradientPaint::initial(GradientPaint::Kind::linear, SourceColor::rgb(0, 0, 1, 0.5));
    const std::string fading = svg({text}, {.text = live});
    // A gradient's transparency varies from place to place, so one opacity for the group won't do.
    // The letters become a white mask, and a single shape with the gradient shows through it.
    EXPECT_EQ(count(fading, "fill=\"white\">V<"), 2u);
    EXPECT_EQ(count(fading, " fill=\"url(#paint-1)\" mask=\"url(#text-mask-1)\"/>"), 1u);
}

TEST(SVGExporter, placesRightToLeftTextAtItsRightEnd) {
    const auto text = [](const std::string& characters, double tracking) {
        const TextRun run{.text = characters,
                          .font = {.family = "Noto Naskh Arabic", .size = 100},
                          .spacing = TextSpacing{.tracking = tracking}};
        auto object = blackText(characters);
        object.geometry = NativeText::placed({}, {run}, false);
        return object;
    };
    // Tracking follows a letter, so it doesn't move the first one.
    const auto cluster = text("ب", 0).geometry.as<NativeText>()->svgTextClusters().at(0);
    ASSERT_TRUE(cluster.rightToLeft);
    // In right-to-left text x marks the right edge, where the first letter begins, so it equals
    // the width of the cluster and not 0.
    const std::string place = " x=\"" + SVGExporter::number(cluster.width) + "\" ";
    EXPECT_THAT(svg({text("ب", 0)}, {.text = live}), HasSubstr(place));
    EXPECT_THAT(svg({text("ب", 50)}, {.text = live}), HasSubstr(place));

    // Joined letters are one text. A mark stays with its letter.
    EXPECT_THAT(svg({text("بَبب", 50)}, {.text = live}), HasSubstr(" dx=\"0 0 -5.0 -5.0\" "));
    // Tracking is in thousandths of the font size: 50 at size 100 is 5.0, negative because the
    // text runs to the left. The four values above stand for letter, mark, letter, letter. Without
    // tracking there is nothing to shift, and the attribute is left out.
    EXPECT_THAT(svg({text("بَبب", 0)}, {.text = live}), Not(HasSubstr(" dx=")));
    // Tracking parts ligatures.
    EXPECT_THAT(svg({text("لله", 50)}, {.text = live}), HasSubstr(":no-common-ligatures;"));
    EXPECT_THAT(svg({text("لله", 0)}, {.text = live}), Not(HasSubstr(":no-common-ligatures;")));
}

TEST(SVGExporter, hasRoomForManyGradients) {
    constexpr int gradients = 700;  // more than 64 MiB with all stops
    DrawingObjects objects;
    for (int i = 0; i < gradients; i++) {
        auto object = redRectangle();
        // Each object has a red of its own, so no two can share their stops. Without the
        // conversion to double, the division would give 0 for all of them.
        object.appearance.fill = GradientPaint::initial(
            GradientPaint::Kind::linear, SourceColor::rgb(double(i) / gradients, 0.5, 0.5));
        objects.push_back(object);
    }
    // A gradient that borrows its stops is written as an empty element without this closing tag,
    // so the count proves that each has its own.
    EXPECT_EQ(count(svg(objects), "</linearGradient>"), std::size_t{gradients});
}

TEST(SVGExporter, refusesWhatItCannotWrite) {
    // In the third case below this page comes before the invalid object, yet invalidArtwork is
    // expected: validity takes precedence over the refusal of preserved pages.
    const auto page = test::object(3, PreservedPDF{{0, 0, 10, 10}, Data(onePagePDF("", "", {}))});
    auto invalid = redRectangle();
    invalid.appearance.opacity = 2;
    const auto emoji = blackText("😀", "Noto Color Emoji");
    const struct {
        const char* name;
        Size size;
        DrawingObjects objects;
        Options options;
        SVGExportError::Reason reason;
    } cases[] = {
        {"an empty board", {0, 10}, {}, {}, SVGExportError::invalidArtwork},
        {"a huge board", {10, 1.1e12}, {}, {}, SVGExportError::invalidArtwork},
        {"an invalid object", {9, 9}, {page, invalid}, {}, SVGExportError::invalidArtwork},
        {"an invalid background",
         {9, 9},
         {},
         {.background = SourceColor::rgb(2, 0, 0)},
         SVGExportError::invalidArtwork},
        {"a preserved page", {9, 9}, {redRectangle(), page}, {}, SVGExportError::preservedPDF},
        {"coloured glyphs", {9, 9}, {emoji}, {}, SVGExportError::unsupportedText},
        {"a control character",
         {9, 9},
         {blackText("a\x01")},
         {.text = live},
         SVGExportError::unsupportedText},
    };
    // An export that succeeds is a failure here, and so is any other type of exception, since it
    // isn't caught.
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        try {
            SVGExporter::export_({c.size, c.objects, {}}, c.options);
            ADD_FAILURE() << "exported";
        } catch (const SVGExportError& error) {
            EXPECT_EQ(error.reason, c.reason) << error.what();
        }
    }
    // Coloured glyphs are refused only as outlines. As live text the character itself is written.
    EXPECT_THAT(svg({emoji}, {.text = live}), HasSubstr(">😀</text>"));
}

TEST(SVGExporter, explainsWhyNothingWasWritten) {
    const TestFolder folder;
    const auto old = folder.write("old.svg", "old");
    const SVGExportResult result{Data(std::string_view("new")), {}};
    const auto expectRefusal = [](SVGExportError::Reason reason, const auto& write) {
        try {
            write();
            ADD_FAILURE() << "written";
        } catch (const SVGExportError& error) {
            EXPECT_EQ(error.reason, reason);
        }
    };
    // Protection wins over replaceExisting, which is true here.
    expectRefusal(SVGExportError::unsafeDestination,
                  [&] { SVGExporter::write(result, old, {old}, true); });
    // Nothing exists at a.png and nothing is protected, which leaves the name as the reason.
    expectRefusal(SVGExportError::unsafeDestination, [&] {
        SVGExporter::writeBatch({{folder.path() / "a.png", result.data}}, {});
    });
    expectRefusal(SVGExportError::destinationExists, [&] {
        SVGExporter::writeBatch({{old, result.data}}, {});
    });
    EXPECT_THROW(SVGExporter::write(result, old, {}), std::system_error);
    // After four refused attempts the old content has to be untouched. Only the write with
    // replaceExisting may change it.
    EXPECT_EQ(readFile(old, 9).view(), "old");
    SVGExporter::write(result, old, {}, true);
    EXPECT_EQ(readFile(old, 9).view(), "new");
}

}  // namespace
}  // namespace zerafin
