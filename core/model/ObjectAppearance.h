#pragma once

#include <optional>
#include <string_view>
#include <tuple>
#include <utility>
#include <vector>

#include "core/model/Paint.h"
#include "core/model/stroke/StrokeStyle.h"
#include "platform/base/EnumText.h"
#include "platform/json/Coding.h"

namespace zerafin {

enum class BlendMode;

enum class ArtworkBlendMode {
    normal,
    darken,
    multiply,
    colorBurn,
    lighten,
    screen,
    colorDodge,
    overlay,
    softLight,
    hardLight,
    difference,
    exclusion,
    hue,
    saturation,
    color,
    luminosity,
};

// As in CSS.
constexpr std::pair<ArtworkBlendMode, std::string_view> artworkBlendModeTexts[] = {
    {ArtworkBlendMode::normal, "normal"},
    {ArtworkBlendMode::darken, "darken"},
    {ArtworkBlendMode::multiply, "multiply"},
    {ArtworkBlendMode::colorBurn, "color-burn"},
    {ArtworkBlendMode::lighten, "lighten"},
    {ArtworkBlendMode::screen, "screen"},
    {ArtworkBlendMode::colorDodge, "color-dodge"},
    {ArtworkBlendMode::overlay, "overlay"},
    {ArtworkBlendMode::softLight, "soft-light"},
    {ArtworkBlendMode::hardLight, "hard-light"},
    {ArtworkBlendMode::difference, "difference"},
    {ArtworkBlendMode::exclusion, "exclusion"},
    {ArtworkBlendMode::hue, "hue"},
    {ArtworkBlendMode::saturation, "saturation"},
    {ArtworkBlendMode::color, "color"},
    {ArtworkBlendMode::luminosity, "luminosity"},
};
constexpr const auto& enumTexts(ArtworkBlendMode) {
    return artworkBlendModeTexts;
}

BlendMode platformBlendMode(ArtworkBlendMode);

struct StoredAppearance;

// How an object is painted: the fill, the stroke over it, and both together onto what lies below.
struct ObjectAppearance {
    Paint fill, stroke;
    double opacity = 1;
    StrokeStyle strokeStyle;
    std::optional<ArtworkBlendMode> storedBlendMode;  // absent for normal

    static const ObjectAppearance& initial();  // a filled shape
    static const ObjectAppearance& line();     // a stroke alone
    static ObjectAppearance from(const StoredAppearance&);

    ArtworkBlendMode blendMode() const {
        return storedBlendMode.value_or(ArtworkBlendMode::normal);
    }
    void setBlendMode(ArtworkBlendMode);
    std::vector<SourceColor> colors() const;  // of the fill, then of the stroke
    bool isValid() const;
    bool hasValidSwatchLinks(const DocumentPalette&) const;  // of both paints

    // Keeps the colours of gradients in place when the object's bounds change, or moves them with
    // `placement`. Nothing when one of them can't be kept.
    std::optional<ObjectAppearance> mappingGradients(const Rect& from, const Rect& to,
                                                     const AffineTransform& placement = {}) const;

    bool operator==(const ObjectAppearance&) const = default;
};

// The form in files, on the clipboard and in tool settings.
struct StoredAppearance {
    Paint fill, stroke;
    double opacity = 1;
    std::optional<StrokeStyle> strokeStyle;
    std::optional<ArtworkBlendMode> blendMode;
    bool hasLinePlacement = false;  // the stroke style says where a line's body lies

    static StoredAppearance from(const ObjectAppearance&);

    static constexpr auto fields() {
        return std::tuple{json::field("fill", &StoredAppearance::fill),
                          json::field("stroke", &StoredAppearance::stroke),
                          json::field("opacity", &StoredAppearance::opacity),
                          json::field("strokeStyle", &StoredAppearance::strokeStyle),
                          json::field("blendMode", &StoredAppearance::blendMode)};
    }
    bool operator==(const StoredAppearance&) const = default;
};

void encode(json::Writer&, const ObjectAppearance&);
void decode(const json::Value&, ObjectAppearance&);
void decode(const json::Value&, StoredAppearance&);

}  // namespace zerafin
