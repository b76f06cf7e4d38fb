// Exported files as other programs show them.

#include <gtest/gtest.h>

#include <cstdlib>

#include "core/export/TestSheet.h"
#include "core/export/glb/GLBExporter.h"
#include "core/export/html/HTMLExporter.h"
#include "core/export/pdf/PDFExporter.h"
#include "core/export/png/PNGExporter.h"
#include "core/export/svg/SVGExporter.h"
#include "platform/files/TestFolder.h"

namespace zerafin {
namespace {

// Pixels per unit in our picture. The commands below repeat it in their own terms, as a zoom of 2,
// 144 dots per inch or a device scale factor of 2, and must change with it.
constexpr int scale = 2;
// An opaque background for both sides, so that transparent areas compare as colors.
const SourceColor white = SourceColor::rgb(1, 1, 1);

// The mean difference in the cell of the sheet that differs most, of 255: enough to miss an object.
double largestDifference(const Image& a, const Image& b) {
    // A cell is 100 pixels wide and high. The sheet of 800 by 700 divides evenly into them, so the
    // loops stay inside the picture.
    constexpr int side = static_cast<int>(test::Sheet::cell) * scale;
    double largest = 0;
    for (int top = 0; top < a.height(); top += side)
        for (int left = 0; left < a.width(); left += side) {
            double sum = 0;
            for (int y = top; y < top + side; y++)
                for (int i = left * 4; i < (left + side) * 4; i++) {
                    // Rows of four bytes per pixel; `i` counts bytes, not pixels. Both pictures
                    // need the same size, which the caller checks first.
                    const std::size_t at = std::size_t(y) * a.width() * 4 + i;
                    sum += std::abs(a.pixels()[at] - b.pixels()[at]);
                }
            // Three channels count, since alpha is equal in opaque pictures. A patch of 20 by 20
            // pixels that is wrong by 255 in each gives 306,000 / 30,000 = 10.2; averaged over all
            // 56 cells it would be a mere 0.18 and pass.
            largest = std::max(largest, sum / (side * side * 3));
        }
    return largest;
}

class OtherReaders : public testing::Test {
  protected:
    void run(const std::string& command) {
        // The braces send the output of all chained commands to the log, which lies in the test
        // folder because the redirection follows the `cd`.
        const std::string script = "cd " + folder.path().string() + " && { " + command + "; }";
        // A fatal failure only leaves this function, so a caller that goes on afterwards has to
        // check for it.
        ASSERT_EQ(std::system((script + " >log 2>&1").c_str()), 0)
            << command << "\n"
            << readFile(folder.path() / "log", 1 << 20).view();
    }
    // Runs a command that turns `in` into the picture out.png.
    void expectSamePicture(const Data& file, const std::string& command, double tolerance) {
        // The page of the HTML test is already in the folder; it passes empty data and its command
        // ignores this file.
        folder.write("in", file.view());
        ASSERT_NO_FATAL_FAILURE(run(command));
        const auto shown = Image::decode(readFile(folder.path() / "out.png", 1 << 24));
        ASSERT_TRUE(shown);
        ASSERT_EQ(shown->width(), ours.width());
        ASSERT_EQ(shown->height(), ours.height());
        EXPECT_LT(largestDifference(ours, *shown), tolerance) << command;
    }

    const TestFolder folder;
    const ArtboardArtwork artwork = test::Sheet::artwork();
    // Initialized from `artwork`, so it must stay declared after it.
    const Image ours = *Image::decode(
        PNGExporter::export_(artwork, {.size = PNGExportOptions::Scale{scale}, .background = white},
                             Task())
            .data);
};

TEST_F(OtherReaders, showSVG) {
    const auto svg = SVGExporter::export_(artwork, {.background = white}).data;
    expectSamePicture(svg, "rsvg-convert --zoom 2 --output out.png in", 1);
}

TEST_F(OtherReaders, showPDF) {
    // The structure is checked first, and a complaint there stops the chain. PDF has 72 units to
    // the inch, so 144 dots per inch give two pixels per unit. The tool adds ".png" to "out"
    // itself.
    const auto pdf = PDFExporter::export_({artwork}, Task()).data;
    expectSamePicture(pdf, "qpdf --check in && pdftocairo -r 144 -png -singlefile in out", 1);
}

// These are left out of ordinary runs: a browser is large to install and slow to start, and the
// check of models has to be fetched.

// Browsers put the baselines of live text on whole pixels.
double browserTolerance(SVGExportOptions::TextPolicy policy) {
    // Text turned into outlines has no baseline to shift and is held to the same limit as the
    // other readers.
    return policy == SVGExportOptions::TextPolicy::outlines ? 1 : 4;
}

std::string screenshot(const std::string& page) {
    // The window is the size of the sheet, 400 by 350, and the factor doubles it to the size of
    // our picture. The profile goes into the test folder, where the command runs.
    return "chromium --headless --no-sandbox --disable-gpu --hide-scrollbars "
           "--force-device-scale-factor=2 --window-size=400,350 --user-data-dir=browser "
           "--screenshot=out.png " +
           page;
}

TEST_F(OtherReaders, DISABLED_showSVGInABrowser) {
    for (const auto& [policy, title] : svgTextPolicyTexts) {
        SCOPED_TRACE(title);
        const auto svg = SVGExporter::export_(artwork, {.text = policy, .background = white}).data;
        // Renamed because a browser tells the type of a local file by its extension.
        expectSamePicture(svg, "mv in in.svg && " + screenshot("in.svg"), browserTolerance(policy));
    }
}

TEST_F(OtherReaders, DISABLED_showHTMLInABrowser) {
    for (const auto& [policy, title] : svgTextPolicyTexts) {
        SCOPED_TRACE(title);
        const std::string name(rawValue(policy).substr(0, 4));
        // The string beside the artwork holds characters with a meaning in markup, which the
        // exported page has to cope with.
        HTMLExporter::write(HTMLExporter::export_({{"<b>\"", artwork}},
                                                  {.text = policy, .background = white}, Task()),
                            folder.path() / name, {}, Task());
        expectSamePicture({}, screenshot(name + "/index.html"), browserTolerance(policy));
    }
}

TEST_F(OtherReaders, DISABLED_acceptGLB) {
    ArtboardArtwork solid = artwork;
    // GLB export has refusals for gradients and blend modes, so objects with either are taken out.
    // Solid fills and strokes remain.
    solid.objects = solid.objects.filtered([](const DrawingObject& object) {
        const ObjectAppearance& appearance = object.appearance;
        return !appearance.fill.gradient() && !appearance.stroke.gradient() &&
               appearance.blendMode() == ArtworkBlendMode::normal;
    });
    GLBExporter::write(GLBExporter::export_(solid, {0.01}, Task()), folder.path() / "in.glb", {});
    // Ends with 1 if the validator has any message at all, not just errors. The issues are printed
    // first, so they appear in the log that a failed run shows.
    folder.write("check.js",
                 "require('gltf-validator')"
                 ".validateBytes(new Uint8Array(require('fs').readFileSync('in.glb')))"
                 ".then(({issues}) => {"
                 "  console.log(issues); process.exit(issues.messages.length ? 1 : 0); });");
    // Installed in the test folder, where the script's `require` finds the module.
    run("npm install gltf-validator && node check.js");
}

}  // namespace
}  // namespace zerafin
