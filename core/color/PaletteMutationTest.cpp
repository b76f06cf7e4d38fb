/*
 * Applies mutations to a palette of three colours and compares the names of the swatches, joined
 * in order, and the name of the action. A second test checks that a built-in palette can be
 * duplicated but not renamed.
 */
#include "core/color/PaletteMutation.h"

#include <gtest/gtest.h>

#include "core/color/BundledPalettes.h"
#include "core/color/TestPalette.h"

namespace zerafin::test {
namespace {

SourceColor oklch(double lightness, double chroma, double hue) {
    return {.space = SourceColor::Space::oklch, .components = {lightness, chroma, hue}};
}

// An empty action marks a mutation that must be refused. Index 3 is one past the last place of
// three swatches. The blank name and the second use of id(1) get through the edit itself and fail
// the validity check after it. The import brings red, which is there already, and gray, so only
// gray is added. A generated hue of 360 is refused because the range ends just below it.
TEST(PaletteMutation, editsAnEditablePalette) {
    using M = PaletteMutation;
    const struct {
        M mutation;
        std::string swatches, action;
    } cases[] = {
        {{M::MoveColor{id(1), 2}}, "GBR", "Reorder Swatches"},
        {{M::MoveColor{id(3), 0}}, "BRG", "Reorder Swatches"},
        {{M::MoveColor{id(3), 3}}, "", ""},
        {{M::EditColor{id(2), "Sea", {}}}, "RSeaB", "Rename Swatch"},
        {{M::EditColor{id(2), "Sea", red}}, "RSeaB", "Edit Swatch Color"},
        {{M::EditColor{id(9), "Sea", {}}}, "", ""},
        {{M::EditColor{id(2), " ", {}}}, "", ""},
        {{M::DeleteColor{id(2)}}, "RB", "Delete Palette Color"},
        {{M::AddColor{{id(1), "Twice", red}}}, "", ""},
        {{M::ImportColors{
             {.name = "Q",
              .swatches = {{id(8), "Red", red}, {id(9), "Gray", SourceColor::rgb(.5, .5, .5)}}}}},
         "RGBGray",
         "Import Colors"},
        {{M::Generated{{{oklch(0.5, 0.1, 30)}}, false}},
         "RGBGenerated 4",
         "Append Generated Colors"},
        {{M::Generated{{{oklch(0.5, 0.1, 30)}}, true}}, "Generated 1", "Replace Palette Colors"},
        {{M::Generated{{{oklch(0.5, 0.1, 360)}}, true}}, "", ""},
        {{M::Generated{{{red}}, true}}, "", ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.swatches + " " + c.action);
        const auto result = c.mutation.applying(threeColors());
        ASSERT_EQ(result.has_value(), !c.action.empty());
        if (!result) continue;
        EXPECT_EQ(names(result->palette), c.swatches);
        EXPECT_EQ(result->actionName, c.action);
    }
}

TEST(PaletteMutation, leavesTheBuiltInPaletteAlone) {
    const auto& builtIn = BundledPalettes::essentials();
    EXPECT_FALSE(PaletteMutation{PaletteMutation::Rename{"Mine"}}.applying(builtIn));
    // No name is given here, so the copy has to be valid without one.
    const auto copy = PaletteMutation{PaletteMutation::DuplicatePalette{}}.applying(builtIn);
    ASSERT_TRUE(copy);
    EXPECT_FALSE(copy->palette.isReadOnly());
    EXPECT_EQ(copy->palette.swatches, builtIn.swatches);
}

}  // namespace
}  // namespace zerafin::test
