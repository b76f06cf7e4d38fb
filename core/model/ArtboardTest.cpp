/*
 * Tests which artboards are valid, how a layout is written to JSON and read back, and the text of
 * a guide's position. The first test changes one thing at a time on a fresh valid board, and the
 * others work on the layout types alone.
 */
#include "core/model/Artboard.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>

#include "core/model/TestObjects.h"

namespace zerafin {

TEST(Artboard, validityAndPlacement) {
    // The two flags are independent: a board with a moved origin is invalid and still has an
    // integral placement, while one at x = 0.5 fails both.
    const struct {
        const char* name;
        bool valid, integral;
        std::function<void(Artboard&)> change;
    } cases[] = {
        {"as it is", true, true, [](Artboard&) {}},
        {"fractional size", true, true, [](Artboard& board) { board.bounds.width = 595.28; }},
        {"no width", false, true, [](Artboard& board) { board.bounds.width = 0; }},
        {"moved origin", false, true, [](Artboard& board) { board.bounds.x = 1; }},
        {"fractional position", false, false, [](Artboard& board) { board.position.x = 0.5; }},
        {"beyond the limit", false, false, [](Artboard& board) { board.position.x = 1e12; }},
        {"blank name", false, true, [](Artboard& board) { board.name = " \t\n"; }},
        {"longest name", true, true, [](Artboard& board) { board.name = std::string(4096, 'a'); }},
        {"too long a name", false, true,
         [](Artboard& board) { board.name = std::string(4097, 'a'); }},
        {"see-through preview", false, true,
         [](Artboard& board) { board.previewColor.source.alpha = 0.9; }},
        {"no profile", false, true,
         [](Artboard& board) { board.cmykBlendingProfile = Data(std::string_view("icc")); }},
        {"CMYK", true, true,
         [](Artboard& board) { board.cmykBlendingProfile = SourceColor::defaultCMYKProfile(); }},
        {"fractional grid", false, true, [](Artboard& board) { board.layout.grid.spacingX = 2.5; }},
        {"guide nowhere", false, true,
         [](Artboard& board) {
             // NaN lies within no limit, so the guide is invalid, and with it the layout and the
             // board.
             board.layout.guides.push_back({.id = test::id(1), .position = NAN});
         }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // Made anew for each case, so that no change carries over to the next one.
        Artboard board{.id = test::id(1), .name = "Board", .bounds = {0, 0, 100, 50}};
        c.change(board);
        EXPECT_EQ(board.isValid(), c.valid);
        EXPECT_EQ(board.hasIntegralPlacement(), c.integral);
    }
}

TEST(ArtboardLayout, comesBackFromItsStoredForm) {
    const ArtboardLayout layout{.guides = {{test::id(1), GuideOrientation::vertical, 12.5}},
                                .guidesVisible = false,
                                .grid = {true, 5, 6, 7, 8}};
    const std::string text = json::write(layout);
    // Pins the names, their order and the number format: 5.0 is written as 5. A renamed or moved
    // field shows up here even when reading back still works.
    EXPECT_EQ(text,
              R"({"guides":[{"id":"00000000-0000-0000-0000-000000000001","orientation":"Vertical",)"
              R"("position":12.5}],"guidesVisible":false,"grid":{"isVisible":true,"spacingX":5,)"
              R"("spacingY":6,"originX":7,"originY":8}})");
    EXPECT_EQ(json::read<ArtboardLayout>(text), layout);
    EXPECT_EQ(layout.guides[0].positionText(), "12.5");
}

TEST(LayoutGuide, showsZeroWithoutASign) {
    // Rounding -0.3 gives negative zero, which could be shown with its sign if positionText did
    // not add 0.0.
    const LayoutGuide dragged{.id = test::id(1), .position = std::round(-0.3)};
    EXPECT_EQ(dragged.positionText(), "0");
}

}  // namespace zerafin
