/*
 * Times the preview on scenes that strain it in different ways: many shapes, blending, large
 * pictures, pages and many boards. Each benchmark hands measure a small change to make before
 * every frame; measure warms up the scene, takes a full drawing as the yardstick, and then times
 * the frames one by one. The change itself is not timed. Scenes are built from fixed seeds and
 * formulas, so that runs can be compared.
 */
#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <random>

#include "core/import/PreservedPage.h"
#include "core/model/TestObjects.h"
#include "core/render/TestBoards.h"
#include "platform/files/Files.h"
#include "platform/pdf/PDFDocument.h"
#include "platform/pdf/TestPDF.h"

// Frames of a canvas that rests, is scrolled or zoomed, or shows an object being dragged. "median"
// and "worst" are frames in milliseconds, "ratio" is the median against drawing everything.
namespace zerafin {
namespace {

using Boards = std::vector<CanvasArtworkPreview::Board>;

const Color white{ColorSpace::sRGB(), {1, 1, 1}};
struct PixelSize {
    int width, height;
};
constexpr PixelSize photograph{4000, 3000}, smallPicture{1000, 750};

CanvasArtworkPreview::Board board(int number, const Rect& frame) {
    return {test::id(number), frame, white, {}, {}};
}

// ---- One board of 10,000 shapes

enum class Blending { none, ofOneObject, ofEvery36th, ofInks };

Boards shapes(Blending blending) {
    constexpr int count = 10'000;
    std::mt19937 random(1);
    std::uniform_real_distribution<> unit;
    // Boxes start below 6000 and 4000 and are less than 120 long, so all of them lie on the board.
    auto result = board(1, {0, 0, 6200, 4200});
    for (int i = 0; i < count; i++) {
        const Rect box{6000 * unit(random), 4000 * unit(random), 20 + 100 * unit(random),
                       20 + 100 * unit(random)};
        auto object = i % 2 ? test::object(i, EllipseGeometry{box}) : test::rectangle(i, box, 5);
        object.appearance.fill = SourceColor::rgb(unit(random), unit(random), unit(random));
        result.objects.push_back(object);
    }
    // Blended objects start at half a step. A step of 10,000 gives object 5,000 alone, one of 36
    // gives 18, 54, 90 and so on, and one of 20,000 starts at 10,000, past the end, so nothing is
    // blended.
    const int step = blending == Blending::ofOneObject   ? count
                     : blending == Blending::ofEvery36th ? 36
                                                         : 2 * count;
    for (int i = step / 2; i < count; i += step)
        result.objects.edit(i).appearance.storedBlendMode = ArtworkBlendMode::multiply;
    if (blending == Blending::ofInks)
        result.cmykBlendingProfile = SourceColor::defaultCMYKProfile();
    return {result};
}

// ---- Photographs and pages, all in view

Data pictureFile(int number, PixelSize size) {
    std::vector<std::uint8_t> pixels;
    pixels.reserve(std::size_t{4} * size.width * size.height);
    // At 4000 by 3000 each quotient reaches 249, so with the numbers 0 to 4 no component passes
    // 255. The number makes each file different, so none can stand in for another.
    for (int y = 0; y < size.height; y++)
        for (int x = 0; x < size.width; x++)
            for (const int component : {x / 16 + number, y / 12, (x + y) / 28, 255})
                pixels.push_back(static_cast<std::uint8_t>(component));
    return Image(size.width, size.height, ColorSpace::sRGB(), std::move(pixels)).png();
}

Boards photographs() {
    // Made on the first call and copied later, since every benchmark asks for its scene again and
    // encoding these pictures takes long.
    static const Boards boards = [] {
        auto result = board(1, {0, 0, 2400, 1300});
        for (int i = 0; i < 5; i++)
            result.objects.push_back(
                test::object(i, ReferenceImage{{i % 3 * 790.0 + 20, i / 3 * 620.0 + 20, 780, 585},
                                               pictureFile(i, photograph)}));
        // Last in the list, so it is what drag moves. It starts on top of the first photograph,
        // which has to be drawn again wherever the rectangle leaves it.
        result.objects.push_back(test::rectangle(100, {700, 500, 90, 60}, 8));
        return Boards{result};
    }();
    return boards;
}

// Text and a picture in gray.
std::string pageFile(int number, PixelSize picture) {
    // The picture takes up heights 80 to 380. Each ' goes down 13 before it shows its text, so the
    // 25 lines and the number end at 740 - 26 * 13 = 402, just above it.
    std::string content = "q 400 0 0 300 100 80 cm /I Do Q BT /F 11 Tf 60 740 Td 13 TL ";
    for (int i = 0; i < 25; i++)
        content += "(Line " + std::to_string(i) +
                   " of a text that fills the page's width with words, "
                   "as reports and letters do.) ' ";
    // One byte for each pixel. The sum goes up to 498 in the large picture, and the cast keeps its
    // low byte, so the gray starts over at 256.
    std::string pixels;
    for (int y = 0; y < picture.height; y++)
        for (int x = 0; x < picture.width; x++) pixels += static_cast<char>(x / 16 + y / 12);
    // Objects refer to each other by their place in this list, from 1 for the catalog to 6 for the
    // picture, so a new one belongs at the end.
    return pdfFile({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                    "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents 4 0 R/Resources<<"
                    "/Font<</F 5 0 R>>/XObject<</I 6 0 R>>>>>>",
                    pdfStream(content + "(" + std::to_string(number) + ") ' ET"),
                    "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>",
                    pdfStream(pixels, "/Subtype/Image/Width " + std::to_string(picture.width) +
                                          "/Height " + std::to_string(picture.height) +
                                          "/BitsPerComponent 8/ColorSpace/DeviceGray")});
}

// Those of the document that PAGES names, if it does.
Boards pages() {
    static const Boards boards = [] {
        const char* path = std::getenv("PAGES");
        // Without PAGES, or if the document doesn't open, pages are generated. One that opens must
        // have pages 1 to 6, since value() throws where there is none.
        const auto document = path ? PDFDocument::open(readFile(path, 256 << 20)) : std::nullopt;
        Boards result;
        for (int i = 0; i < 6; i++) {
            result.push_back(board(i + 1, {i % 3 * 640.0, i / 3 * 820.0, 612, 792}));
            const Rect bounds{0, 0, 612, 792};
            const auto page =
                document ? preservedPage(document->page(i + 1).value(), bounds.size()).value()
                         : PreservedPDF{bounds, Data(pageFile(i, photograph))};
            // The rectangle comes last for drag, which thus uncovers parts of a page in every
            // frame.
            result.back().objects = {test::object(1, page),
                                     test::rectangle(100, {250, 300, 90, 60}, 8)};
        }
        return result;
    }();
    return boards;
}

// A board for each.
Boards manyPagesAndPictures() {
    static const Boards boards = [] {
        Boards result;
        for (int i = 0; i < 100; i++) {
            // Fifteen to a row make seven rows. At the scene's zoom of 0.24 they take up less than
            // 2304 by 1378 pixels, so all are in view.
            result.push_back(board(i + 1, {i % 15 * 640.0, i / 15 * 820.0, 612, 792}));
            result.back().objects = {
                test::object(1, PreservedPDF{{0, 0, 612, 792}, Data(pageFile(i, smallPicture))}),
                test::object(2,
                             ReferenceImage{{356, 580, 200, 150}, pictureFile(i, smallPicture)})};
        }
        return result;
    }();
    return boards;
}

// ---- Many boards of all kinds of objects

DrawingObject mixedObject(int number, std::mt19937& random) {
    std::uniform_real_distribution<> unit;
    const Rect box{500 * unit(random), 320 * unit(random), 10 + 80 * unit(random),
                   10 + 60 * unit(random)};
    const auto color =
        SourceColor::rgb(unit(random), unit(random), unit(random), number % 4 ? 1 : 0.5);
    // Later lines replace earlier choices. Of the numbers 0 to 7, 1 and 5 are ellipses, 2 is a
    // text, 6 a line, and the others stay rectangles.
    DrawingObject object = test::rectangle(number, box, number % 2 * 4);
    if (number % 4 == 1) object.geometry = EllipseGeometry{box};
    if (number % 8 == 2) object = test::blackText("Text " + std::to_string(number));
    if (number % 8 == 6) object = test::object(number, test::line(box.origin(), {300, 200}, 3));
    // Set after the shape is chosen, because a text or a line replaces the whole object, with its
    // id, transform and fill.
    object.id = test::id(number);
    object.transform.tx = 10 * unit(random);
    object.appearance.fill =
        number % 5 ? Paint(color) : GradientPaint::initial(GradientPaint::Kind::linear, color);
    return object;
}

Boards manyBoards() {
    constexpr int boardCount = 109, objectCount = 8'000;
    std::mt19937 random(1);
    Boards boards;
    for (int i = 0; i < boardCount; i++)
        boards.push_back(board(i + 1, {i % 11 * 640.0, i / 11 * 400.0, 600, 380}));
    // Dealt out in turn: 8,000 is 109 * 73 + 43, so the first 43 boards get 74 objects and the
    // others 73.
    for (int i = 0; i < objectCount; i++)
        boards[i % boardCount].objects.push_back(mixedObject(i, random));
    return boards;
}

// ---- Frames

struct Scene {
    const char* name;
    // A function, so that a scene is built when it is measured and not at the start of the
    // program.
    std::function<Boards()> boards;
    int width, height;
    double zoom;
};
const Scene scenes[] = {
    {"shapes", [] { return shapes(Blending::none); }, 3840, 2160, 1},
    {"shapes, one blended", [] { return shapes(Blending::ofOneObject); }, 3840, 2160, 1},
    {"shapes, every 36th blended", [] { return shapes(Blending::ofEvery36th); }, 3840, 2160, 1},
    {"shapes of inks", [] { return shapes(Blending::ofInks); }, 3840, 2160, 1},
    {"five photographs", photographs, 2560, 1440, 1},
    {"six pages", pages, 2560, 1440, 0.85},
    {"109 boards", manyBoards, 2560, 1440, 0.35},
    {"100 pages and pictures", manyPagesAndPictures, 2560, 1440, 0.24},
};

class Canvas {
  public:
    explicit Canvas(const Scene& scene)
        : boards(scene.boards()),
          zoom(scene.zoom),
          screen(BitmapContext::create(scene.width, scene.height, ColorSpace::sRGB())) {}

