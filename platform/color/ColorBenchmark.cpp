/*
 * Measures conversion between the generic CMYK profile and sRGB in both directions, for double,
 * float and 8-bit numbers. Every case gives the same random input to both converters within each
 * iteration and adds up their times separately. Profiles, transform and conversion are set up
 * beforehand and stay out of the measured times.
 */
#include <benchmark/benchmark.h>
#include <lcms2.h>

#include <chrono>
#include <random>
#include <vector>

#include "platform/color/Color.h"

// Converts one million random colours, once by the ICC engine alone and once by a ColorConversion.
// "ratio" is our time against the engine's.
namespace {

using namespace zerafin;

constexpr std::size_t count = 1'000'000;

template <class T>
std::vector<T> randomNumbers() {
    // The fixed seed gives the same colours in every run, so results can be compared.
    std::mt19937 random(1);
    // Enough for four inks per colour. With three screen components, the last quarter is left
    // unused.
    std::vector<T> numbers(4 * count);
    for (auto& number : numbers) {
        if constexpr (std::is_integral_v<T>)
            number = static_cast<T>(random());
        else
            number = static_cast<T>(random() / 4294967295.0);
    }
    return numbers;
}

template <class Work>
double seconds(Work work) {
    // A steady clock, since adjusting the system time must not change a measurement.
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

enum Way { inksToScreen, screenToInks };

template <class T, Way way>
void convert(benchmark::State& state) {
    constexpr bool isFloat = std::is_floating_point_v<T>;  // inks would be in percent then
    // Little CMS writes the size of a double as 0, because its field has only three bits: 8 & 7 is
    // 0, while 4 and 1 stay as they are.
    constexpr cmsUInt32Number number = FLOAT_SH(isFloat) | BYTES_SH(sizeof(T) & 7);
    constexpr auto inkFormat = number | COLORSPACE_SH(isFloat ? PT_ANY : PT_CMYK) | CHANNELS_SH(4);
    constexpr auto screenFormat = number | COLORSPACE_SH(PT_RGB) | CHANNELS_SH(3);
    const ColorSpace &inks = ColorSpace::genericCMYK(), &screen = ColorSpace::sRGB();
    const auto open = [](const ColorSpace& space) {
        const auto bytes = space.iccProfile().span();
        return cmsOpenProfileFromMem(bytes.data(), static_cast<cmsUInt32Number>(bytes.size()));
    };
    const auto inkProfile = open(inks), screenProfile = open(screen);
    constexpr auto intent = INTENT_RELATIVE_COLORIMETRIC;
    // The direction is a template argument, so each benchmark below has it fixed. Formats must
    // change places together with their profiles.
    const auto engine =
        way == inksToScreen
            ? cmsCreateTransform(inkProfile, inkFormat, screenProfile, screenFormat, intent, 0)
            : cmsCreateTransform(screenProfile, screenFormat, inkProfile, inkFormat, intent, 0);
    const ColorConversion conversion =
        way == inksToScreen ? ColorConversion(inks, screen) : ColorConversion(screen, inks);

    const auto from = randomNumbers<T>();
    std::vector<T> to(from.size());
    double engineTime = 0, ownTime = 0;
    for (auto _ : state) {
        // Both read the same input and write over the same output, which was allocated before the
        // loop.
        engineTime += seconds([&] { cmsDoTransform(engine, from.data(), to.data(), count); });
        ownTime += seconds([&] { conversion.convert(from, to, count); });
    }
    // Formed from the sums over all iterations: 30 ms against 60 ms gives 0.5, and less than 1
    // means that ColorConversion was faster.
    state.counters["ratio"] = ownTime / engineTime;

    cmsDeleteTransform(engine);
    cmsCloseProfile(inkProfile);
    cmsCloseProfile(screenProfile);
}

BENCHMARK_TEMPLATE(convert, double, inksToScreen)->Unit(benchmark::kMillisecond);
BENCHMARK_TEMPLATE(convert, double, screenToInks)->Unit(benchmark::kMillisecond);
BENCHMARK_TEMPLATE(convert, float, inksToScreen)->Unit(benchmark::kMillisecond);
BENCHMARK_TEMPLATE(convert, float, screenToInks)->Unit(benchmark::kMillisecond);
BENCHMARK_TEMPLATE(convert, std::uint8_t, inksToScreen)->Unit(benchmark::kMillisecond);
BENCHMARK_TEMPLATE(convert, std::uint8_t, screenToInks)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
