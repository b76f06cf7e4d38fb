#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <random>

#include "core/model/TestObjects.h"
#include "core/render/CanvasArtworkPreview.h"

// Frames of a board with 10,000 objects on a 4K screen. "ratio" is the time of a frame against that
// of drawing everything, "median" and "worst" are frames in milliseconds.
namespace zerafin {
namespace {

constexpr int width = 3840, height = 2160, objectCount = 10'000;

enum class Board { plain, withOneBlendedObject, withManyBlendedObjects, ofInks };
constexpr const char* names[] = {"plain", "one blended object", "every 36th blended", "inks"};
const Color paper{ColorSpace::sRGB(), {1, 1, 1}};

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
        const int step = board == Board::withOneBlendedObject     ? objectCount
                         : board == Board::withManyBlendedObjects ? 36
                                                                  : 2 * objectCount;
        for (int i = step / 2; i < objectCount; i += step)
            objects.edit(i).appearance.storedBlendMode = ArtworkBlendMode::multiply;
        if (board == Board::ofInks) profile = SourceColor::defaultCMYKProfile();
        drawFrame();
    }

    // In seconds.
    template <class Draw>
    double time(Draw draw) {
        const auto start = std::chrono::steady_clock::now();
        const SavedState saved(*screen);
        screen->concatenate({1, 0, 0, -1, corner.x, corner.y + height});
        draw();
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    }
    double drawFrame() {
        return time([&] { preview.draw(objects, test::id(1), paper, *screen, profile); });
    }
    double drawEverything() {
        return time([&] {
            screen->setFillColor(paper);
            screen->fill(screen->clipBoundingBox());
            ArtworkRenderer::draw(objects, *screen, profile);
        });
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
    state.SetLabel(names[state.range(0)]);
    Canvas canvas(board);
    const double whole = canvas.drawEverything();
    std::vector<double> times;
    for (auto _ : state) {
        state.PauseTiming();
        change(canvas);
        state.ResumeTiming();
        times.push_back(canvas.drawFrame());
    }
    std::ranges::sort(times);
    const double median = times[times.size() / 2];
    state.counters["ratio"] = median / whole;
    state.counters["median"] = 1000 * median;
    state.counters["worst"] = 1000 * times.back();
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
BENCHMARK(moveObject)->DenseRange(0, 3)->Unit(benchmark::kMillisecond);
BENCHMARK(scroll)->DenseRange(0, 3)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace zerafin

BENCHMARK_MAIN();