    // In seconds.
    double drawFrame(bool isMoving) {
        return time([&] { preview.draw(boards, *screen, {}, isMoving); });
    }
    double drawEverything() {
        return time([&] { test::drawEverything(boards, *screen); });
    }

    Boards boards;
    Point corner;
    double zoom;

  private:
    double time(const std::function<void()>& draw) {
        const auto start = std::chrono::steady_clock::now();
        // Undoes the view after each frame. Otherwise the next one would be applied on top of it.
        const SavedState saved(*screen);
        // Turns y around: with the corner at 0, the canvas's y of 0 falls on the bitmap's full
        // height.
        screen->concatenate({zoom, 0, 0, -zoom, corner.x, corner.y + screen->height()});
        draw();
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    }

    CanvasArtworkPreview preview;
    std::unique_ptr<BitmapContext> screen;
};

void measure(benchmark::State& state, const std::function<void(Canvas&, int frame)>& change,
             bool isMoving = false) {
    const Scene& scene = scenes[state.range(0)];
    state.SetLabel(scene.name);
    Canvas canvas(scene);
    canvas.drawEverything();  // opens and decodes what there is
    // The yardstick is the second drawing, so it doesn't include the opening and decoding done in
    // the first.
    const double whole = canvas.drawEverything();
    // Fills the surfaces, so that the frames below show the cost of keeping them up to date and
    // not of making them.
    canvas.drawFrame(false);
    std::vector<double> times;
    for (auto _ : state) {
        // The number of times taken so far is the number of the frame, so times must stay unsorted
        // and complete until the loop ends.
        change(canvas, static_cast<int>(times.size()));
        times.push_back(canvas.drawFrame(isMoving));
        // The benchmark counts this time instead of its own, which would include the change.
        state.SetIterationTime(times.back());
    }
    std::ranges::sort(times);
    // Of 120 sorted times this is the one at 60, the upper of the two in the middle.
    const double median = times[times.size() / 2];
    state.counters["ratio"] = median / whole;
    state.counters["median"] = 1000 * median;
    state.counters["worst"] = 1000 * times.back();
}

// There and back again, in so many frames.
double swing(int frame, int count) {
    // With a count of 60, frames 0 to 29 give 1 and frames 30 to 59 give -1, so frame 60 starts
    // from where frame 0 did.
    return frame % count < count / 2 ? 1 : -1;
}

void rest(benchmark::State& state) {
    measure(state, [](Canvas&, int) {});
}
void drag(benchmark::State& state) {
    measure(state, [](Canvas& canvas, int frame) {
        auto& objects = canvas.boards[0].objects;
        // Goes 90 units to the right in 30 frames and back in the next 30. Only the first board
        // changes.
        objects.edit(objects.size() - 1).transform.tx += 3 * swing(frame, 60);
    });
}
void scroll(benchmark::State& state) {
    measure(state, [](Canvas& canvas, int frame) {
        // Whole pixels, up to 680 across and 440 down or up, which is well beyond the margin that
        // a surface draws in advance.
        canvas.corner = canvas.corner + Point{-17, 11} * swing(frame, 80);
    });
}
// As a touchpad does.
void glide(benchmark::State& state) {
    measure(
        state,
        [](Canvas& canvas, int frame) {
            // Fractions of a pixel, which a surface follows in whole steps as long as isMoving is
            // set.
            canvas.corner = canvas.corner + Point{-1.7, 1.1} * swing(frame, 80);
        },
        true);
}
void zoom(benchmark::State& state) {
    // Thirty steps enlarge by about 1.35, and thirty more undo it. Each one changes the scale, so
    // no picture can be reused and all that is in view is drawn anew.
    measure(state,
            [](Canvas& canvas, int frame) { canvas.zoom *= std::pow(1.01, swing(frame, 60)); });
}

void eachScene(benchmark::internal::Benchmark* benchmark) {
    // The end is part of the range, hence the - 1. The 120 frames make two full swings of 60, or
    // one and a half of 80.
    benchmark->DenseRange(0, std::size(scenes) - 1)
        ->Iterations(120)
        ->UseManualTime()
        ->Unit(benchmark::kMillisecond);
}
BENCHMARK(rest)->Apply(eachScene);
BENCHMARK(drag)->Apply(eachScene);
BENCHMARK(scroll)->Apply(eachScene);
BENCHMARK(glide)->Apply(eachScene);
BENCHMARK(zoom)->Apply(eachScene);

}  // namespace
}  // namespace zerafin

BENCHMARK_MAIN();
