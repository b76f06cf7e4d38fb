#include <benchmark/benchmark.h>

#include <chrono>
#include <random>

#include "core/model/TestObjects.h"
#include "core/render/CanvasArtworkPreview.h"

// Frames of a board with 10,000 objects on a 4K screen. "ratio" is the time of a frame against that
// of drawing everything, "worst" the longest frame in milliseconds.
namespace zerafin {
namespace {

constexpr int width = 3840, height = 2160, objectCount = 10'000;

enum class Board { plain, withOneBlendedObject, ofInks };

class Canvas {
  public:
    explicit Canvas(Board board) {
        std::mt19937 random(1);
        std::uniform_real_distribution<> unit;
        for (int i = 0; i < objectCount; i++) {
            const Rect box{6000 * unit(random), 4000 * unit(random), 20 + 100 * unit(random),
                           20 + 100 * unit(random)};
            auto object =
                i % 2 ? test::object(i, EllipseGeometry{box}) : test::rectangle(i, box, 5);
            object.appearance.fill = SourceColor::rgb(unit(random), unit(random), unit(random));
            objects.push_back(object);
        }
        if (board == Board::withOneBlendedObject)
            objects.edit(objectCount / 2).appearance.storedBlendMode = ArtworkBlendMode::multiply;
        if (board == Board::ofInks) profile = SourceColor::defaultCMYKProfile();
        drawFrame();
    }

    // In seconds, with the paper.
    template <class Draw>
    double time(Draw draw) {
        const auto start = std::chrono::steady_clock::now();
        const SavedState saved(*screen);
        screen->setFillColor({ColorSpace::sRGB(), {1, 1, 1}});
        screen->fill(Rect{0, 0, width, height});
        screen->concatenate({1, 0, 0, -1, corner.x, corner.y + height});
        draw();
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    }
    double drawFrame() {
        return time([&] { preview.draw(objects, test::id(1), *screen, profile); });
    }
    double drawEverything() {
        return time([&] { ArtworkRenderer::draw(objects, *screen, profile); });
    }

    DrawingObjects objects;
    Point corner;

  private:
    std::optional<Data> profile;
    CanvasArtworkPreview preview;
    std::unique_ptr<BitmapContext> screen =
        BitmapContext::create(width, height, ColorSpace::sRGB());
};

template <class Change>
void measure(benchmark::State& state, Change change) {
    const auto board = static_cast<Board>(state.range(0));
    state.SetLabel(board == Board::plain    ? "plain"
                   : board == Board::ofInks ? "inks"
                                            : "one blended object");
    Canvas canvas(board);
    const double whole = canvas.drawEverything();
    double sum = 0, worst = 0;
    for (auto _ : state) {
        state.PauseTiming();
        change(canvas);
        state.ResumeTiming();
        const double time = canvas.drawFrame();
        sum += time, worst = std::max(worst, time);
    }
    state.counters["ratio"] = sum / state.iterations() / whole;
    state.counters["worst"] = 1000 * worst;
}

void moveObject(benchmark::State& state) {
    measure(state, [](Canvas& canvas) {
        auto edited = canvas.objects;
        edited.edit(777).transform.tx += 3;
        canvas.objects = edited;
    });
}
void scroll(benchmark::State& state) {
    Point step{-17, 11};
    measure(state, [&](Canvas& canvas) {
        canvas.corner = canvas.corner + step;
        if (canvas.corner.x < -2000 || canvas.corner.x > 0) step = -step;
    });
}
BENCHMARK(moveObject)->DenseRange(0, 2)->Unit(benchmark::kMillisecond);
BENCHMARK(scroll)->DenseRange(0, 2)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace zerafin

BENCHMARK_MAIN();
