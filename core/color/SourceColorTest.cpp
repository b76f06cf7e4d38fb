/*
 * Tests colours from hex text and validity through conversion, preview and mixing, and the OKLab
 * colours underneath. Cases are tables of inputs with expected components, compared exactly where
 * the result must be the same number and within a tolerance where matching is involved. Inks and
 * profiles get tests of their own, because black, dark colours and CMYK page groups follow special
 * rules. Colours that aren't valid must give nothing in each operation tried on them.
 */
#include "core/color/SourceColor.h"

#include <gmock/gmock.h>

#include <limits>

#include "core/color/OKLabColor.h"
#include "platform/color/TestProfile.h"

namespace zerafin {
namespace {

using testing::DoubleNear;
using testing::Pointwise;
using Space = SourceColor::Space;

constexpr double notANumber = std::numeric_limits<double>::quiet_NaN();
constexpr auto cmykGroup = SourceColor::PreviewEncoding::pdfCMYKGroup;

const Data& cmykProfile() {
    return SourceColor::defaultCMYKProfile();
}
const Data& rgbProfile() {
    return ColorSpace::displayP3().iccProfile();
}

// Plain inks, without a preview encoding. Tests of page groups add it themselves.
SourceColor inks(SourceColor::Components components) {
    return {.space = Space::iccCMYK, .components = components, .iccProfile = cmykProfile()};
}

TEST(SourceColor, readsHexadecimalText) {
    // CC is 204, and 204 / 255 = 0.8. "-1-1-1" has the right length, but its pairs would only pass
    // as signed numbers; "##123456" has one "#" too many.
    const struct {
        const char* text;
        std::optional<SourceColor> color;
    } cases[] = {
        {" #FfCc00\n", SourceColor::rgb(1, 0.8, 0)},
        {"ff000080", SourceColor::rgb(1, 0, 0, 128.0 / 255)},
        {"#abc", {}},
        {"12345", {}},
        {"1234567", {}},
        {"#GGGGGG", {}},
        {"##123456", {}},
        {"-1-1-1", {}},
        {"", {}},
    };
    for (const auto& c : cases) EXPECT_EQ(SourceColor::fromHex(c.text), c.color) << c.text;
}

TEST(SourceColor, writesHexadecimalText) {
    // 0.5 * 255 = 127.5 is rounded up to 128, which is 80 in hexadecimal.
    EXPECT_EQ(SourceColor::rgb(1, 0.5, 0).hex(), "#FF8000");
    // An alpha below 1 adds two digits: 0.2 * 255 = 51, which is 33 in hexadecimal.
    EXPECT_EQ(SourceColor::rgb(0, 0, 0, 0.2).hex(), "#00000033");
    EXPECT_EQ(SourceColor::rgb(1.2, 0, 0).hex(), "");
    EXPECT_EQ((SourceColor{.space = Space::displayP3}.hex()), "");
}

TEST(SourceColor, isValidWithinTheRangesOfItsSpace) {
    // Cases that name no components have three zeros by default, which fit the RGB spaces. Of the
    // six numbers in one case five remain, still too many for sRGB. Extended sRGB ends at 65504,
    // and a hue may be any number of turns.
    const struct {
        const char* name;
        SourceColor color;
        bool isValid;
    } cases[] = {
        {"red above 1", SourceColor::rgb(1.2, 0, 0), false},
        {"extended", {.space = Space::extendedSRGB, .components = {-2, 0.5, 65504}}, true},
        {"extended too far", {.space = Space::extendedSRGB, .components = {-2, 0.5, 65505}}, false},
        {"Lab", {.space = Space::lab, .components = {50, -1000, 1000}}, true},
        {"Lab too light", {.space = Space::lab, .components = {100.5, 0, 0}}, false},
        {"any hue", {.space = Space::oklch, .components = {0.7, 0.1, 725}}, true},
        {"too much chroma", {.space = Space::oklch, .components = {0.7, 4.5, 0}}, false},
        {"gray with three numbers", {.space = Space::gray, .components = {0, 0, 0}}, false},
        {"too many numbers", {.components = {0, 0, 0, 0, 0, 0}}, false},
        {"no numbers", {.components = {}}, false},
        {"no number", SourceColor::rgb(notANumber, 0, 0), false},
        {"transparent", SourceColor::rgb(0, 0, 0, 0), true},
        {"negative alpha", SourceColor::rgb(0, 0, 0, -0.1), false},
        {"alpha above 1", SourceColor::rgb(0, 0, 0, 1.01), false},
        {"alpha no number", SourceColor::rgb(0, 0, 0, notANumber), false},
        {"sRGB with a profile", {.iccProfile = rgbProfile()}, false},
        {"ICC without one", {.space = Space::iccRGB}, false},
        {"ICC with its own", {.space = Space::iccRGB, .iccProfile = rgbProfile()}, true},
        {"ICC with another's", {.space = Space::iccRGB, .iccProfile = cmykProfile()}, false},
        {"inks", inks({0, 0.5, 1, 0}), true},
        {"group preview of inks",
         {.space = Space::iccCMYK,
          .components = {0, 0, 0, 1},
          .previewEncoding = cmykGroup,
          .iccProfile = cmykProfile()},
         true},
        {"group preview of a screen colour",
         {.space = Space::iccRGB, .previewEncoding = cmykGroup, .iccProfile = rgbProfile()},
         false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(c.color.isValid(), c.isValid);
        // Validity decides everything else: a valid colour has a platform colour and converts into
        // its own space, and an invalid one does neither.
        EXPECT_EQ(c.color.platformColor().has_value(), c.isValid);
        EXPECT_EQ(c.color.converted(c.color.space, c.color.iccProfile).has_value(), c.isValid);
    }
}

TEST(SourceColor, convertsBetweenSpaces) {
    const double green = 128.0 / 255;
    const SourceColor p3Red{.space = Space::displayP3, .components = {1, 0, 0}, .alpha = 0.5};
    const SourceColor vivid{.space = Space::oklch, .components = {0.7, 0.4, -30}};
    // More vivid than sRGB can show, with a negative hue. It tests below how such colours are
    // brought in.
    const struct {
        const char* name;
        SourceColor from;
        Space target;
        // Display P3 red is clamped to 1, 0, 0 in sRGB, not mapped by reducing chroma as a
        // perceptual colour would be. Extended sRGB holds it unclamped, with red above 1 and the
        // others below 0. An empty expectation means that there is no result.
        std::optional<SourceColor::Components> expected;
    } cases[] = {
        {"clamps a platform colour", p3Red, Space::sRGB, {{1, 0, 0}}},
        {"keeps it where it fits", p3Red, Space::extendedSRGB, {{1.09307, -0.22674, -0.15013}}},
        {"green in OKLCH",
         SourceColor::rgb(0, green, 0),
         Space::oklch,
         {{0.51975, 0.17686, 142.49534}}},
        {"white in OKLCH has no hue", SourceColor::rgb(1, 1, 1), Space::oklch, {{1, 0, 0}}},
        {"white in Lab", SourceColor::rgb(1, 1, 1), Space::lab, {{100, 0, 0}}},
        {"Lab to linear light",
         {.space = Space::lab, .components = {100, 0, 0}},
         Space::linearSRGB,
         {{1, 1, 1}}},
        {"paper", inks({0, 0, 0, 0}), Space::sRGB, {{1, 1, 1}}},
        {"ICC without a profile", p3Red, Space::iccCMYK, {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto converted = c.from.converted(c.target);
        ASSERT_EQ(converted.has_value(), c.expected.has_value());
        if (!converted) continue;
        EXPECT_THAT(converted->components, Pointwise(DoubleNear(1e-5), *c.expected));
        EXPECT_EQ(converted->space, c.target);
        EXPECT_EQ(converted->alpha, c.from.alpha);
    }

    // sRGB takes no profile, so passing one is refused rather than ignored.
    EXPECT_FALSE(p3Red.converted(Space::sRGB, rgbProfile()));
    EXPECT_EQ(p3Red.converted(Space::iccCMYK, cmykProfile())->iccProfile, cmykProfile());
    // The hue survives where the colour is out of reach, and wraps.
    const auto reached = vivid.converted(Space::sRGB)->converted(Space::oklch);
    // Only chroma was given up: lightness stays at 0.7, and the hue of -30 comes back as -30 + 360
    // = 330.
    EXPECT_NEAR(reached->components[0], 0.7, 1e-5);
    EXPECT_NEAR(reached->components[2], 330, 1e-3);
    // Linear sRGB isn't a space with reduced chroma, so the green that sRGB can't show stays
    // negative.
    EXPECT_LT(vivid.converted(Space::linearSRGB)->components[1], 0);
}

TEST(SourceColor, blackIsBlackWhateverItsProfileCountsIn) {
    std::string profile(ColorSpace::genericGray().iccProfile().view());
    for (const char* connectionSpace : {"XYZ ", "Lab "}) {
        SCOPED_TRACE(connectionSpace);
        // Bytes 20 to 23 of an ICC header name the connection space. Both names are padded to four
        // characters, so the length of the profile stays the same.
        profile.replace(20, 4, connectionSpace);
        const SourceColor black{
            .space = Space::iccGray, .components = {0}, .iccProfile = Data(profile)};
        const auto perceptual = black.converted(Space::oklch);
        ASSERT_TRUE(perceptual);
        // Exactly 0, chroma and hue included: a trace of colour in black would give it a random
        // hue.
        EXPECT_THAT(perceptual->components, testing::Each(0));
    }
}

// Goes through all eight mixtures of full or no cyan, magenta and yellow under full black.
TEST(SourceColor, keepsDarkInksDull) {
    for (const double cyan : {0, 1})
        for (const double magenta : {0, 1})
            for (const double yellow : {0, 1}) {
                SCOPED_TRACE(testing::Message() << cyan << magenta << yellow);
                const SourceColor color = inks({cyan, magenta, yellow, 1});
                EXPECT_TRUE(color.converted(Space::lab));
                const auto shown = color.converted(Space::sRGB);
                // The ink is compared with its own sRGB form, so a dark ink that turned visibly
                // vivid on conversion would exceed the distance.
                EXPECT_LT(color.okLab()->distance(*shown->okLab()), 0.1);
            }
}

TEST(SourceColor, mixesGrayFromBlackAndWhite) {
    const SourceColor white = SourceColor::rgb(1, 1, 1);
    const Data reddish = profileOfGlowingScreen({0.004f, 0.002f, 0.002f});
    // Two blacks that needn't be neutral by themselves: four full inks, and the zero of an RGB
    // profile made for this test.
    for (const SourceColor& black :
         {inks({1, 1, 1, 1}), {.space = Space::iccRGB, .iccProfile = reddish}}) {
        SCOPED_TRACE(title(black.space));
        EXPECT_FALSE(black.outsideSRGB());
        // A tint in black would show most in a mixture that is still dark, at 30 percent of the
        // way to white. Chroma this low is practically gray.
        EXPECT_LT(black.interpolated(white, 0.3)->okLab()->chroma(), 0.005);
    }
    // Dark colours of other screens stay as vivid as they are.
    const SourceColor navy{
        .space = Space::iccRGB, .components = {0, 0, 0.05}, .iccProfile = rgbProfile()};
    // The ICC colour uses the profile of Display P3, so the same numbers in the built-in space
    // must look the same. A correction meant for black alone would show here if it reached this
    // navy.
    const SourceColor same{.space = Space::displayP3, .components = navy.components};
    EXPECT_LT(navy.okLab()->distance(*same.okLab()), 1e-4);
}

TEST(SourceColor, tellsWhatLiesOutsideSRGB) {
    const auto extended = [](double value) {
        return SourceColor{.space = Space::extendedSRGB, .components = {value, value, value}};
    };
    EXPECT_FALSE(SourceColor::rgb(1, 1, 1).outsideSRGB());
    // An excess of 0.000005 passes as rounding, one of 0.0001 doesn't.
    EXPECT_FALSE(extended(1.000005).outsideSRGB());
    EXPECT_TRUE(extended(1.0001).outsideSRGB());
    EXPECT_TRUE((SourceColor{.space = Space::displayP3, .components = {1, 0, 0}}.outsideSRGB()));
    // White is within sRGB even if its profile describes a wider space; the colour counts, not its
    // space.
    EXPECT_FALSE(
        (SourceColor{.space = Space::iccRGB, .components = {1, 1, 1}, .iccProfile = rgbProfile()}
             .outsideSRGB()));
}

TEST(SourceColor, showsInksOfAGroupAsItsPixels) {
    SourceColor color = inks({0.5, 0.2, 0.4, 0.1});
    color.previewEncoding = cmykGroup;
    color.alpha = 0.3;
    SourceColor almostTheSame = color;
    almostTheSame.components[0] = 0.5009;  // the same byte
    // Alpha differs as well, since it must have no influence on the components.
    almostTheSame.alpha = 1;

    for (const Space target : {Space::sRGB, Space::displayP3}) {
        const auto shown = color.converted(target);
        ASSERT_TRUE(shown);
        EXPECT_EQ(shown->previewEncoding, std::nullopt);
        // Alpha is passed on as it is and not rounded to a byte like the components.
        EXPECT_EQ(shown->alpha, 0.3);
        // Each component must be a whole number of 255ths, as in an 8-bit pixel.
        for (const double component : shown->components)
            EXPECT_EQ(component * 255, std::round(component * 255));
        EXPECT_EQ(almostTheSame.converted(target)->components, shown->components);
        // The preview and the conversion are two ways to the same pixel and must agree exactly.
        EXPECT_EQ(color.previewColor(target), shown->platformColor());
    }
    EXPECT_NE(color.converted(Space::sRGB)->components,
              color.converted(Space::displayP3)->components);

    // Everywhere else these are plain inks.
    const auto plain = inks(color.components).converted(Space::extendedSRGB);
    EXPECT_EQ(color.converted(Space::extendedSRGB)->components, plain->components);
    // The way through the group pixel must refuse a needless profile as well.
    EXPECT_FALSE(color.converted(Space::sRGB, cmykProfile()));
}

TEST(SourceColor, comesBackFromPlatformColours) {
    for (const auto& [space, text] : sourceColorSpaceTexts) {
        // Lab and OKLCH become extended linear sRGB as platform colours, so their own space can't
        // come back.
        if (isPerceptual(space)) continue;
        SCOPED_TRACE(text);
        // Starts without components, because the loop adds as many as the space has. The default
        // zeros would otherwise stay in front.
        SourceColor color{.space = space, .components = {}, .alpha = 0.5};
        for (std::size_t i = 0; i < labels(space).size(); ++i) color.components.push_back(0.25);
        if (space == Space::iccGray)
            color.iccProfile = ColorSpace::genericGray().iccProfile();
        else if (space == Space::iccRGB)
            color.iccProfile = rgbProfile();
        else if (space == Space::iccCMYK)
            color.iccProfile = cmykProfile();
        EXPECT_EQ(SourceColor::from(*color.platformColor()), color);
    }
    EXPECT_FALSE(SourceColor::from({ColorSpace::lab(), {50, 0, 0}}));
}

TEST(SourceColor, mixesInOKLabWithPremultipliedAlpha) {
    const SourceColor red = SourceColor::rgb(1, 0, 0), clearBlue = SourceColor::rgb(0, 0, 1, 0),
                      clearRed = SourceColor::rgb(1, 0, 0, 0);
    // Blue has alpha 0 and so no weight: the mixture is 1 * 0.5 parts of red, divided by its alpha
    // of 0.5, which is pure red again.
    const auto mixed = red.interpolated(clearBlue, 0.5);
    ASSERT_TRUE(mixed);
    EXPECT_EQ(mixed->space, Space::linearSRGB);
    EXPECT_EQ(mixed->alpha, 0.5);
    EXPECT_THAT(mixed->components, Pointwise(DoubleNear(1e-12), {1.0, 0.0, 0.0}));

    // With no alpha on either side there is nothing to divide by. The colours are then averaged
    // plainly, as the middle between the two values of b shows.
    const auto invisible = clearRed.interpolated(clearBlue, 0.5);
    EXPECT_EQ(invisible->alpha, 0);
    EXPECT_NEAR(invisible->okLab()->b, (red.okLab()->b + SourceColor::rgb(0, 0, 1).okLab()->b) / 2,
                1e-12);

    // The ends return the colour itself, still in sRGB and not in linear sRGB. Negative zero
    // counts as 0.
    EXPECT_EQ(red.interpolated(clearBlue, -0.0), red);
    EXPECT_EQ(red.interpolated(clearBlue, 1), clearBlue);
    // 1.0000001 is refused, so fractions aren't clamped and have no tolerance.
    for (const double fraction : {-0.5, 1.0000001, notANumber})
        EXPECT_FALSE(red.interpolated(clearBlue, fraction));
    // At fraction 0 the other colour has no part in the result, yet it must be valid.
    EXPECT_FALSE(red.interpolated(SourceColor::rgb(2, 0, 0), 0));
}

TEST(OKLabColor, hasAHueFromZeroBelow360) {
    EXPECT_EQ((OKLabColor{0.5, 1e-13, 0}.hue()), 0);
    // The angle is a hair below 0, and adding 360 would round to 360 itself, which is outside the
    // range. It has to become 0.
    EXPECT_EQ((OKLabColor{0.5, 0.1, -1e-20}.hue()), 0);
    EXPECT_EQ((OKLabColor{0.5, -1, 0.0}.hue()), 180);
    // The sign of zero decides whether the angle is 180 or -180. Both must give 180.
    EXPECT_EQ((OKLabColor{0.5, -1, -0.0}.hue()), 180);
    EXPECT_EQ((OKLabColor{0.5, 0, -1}.hue()), 270);

    const auto white = *SourceColor::rgb(1, 1, 1).okLab();
    EXPECT_NEAR(white.lightness, 1, 1e-15);
    EXPECT_LT(white.chroma(), 1e-12);
    // Black must come out exactly as the default value, without a tolerance.
    EXPECT_EQ(SourceColor::rgb(0, 0, 0).okLab(), OKLabColor());
}

TEST(OKLabColor, reducesChromaToFitAScreen) {
    // Lightness beyond white or black is cut off and reported as reduced too, although these
    // colours have no chroma. Display P3 red keeps some green and blue, where clamping would give
    // 1, 0, 0. sRGB red lies on the very edge and must not be reported because of rounding.
    const struct {
        const char* name;
        OKLabColor color;
        SourceColor::Components expected;
        bool reducedChroma;
    } cases[] = {
        {"lighter than white", {1.2, 0, 0}, {1, 1, 1}, true},
        {"white", {1, 0, 0}, {1, 1, 1}, false},
        {"darker than black", {-0.1, 0, 0}, {0, 0, 0}, true},
        {"Display P3 red",
         *SourceColor{.space = Space::displayP3, .components = {1, 0, 0}}.okLab(),
         {1, 0.20348, 0.15877},
         true},
        {"sRGB red", *SourceColor::rgb(1, 0, 0).okLab(), {1, 0, 0}, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto mapped = c.color.gamutMapped(Space::sRGB, 0.5);
        ASSERT_TRUE(mapped);
        EXPECT_THAT(mapped->color.components, Pointwise(DoubleNear(5e-6), c.expected));
        EXPECT_EQ(mapped->reducedChroma, c.reducedChroma);
        EXPECT_EQ(mapped->color.alpha, 0.5);
        // The tolerance above would let 1.000001 pass; validity demands that the components really
        // end within 0 and 1.
        EXPECT_TRUE(mapped->color.isValid());
    }
    // Extended sRGB has no edge to fit into, so it isn't a target here. An alpha above 1 or a
    // lightness that is no number gives nothing either.
    EXPECT_FALSE((OKLabColor{0.5, 0, 0}.gamutMapped(Space::extendedSRGB, 1)));
    EXPECT_FALSE((OKLabColor{0.5, 0, 0}.gamutMapped(Space::sRGB, 1.5)));
    EXPECT_FALSE((OKLabColor{notANumber, 0, 0}.gamutMapped(Space::sRGB, 1)));
}

}  // namespace
}  // namespace zerafin
