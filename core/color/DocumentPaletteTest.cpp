/*
 * Tests the rules of DocumentPalette for names, validity and room, the recognition of the built-in
 * palette by its content, and the JSON form. The helpers make palettes of a given size and shift
 * numbers by the least possible step, to stand for a document computed elsewhere. The last test
 * pins down names, ids and colours of the built-in palette itself.
 */
#include "core/color/DocumentPalette.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>

#include "core/color/BundledPalettes.h"

namespace zerafin {

namespace {

// The gradient swatches made below share this value and therefore its stop ids. That is valid, as
// stop ids have to be distinct only within one gradient.
const GradientPaint gradient =
    GradientPaint::initial(GradientPaint::Kind::linear, SourceColor::rgb(1, 0, 0));

// Nothing here enforces the limits, so that tests can also ask for 257 swatches. The random ids
// keep the palette free of duplicates.
DocumentPalette palette(int colors, int gradients) {
    DocumentPalette result{.name = "Mine"};
    for (int i = 0; i < colors; ++i)
        result.swatches.push_back({UUID::random(), "Red", SourceColor::rgb(1, 0, 0)});
    for (int i = 0; i < gradients; ++i)
        result.gradientSwatches.push_back({UUID::random(), "Fade", gradient});
    return result;
}

// As another machine might have computed it.
DocumentPalette withOtherRounding(DocumentPalette palette) {
    // nextafter moves a component to the neighbouring double towards 0, far less than the
    // tolerance of 1e-9 for numbers of this size. A component of 0 stays as it is.
    for (auto& swatch : palette.swatches.edit())
        for (double& component : swatch.color.components) component = std::nextafter(component, 0);
    for (auto& swatch : palette.gradientSwatches.edit())
        for (auto& stop : swatch.gradient.stops.edit())
            for (double& component : stop.color.components)
                component = std::nextafter(component, 0);
    return palette;
}

}  // namespace

TEST(DocumentPalette, namesHaveRules) {
    // U+3000 is the ideographic space, which has to count as blank like the ASCII ones. "Red\t" is
    // not blank, but fails for its control character. 256 bytes is the last length that passes.
    const std::pair<std::string, bool> cases[] = {
        {"", false},
        {" \t", false},
        {"\u3000", false},
        {"  a  ", true},
        {std::string(256, 'a'), true},
        {std::string(257, 'a'), false},
        {"Red\t", false},
        {"a\nb", false},
        {"Größe", true},
    };
    for (const auto& [name, isValid] : cases)
        EXPECT_EQ(DocumentPalette::validName(name), isValid) << name;
}

TEST(DocumentPalette, validityCoversBothLists) {
    using Edit = std::function<void(DocumentPalette&)>;
    // Each edit breaks one rule, apart from "full", which fills both lists to the limit.
    const struct {
        const char* name;
        bool isValid;
        Edit edit;
    } cases[] = {
        {"full", true, [](auto& p) { p = palette(256, 256); }},
        {"too many colours", false, [](auto& p) { p = palette(257, 0); }},
        {"too many gradients", false, [](auto& p) { p = palette(0, 257); }},
        {"an id in both lists", false,
         [](auto& p) { p.gradientSwatches.edit()[0].id = p.swatches[1].id; }},
        {"bad swatch name", false, [](auto& p) { p.swatches.edit()[1].name = " "; }},
        {"no colour", false,
         [](auto& p) {
             // A red of 2 is more than an sRGB colour may have.
             p.swatches.edit()[1].color.components = {2, 0, 0};
         }},
        {"invalid gradient", false,
         [](auto& p) {
             // This is where the linear gradient starts, so its length becomes 0.
             p.gradientSwatches.edit()[1].gradient.end = {0, 0.5};
         }},
        {"false mark", false,
         [](auto& p) { p.bundledID = DocumentPalette::BundledID::essentials; }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        auto edited = palette(2, 2);
        // Shows that the palette was valid before the edit, so that a failure comes from the edit
        // alone.
        ASSERT_TRUE(edited.isValid());
        c.edit(edited);
        EXPECT_EQ(edited.isValid(), c.isValid);
    }
}

TEST(DocumentPalette, hasRoomFor256OfEachKind) {
    // The two limits are independent: full gradients leave room for one colour, and full colours
    // for one gradient.
    const auto nearlyFull = palette(255, 256);
    EXPECT_TRUE(nearlyFull.canAddColors(1));
    for (const int count : {2, 0, -1}) EXPECT_FALSE(nearlyFull.canAddColors(count)) << count;
    EXPECT_FALSE(nearlyFull.canAddGradient());
    EXPECT_TRUE(palette(256, 255).canAddGradient());
    // The built-in palette has 24 swatches, far from the limit; it refuses because it is
    // read-only.
    EXPECT_FALSE(BundledPalettes::essentials().canAddColors(1));
    EXPECT_FALSE(BundledPalettes::essentials().canAddGradient());
}

TEST(DocumentPalette, builtInPaletteIsKnownByItsContent) {
    const auto& essentials = BundledPalettes::essentials();
    const auto copy = essentials.editableCopy();
    EXPECT_EQ(copy.name, "Zerafin Essentials Copy");
    EXPECT_FALSE(copy.isReadOnly());
    EXPECT_EQ(copy.swatches, essentials.swatches);
    // The name now ends in " Copy", so the palette no longer matches the built-in one although its
    // swatches do.
    EXPECT_EQ(copy.restoringBundledID(), copy);

    // With the original name only the mark is missing, and restoring it gives back an equal
    // palette.
    auto unmarked = essentials.editableCopy(essentials.name);
    EXPECT_EQ(unmarked.restoringBundledID(), essentials);
    EXPECT_TRUE(withOtherRounding(unmarked).restoringBundledID().isReadOnly());
    // This one still carries its mark, so isValid has to allow for rounding as well.
    EXPECT_TRUE(withOtherRounding(essentials).isValid());

    auto withoutGradients = essentials;
    withoutGradients.gradientSwatches = {};
    EXPECT_TRUE(withoutGradients.isValid());

    // A change of 1e-6 is a thousand times the tolerance, so it counts as an edit: the mark is not
    // restored, and setting it by hand makes the palette invalid.
    unmarked.swatches.edit()[3].color.components[0] += 1e-6;
    EXPECT_FALSE(unmarked.restoringBundledID().isReadOnly());
    unmarked.bundledID = essentials.bundledID;
    EXPECT_FALSE(unmarked.isValid());
}

TEST(DocumentPalette, jsonKeepsTheMarkAndForgivesMissingGradients) {
    const auto& essentials = BundledPalettes::essentials();
    EXPECT_EQ(json::read<DocumentPalette>(json::write(essentials)), essentials);
    // The mark is left out when there is none, whereas an empty list of gradients is written.
    EXPECT_EQ(json::write(palette(0, 0)), R"({"name":"Mine","swatches":[],"gradientSwatches":[]})");
    EXPECT_EQ(json::read<DocumentPalette>(std::string_view(R"({"name":"Mine","swatches":[]})")),
              palette(0, 0));
    // Leaving out a member is allowed, but null in its place is an error, and so is an unknown
    // mark.
    for (const std::string_view member :
         {R"("bundledID":"other")", R"("bundledID":null)", R"("gradientSwatches":null)"})
        EXPECT_THROW(json::read<DocumentPalette>(R"({"name":"Mine","swatches":[],)" +
                                                 std::string(member) + "}"),
                     json::DecodingError)
            << member;
}

TEST(BundledPalettes, essentialsAreTheSameEverywhere) {
    const auto& palette = BundledPalettes::essentials();
    ASSERT_EQ(palette.swatches.size(), 24u);
    ASSERT_EQ(palette.gradientSwatches.size(), 9u);
    EXPECT_TRUE(palette.isValid());
    EXPECT_EQ(palette.swatches[9].name, "Orange");
    // Index 9 has an id that ends in 10: the ids count from 1. Paints refer to swatches by id, so
    // a changed id would break their links.
    EXPECT_EQ(palette.swatches[9].id.string(), "E55E0000-0000-4000-8000-000000000010");
    EXPECT_EQ(palette.swatches[1].color,
              SourceColor::legacyInk.converted(SourceColor::Space::oklch));
    // The hex text has 8 bits for each channel, so differences in the last digits don't matter
    // here.
    EXPECT_EQ(palette.swatches[13].color.converted(SourceColor::Space::sRGB)->hex(), "#3B82F6");

    const auto& last = palette.gradientSwatches[8];
    EXPECT_EQ(last.id.string(), "E55E0001-0000-4000-8000-000000000009");
    EXPECT_EQ(last.gradient.stops[1].id.string(), "E55E0002-0000-4000-8000-000000000018");

    const auto& fading = palette.gradientSwatches[1].gradient.stops;
    EXPECT_EQ(fading[0].color, palette.swatches[0].color);
    // The transparent end keeps the components of the opaque one, so that only the opacity changes
    // along the gradient and no other colour mixes in.
    EXPECT_EQ(fading[1].color.components, palette.swatches[0].color.components);
    EXPECT_EQ(fading[1].color.alpha, 0);
}

}  // namespace zerafin
