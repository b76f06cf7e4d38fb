// Runs the example as a newcomer would, and looks at what it leaves in its folder.

#include <gtest/gtest.h>

#include <array>
#include <cstdlib>

#include "core/document/NativeDocumentFormat.h"
#include "core/document/recovery/RecoveryStore.h"
#include "core/document/recovery/TestRecord.h"
#include "platform/draw/Image.h"
#include "platform/files/TestFolder.h"

namespace zerafin {
namespace {

using RGB = std::array<int, 3>;

// Pixels take 4 bytes each, row after row, and the fraction of a coordinate is dropped. In a
// picture 760 wide, (284.375, 248.75) reads column 284 of row 248, at byte (248 × 760 + 284) × 4 =
// 755056.
RGB colorAt(const Image& image, Point p) {
    const auto* pixel = &image.pixels()[(std::size_t(p.y) * image.width() + std::size_t(p.x)) * 4];
    return {pixel[0], pixel[1], pixel[2]};
}

int drawHarbour(const std::filesystem::path& folder) {
    const std::string command = DRAW_HARBOUR " " + folder.string();
    return std::system((command + " >" + (folder / "log").string()).c_str());
}

TEST(DrawHarbour, leavesADocumentAndAFileOfEveryFormat) {
    const TestFolder folder;
    const auto at = [&](const char* name) { return folder.path() / name; };
    ASSERT_EQ(drawHarbour(folder.path()), 0);

    const auto saved = NativeDocumentFormat::read(at("Harbour.zerafin"));
    // The sky, the sun's disc, its 16 rays, the sea, the waves, the hull, the sail and the title.
    EXPECT_EQ(NativeDocumentFormat::decodeFile(saved.span()).content.objects.size(), 23u);

    const auto canvas = Image::decode(readFile(at("canvas.png"), 1 << 24));
    const auto exported = Image::decode(readFile(at("Harbour.png"), 1 << 24));
    ASSERT_TRUE(canvas && exported);
    // Places are in points of the artboard. The lowest ray spans y from 202 to 230, but the sea
    // covers it from 210, so 206 lies in the part that shows.
    const struct {
        const char* name;
        Point place;
        RGB color;
    } things[] = {
        {"sail", {155, 150}, {255, 255, 255}}, {"hull", {150, 230}, {115, 56, 41}},
        {"sun", {340, 150}, {255, 230, 153}},  {"lowest ray", {340, 206}, {255, 230, 153}},
        {"sea", {400, 300}, {20, 77, 107}},
    };
    for (const auto& thing : things) {
        SCOPED_TRACE(thing.name);
        // The artboard of 480 × 320 is shown at 1.125, as 540 × 360, which leaves margins of 110
        // and 80 in 760 × 520. The export has 2 pixels to a point, so the sail's (155, 150) is at
        // (310, 300) there.
        const RGB shown = colorAt(*canvas, Point{110, 80} + thing.place * 1.125);
        EXPECT_EQ(colorAt(*exported, thing.place * 2), shown);
        EXPECT_EQ(shown, thing.color);
    }

    for (const auto& [name, start] : {std::pair{"Harbour.svg", "<?xml"},
                                      {"Harbour.pdf", "%PDF-"},
                                      {"Harbour.glb", "glTF"},
                                      {"web/index.html", "<!doctype html>"}})
        EXPECT_TRUE(readFile(at(name), 1 << 24).view().starts_with(start)) << name;
}

TEST(DrawHarbour, savesWhatACrashInterruptedOnce) {
    const TestFolder folder;
    const RecoveryRecord record = testRecord();
    const auto recovery = folder.path() / "recovery";
    const auto saved = folder.path() / ("Recovered " + record.id.string() + ".zerafin");
    // This store lasts for one statement, so it is gone before the example opens the same folder.
    RecoveryStore(recovery).checkpoint(record);
    ASSERT_EQ(drawHarbour(folder.path()), 0);
    EXPECT_EQ(NativeDocumentFormat::read(saved), record.nativeData);
    // The example also clears its own autosaves once its document is saved.
    EXPECT_TRUE(std::filesystem::is_empty(recovery));
}

}  // namespace
}  // namespace zerafin
