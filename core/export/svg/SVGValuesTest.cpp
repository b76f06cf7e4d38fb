/*
 * Checks the exact text that the SVG value writers give for numbers, escaped strings, paths,
 * colours and gradients. The gradient tests build stops with random identifiers and then search
 * the definitions that gather in an SVGWriterState. That state carries gradient numbers, written
 * stops and warnings from one call to the next, so the order of calls within a test is part of
 * what is expected.
 */
#include "core/export/svg/SVGValues.h"

#include <gmock/gmock.h>

#include <limits>

namespace zerafin {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

GradientStop stop(double location, const SourceColor& color) {
    return {UUID::random(), location, color};
}

// The search resumes one character after the start of a match, so overlapping matches would count
// too.
std::size_t count(std::string_view text, std::string_view part) {
    std::size_t found = 0;
    for (auto at = text.find(part); at != text.npos; at = text.find(part, at + 1)) found++;
    return found;
}

TEST(SVGValues, writesNumbers) {
    // Negative zero loses its sign, and 0.07 * 100 keeps the last digit that tells its double from
    // 7.
    const std::pair<double, const char*> cases[] = {
        {0, "0"},           {-0.0, "0"},        {1, "1.0"},      {-12.25, "-12.25"},
        {0.0001, "0.0001"}, {0.00001, "1e-05"}, {1e16, "1e+16"}, {0.07 * 100, "7.000000000000001"},
    };
    for (const auto& [value, text] : cases) EXPECT_EQ(SVGExporter::number(value), text);
}

TEST(SVGValues, keepsTextInsideItsQuotes) {
    EXPECT_EQ(SVGExporter::escapedXML("<&amp;\"'>é"), "&lt;&amp;amp;&quot;&apos;&gt;é");
}

TEST(SVGValues, knowsWhatXMLCannotHold) {
    for (const char* text : {"", "a\tb\r\n", "é\U0001F600", "\uFFFD"})
        EXPECT_FALSE(SVGExporter::containsNonXMLCharacter(text)) << text;
    using std::string_literals::operator""s;
    // The s suffix keeps the length of each literal, so "\0"s is a string of one character, where
    // a plain C string would end before it. The last case is a surrogate written as UTF-8 bytes.
    for (const std::string& text : {"\0"s, "a\b"s, "\uFFFE"s, "\uFFFF"s, "\xED\xA0\x80"s})
        EXPECT_TRUE(SVGExporter::containsNonXMLCharacter(text)) << text;
}

TEST(SVGValues, writesPaths) {
    PathBuilder curves;
    curves.move({1, 2});
    curves.quadratic({3, 4}, {5, 6});
    curves.cubic({1, 0}, {2, 0}, {3, 0.5});
    EXPECT_EQ(SVGExporter::pathData(curves.build()),
              "M1.0 2.0 Q3.0 4.0 5.0 6.0 C1.0 0 2.0 0 3.0 0.5 ");
    EXPECT_EQ(SVGExporter::pathData(Path::rectangle({0, 0, 100, 50})),
              "M0 0 L100.0 0 L100.0 50.0 L0 50.0 Z");
    EXPECT_EQ(SVGExporter::pathData({}), "");
    EXPECT_THROW(
        SVGExporter::pathData(Path::rectangle({0, 0, std::numeric_limits<double>::infinity(), 1})),
        SVGExportError);
}

TEST(SVGValues, writesColors) {
    SVGWriterState state;
    EXPECT_EQ(SVGExporter::paintAttributes(SourceColor::rgb(1, 0, 0.5, 0.5), {}, {}, state),
              "fill=\"rgb(100.0%,0%,50.0%)\" fill-opacity=\"0.5\"");
    EXPECT_THAT(state.warnings, testing::IsEmpty());
    // The components are within 0 to 1, but this green lies outside sRGB, so it is written with a
    // warning. The component of 2 further down is refused instead.
    SVGExporter::colorValue({.space = SourceColor::Space::displayP3, .components = {0, 1, 0}},
                            state);
    EXPECT_THAT(state.warnings, ElementsAre(StartsWith("Colors outside sRGB are gamut mapped")));
    EXPECT_THROW(SVGExporter::colorValue(SourceColor::rgb(2, 0, 0), state), SVGExportError);
    EXPECT_EQ(SVGExporter::paintAttributes(Paint(), {}, {}, state), "fill=\"none\"");
}

TEST(SVGValues, writesGradientsAsDenseStops) {
    const auto linear = GradientPaint::linear(
        {1, 0.5}, {stop(0, SourceColor::rgb(1, 0, 0)), stop(1, SourceColor::rgb(0, 0, 1, 0))});
    SVGWriterState state;
    // The gradient's points are in units of the bounds, so a box of 100 × 50 at the origin gives
    // matrix(100 0 0 50 0 0) and leaves x2 at 1.
    EXPECT_EQ(SVGExporter::paintAttributes(linear, {}, {0, 0, 100, 50}, state),
              "fill=\"url(#paint-1)\"");
    EXPECT_THAT(state.definitions,
                StartsWith("<linearGradient id=\"paint-1\" gradientUnits=\"userSpaceOnUse\" "
                           "gradientTransform=\"matrix(100.0 0 0 50.0 0 0)\" spreadMethod=\"pad\" "
                           "x1=\"0\" y1=\"0.5\" x2=\"1.0\" y2=\"0.5\">\n<stop offset=\"0\" "
                           "stop-color=\"rgb("));
    EXPECT_THAT(state.definitions, HasSubstr(")\" stop-opacity=\"0.5\"/>\n"));
    // 1024 equal steps and one more stop for the end, since thinsGradients is off by default.
    EXPECT_EQ(count(state.definitions, "<stop "), 1025u);
    // The end that can't be seen has the colour of what leads there.
    EXPECT_THAT(state.definitions,
                testing::ContainsRegex("offset=\"1.0\" "
                                       "stop-color=\"rgb\\((99.99|100.0).*%,.*"
                                       "stop-opacity=\"0\"/>\n</linearGradient>"));
    EXPECT_THAT(state.warnings, ElementsAre(StartsWith("OKLab gradients are approximated")));

    // Takes over the stops of the linear gradient, so with the same state the second definition
    // refers to paint-1 instead of writing them again.
    auto radial = GradientPaint::radial({1, 0.5}, linear.stops);
    radial.radialAspect = 2;
    // Marks where the second definition will begin, as definitions are appended to the same
    // string.
    const std::size_t before = state.definitions.size();
    // Across, the box gives 10 * 0.5 = 5 and starts at 3 * 0.5 = 1.5. Down, the aspect of 2
    // stretches 10 to 20 and halves the centre from 0.5 to 0.25, which still lands at 0.25 * 20 +
    // 4 = 9, the middle of the box.
    EXPECT_EQ(
        SVGExporter::paintAttributes(radial, AffineTransform::scale(0.5, 1), {3, 4, 10, 10}, state),
        "fill=\"url(#paint-2)\"");
    EXPECT_EQ(state.definitions.substr(before),
              "<radialGradient id=\"paint-2\" gradientUnits=\"userSpaceOnUse\" "
              "gradientTransform=\"matrix(5.0 0 0 20.0 1.5 4.0)\" spreadMethod=\"pad\" cx=\"0.5\" "
              "cy=\"0.25\" r=\"0.5\" xmlns:xlink=\"http://www.w3.org/1999/xlink\" "
              "xlink:href=\"#paint-1\"/>\n");
}

}  // namespace
}  // namespace zerafin
