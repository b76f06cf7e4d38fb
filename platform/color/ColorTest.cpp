/*
 * Checks conversions against fixed values, against Little CMS and against each other, and then the
 * acceptance, sharing and comparison of ICC profiles. White and bulk conversion are tried on the
 * pairs of allSpaces, where some named spaces appear a second time as their own ICC profiles, so
 * that the built-in arithmetic and the profile engine meet on the same colours. Color::converted
 * handles single colours, and its results serve as the reference for ColorConversion on floats and
 * bytes.
 */
#include "platform/color/Color.h"

#include <gmock/gmock.h>
#include <lcms2.h>

#include "platform/base/Parallel.h"
#include "platform/color/TestProfile.h"

namespace zerafin {
namespace {

using testing::DoubleNear;
using testing::Pointwise;

// Seven named spaces and three opened from profiles make ten, so a loop over pairs runs 100
// conversions, those of a space into itself included.
const std::vector<ColorSpace>& allSpaces() {
    static const std::vector<ColorSpace> spaces = {
        ColorSpace::sRGB(),
        ColorSpace::displayP3(),
        ColorSpace::extendedSRGB(),
        ColorSpace::extendedLinearSRGB(),
        ColorSpace::genericGray(),
        ColorSpace::lab(),
        ColorSpace::genericCMYK(),
        *ColorSpace::icc(ColorSpace::sRGB().iccProfile()),
        *ColorSpace::icc(ColorSpace::displayP3().iccProfile()),
        *ColorSpace::icc(ColorSpace::genericGray().iccProfile()),
    };
    return spaces;
}

// Components that a model doesn't use stay 0, because the tests compare all four. White is no ink
// at all in CMYK and L 100 in Lab.
std::array<double, 4> white(const ColorSpace& space) {
    switch (space.model()) {
        case ColorModel::gray:
            return {1};
        case ColorModel::rgb:
            return {1, 1, 1};
        case ColorModel::cmyk:
            return {};
        case ColorModel::lab:
            return {100, 0, 0};
    }
    return {};
}

TEST(Color, whiteStaysWhiteThroughEverySpace) {
    for (const auto& from : allSpaces())
        for (const auto& to : allSpaces()) {
            SCOPED_TRACE(from.name() + " to " + to.name());
            const Color converted = Color{from, white(from)}.converted(to);
            // Floats near 1 are about 1e-7 apart, so a way through the float engine passes 1e-13
            // only if white comes out as exactly 1.
            EXPECT_THAT(converted.components, Pointwise(DoubleNear(1e-13), white(to)));
        }
}

TEST(Color, convertsAsPublished) {
    const ColorSpace &srgb = ColorSpace::sRGB(), &p3 = ColorSpace::displayP3(),
                     &extended = ColorSpace::extendedSRGB(), &gray = ColorSpace::genericGray(),
                     &linear = ColorSpace::extendedLinearSRGB(), &lab = ColorSpace::lab();
    const ColorSpace srgbProfile = *ColorSpace::icc(srgb.iccProfile()),
                     p3Profile = *ColorSpace::icc(p3.iccProfile());
    const double green = 128.0 / 255;
    // The rows cover both pieces of the curve: 0.04 lies below 0.04045 and gives 0.04 / 12.92 =
    // 0.00310, while 0.5 gives (0.555 / 1.055)^2.4 = 0.21404. The red of Display P3 appears twice,
    // once with its negative parts kept in extended sRGB and once cut to 1, 0, 0.
    const struct {
        const char* name;
        const ColorSpace& from;
        std::array<double, 4> color;
        const ColorSpace& to;
        std::array<double, 4> expected;
        // The default suits expected values rounded to five decimals. The way back starts from
        // such rounded values and gets twice as much; the rows with profiles get 2e-4, about a
        // twentieth of a byte's step.
        double tolerance = 1e-5;
    } cases[] = {
        {"green in Display P3", srgb, {0, green, 0}, p3, {0.21604, 0.49418, 0.13151}},
        {"back", p3, {0.21604, 0.49418, 0.13151}, srgb, {0, green, 0}, 2e-5},
        {"a red beyond sRGB", p3, {1, 0, 0}, extended, {1.09307, -0.22674, -0.15013}},
        {"the same, clamped", p3, {1, 0, 0}, srgb, {1, 0, 0}},
        {"linear light", srgb, {0.5, 0.04, 1}, linear, {0.21404, 0.00310, 1}},
        {"red in Lab", srgb, {1, 0, 0}, lab, {54.29054, 80.80493, 69.89096}},
        {"gray by luminance", srgb, {0, green, 0}, gray, {0.42773}},
        {"through a profile", srgbProfile, {0.2, green, 0.9}, extended, {0.2, green, 0.9}, 2e-4},
        {"into a profile", p3, {0.2, 0.5, 0.9}, p3Profile, {0.2, 0.5, 0.9}, 2e-4},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const Color converted = Color{c.from, c.color}.converted(c.to);
        EXPECT_THAT(converted.components, Pointwise(DoubleNear(c.tolerance), c.expected));
    }
}

TEST(Color, inksAndScreenColoursGiveEachOtherBack) {
    // Inside what the inks can show, and with the black that the profile itself chooses.
    const ColorSpace &inks = ColorSpace::genericCMYK(), &screen = ColorSpace::sRGB();
    for (const std::array<double, 4> color :
         {std::array<double, 4>{0.5, 0.5, 0.5}, {0.8, 0.4, 0.3}, {0.3, 0.5, 0.4}}) {
        const Color printed = Color{screen, color}.converted(inks);
        // 0.02 is about five steps of a byte, room for what the round trip through the ink tables
        // loses.
        EXPECT_THAT(printed.converted(screen).components, Pointwise(DoubleNear(0.02), color));
    }
    // Black ink alone is no screen black: it stays near 0.12, or 31 of 255.
    const Color black = Color{inks, {0, 0, 0, 1}}.converted(screen);
    EXPECT_THAT(black.components,
                Pointwise(DoubleNear(0.01), std::array{0.123, 0.122, 0.117, 0.0}));
}

using Profile = std::unique_ptr<void, decltype(&cmsCloseProfile)>;

TEST(Color, compensatesForBlackPointsAsLittleCMSDoes) {
    const auto open = [](const ColorSpace& space) {
        const auto bytes = space.iccProfile().span();
        return Profile(cmsOpenProfileFromMem(bytes.data(), cmsUInt32Number(bytes.size())),
                       cmsCloseProfile);
    };
    const auto format = [](const ColorSpace& space) {
        // No byte count stands for doubles in Little CMS, which matches the arrays below. No
        // colour space is named either, so inks count as 0…1 and not in percent.
        return FLOAT_SH(1) | CHANNELS_SH(space.componentCount());
    };
    const ColorSpace &screen = ColorSpace::sRGB(), &inks = ColorSpace::genericCMYK(),
                     dim = *ColorSpace::icc(profileOfGlowingScreen({0.01f, 0.01f, 0.01f}));
    for (const auto& [from, to] :
         {std::pair(inks, screen), {screen, inks}, {dim, screen}, {screen, dim}}) {
        SCOPED_TRACE(from.name() + " to " + to.name());
        // The profiles are temporaries that close at the end of this statement. A Little CMS
        // transform works on without them.
        const std::unique_ptr<void, decltype(&cmsDeleteTransform)> engine(
            cmsCreateTransform(open(from).get(), format(from), open(to).get(), format(to),
                               INTENT_RELATIVE_COLORIMETRIC,
                               cmsFLAGS_BLACKPOINTCOMPENSATION | cmsFLAGS_NOOPTIMIZE),
            cmsDeleteTransform);
        // Four levels for each component make 4^n colours: 64 for three components, 256 for four
        // inks.
        for (int i = 0; i < 1 << 2 * from.componentCount(); ++i) {
            constexpr double levels[] = {0, 0.05, 0.4, 1};
            // The digits of i in base 4 choose the levels. 27 is 1·16 + 2·4 + 3, which gives 1,
            // 0.4 and 0.05. With three components i stays below 64, so the fourth is 0.
            const Color color{
                from, {levels[i % 4], levels[i / 4 % 4], levels[i / 16 % 4], levels[i / 64]}};
            std::array<double, 4> expected{};
            cmsDoTransform(engine.get(), color.components.data(), expected.data(), 1);
            // Little CMS leaves float results unbounded, whereas conversions into these spaces
            // clamp theirs.
            for (double& component : expected) component = std::clamp(component, 0.0, 1.0);
            EXPECT_THAT(color.converted(to).components, Pointwise(DoubleNear(0.003), expected));
        }
    }
}

TEST(ColorConversion, givesTheSameInBulk) {
    // Two full blocks of 256 and a rest of 188, so the step from block to block is tried as well
    // as a partial block.
    constexpr std::size_t count = 700;  // more than is worked on at once
    for (const auto& from : allSpaces())
        for (const auto& to : allSpaces()) {
            // Lab numbers don't lie in 0…1, as the scaling to bytes below assumes.
            if (from.model() == ColorModel::lab || to.model() == ColorModel::lab) continue;
            SCOPED_TRACE(from.name() + " to " + to.name());
            const std::size_t fromCount = from.componentCount(), toCount = to.componentCount();
            std::vector<std::uint8_t> bytes(count * fromCount), byteResults(count * toCount);
            // The pattern repeats after 251 numbers, which doesn't fit the blocks. The second
            // block of RGB begins at number 768, or 15 within the pattern, so a wrong offset
            // between blocks shows up.
            for (std::size_t i = 0; i < bytes.size(); ++i)
                bytes[i] = static_cast<std::uint8_t>(i * i % 251);
            std::vector<float> floats(bytes.size()), floatResults(byteResults.size());
            for (std::size_t i = 0; i < bytes.size(); ++i) floats[i] = bytes[i] / 255.0f;

            const ColorConversion conversion(from, to);
            conversion.convert(bytes, byteResults, count);
            conversion.convert(floats, floatResults, count);
            for (std::size_t i = 0; i < count; ++i) {
                Color color{from};
                std::copy_n(&floats[i * fromCount], fromCount, color.components.begin());
                const Color expected = color.converted(to);
                for (std::size_t c = 0; c < toCount; ++c) {
                    const double component = expected.components[c];
                    ASSERT_NEAR(floatResults[i * toCount + c], component, 2e-5);
                    // The expected value isn't rounded, so a correct byte may already be 0.5 away;
                    // the other 0.05 is for float errors. The clamp is needed where extended
                    // spaces go beyond what a byte holds.
                    ASSERT_NEAR(byteResults[i * toCount + c], std::clamp(component, 0.0, 1.0) * 255,
                                0.55);
                }
            }
        }
}

TEST(ColorSpace, refusesUnsoundProfilesBeforeTheyAreOpened) {
    const Data& sound = ColorSpace::displayP3().iccProfile();
    ASSERT_TRUE(ColorSpace::icc(sound));
    const auto size = static_cast<std::uint32_t>(sound.size());
    // Packs four characters with the first one highest, as they stand in the file: "Lab " becomes
    // 0x4C616220.
    const auto text = [](const char* four) {
        return std::uint32_t(four[0]) << 24 | four[1] << 16 | four[2] << 8 | four[3];
    };
    const std::size_t firstTag = 132;
    // Both numbers have four bytes in the file, and only the lowest is read here. That holds while
    // the profile has fewer than 256 tags and its first tag fewer than 256 bytes.
    const std::uint32_t tableEnd = 132 + 12 * sound[131], firstTagSize = sound[firstTag + 11];
    // Each case replaces one four-byte number in a sound profile. The overflowing count is chosen
    // so that 12 · 0x15555556 is 2^32 + 8, which 32 bits would take for a table of 8 bytes.
    const struct {
        const char* name;
        std::size_t at;
        std::uint32_t value;
        bool isAccepted = false;
    } cases[] = {
        {"a size one too small", 0, size - 1},
        {"a size one too great", 0, size + 1},
        {"a device link", 12, text("link")},
        {"an abstract profile", 12, text("abst")},
        {"named colours", 12, text("nmcl")},
        {"an input profile", 12, text("scnr"), true},
        {"another device space", 16, text("Lab ")},
        {"another connection space", 20, text("XYZ\0")},
        {"no signature", 36, text("ACSP")},
        {"more tags than the file has room for", 128, 300},
        {"a number of tags that overflows", 128, 0x15555556},
        {"no tags", 128, 0},
        {"a tag inside the table", firstTag + 4, tableEnd - 1},
        {"a tag behind the end", firstTag + 4, size + 1},
        {"a tag that runs over the end", firstTag + 8, size},
        {"a tag whose end overflows", firstTag + 8, 0xFFFFFFF0},
        {"a tag that shares a part of another", firstTag + 4, size - firstTagSize},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        std::vector<std::uint8_t> bytes(sound.begin(), sound.end());
        // The highest byte goes first, as ICC files store their numbers.
        for (int i = 0; i < 4; ++i)
            bytes[c.at + i] = static_cast<std::uint8_t>(c.value >> (24 - 8 * i));
        EXPECT_EQ(ColorSpace::icc(Data(bytes)).has_value(), c.isAccepted);
    }
    // One byte short of the header and the tag count, so the count itself can't be read.
    EXPECT_FALSE(ColorSpace::icc(Data(sound.span().first(131))));
    EXPECT_FALSE(ColorSpace::icc(Data()));
}

// Profiles are large, and compared with every fill.
TEST(ColorSpace, isOneForEqualProfilesAndNotKept) {
    const Data& profile = ColorSpace::displayP3().iccProfile();
    std::vector<std::uint8_t> bytes(profile.begin(), profile.end());
    constexpr std::size_t yearOfCreation = 24;
    bytes[yearOfCreation] = 1;  // nobody else uses this one
    // Watches the shared bytes without keeping them alive.
    std::weak_ptr<const void> kept;
    {
        std::array<std::optional<ColorSpace>, 8> opened;
        // Each opening gets its own copy of the bytes, so sharing afterwards can't come from the
        // input. Running them in parallel lets several compete to be the first.
        inParallel(opened.size(), 1,
                   [&](std::size_t i) { opened[i] = ColorSpace::icc(Data(bytes)); });
        const Data& first = opened[0]->iccProfile();
        for (const auto& space : opened) EXPECT_TRUE(space->iccProfile().sharesStorage(first));
        kept = first.identity();
    }
    // The last space is gone with the block above, so a pointer still alive would mean that
    // something else holds on to the profile.
    EXPECT_TRUE(kept.expired());
}

TEST(ColorSpace, isComparedByValue) {
    const Data& profile = ColorSpace::displayP3().iccProfile();
    EXPECT_EQ(*ColorSpace::icc(profile), *ColorSpace::icc(Data(profile.span())));
    // A profile taken from a named space still doesn't make that space when opened.
    EXPECT_NE(*ColorSpace::icc(profile), ColorSpace::displayP3());
    EXPECT_NE(ColorSpace::extendedSRGB(), ColorSpace::extendedLinearSRGB());
    EXPECT_EQ(ColorSpace::icc(profile)->name(), "Display P3");
}

}  // namespace
}  // namespace zerafin
