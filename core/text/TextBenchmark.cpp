// Layout against the bare shaping that it cannot do without. HarfBuzz is used directly here, as the
// yardstick.

#include <benchmark/benchmark.h>
#include <harfbuzz/hb.h>

#include <chrono>

#include "core/text/TextLayout.h"
#include "platform/fonts/FontFace.h"

namespace zerafin {

namespace {

constexpr int textCount = 10'000;

// The number at the end makes each text unique, although the pairs of words repeat after 64. Text
// 9 is "Table Table 9".
std::vector<SharedList<TextRun>> shortTexts() {
    const FontIntent font{"Helvetica", "Helvetica", 0, 24};
    const char* words[] = {"Contents", "Table",   "AVATAR", "fjord",
                           "Office",   "3 of 12", "Waltz",  "naïve"};
    std::vector<SharedList<TextRun>> texts;
    for (int i = 0; i < textCount; ++i)
        texts.push_back(
            {{words[i % 8] + std::string(" ") + words[i / 8 % 8] + " " + std::to_string(i), font}});
    return texts;
}

double seconds(const std::function<void()>& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// Both ways handle the same texts in each iteration, so that changes in the machine's speed touch
// both sides of the ratio.
void layoutAgainstHarfBuzz(benchmark::State& state) {
    const auto texts = shortTexts();
    const Font font = Font::closest("Helvetica", "Helvetica", 0, 24).font;
    // One buffer serves all texts and is cleared before each, which keeps its creation out of the
    // measured time.
    hb_buffer_t* buffer = hb_buffer_create();
    double layout = 0, shaping = 0;
    for (auto _ : state) {
        shaping += seconds([&] {
            for (const auto& runs : texts) {
                const std::string& text = runs[0].text;
                hb_buffer_clear_contents(buffer);
                hb_buffer_add_utf8(buffer, text.data(), static_cast<int>(text.size()), 0, -1);
                hb_buffer_guess_segment_properties(buffer);
                hb_shape(font.face()->shaper(), buffer, nullptr, 0);
            }
        });
        layout += seconds([&] {
            // Calls the constructor, because `cached` would measure mere look-ups from the second
            // iteration on.
            for (const auto& runs : texts) benchmark::DoNotOptimize(TextLayout(runs).size);
        });
    }
    hb_buffer_destroy(buffer);
    // Per text and iteration: 0.5 s for one iteration over 10,000 texts are 50 µs.
    state.counters["µs/layout"] =
        layout * 1e6 / textCount / static_cast<double>(state.iterations());
    state.counters["times HarfBuzz"] = layout / shaping;
}
BENCHMARK(layoutAgainstHarfBuzz)->Unit(benchmark::kMillisecond);

void cachedLookUp(benchmark::State& state) {
    const auto texts = shortTexts();
    // Fills the cache before the clock runs. The loop then goes round these same 100 texts, far
    // fewer than the cache may hold.
    for (int i = 0; i < 100; ++i) TextLayout::cached(texts[i]);
    int i = 0;
    for (auto _ : state) benchmark::DoNotOptimize(TextLayout::cached(texts[i = (i + 1) % 100]));
}
BENCHMARK(cachedLookUp);

}  // namespace

}  // namespace zerafin

BENCHMARK_MAIN();
