/*
 * Builds a fixed palette from two tables, one of colours and one of gradients that refer to the
 * colours by name. The ids are derived from positions in the tables, which makes them the same in
 * every run. The palette is built at the first request and shared from then on.
 */
#include "core/color/BundledPalettes.h"

#include <algorithm>
#include <cstdio>

namespace zerafin::BundledPalettes {

namespace {

struct ColorRow {
    const char* name;
    std::uint32_t rgb;
};

// The position decides the id: Black is 1, Ink 2. A row inserted or moved changes the ids of those
// after it, so new colours belong at the end.
constexpr ColorRow colors[] = {
    {"Black", 0x000000},       {"Ink", 0},  // SourceColor::legacyInk, no whole 8-bit values
    {"Charcoal", 0x374151},    {"Slate", 0x6b7280},
    {"Gray", 0x9ca3af},        {"Silver", 0xd1d5db},
    {"Mist", 0xf3f4f6},        {"White", 0xffffff},
    {"Red", 0xef4444},         {"Orange", 0xf97316},
    {"Yellow", 0xfacc15},      {"Green", 0x22c55e},
    {"Cyan", 0x06b6d4},        {"Blue", 0x3b82f6},
    {"Violet", 0x8b5cf6},      {"Magenta", 0xec4899},
    {"Deep Red", 0x991b1b},    {"Rust", 0x9a3412},
    {"Ochre", 0xa16207},       {"Forest", 0x166534},
    {"Deep Teal", 0x155e75},   {"Navy", 0x1e3a8a},
    {"Deep Violet", 0x5b21b6}, {"Berry", 0x9d174d},
};

// Both names must be spelled as in the colour table. A fade to transparency ends in its own
// starting colour, so that only alpha changes.
struct GradientRow {
    const char* name;
    std::string_view start, end;  // names of colours
    double endAlpha = 1;
};

constexpr GradientRow gradients[] = {
    {"Black To White", "Black", "White"},
    {"Black To Transparent Black", "Black", "Black", 0},
    {"White To Transparent White", "White", "White", 0},
    {"Red To Orange", "Red", "Orange"},
    {"Orange To Yellow", "Orange", "Yellow"},
    {"Green To Cyan", "Green", "Cyan"},
    {"Cyan To Blue", "Cyan", "Blue"},
    {"Blue To Violet", "Blue", "Violet"},
    {"Violet To Magenta", "Violet", "Magenta"},
};

// The values go into the first group of the ids and keep equal numbers apart, so their order must
// stay.
enum class IDGroup { colors, gradients, stops };

// The number's decimal digits stand in the last group, so 10 ends in "10", not "0A".
UUID makeID(IDGroup group, int number) {
    // 36 characters and the closing zero. Gradient 3 becomes E55E0001-0000-4000-8000-000000000003.
    char text[37];
    std::snprintf(text, sizeof text, "E55E%04d-0000-4000-8000-%012d", static_cast<int>(group),
                  number);
    return UUID::parse(text).value();
}

SourceColor stored(const ColorRow& row) {
    // For 0xef4444 a shift of 16 leaves 0xef, which is 239 / 255, about 0.937.
    const auto component = [&](int shift) { return (row.rgb >> shift & 0xFF) / 255.0; };
    const auto source = row.name == std::string_view("Ink")
                            ? SourceColor::legacyInk
                            : SourceColor::rgb(component(16), component(8), component(0));
    return source.converted(SourceColor::Space::oklch).value();
}

DocumentPalette makeEssentials() {
    std::vector<PaletteSwatch> swatches;
    // The size before the insertion is the index, so numbering starts at 1.
    for (const auto& row : colors)
        swatches.push_back({makeID(IDGroup::colors, static_cast<int>(swatches.size()) + 1),
                            row.name, stored(row)});

    // Returns a copy, so the alpha of a stop leaves the swatch alone.
    const auto color = [&](std::string_view name, double alpha) {
        auto found = std::ranges::find(swatches, name, &PaletteSwatch::name)->color;
        found.alpha = alpha;
        return found;
    };
    std::vector<GradientSwatch> gradientSwatches;
    for (const auto& row : gradients) {
        const int number = static_cast<int>(gradientSwatches.size()) + 1;
        std::vector<GradientStop> stops;
        // Each gradient takes two stop numbers: 1 and 2 for the first, 5 and 6 for the third.
        stops.push_back({makeID(IDGroup::stops, 2 * number - 1), 0, color(row.start, 1)});
        stops.push_back({makeID(IDGroup::stops, 2 * number), 1, color(row.end, row.endAlpha)});
        gradientSwatches.push_back({makeID(IDGroup::gradients, number), row.name,
                                    GradientPaint::linear({1, 0.5}, std::move(stops))});
    }
    // The colours are moved only now because the gradients were looked up in them.
    return {DocumentPalette::BundledID::essentials, "Zerafin Essentials", std::move(swatches),
            std::move(gradientSwatches)};
}

}  // namespace

const DocumentPalette& essentials() {
    // Initialised once, even if several threads ask first at the same time.
    static const DocumentPalette palette = makeEssentials();
    return palette;
}

}  // namespace zerafin::BundledPalettes
