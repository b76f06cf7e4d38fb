/*
 * Times the drawing of many shapes, a photograph, a whole screen and a text being edited. Where a
 * ratio is reported, both kinds of work run in every pass and their own clock readings are summed,
 * so the machine's speed largely cancels out. The surrounding benchmark time covers both together,
 * along with preparation inside the loop. Random numbers start from a fixed seed, so runs can be
 * compared.
 */
#include <benchmark/benchmark.h>

#include <chrono>
#include <random>

#include "core/model/TestObjects.h"
#include "core/render/ArtworkRenderer.h"
#include "platform/draw/BitmapContext.h"

// A board on a 4K screen, drawn plainly and as inks. "ratio" is the inks' time against the plain
// one.
namespace zerafin {
namespace {

constexpr int width = 3840, height = 2160;

DrawingObjects shapes(int count) {
    std::mt19937 random(1);
    std::uniform_real_distribution<> unit;
    DrawingObjects objects;
    for (int i = 0; i < count; i++) {
        // The farthest right edge is 0.9 * 3840 + 120 = 3576 and the lowest 0.9 * 2160 + 120 =
        // 2064, so everything stays on the screen.
        const Rect box{width * 0.9 * unit(random), height * 0.9 * unit(random),
                       20 + 100 * unit(random), 20 + 100 * unit(random)};
        auto object = test::object(i, i % 2 ? DrawingGeometry(EllipseGeometry{box})
                                            : DrawingGeometry(RectangleGeometry{box}));
        object.appearance.fill = SourceColor::rgb(unit(random), unit(random), unit(random));
        object.appearance.stroke = {};
        objects.push_back(object);
    }
    return objects;
}

double seconds(const DrawingObjects& objects, const std::optional<Data>& profile) {
    const auto context = BitmapContext::create(width, height, ColorSpace::sRGB());
    // Board coordinates grow downwards, so y is turned over: 0 lands at 2160 and 2160 at 0.
    context->concatenate({1, 0, 0, -1, 0, height});
    // Starts after the context exists, so that only drawing is counted.
    const auto start = std::chrono::steady_clock::now();
    ArtworkRenderer::draw(objects, *context, profile);
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

void drawInks(benchmark::State& state) {
    const DrawingObjects objects = shapes(static_cast<int>(state.range(0)));
    double plain = 0, inks = 0;
    for (auto _ : state) {
        plain += seconds(objects, std::nullopt);
        inks += seconds(objects, SourceColor::defaultCMYKProfile());
    }
    state.counters["ratio"] = inks / plain;
}
BENCHMARK(drawInks)->Arg(100)->Arg(5000)->Unit(benchmark::kMillisecond);

// A photograph of 12 megapixels, drawn again and again as wide as the screen or smaller.
void drawPicture(benchmark::State& state) {
    constexpr int pictureWidth = 4000, pictureHeight = 3000;
    std::vector<std::uint8_t> pixels(std::size_t{pictureWidth} * pictureHeight * 4, 255);
    std::mt19937 random(1);
    // Only the first of every four bytes varies and the rest stay 255, which is enough to keep the
    // picture from being uniform.
    for (std::size_t i = 0; i < pixels.size(); i += 4)
        pixels[i] = static_cast<std::uint8_t>(random());
    const Image picture(pictureWidth, pictureHeight, ColorSpace::sRGB(), std::move(pixels));
    const auto context = BitmapContext::create(width, height, ColorSpace::sRGB());
    const auto shown = static_cast<double>(state.range(0));
    // Starting at 0.3 keeps the edges off whole pixels, and the height follows the picture: 800
    // wide gives 600.
    const Rect place{0.3, 0.3, shown, shown * pictureHeight / pictureWidth};
    context->draw(picture, place);  // the first time takes longer
    for (auto _ : state) context->draw(picture, place);
}
BENCHMARK(drawPicture)->Arg(800)->Arg(2500)->Arg(3800)->Unit(benchmark::kMillisecond);

// The whole screen, as canvases do it in every frame. "ratio" is the time against copying memory.
void copyScreen(benchmark::State& state) {
    const auto from = BitmapContext::create(width, height, ColorSpace::sRGB());
    const auto to = BitmapContext::create(width, height, ColorSpace::sRGB());
    ArtworkRenderer::draw(shapes(5000), *from, std::nullopt);
    const Rect whole{0, 0, width, height};
    std::vector<std::uint8_t> bytes(std::size_t{4} * width * height, 1), copy(bytes.size());
    double filling = 0, drawing = 0, copying = 0;
    const auto seconds = [](const auto& work) {
        const auto start = std::chrono::steady_clock::now();
        work();
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    };
    to->setFillColor({ColorSpace::sRGB(), {1, 1, 1}});
    for (auto _ : state) {
        filling += seconds([&] { to->fill(whole); });
        drawing += seconds([&] { to->draw(from->image(), whole); });
        copying += seconds([&] { std::ranges::copy(bytes, copy.begin()); });
        // Without this the compiler could drop a copy that nothing reads.
        benchmark::DoNotOptimize(copy.data());
    }
    state.counters["fillRatio"] = filling / copying;
    state.counters["drawRatio"] = drawing / copying;
}
BENCHMARK(copyScreen)->Unit(benchmark::kMillisecond);

// A letter typed into a text of a thousand, and the frame that shows it. "ratio" is the time
// against the same text without a stroke.
void typeIntoStroke(benchmark::State& state, StrokeAlignment alignment) {
    const auto context = BitmapContext::create(width, height, ColorSpace::sRGB());
    std::string characters;
    // Words of five letters, ten to a line: where i is 59 both tests hold, and the line break
    // comes first.
    for (int i = 0; i < 1000; i++)
        characters += i % 60 == 59 ? '\n' : i % 6 == 5 ? ' ' : static_cast<char>('a' + i * 7 % 26);
    DrawingObject text = test::blackText(characters);
    text.appearance.strokeStyle = {.weight = static_cast<double>(state.range(0)),
                                   .alignment = alignment};
    // Captures the text by reference, so each call draws the latest edit; the edit itself is left
    // out of these readings.
    const auto seconds = [&](const Paint& stroke) {
        text.appearance.stroke = stroke;
        const auto start = std::chrono::steady_clock::now();
        ArtworkRenderer::draw({text}, *context, std::nullopt);
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    };
    double plain = 0, stroked = 0;
    std::size_t place = 500;
    for (auto _ : state) {
        for (const bool isStroked : {false, true}) {
            // Each kind of drawing gets a new letter of its own, so neither draws a text that was
            // already worked out. From the second pass on, two letters have been added since the
            // last stroked drawing.
            characters.insert(place, 1, static_cast<char>('a' + place % 26));
            // Goes from 500 to 517 and 534, and wraps around to stay between 400 and 599, in the
            // middle of the text.
            place = 400 + (place + 17) % 200;
            const auto& old = *text.geometry.as<NativeText>();
            // old refers into text.geometry, so it mustn't be used after this assignment.
            text.geometry = old.replacingRuns({{characters, old.runs[0].font}});
            (isStroked ? stroked : plain) +=
                seconds(isStroked ? Paint(SourceColor::rgb(1, 0, 0)) : Paint());
        }
    }
    state.counters["ratio"] = stroked / plain;
}
// A fixed number of passes keeps the text about as long: 50 passes add 100 letters to the
// thousand.
BENCHMARK_CAPTURE(typeIntoStroke, inside, StrokeAlignment::inside)
    ->Arg(1)
    ->Iterations(50)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(typeIntoStroke, outside, StrokeAlignment::outside)
    ->Arg(1)
    ->Arg(3)
    ->Iterations(50)
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace zerafin

BENCHMARK_MAIN();
