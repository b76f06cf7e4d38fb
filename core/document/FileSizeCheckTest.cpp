/*
 * Holds the size bound and the remembered sizes against what NativeDocumentFormat::encode really
 * writes. The bound is tried with values that take many characters, for one kind of geometry after
 * another, and has to be neither too low nor far too high. The exact size is compared after each
 * of many random edits to one document, all seen by the same checker. The last test goes across
 * the limit and back.
 */
#include "core/document/FileSizeCheck.h"

#include <gtest/gtest.h>

#include <numeric>
#include <random>

#include "core/document/NativeDocumentFormat.h"
#include "core/model/TestObjects.h"
#include "platform/pdf/TestPDF.h"

namespace zerafin::test {
namespace {

// A sign, 17 digits, a point and the five characters of e-101 make 1 + 17 + 1 + 5 = 24.
constexpr double longest = -1.2345678901234567e-101;  // 24 characters

NativeDocumentContent content(DrawingObjects objects) {
    Artboard board{.id = id(200), .name = "\1", .bounds = {0, 0, 1000, 1000}};
    // Whatever ids the objects came with, they are put on the first layer of the one artboard,
    // since validation refuses an object whose layer and artboard don't belong together.
    for (std::size_t i = 0; i < objects.size(); ++i) {
        objects.edit(i).artboardID = board.id;
        objects.edit(i).layerID = board.layers[0].id;
    }
    return {.artboards = {board}, .objects = std::move(objects), .palette = {.name = "Palette"}};
}

SharedList<CurveNode> longNodes(int count) {
    std::vector<CurveNode> nodes;
    const Point p{longest, longest};
    // Every third anchor leaves p, by turns for {99, 0} and {99, 99}: node 0 is at the first, node
    // 3 at the second. Without them all anchors would coincide. The random ids let one shape take
    // nodes from two calls.
    for (int i = 0; i < count; ++i)
        nodes.push_back({{UUID::random(), i % 3 ? p : Point{99, i % 2 * 99.0}}, p, p, false});
    return nodes;
}

TEST(FileSize, isNeverAboveItsBound) {
    const SourceColor ink{.space = SourceColor::Space::iccCMYK,
                          .components = {-longest, -longest, -longest, -longest},
                          .alpha = -longest,
                          .previewEncoding = SourceColor::PreviewEncoding::pdfCMYKGroup,
                          .iccProfile = SourceColor::defaultCMYKProfile()};
    auto gradient = GradientPaint::initial(GradientPaint::Kind::radial, ink);
    gradient.start = {-longest, -longest};
    gradient.radialAspect = 0.12345678901234567;
    std::vector<GradientStop> stops;
    for (int i = 0; i < GradientPaint::maximumStops; ++i)
        stops.push_back(
            {.id = id(i), .location = i / 31.0, .color = ink, .midpoint = 0.123456789012});
    gradient.stops = stops;

    std::vector<PathVertex> corners;
    for (const auto& node : longNodes(100)) corners.push_back(node.anchor);
    std::vector<LineGeometry> lines;
    // The second end differs in y, so that the line has a length of about 9 and not of zero.
    for (int i = 0; i < 100; ++i)
        lines.push_back({{UUID::random(), {longest, longest}}, {UUID::random(), {longest, 9}}, 1});

    const struct {
        const char* name;
        DrawingGeometry geometry;
    } cases[] = {
        {"rectangle",
         RectangleGeometry{{longest, longest, 99.123456789012345, 99.123456789012345}}},
        {"line", lines[0]},
        {"polygon", PolygonGeometry{corners}},
        {"curve", ClosedCurve{longNodes(100)}},
        {"compound", CompoundPath{.contours = {ClosedCurve{longNodes(100)}},
                                  .openContours = {OpenCurve{longNodes(100)}}}},
        {"lines", CompoundPath{.lines = lines}},
        {"text",
         NativeText::placed({}, {{std::string(999, '\1'), {.family = "\1", .face = "\2"}}}, true)},
        {"page", PreservedPDF{{longest, longest, 99, 99}, Data(onePagePDF(""))}},
    };
    for (const auto& c : cases) {
        auto shape = object(1, c.geometry);
        shape.transform = {0.12345678901234567, longest, longest,
                           0.12345678901234567, longest, longest};
        shape.frameBasis =
            ObjectTransform{longest, 0.123456789012345, -0.123456789012345, longest, 0, 0};
        shape.groupPath = {id(300), id(301)};
        shape.isLocked = true;
        shape.appearance.opacity = 0.12345678901234567;
        shape.appearance.setBlendMode(ArtworkBlendMode::luminosity);
        shape.appearance.fill = ink;
        shape.appearance.stroke = gradient;
        const auto document = content({shape});
        const std::size_t size = NativeDocumentFormat::encode(document).size();
        // A bound below the real size would let check accept a file that is too large. One far
        // above it would make check write documents that fit easily.
        EXPECT_GE(fileSizeBound(document), size) << c.name;
        EXPECT_LE(fileSizeBound(document), 3 * size) << c.name;
    }
}

TEST(FileSize, isFoundOutWithoutWritingOrdinaryDocuments) {
    // As many objects as a document may have. Each counts at least 1664 + 2 * 160 = 1984 bytes, so
    // they come to 19.84 million before any colours. That they share an id doesn't matter, as the
    // bound doesn't validate.
    std::vector<DrawingObject> many(10'000, rectangle(1, {0, 0, 9, 9}));
    EXPECT_LE(fileSizeBound(content(std::move(many))), NativeDocumentFormat::maximumBytes);
}

// After any edits the sizes that are remembered add up to that of the file.
TEST(FileSize, isKnownToTheByte) {
    std::mt19937_64 random(1);
    const auto chance = [&](int of) { return random() % of == 0; };
    const SourceColor ink{.space = SourceColor::Space::iccCMYK,
                          .components = {0, 0.5, 1, 0.25},
                          .iccProfile = SourceColor::defaultCMYKProfile()};
    // Kept for all steps, so that every size but the first builds on remembered ones.
    FileSizeCheck check;
    auto document = content({});
    for (int step = 0; step < 200; ++step) {
        SCOPED_TRACE(step);
        auto& objects = document.objects;
        const std::size_t size = objects.size(), at = size ? random() % size : 0;
        // Below two objects one is always added, so the other edits have something to work on.
        // Otherwise a third of the steps add, a sixth remove, an eighth each reverse and recolour,
        // a twelfth rename and a sixth move, as each chance is drawn from what the ones before
        // left.
        if (chance(3) || size < 2) {
            auto added = chance(2) ? object(0, ClosedCurve{longNodes(5)}) : blackText("\1é\"\n");
            added.id = UUID::random();
            added.artboardID = document.artboards[0].id;
            added.layerID = document.artboards[0].layers[0].id;
            objects.insert(at, {added});
        } else if (chance(4)) {
            objects = objects.filtered([&](const auto& o) { return o.id != objects[at].id; });
        } else if (chance(4)) {
            std::vector<std::size_t> order(size);
            // Counting up from the back gives 2, 1, 0 for three objects, which reverses the list.
            std::iota(order.rbegin(), order.rend(), 0);
            objects = objects.picking(order);
        } else if (chance(3)) {
            // The ink can bring its profile into the document and the RGB colour can remove the
            // last use of it, so the profile table changes as well.
            objects.edit(at).appearance.fill = chance(2) ? ink : SourceColor::rgb(0, 1, 0.1);
        } else if (chance(3)) {
            document.artboards.edit()[0].name += "\\é";
        } else {
            objects.edit(at) = objects[at].translated(1.0 / 3, random() % 1000);
        }
        ASSERT_EQ(check.fileSize(document), NativeDocumentFormat::encode(document).size());
    }
}

TEST(FileSize, isCheckedAgainstTheLimit) {
    // In base64, 25 million bytes take about 33.3 million characters and 26 million about 34.7
    // million. The limit has to lie between the two for this test.
    const auto page = [](int number, std::size_t size) {
        return object(number, PreservedPDF{{0, 0, 9, 9}, Data(onePagePDF(std::string(size, ' ')))});
    };
    FileSizeCheck check;
    const auto fitting = content({page(1, 12'000'000), page(2, 13'000'000)});
    EXPECT_NO_THROW(check.check(fitting));
    EXPECT_THROW(check.check(content({page(1, 12'000'000), page(2, 14'000'000)})),
                 NativeDocumentError);
    // The refused document must not leave anything behind that makes a fitting one fail.
    EXPECT_NO_THROW(check.check(fitting));
}

}  // namespace
}  // namespace zerafin::test
