/*
 * Tests the text fields of the colour picker and the draft behind it. Numbers are followed from
 * the stored value to the shown text and back, including edits that must leave hidden digits
 * alone. Hex text is tested while it is typed and when it is applied to sRGB, Display P3 and CMYK
 * colours. The draft must refuse what would be invalid, and its component ranges must agree with
 * isValid() to the last bit.
 */
#include "core/color/SourceColorInput.h"

#include <gtest/gtest.h>

#include <cmath>

#include "core/color/ColorPickerDraft.h"

namespace zerafin {

namespace {

using Space = SourceColor::Space;

// One channel is enough for the field tests. The value isn't checked, so rgb(2) makes an invalid
// colour.
SourceColor rgb(double red) {
    return SourceColor::rgb(red, 0, 0);
}

}  // namespace

TEST(SourceColorInput, showsShortNumbers) {
    // RGB values are multiplied by 255 and shown with up to three decimals: 0.123 gives 31.365.
    // Others keep their unit and up to four, so 0.123456 becomes 0.1235 and -0.00004 a plain 0.
    // The last three have no text: two indices don't exist, and one colour is invalid.
    const struct {
        SourceColor color;
        int index;
        std::optional<std::string> text;
    } cases[] = {
        {rgb(0.2), 0, "51"},
        {rgb(0.5), 0, "127.5"},
        {rgb(0.123), 0, "31.365"},
        {rgb(0), 0, "0"},
        {{Space::oklch, {0.5, 0.123456, 120}}, 1, "0.1235"},
        {{Space::oklch, {0.5, 0.123456, 120}}, 2, "120"},
        {{Space::lab, {100, -0.00004, 0}}, 0, "100"},
        {{Space::lab, {100, -0.00004, 0}}, 1, "0"},
        {{Space::gray, {0.5}}, 0, "0.5"},
        {rgb(1), 3, {}},
        {rgb(1), -1, {}},
        {rgb(2), 0, {}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(SourceColorInput::componentText(c.color, c.index), c.text) << c.index;
}

TEST(SourceColorInput, anUntouchedFieldChangesNothing) {
    const SourceColor color{Space::oklch, {0.5, 0.123456, 120}};
    // 0.1235 is what the field shows for 0.123456, so it counts as untouched. The next value,
    // 0.124, is a real edit and is stored exactly.
    EXPECT_EQ(SourceColorInput::settingComponent(color, 1, 0.1235), color);
    EXPECT_EQ(SourceColorInput::settingComponent(color, 1, 0.124)->components[1], 0.124);
    // Close to the shown 31.365 but not equal to it, so the new value is taken.
    EXPECT_EQ(SourceColorInput::settingComponent(rgb(0.123), 0, 31.37), rgb(31.37 / 255));
    // A plain value isn't clamped: 300 / 255 is above 1, which makes the colour invalid.
    EXPECT_FALSE(SourceColorInput::settingComponent(rgb(0.5), 0, 300));
    EXPECT_FALSE(SourceColorInput::settingComponent(rgb(0.5), 0, INFINITY));
}

TEST(SourceColorInput, evaluatesWithinTheRange) {
    // Unlike plain values, results out of range are moved to its ends: 300 to 255 and -5 to 0. The
    // typographic minus and multiplication signs are understood, while an empty text and a
    // division by zero give nothing.
    const std::pair<const char*, std::optional<double>> cases[] = {
        {"2*64", 128}, {"100 − 20", 80}, {"10×3", 30}, {"300", 255},
        {"-5", 0},     {"", {}},         {"1/0", {}},
    };
    for (const auto& [text, value] : cases) {
        const auto edited = SourceColorInput::editingComponent(rgb(0.5), 0, text);
        EXPECT_EQ(edited, value ? std::optional(rgb(*value / 255)) : std::nullopt) << text;
    }
}

TEST(SourceColorInput, hexFieldTakesOnlyWhatFits) {
    // The room is eight digits less those around the insertion, and "#" doesn't use any of it.
    // That is why it still fits before eight digits, while nine digits in front leave no room for
    // a letter. In "##12" the second "#" is dropped because the first is already taken.
    const struct {
        std::string_view inserted, prefix, suffix, taken;
    } cases[] = {
        {" #1a2b3c4d5e ", "", "", "#1a2b3c4d"},
        {"#", "12", "", ""},
        {"x#12", "", "", "#12"},
        {"abc", "12345", "6", "ab"},
        {"abc", "", "#00", ""},
        {"##12", "", "", "#12"},
        {"a", "123456789", "", ""},
        {"#", "", "12345678", "#"},
        {"é1", "", "", "1"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(SourceColorInput::hexInsertion(c.inserted, c.prefix, c.suffix), c.taken)
            << c.inserted;
}

TEST(SourceColorInput, hexTextEditsInTheColorsOwnSpace) {
    const auto red = rgb(1);
    auto clearRed = red;
    // 128 of 255 is 80 in hexadecimal, so this alpha survives the way through the text exactly.
    clearRed.alpha = 128 / 255.0;
    EXPECT_EQ(SourceColorInput::hexText(clearRed), "FF000080");
    EXPECT_EQ(SourceColorInput::settingHex(red, " ff0000 "), red);
    // The six digits match those shown, so the half transparent colour comes back with its alpha.
    EXPECT_EQ(SourceColorInput::settingHex(clearRed, "ff0000"), clearRed);
    // Here only the last two digits differ from the shown colour, and only alpha changes.
    EXPECT_EQ(SourceColorInput::settingHex(red, "#FF000080"), clearRed);
    for (const char* wrong : {"GG0000", "FFF", ""})
        EXPECT_FALSE(SourceColorInput::settingHex(red, wrong)) << wrong;

    const SourceColor p3{Space::displayP3, {0.2, 0.3, 0.4}, 0.4};
    // The expected value takes the same conversion that the edit must use, so the two can be
    // compared exactly. Alpha is the old one, because six digits were typed.
    auto green = SourceColor::rgb(0, 1, 0).converted(Space::displayP3).value();
    green.alpha = 0.4;
    EXPECT_EQ(SourceColorInput::settingHex(p3, "00FF00"), green);

    const SourceColor ink{Space::iccCMYK,
                          {0, 1, 1, 0},
                          1,
                          SourceColor::PreviewEncoding::pdfCMYKGroup,
                          SourceColor::defaultCMYKProfile()};
    const auto edited = SourceColorInput::settingHex(ink, "0000FF");
    ASSERT_TRUE(edited);
    EXPECT_EQ(edited->previewEncoding, ink.previewEncoding);
    // Blue needs much cyan, which the old red ink lacked. This shows that the numbers were really
    // matched into the profile and not just kept.
    EXPECT_GT(edited->components[0], 0.5);

    // A profile that only leads out of its inks: the tables into them bear an unknown name.
    std::string inputOnly(ink.iccProfile->view());
    // One letter is replaced by another, so the length and all offsets in the profile stay right.
    // The first hit is the entry in the tag table, which stands before the data.
    for (const char* table : {"B2A0", "B2A1", "B2A2"})
        if (const auto at = inputOnly.find(table); at != inputOnly.npos) inputOnly[at] = 'x';
    auto scanned = ink;
    scanned.iccProfile = Data(inputOnly);
    // Without this the refusal below could also come from a broken profile instead of the missing
    // way into the inks.
    ASSERT_TRUE(scanned.isValid());
    EXPECT_FALSE(SourceColorInput::settingHex(scanned, "0000FF"));
}

TEST(ColorPickerDraft, refusesInvalidEdits) {
    ColorPickerDraft draft(rgb(0.5));
    // Choosing the current space succeeds, but it isn't a change.
    EXPECT_TRUE(draft.setSpace(Space::sRGB));
    EXPECT_FALSE(draft.hasChanges());
    EXPECT_FALSE(draft.setComponent(3, 0));
    EXPECT_FALSE(draft.setComponent(0, 1.5));
    EXPECT_FALSE(draft.setAlpha(1.5));
    // Gray has one component, so three numbers make this colour invalid.
    EXPECT_FALSE(draft.setColor({Space::gray, {0, 0, 0}}));
    EXPECT_FALSE(draft.hasChanges());

    // Extended sRGB has to come last: the component of 1.5 set after the loop is valid there,
    // while sRGB refused it above.
    for (const Space space : {Space::iccCMYK, Space::iccGray, Space::iccRGB, Space::extendedSRGB}) {
        EXPECT_TRUE(draft.setSpace(space)) << title(space);
        EXPECT_EQ(draft.color().space, space);
        EXPECT_EQ(draft.color().iccProfile.has_value(), usesICC(space));
    }
    EXPECT_TRUE(draft.setComponent(0, 1.5));
    EXPECT_TRUE(draft.hasChanges());
    draft.reset();
    EXPECT_EQ(draft.color(), rgb(0.5));
}

TEST(ColorPickerDraft, rangesAreThoseOfValidColors) {
    // Gives a valid colour with all components 0, from which a test changes one. The ICC spaces
    // get a profile of their own kind, since they are invalid without one.
    const auto color = [](Space space) {
        const auto profile =
            space == Space::iccCMYK   ? std::optional(SourceColor::defaultCMYKProfile())
            : space == Space::iccGray ? std::optional(ColorSpace::genericGray().iccProfile())
            : space == Space::iccRGB  ? std::optional(ColorSpace::sRGB().iccProfile())
                                      : std::nullopt;
        SourceColor result{space, {}, 1, {}, profile};
        for (std::size_t i = 0; i < labels(space).size(); ++i) result.components.push_back(0);
        return result;
    };
    for (const auto& [space, text] : sourceColorSpaceTexts) {
        const int count = static_cast<int>(labels(space).size());
        // Indices run from 0 to count - 1, so these two are the nearest ones outside.
        EXPECT_FALSE(ColorPickerDraft::componentRange(space, -1));
        EXPECT_FALSE(ColorPickerDraft::componentRange(space, count));
        for (int i = 0; i < count; ++i) {
            SCOPED_TRACE(std::string(text) + " " + std::to_string(i));
            const auto range = ColorPickerDraft::componentRange(space, i).value();
            // nextafter gives the neighbouring double. The ends of the range must be valid and the
            // very next values beyond them not.
            for (const auto& [value, isValid] : {std::pair{range.lower, true},
                                                 {range.upper, true},
                                                 {std::nextafter(range.lower, -INFINITY), false},
                                                 {std::nextafter(range.upper, INFINITY), false}}) {
                auto edited = color(space);
                edited.components[i] = value;
                EXPECT_EQ(edited.isValid(), isValid) << value;
            }
        }
    }
}

}  // namespace zerafin
