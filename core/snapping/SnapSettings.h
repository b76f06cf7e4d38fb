#pragma once

#include <optional>
#include <string_view>
#include <tuple>
#include <utility>
#include <vector>

#include "platform/json/Coding.h"

namespace zerafin {

// What things snap to. Of equally good matches, the kind declared first wins.
enum class SnapKind { point, edge, glyph, guide, grid, smart };

inline constexpr std::pair<SnapKind, std::string_view> snapKindTexts[] = {
    {SnapKind::point, "Point"}, {SnapKind::edge, "Edge"}, {SnapKind::glyph, "Glyph"},
    {SnapKind::guide, "Guide"}, {SnapKind::grid, "Grid"}, {SnapKind::smart, "Smart"},
};
constexpr const auto& enumTexts(SnapKind) {
    return snapKindTexts;
}

// What is resized by its handles takes a size from a scale of levels, the whole numbers next to
// base × ratio^k: a circle dragged to a width of 151 gets 136. On in new documents.
struct ScaleSnapSettings {
    static constexpr double phi = 1.618033988749895;  // the golden ratio

    bool enabled = true;
    double base = 32;
    double ratio = phi;

    bool isValid() const { return !levels().empty(); }
    std::vector<double> levels() const;  // ascending, none for invalid settings
    // The level next to a size, the smaller of equals. With a parity of 0 or 1, the even or odd
    // number next to a level: a box that grows about its centre keeps whole edges that way.
    double nearest(double size, std::optional<double> parity = std::nullopt) const;

    static constexpr auto fields() {
        return std::tuple{json::field("enabled", &ScaleSnapSettings::enabled),
                          json::field("base", &ScaleSnapSettings::base),
                          json::field("ratio", &ScaleSnapSettings::ratio)};
    }
    bool operator==(const ScaleSnapSettings&) const = default;
};

// The snapping switches of a document.
struct SnapSettings {
    bool pixel = true;  // round to whole pixels
    bool smart = true;
    bool point = true;
    bool edge = true;
    bool glyph = true;
    bool guide = true;
    bool grid = true;
    ScaleSnapSettings scale;

    // For documents that store none.
    static const SnapSettings unsnapped;

    bool& operator[](SnapKind);
    bool operator[](SnapKind) const;

    bool isValid() const { return scale.isValid(); }
    bool hasAttraction() const { return smart || point || edge || glyph || guide || grid; }

    static constexpr auto fields() {
        return std::tuple{
            json::field("pixel", &SnapSettings::pixel), json::field("smart", &SnapSettings::smart),
            json::field("point", &SnapSettings::point), json::field("edge", &SnapSettings::edge),
            json::field("glyph", &SnapSettings::glyph), json::field("guide", &SnapSettings::guide),
            json::field("grid", &SnapSettings::grid),   json::field("scale", &SnapSettings::scale)};
    }
    bool operator==(const SnapSettings&) const = default;
};

// Older documents lack some of the switches.
void decode(const json::Value&, SnapSettings&);

}  // namespace zerafin
