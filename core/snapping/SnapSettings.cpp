/*
 * Computes the sizes that resizing can snap to, and reads the snapping switches from JSON.
 * levels() builds the scale from base and ratio, and nearest() picks from it, fitting each level
 * to a parity first if one is given. The index operators reach a switch by its SnapKind through a
 * table of member pointers.
 */
#include "core/snapping/SnapSettings.h"

#include <algorithm>
#include <cmath>

namespace zerafin {

namespace {

constexpr double maximumSize = 1e12;
// Keeps a ratio barely above 1 from producing an endless list: at most 8193 exponents are tried.
constexpr double maximumExponent = 4096;
constexpr double sameDistance = 1e-7;

// Indexed by the value of SnapKind, so the order here has to follow its declaration.
constexpr bool SnapSettings::*switches[] = {
    // by kind
    &SnapSettings::point, &SnapSettings::edge, &SnapSettings::glyph,
    &SnapSettings::guide, &SnapSettings::grid, &SnapSettings::smart,
};

// The number of a parity next to a level, the lower one of equals.
double withParity(double level, double parity) {
    const double least = parity == 0 ? 2 : 1;
    // Level 52 with parity 1 lies between 51 and 53 and becomes 51, while with parity 0 it stays
    // 52. Level 1 with parity 0 would give 0 and is raised to 2.
    const double candidate = std::ceil((level - parity) * 0.5 - 0.5) * 2 + parity;
    return candidate >= least ? candidate : least;
}

}  // namespace

std::vector<double> ScaleSnapSettings::levels() const {
    // Values that are not numbers fail these comparisons as well and give no levels.
    if (!(base > 0 && base <= maximumSize && ratio > 1 && ratio <= maximumSize)) return {};
    const double logBase = std::log(base), logRatio = std::log(ratio);
    const double first =
        std::max(std::ceil((std::log(0.5) - logBase) / logRatio), -maximumExponent);
    const double last =
        std::min(std::floor((std::log(maximumSize) - logBase) / logRatio), maximumExponent);

    std::vector<double> levels;
    for (double exponent = first; exponent <= last; ++exponent) {
        const double level = std::round(std::exp(exponent * logRatio + logBase));
        // Small levels can round to the same number: 32 divided by phi seven and eight times gives
        // 1.10 and 0.68, both 1. As the levels ascend, a look at the last one is enough.
        if (level >= 1 && level <= maximumSize && (levels.empty() || level != levels.back()))
            levels.push_back(level);
    }
    return levels;
}

double ScaleSnapSettings::nearest(double size, std::optional<double> parity) const {
    const auto candidates = levels();
    if (candidates.empty()) return size;
    std::optional<double> best;
    for (const double level : candidates) {
        const double candidate = parity ? withParity(level, *parity) : level;
        if (!best) {
            best = candidate;
            continue;
        }
        const double distance = std::abs(candidate - size), bestDistance = std::abs(*best - size);
        // Size 68 is 16 away from both 52 and 84 and gets 52. The tolerance keeps rounding errors
        // from deciding such a tie.
        const bool isTie = std::abs(distance - bestDistance) < sameDistance;
        if (isTie ? candidate < *best : distance < bestDistance) best = candidate;
    }
    return *best;
}

// `pixel` is not named and so keeps its default of true.
const SnapSettings SnapSettings::unsnapped{.smart = false,
                                           .point = false,
                                           .edge = false,
                                           .glyph = false,
                                           .guide = false,
                                           .grid = false,
                                           .scale = {.enabled = false, .base = 1}};

bool& SnapSettings::operator[](SnapKind kind) {
    return this->*switches[static_cast<int>(kind)];
}

bool SnapSettings::operator[](SnapKind kind) const {
    return this->*switches[static_cast<int>(kind)];
}

void decode(const json::Value& in, SnapSettings& settings) {
    // Writes the given value when the key is absent, whatever `settings` held before.
    const auto flag = [&](std::string_view key, bool whenAbsent) {
        bool value = whenAbsent;
        if (in.find(key)) json::decodeMember(in, key, value);
        return value;
    };
    settings.pixel = flag("pixel", true);
    settings.smart = flag("smart", false);
    json::decodeMember(in, "point", settings.point);
    json::decodeMember(in, "edge", settings.edge);
    std::optional<bool> glyph;  // null is as good as absent here
    json::decodeMember(in, "glyph", glyph);
    settings.glyph = glyph.value_or(false);
    json::decodeMember(in, "guide", settings.guide);
    json::decodeMember(in, "grid", settings.grid);
    json::decodeMember(in, "scale", settings.scale);
}

}  // namespace zerafin
