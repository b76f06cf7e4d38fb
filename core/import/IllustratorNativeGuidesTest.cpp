/*
 * Tests the way of a guide from private text to the artboard in three stages. Text goes straight
 * into parse to check which paths count as guides, which are unsupported and what is refused as a
 * whole. One-page PDFs with the text in blocks check how read joins and decompresses them. Finally
 * matchArtboard places known guides on pages with different rotations and trim boxes. The first
 * and the last stage share the header, whose canvas size and crop marks enter into the expected
 * numbers.
 */
#include "core/import/IllustratorNativeGuides.h"

#include <gmock/gmock.h>
#include <zlib.h>
#include <zstd.h>

#include "platform/base/NumberText.h"
#include "platform/pdf/TestPDF.h"

namespace zerafin {
namespace {

// The crop marks are left 10, bottom 20, right 110 and top 70, so the artboard is 100 by 50.
constexpr const char* header =
    "%!PS-Adobe-3.0 \n%%Canvassize: 16383\n%AI3_Cropmarks: 10 20 110 70\n%%EndComments\n";

// Guides are drawn on a layer, after the setup.
std::string artwork(std::string_view lines) {
    // The concat at the end stands outside the layer and must do no harm, whereas one inside a
    // layer makes the text refused.
    return header + std::string("%%EndSetup\n%AI5_BeginLayer\n") + std::string(lines) +
           "%AI5_EndLayer--\n%%PageTrailer\nconcat\n";
}

std::string repeated(std::string_view text, int count) {
    std::string result;
    while (count-- > 0) result += text;
    return result;
}

IllustratorNativeGuides parse(std::string_view text) {
    return IllustratorNativeGuides::parse(Data(text).span());
}

// The segments, "?" for unsupported guides, or "refused".
std::string guidesIn(std::string_view text) {
    try {
        const auto guides = parse(text);
        std::string result;
        for (const auto& [a, b] : guides.segments) {
            for (const Decimal value : {a.x, a.y, b.x, b.y})
                result += shortNumberText(value.value()) + " ";
            result += "| ";
        }
        // The question mark follows the segments, so a text can show both usable and unsupported
        // guides.
        return result + (guides.hasUnsupportedGuides ? "?" : "");
    } catch (const IllustratorNativeGuides::ReadError& error) {
        // parse has a message of its own, different from the one for data that can't be decoded.
        EXPECT_STREQ(error.what(), "Illustrator’s private guide format could not be interpreted.");
        return "refused";
    }
}

TEST(IllustratorNativeGuides, findsGuidesAmongTheArtwork) {
    // A path becomes a guide by the string and asterisk after it. The same line ended by S or N is
    // artwork and gives nothing.
    const std::string line = "1 2 m\n5 2 L\n", guide = line + "(N) *\n", found = "1 2 5 2 | ";
    // A guide across the whole canvas may also come as two single points, each with its own mark:
    // 0 7 and 16383 7 lie on opposite edges of the canvas of 16383 and make one segment. That
    // fails if the points lie elsewhere or if a line width is set between them. The spellings .10
    // and 1e-1 must be equal as decimals, or that line would count as slanted.
    const struct {
        const char* name;
        // Empty guides mean that the text was read and had none, which is not the same as being
        // refused.
        std::string lines, guides;
    } cases[] = {
        {"a line", guide, found},
        {"any mark", line + "(b)*\n", found},
        {"line ends of all kinds", "1 2 m\r\n5 2 L\r(N) *\r\n", found},
        {"exact coordinates", "0.1 2 m 0.1 9 L\n.10 2 m\n1e-1 9 l\n(S) *\n", "0.1 2 0.1 9 | "},
        {"artwork", line + "S\n" + line + "N\n", ""},
        {"slanted", "1 2 m\n5 3 L\n(N) *\n", "?"},
        {"curved", "1 2 m\n1 2 3 4 5 2 c\n(N) *\n", "?"},
        {"three points", line + "9 2 L\n(N) *\n", "?"},
        {"two points on the canvas's edges", "0 7 m\n(N) *\n0 As\n16383 7 m\n(N) *\n",
         "0 7 16383 7 | "},
        {"two points elsewhere", "0 7 m\n(N) *\n100 7 m\n(N) *\n", "?"},
        {"something between the points", "0 7 m\n(N) *\n1 w\n16383 7 m\n(N) *\n", "?"},
        {"a point with another mark", "0 7 m\n(S) *\n", "?"},
        {"inside a pattern",
         "%AI6_BeginPatternLayer: 1\n" + guide + "concat\n%AI6_EndPatternLayer--\n" + guide, found},
        {"inside a string", "(\n" + guide.substr(0, 12) + ") pop\n" + guide, found},
        {"inside an array and a hexadecimal string", "[ <\n" + line + "> << ]\n>>\n" + guide,
         found},
        {"an escaped bracket", "(\\() pop\n" + guide, found},
        {"a comment's bracket", "1 w % (\n" + guide, found},
        {"a transform", guide + "1 0 0 1 5 5 concat\n", "refused"},
        {"an open string", "(\n", "refused"},
        {"binary data", "%%BeginData: 5\n", "refused"},
        {"nested layers", repeated("%AI5_BeginLayer\n", 127) + repeated("%AI5_EndLayer\n", 127),
         ""},
        {"too many nested layers",
         repeated("%AI5_BeginLayer\n", 128) + repeated("%AI5_EndLayer\n", 128), "refused"},
        {"too many guides", repeated(guide, 1025), "refused"},
        {"an endless line", std::string(20'000, ' ') + "\n", "refused"},
    };
    // artwork adds a layer around the lines, so 127 nested layers make 128, the most that is
    // accepted, and 128 make one too many.
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(guidesIn(artwork(c.lines)), c.guides);
    }
    // Neither guide counts: the first stands before the end of the setup, the second after it but
    // in no layer. The long line is no reason to refuse the text here, as it is in a layer.
    EXPECT_EQ(guidesIn(header + guide + std::string(20'000, ' ') + "\n%%EndSetup\n" + guide), "");
    // Two layers begin and one ends.
    EXPECT_EQ(guidesIn(artwork("%AI5_BeginLayer\n")), "refused");
    EXPECT_EQ(guidesIn("%!PS-Adobe\n"), "refused");
    EXPECT_EQ(guidesIn("%!PS-Adobe-3.0\n%AI24_LargeCanvasScale: 10\n"), "refused");
}

TEST(IllustratorNativeGuides, readsArtboards) {
    // The first point is the top left corner and the second the bottom right one, with y up.
    const auto artboard = [](const char* first, const char* second) {
        return "%_" + std::string(first) + " /RealPointRelToROrigin\n%_ (PositionPoint1) ,\n%_" +
               second + " /RealPointRelToROrigin\n%_ (PositionPoint2) ,\n%_; ,\n";
    };
    // The second entry runs from the right bottom corner to the left top one.
    const std::string boards = "%_/Array :\n" + artboard("0 100", "200 0") +
                               artboard("200 0", "0 100") + artboard("300 50.5", "400 -50");
    const auto guides = parse(header + boards + "%_; (ArtboardArray) ,\n%%EndSetup\n");
    ASSERT_EQ(guides.artboards.size(), 2);  // not the one with exchanged corners
    EXPECT_EQ(guides.artboards[1].left.value(), 300);
    EXPECT_EQ(guides.artboards[1].top.value(), 50.5);
    EXPECT_EQ(guides.cropMarks->right.value(), 110);
    // Here the lines that close the array and the setup are absent, so the same entries give no
    // artboards.
    EXPECT_TRUE(parse(header + boards).artboards.empty());
}

// A page whose private data is cut into the given blocks.
PDFDocument pageWithBlocks(const std::vector<std::string>& blocks, std::string_view boxes = "",
                           std::string_view blockEntries = "", int lengthError = 0) {
    std::string names;
    std::vector<std::string> streams;
    for (std::size_t i = 0; i < blocks.size(); ++i) {
        // Block names count from 1, and the extra streams of the file are objects from number 5
        // on.
        names += "/AIPrivateData" + std::to_string(i + 1) + " " + std::to_string(i + 5) + " 0 R";
        streams.push_back("<<" + std::string(blockEntries) + "/Length " +
                          std::to_string(std::ssize(blocks[i]) + lengthError) + ">>stream\n" +
                          blocks[i] + "\nendstream");
    }
    const std::string file =
        onePagePDF("", "", streams,
                   std::string(boxes) + "/PieceInfo<</Illustrator<</Private<</NumBlock " +
                       std::to_string(blocks.size()) + names + ">>>>>>");
    return *PDFDocument::open(Data(file));
}

std::string compressed(std::string_view text, bool zstd) {
    // The fixed part leaves room for the frame that even an empty text needs.
    std::string bytes(2 * text.size() + 1000, '\0');
    uLongf size = bytes.size();
    if (zstd)
        size = ZSTD_compress(bytes.data(), bytes.size(), text.data(), text.size(), 1);
    else
        ::compress(reinterpret_cast<Bytef*>(bytes.data()), &size,
                   reinterpret_cast<const Bytef*>(text.data()), text.size());
    // Cut to the compressed size, because zeros left after the stream would be refused as surplus
    // data.
    return (zstd ? "%AI24_ZStandard_Data" : "%AI12_CompressedData") + bytes.substr(0, size);
}

TEST(IllustratorNativeGuides, decodesPrivateDataOrRefusesIt) {
    // Each marker has 20 bytes, so cutting the zlib data at 30 splits the stream itself, and
    // zstd.substr(20) is a complete second frame. The plain text is cut at 7, within its first
    // words, which works only if they are looked for after joining. The 33 MiB of line ends are
    // small when stored and exceed the limit only once decompressed.
    const std::string text = artwork("1 2 m\n5 2 L\n(N) *\n"), zlib = compressed(text, false),
                      zstd = compressed(text, true);
    const struct {
        const char* name;
        PDFDocument document;
        bool isReadable;
    } cases[] = {
        {"plain", pageWithBlocks({text}), true},
        {"in blocks", pageWithBlocks({text.substr(0, 7), text.substr(7)}), true},
        {"zlib", pageWithBlocks({zlib.substr(0, 30), zlib.substr(30)}), true},
        {"zstd", pageWithBlocks({zstd}), true},
        {"after its header in plain", pageWithBlocks({"%%BoundingBox: 0 0 9 9\r", zlib}), true},
        {"more after the zlib stream", pageWithBlocks({zlib + "x"}), false},
        {"more after the zstd frame", pageWithBlocks({zstd + zstd.substr(20)}), false},
        {"cut off", pageWithBlocks({zstd.substr(0, zstd.size() - 1)}), false},
        {"nothing in it", pageWithBlocks({compressed("", true)}), false},
        {"a text of 33 MiB", pageWithBlocks({compressed(text + std::string(33 << 20, '\n'), true)}),
         false},
        {"something else", pageWithBlocks({" " + text}), false},
        {"no blocks", pageWithBlocks({}), false},
        {"filtered", pageWithBlocks({text}, "", "/Filter[]"), false},
        {"a length too short", pageWithBlocks({text}, "", "", -2), false},
        {"a length too long", pageWithBlocks({text}, "", "", 2), false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const PDFObject data = IllustratorNativeGuides::privateDictionary(*c.document.page(1));
        ASSERT_TRUE(data.isDictionary());
        try {
            EXPECT_EQ(IllustratorNativeGuides::read(data).segments.size(), 1);
            // Both ways out check isReadable, so a wrong acceptance fails as well as a wrong
            // refusal.
            EXPECT_TRUE(c.isReadable);
        } catch (const IllustratorNativeGuides::ReadError& error) {
            EXPECT_STREQ(error.what(), "Illustrator’s private guide data could not be read.");
            EXPECT_FALSE(c.isReadable);
        }
    }
}

// The crop box reaches 9 points beyond the artboard on all sides.
TEST(IllustratorNativeGuides, placesGuidesOnTheShownPage) {
    // Two pieces of an upright line at x 30 and a level line at y 60. The first piece lies below
    // the artboard, whose bottom is 20, but a document of one page keeps it.
    const auto guides =
        parse(artwork("30 0 m\n30 9 L\n(N) *\n30 50 m\n30 60 L\n(N) *\n"
                      "0 60 m\n9 60 L\n(N) *\n"));
    const auto placed = [&](const char* rotation, const char* trimBox) {
        // The block's content doesn't matter, as the guides were parsed above; the page supplies
        // its boxes and rotation.
        const auto document = pageWithBlocks(
            {"x"}, "/CropBox[1 1 119 69]/TrimBox" + std::string(trimBox) + "/Rotate " + rotation);
        Artboard artboard;
        // A message would stand before the guides, so the plain results below also prove that
        // there was none.
        std::string result = guides.matchArtboard(artboard, *document.page(1)).value_or("");
        for (const auto& guide : artboard.layout.guides)
            result += (guide.orientation == GuideOrientation::vertical ? "x" : "y") +
                      shortNumberText(guide.position) + " ";
        return result;
    };
    // As large as the artboard, 100 by 50, but at another height: the offset between canvas and
    // page has to be taken into account.
    const char* const box = "[10 10 110 60]";
    // x is 30 - 10 + 10 - 1 = 29 and y is 70 - 60 + 69 - 60 = 19.
    EXPECT_EQ(placed("0", box), "x29 y19 ");  // one guide for two pieces of a line
    EXPECT_EQ(placed("90", box), "y29 x49 ");
    // Counted from the far edges of the crop box, which is 118 by 68: 118 - 29 = 89 and 68 - 19 =
    // 49. The quarter turns need one of these each and exchange x and y.
    EXPECT_EQ(placed("180", box), "x89 y49 ");
    EXPECT_EQ(placed("-90", box), "y89 x19 ");
    EXPECT_EQ(placed("45", box), "Illustrator guides use an unsupported artboard rotation.");
    // 0.005 points too wide is within the tolerance of 0.01, and 0.02 is not.
    EXPECT_EQ(placed("0", "[10 10 110.005 60]"), "x29 y19 ");
    EXPECT_EQ(placed("0", "[10 10 110.02 60]"),
              "Illustrator guides could not be matched to this PDF artboard.");
}

}  // namespace
}  // namespace zerafin
