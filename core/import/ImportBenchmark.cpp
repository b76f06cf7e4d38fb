// Where the time goes when a drawing of 100 pages is imported.

#include <benchmark/benchmark.h>

#include <chrono>
#include <functional>
#include <random>

#include "core/import/IllustratorImporter.h"
#include "core/import/PDFImportScanner.h"
#include "core/import/PreservedPage.h"
#include "inspection/PDFInspector.h"
#include "platform/files/Files.h"
#include "platform/pdf/TestPDF.h"

namespace zerafin {

namespace {

constexpr int pageCount = 100;
constexpr int pathsPerPage = 200;
// Has to agree with the MediaBox that drawing writes and with the height of 792 in the transform
// of scan.
constexpr Rect pageBox{0, 0, 612, 792};

enum class Content { paths, unpaintedPaths, text };

// Fills, strokes, curves and clips in equal parts, or lines of text.
std::string pageContent(Content kind, std::mt19937& random) {
    // The upper bound is excluded, so number(1, 9) yields 1 to 8, and it must be greater than the
    // lower one. The space at the end separates operands.
    const auto number = [&](int least, int greatest) {
        return std::to_string(least + static_cast<int>(random() % (greatest - least))) + " ";
    };
    std::string content;
    for (int i = 0; i < pathsPerPage; ++i) {
        const std::string corner = number(20, 400) + number(20, 600);
        if (kind == Content::text) {
            content +=
                "BT /F 12 Tf " + corner + "Td (Text of line " + std::to_string(i) + ") Tj ET\n";
            continue;
        }
        const std::string end = number(400, 600) + number(20, 780);
        const std::string curve = corner + "m " + number(0, 600) + number(0, 780) + number(0, 600) +
                                  number(0, 780) + end + "c ";
        const std::string shapes[] = {corner + number(5, 150) + number(5, 150) + "re f",
                                      curve + "h f", "3 w " + curve + "S",
                                      "q 100 100 400 400 re W n " + curve + "h f Q"};
        // With 200 paths a page, each of the four shapes appears 50 times.
        std::string shape = shapes[i % 4];
        // Turns the painting operators into n. The shapes hold no other f or S, so operands and
        // path operators stay as they are and just the painting drops out.
        if (kind == Content::unpaintedPaths)
            for (char& c : shape)
                if (c == 'f' || c == 'S') c = 'n';
        content += "0." + number(1, 9) + "0 0 rg " + shape + "\n";
    }
    return content;
}

Data drawing(Content kind) {
    // The fixed seed gives painted and unpainted drawings the same coordinates, which makes the
    // difference of their times meaningful.
    std::mt19937 random(1);
    std::string kids;
    // An object's number is its index plus 1: catalog 1, page tree 2, font 3. The page tree stays
    // empty until its kids are known.
    std::vector<std::string> objects{"<</Type/Catalog/Pages 2 0 R>>", "",
                                     "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>"};
    for (int i = 0; i < pageCount; ++i) {
        // Three objects exist at first, so the first page is number 4 and names 5, its content
        // stream, which must be pushed right after it.
        const std::string number = std::to_string(objects.size() + 1);
        kids += number + " 0 R ";
        objects.push_back("<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents " +
                          std::to_string(objects.size() + 2) +
                          " 0 R/Resources<</Font<</F 3 0 R>>>>>>");
        objects.push_back(pdfStream(pageContent(kind, random)));
    }
    objects[1] = "<</Type/Pages/Kids[" + kids + "]/Count " + std::to_string(pageCount) + ">>";
    return Data(pdfFile(objects));
}

double seconds(const std::function<void()>& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

void forEachPage(const Data& data, const std::function<void(const PDFPage&)>& work) {
    const auto document = PDFDocument::open(data);
    for (std::size_t i = 1; i <= document->pageCount(); ++i) work(*document->page(i));
}

void scan(const Data& data) {
    const DocumentColors colors;
    const PDFOptionalContent::Groups layers;
    forEachPage(data, [&](const PDFPage& page) {
        // PDF counts y upwards from the bottom; the transform turns it into 792 - y, counted from
        // the top.
        PDFImportScanner scanner({.id = UUID::random()}, 1, pageBox.size(), {1, 0, 0, -1, 0, 792},
                                 colors, layers);
        scanner.scan(ContentStream::ofPage(page, 1 << 20));
        // Keeps the compiler from dropping a scan whose result nobody uses.
        benchmark::DoNotOptimize(scanner.objects.size());
    });
}

// The drawings are built before the loop and so aren't timed. The whole import reads the file,
// while the single steps work on the same bytes in memory.
void importDrawing(benchmark::State& state) {
    const Data paths = drawing(Content::paths), unpainted = drawing(Content::unpaintedPaths),
               text = drawing(Content::text);
    const TemporaryFolder folder("import-benchmark-");
    writeFileAtomically(folder.path() / "drawing.pdf", paths.view());

    double whole = 0, inspection = 0, scanning = 0, painting = 0, preserving = 0, texts = 0;
    for (auto _ : state) {
        whole +=
            seconds([&] { IllustratorImporter::prepare(folder.path() / "drawing.pdf", false); });
        inspection += seconds([&] { PDFInspector::inspect(paths, "", InspectionLimits()); });
        // Without painting, what remains is mostly the reading of operators. It serves as the
        // baseline taken off the painted and the text scans of the same round.
        const double reading = seconds([&] { scan(unpainted); });
        scanning += reading;
        painting += seconds([&] { scan(paths); }) - reading;
        texts += seconds([&] { scan(text); }) - reading;
        preserving += seconds([&] {
            forEachPage(paths, [](const PDFPage& page) {
                benchmark::DoNotOptimize(preservedPage(page, pageBox.size()));
            });
        });
    }
    // Shares of the whole import: 50 of 200 seconds show as 25. The steps are run separately, so
    // they needn't add up to 100, and the text share is a comparison with another drawing, not a
    // part of the whole.
    state.counters["% inspection"] = 100 * inspection / whole;
    state.counters["% reading operators"] = 100 * scanning / whole;
    state.counters["% regions and objects"] = 100 * painting / whole;
    state.counters["% preserved pages"] = 100 * preserving / whole;
    state.counters["% if it were text"] = 100 * texts / whole;
}
// The time reported for a round covers the import and all the separate steps, not the import
// alone.
BENCHMARK(importDrawing)->Unit(benchmark::kMillisecond);

}  // namespace

}  // namespace zerafin

BENCHMARK_MAIN();
