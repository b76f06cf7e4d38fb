/*
 * Draws small PDF pages with meshes and compares the pixels with pictures made another way: a
 * plain gradient, the patch formula worked out point by point, or a filled path. The helpers at
 * the top write mesh data as bytes and wrap them in a page with a shading S and a group K; the
 * Decode arrays must match the way corner stores numbers. The last test counts steps instead of
 * comparing pixels.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "platform/draw/TestPictures.h"
#include "platform/pages/PageDrawingLimit.h"
#include "platform/pdf/PDFDocument.h"
#include "platform/pdf/TestPDF.h"

namespace zerafin {
namespace {

// Whole coordinates from -1000 on, and whole components up to 255.
std::string corner(Point p) {
    std::string bytes;
    for (const double coordinate : {p.x, p.y}) {
        // Two bytes, the high one first: 20 becomes 1020, so 0x03 and 0xFC. The Decode entry from
        // -1000 to 64535 takes the 1000 off again.
        const int number = static_cast<int>(coordinate) + 1000;
        bytes += {static_cast<char>(number >> 8), static_cast<char>(number)};
    }
    return bytes;
}
std::string corner(Point p, const std::vector<int>& components) {
    return corner(p) + std::string(components.begin(), components.end());
}

// Without flags: each part has all its points.
std::string patch(const std::vector<Point>& points, const std::vector<int>& components) {
    // The flag 0 starts a new patch that borrows no edge from one before.
    std::string bytes(1, '\0');
    for (const Point p : points) bytes += corner(p);
    return bytes + std::string(components.begin(), components.end());
}

// 200 × 100 points.
PDFPage meshPage(int type, const std::string& mesh, const std::string& entries,
                 const std::string& content = "/S sh") {
    // 5 0 R is the mesh and 6 0 R the group, so the order of the two streams matters. The group
    // fills the page with green before it paints the mesh, and as a knockout group it lets each
    // thing replace what lies below.
    const std::string file =
        onePagePDF(content, "/Shading<</S 5 0 R>>/ExtGState<</H<</ca .5>>>>/XObject<</K 6 0 R>>",
                   {pdfStream(mesh, "/BitsPerCoordinate 16/BitsPerComponent 8/ShadingType " +
                                        std::to_string(type) + entries),
                    pdfStream("0 1 0 rg 0 0 200 100 re f /S sh",
                              "/Subtype/Form/BBox[0 0 200 100]/Group<</S/Transparency/K true>>"
                              "/Resources<</Shading<</S 5 0 R>>>>")});
    return *PDFDocument::open(Data(file))->page(1);
}
const std::string rgb = "/ColorSpace/DeviceRGB/Decode[-1000 64535 -1000 64535 0 1 0 1 0 1]";
const std::string gray = "/ColorSpace/DeviceGray/Decode[-1000 64535 -1000 64535 0 1]";

Image drawn(const PDFPage& page, double scale = 1) {
    return pictureOf(200, 100, scale, [&](auto& context) { context.draw(page); });
}

TEST(MeshGradient, goesEvenlyThroughTriangles) {
    const std::string flag(1, '\0');
    const std::vector<int> red{255, 0, 0}, blue{0, 0, 255};
    const std::string a = corner({0, 0}, red), b = corner({200, 0}, blue),
                      c = corner({0, 100}, red), d = corner({200, 100}, blue);
    // Red on the left and blue on the right at every height, so how the rectangle is split into
    // triangles must not show.
    const Image expected = pictureOf(200, 100, 1, [](auto& context) {
        context.drawLinearGradient({ColorSpace::sRGB(), {{0, {1, 0, 0}, 1}, {1, {0, 0, 1}, 1}}},
                                   {0, 0}, {200, 0});
    });
    // The flag 1 joins d to the side from b to c, which makes the second triangle.
    const Image free =
        drawn(meshPage(4, flag + a + flag + b + flag + c + '\1' + d, rgb + "/BitsPerFlag 8"));
    // The same corners without flags, as two rows of two.
    const Image lattice = drawn(meshPage(5, a + b + c + d, rgb + "/VerticesPerRow 2"));
    EXPECT_LT(PictureDifference(free, expected).mean, 0.5);
    EXPECT_LT(PictureDifference(lattice, expected).mean, 0.5);
}

// Where a patch lies over itself, the greater second share shows, and then the greater first one.
TEST(MeshGradient, followsTheFormulaOfPatches) {
    using Grid = Point[4][4];
    const struct {
        const char* name;
        Grid points;
        bool hasFunction;
    } cases[] = {
        {"bent",
         {{{20, 10}, {0, 40}, {50, 60}, {30, 90}},
          {{70, 30}, {60, 50}, {80, 60}, {80, 70}},
          {{120, 0}, {110, 20}, {130, 70}, {120, 100}},
          {{180, 20}, {150, 40}, {200, 60}, {170, 90}}},
         false},
        {"folded both ways",
         {{{20, 10}, {20, 150}, {20, -50}, {20, 90}},
          {{300, 10}, {300, 150}, {300, -50}, {300, 90}},
          {{-100, 10}, {-100, 150}, {-100, -50}, {-100, 90}},
          {{180, 10}, {180, 150}, {180, -50}, {180, 90}}},
         false},
        {"through itself",
         {{{30, 50}, {60, 90}, {20, 20}, {150, 90}},
          {{50, 70}, {40, 20}, {100, 40}, {40, 70}},
          {{70, 20}, {90, 20}, {170, 40}, {10, 90}},
          {{20, 40}, {180, 50}, {140, 40}, {110, 80}}},
         false},
        {"colored by a function",
         {{{20, 10}, {20, 40}, {20, 60}, {20, 90}},
          {{70, 10}, {70, 40}, {70, 60}, {70, 90}},
          {{120, 10}, {120, 40}, {120, 60}, {120, 90}},
          {{180, 10}, {180, 40}, {180, 60}, {180, 90}}},
         true},
    };
    const std::vector<int> colors{255, 0, 0, 0, 255, 0, 0, 0, 255, 255, 255, 0};
    const std::vector<int> numbers{0, 255, 51, 204};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto& p = c.points;
        const std::vector<int>& corners = c.hasFunction ? numbers : colors;
        const int count = c.hasFunction ? 1 : 3;
        // White, like the page where the patch doesn't reach.
        std::vector<std::uint8_t> pixels(200 * 100 * 4, 255);
        constexpr int steps = 800;
        // u runs fastest and v slowest, and later points overwrite earlier ones, which gives the
        // order of hiding named above. The one step past the square adds the corner u = 0, v = 1.
        for (int i = 0; i <= steps * steps; i++) {
            const double u = double(i % steps) / steps, v = double(i / steps) / steps;
            const auto weights = [](double t) {
                const double s = 1 - t;
                // The cubic Bernstein weights, which add up to 1: at t = 0.5 they are 1/8, 3/8,
                // 3/8 and 1/8.
                return std::array{s * s * s, 3 * s * s * t, 3 * s * t * t, t * t * t};
            };
            const auto across = weights(u), up = weights(v);
            Point place;
            // The first index of the grid goes with u, the second with v.
            for (int k = 0; k < 16; k++)
                place = place + p[k / 4][k % 4] * (across[k / 4] * up[k % 4]);
            // Points count upwards on the page, rows of pixels downwards.
            const int x = std::floor(place.x), y = std::floor(100 - place.y);
            if (x < 0 || x >= 200 || y < 0 || y >= 100) continue;
            for (int k = 0; k < 3; k++) {
                // With a function there is one number for each corner, and k % 1 = 0 uses it for
                // all three channels.
                const auto at = [&](int corner) { return corners[corner * count + k % count]; };
                // Corners go around the patch: (0, 0), (0, 1), (1, 1), (1, 0). So 2 and 3 are not
                // in the order of u and v.
                const double mixed =
                    (1 - u) * ((1 - v) * at(0) + v * at(1)) + u * ((1 - v) * at(3) + v * at(2));
                // The same power as N 4 in the page's function: 204 gives 0.8⁴ · 255 = 104.4,
                // stored as 104. The numbers must be mixed before the power is taken; mixing
                // finished colours would give another picture.
                pixels[(y * 200 + x) * 4 + k] =
                    c.hasFunction ? std::pow(mixed / 255, 4) * 255 : mixed;
            }
        }
        // The order in the file: around the edge from the first corner, then the four inner
        // points.
        const std::string mesh =
            patch({p[0][0], p[0][1], p[0][2], p[0][3], p[1][3], p[2][3], p[3][3], p[3][2], p[3][1],
                   p[3][0], p[2][0], p[1][0], p[1][1], p[1][2], p[2][2], p[2][1]},
                  corners);
        const Image image = drawn(
            meshPage(7, mesh,
                     c.hasFunction
                         ? "/BitsPerFlag 8/ColorSpace/DeviceRGB/Decode[-1000 64535 -1000 64535 0 1]"
                           "/Function<</FunctionType 2/Domain[0 1]/C0[0 0 0]/C1[1 1 1]/N 4>>"
                         : "/BitsPerFlag 8" + rgb));
        const PictureDifference difference(image,
                                           {200, 100, ColorSpace::sRGB(), std::move(pixels)});
        EXPECT_LT(difference.mean, 3);
        EXPECT_LT(difference.severe, 0.02);  // only along edges
    }
}

// Meshes come in clips with the same edges, which are soft already. These two meet at a bent edge.
TEST(MeshGradient, isAsSmoothAsItsClipAndLeavesNoSeam) {
    // The right edge is the left one moved by 70, so a copy moved by 70 meets the first patch
    // exactly along it.
    const std::vector<Point> points{{20, 10}, {-90, 40}, {160, 60}, {20, 90}, {43, 90}, {67, 90},
                                    {90, 90}, {230, 60}, {-20, 40}, {90, 10}, {67, 10}, {43, 10}};
    // The outer edge of both patches together, without the one they share.
    const std::string outline = "20 10 m -90 40 160 60 20 90 c 160 90 l 300 60 50 40 160 10 c ";
    const auto page = meshPage(6, patch(points, {0, 0, 0, 0}), "/BitsPerFlag 8" + gray,
                               outline + "W n /S sh 1 0 0 1 70 0 cm /S sh");
    // The outline filled in black needs no mesh, so its data stay empty.
    const auto expected = meshPage(6, "", "/BitsPerFlag 8" + gray, outline + "f");
    for (const double scale : {0.7, 1.0, 5.0}) {
        SCOPED_TRACE(scale);
        const Image image = drawn(page, scale);
        const PictureDifference difference(image, drawn(expected, scale));
        EXPECT_LT(difference.mean, 0.01);
        EXPECT_LT(difference.severe, 0.0001);
        // This window lies between the two outer edges, and the shared edge winds through it. A
        // single pixel that lets the page shine through would be a seam.
        for (int y = std::ceil(12 * scale); y < 88 * scale; y++)
            for (int x = std::ceil(66 * scale); x < 130 * scale; x++)
                ASSERT_EQ(image.pixels()[(y * image.width() + x) * 4], 0) << x << ' ' << y;
    }
}

// In a group where each thing hides those before.
TEST(MeshGradient, hidesOnlyWhatItCovers) {
    const std::string flag(1, '\0');
    // White, so red is 255 where the triangle shows and 0 where the green below it does.
    const std::string mesh = flag + corner({0, 0}, {255}) + flag + corner({100, 0}, {255}) + flag +
                             corner({0, 100}, {255});
    const Image image = drawn(meshPage(4, mesh, "/BitsPerFlag 8" + gray, "/K Do"));
    const auto red = [&](int x, int y) { return image.pixels()[((99 - y) * 200 + x) * 4]; };
    EXPECT_EQ(red(20, 20), 255);
    // Beyond the slanted side, as 80 + 80 > 100, but within the box around the triangle: the mesh
    // must not knock out the green there.
    EXPECT_EQ(red(80, 80), 0);
}

TEST(MeshGradient, takesFewStepsForWhatIsFarAway) {
    const std::vector<Point> points{{0, 0},    {10, 900}, {-900, 9},  {0, 100},
                                    {70, 800}, {90, -70}, {100, 100}, {900, 80},
                                    {-90, 40}, {100, 0},  {70, 900},  {40, -900}};
    const std::string mesh = patch(points, {0, 255, 0, 255});
    // The second matrix keeps all points just under the 1e9 at which parts are dropped; the third
    // and fourth go past it. The last two press the patch into a point and onto a line, where no
    // area is left.
    for (const char* matrix :
         {"1000 0 0 1000 0 0", "1000000 0 0 1000000 -50000000 -50000000", "1000000000 0 0 1 0 0",
          "1000000000000 0 0 1000000000000 0 0", "0 0 0 0 50 50", "1 1 1 1 0 0"}) {
        SCOPED_TRACE(matrix);
        int steps = 0;
        // Asks for a stop from call 100,001 on, so work that grows with the size of the patch
        // rather than with the page makes the test fail.
        const PageDrawingLimit limit([&] { return ++steps > 100'000; });
        EXPECT_NO_THROW(
            drawn(meshPage(6, mesh, "/BitsPerFlag 8" + gray, std::string(matrix) + " cm /S sh")));
    }
}

}  // namespace
}  // namespace zerafin
