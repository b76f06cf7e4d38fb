/*
 * Makes a palette by turning the hue of one base colour in equal steps. preview() checks the count
 * and interval, converts the base to OKLCH and changes only the hue in each copy; it throws rather
 * than return a shorter palette. The counts on the result are worked out from its colours at each
 * call.
 */
#include "core/color/PaletteGenerator.h"

#include <algorithm>
#include <cmath>

#include "core/color/OKLabColor.h"

namespace zerafin {

namespace {

constexpr double maximumInterval = 1e12;
constexpr double sameHue = 1e-9;

const char* sentence(PaletteGenerationError::Reason reason) {
    switch (reason) {
        case PaletteGenerationError::invalidCount:
            return "Use a whole count from 1 to 64, including the base hue.";
        case PaletteGenerationError::invalidInterval:
            return "Use a finite hue interval within ±1e12 degrees.";
        case PaletteGenerationError::unsupportedBase:
            break;
    }
    return "This base color cannot be converted to supported OKLCH source values. Choose another "
           "base; "
           "the palette is unchanged.";
}

// Into 0 up to 360, without a negative zero.
double normalizedDegrees(double angle) {
    // fmod() keeps the sign, so -30 stays -30 and becomes 330, while -360 gives a negative zero,
    // which equals 0 and is replaced by it.
    const double rest = std::fmod(angle, 360);
    return rest == 0 ? 0 : rest < 0 ? rest + 360 : rest;
}

int outsideCount(const std::vector<SourceColor>& colors, SourceColor::Space target) {
    return static_cast<int>(std::ranges::count_if(colors, [&](const SourceColor& color) {
        // A colour that can't be mapped at all isn't counted.
        const auto mapped = color.gamutMapped(target);
        return mapped && mapped->reducedChroma;
    }));
}

}  // namespace

int PaletteGeneration::outsideSRGBCount() const {
    return outsideCount(colors, SourceColor::Space::sRGB);
}

int PaletteGeneration::outsideP3Count() const {
    return outsideCount(colors, SourceColor::Space::displayP3);
}

// Each hue is compared with the different ones so far. Hues 0, 120, 240 and 0 leave three known,
// so one is repeated.
int PaletteGeneration::repeatedHueCount() const {
    std::vector<double> hues;
    for (const auto& color : colors) {
        const double hue = color.components[2];
        if (std::ranges::none_of(hues,
                                 [&](double known) { return std::abs(hue - known) < sameHue; }))
            hues.push_back(hue);
    }
    return static_cast<int>(colors.size() - hues.size());
}

PaletteGenerationError::PaletteGenerationError(Reason reason)
    : runtime_error(sentence(reason)), cause(reason) {}

PaletteGeneration PaletteGenerator::preview(const SourceColor& base, double interval, int count) {
    if (count < 1 || count > maximumCount)
        throw PaletteGenerationError(PaletteGenerationError::invalidCount);
    // NaN fails this comparison and is refused as well.
    if (!(std::abs(interval) <= maximumInterval))
        throw PaletteGenerationError(PaletteGenerationError::invalidInterval);
    const auto start = base.converted(SourceColor::Space::oklch);
    if (!start) throw PaletteGenerationError(PaletteGenerationError::unsupportedBase);

    const double baseHue = normalizedDegrees(start->components[2]);
    // Whole turns are dropped before the multiplication, which keeps the products small and
    // precise; 730 becomes 10.
    const double step = std::fmod(interval, 360);
    PaletteGeneration generation;
    for (int i = 0; i < count; ++i) {
        auto color = *start;
        // Worked out from the index, not from the previous hue, so rounding errors don't add up.
        color.components[2] = normalizedDegrees(i * step + baseHue);
        if (!color.isValid()) throw PaletteGenerationError(PaletteGenerationError::unsupportedBase);
        generation.colors.push_back(color);
    }
    return generation;
}

}  // namespace zerafin
