#pragma once

#include <optional>
#include <span>
#include <string_view>
#include <tuple>
#include <utility>
#include <variant>
#include <vector>

#include "core/color/DocumentPalette.h"
#include "core/color/GradientPaint.h"
#include "core/color/SourceColor.h"
#include "platform/base/EnumText.h"
#include "platform/base/UUID.h"
#include "platform/json/Coding.h"

namespace zerafin {

enum class PaintChannel { fill, stroke };

constexpr std::pair<PaintChannel, std::string_view> paintChannelTexts[] = {
    {PaintChannel::fill, "Fill"},
    {PaintChannel::stroke, "Stroke"},
};
constexpr const auto& enumTexts(PaintChannel) {
    return paintChannelTexts;
}

struct NoPaint {
    bool operator==(const NoPaint&) const = default;
};

struct SolidPaint {
    SourceColor color;
    std::optional<UUID> swatchID;  // the palette's swatch that it follows

    static constexpr auto fields() {
        return std::tuple{json::field("_0", &SolidPaint::color),
                          json::field("_1", &SolidPaint::swatchID)};
    }
    bool operator==(const SolidPaint&) const = default;
};

// What an area is filled with: nothing, a colour or a gradient.
struct Paint : std::variant<NoPaint, SolidPaint, GradientPaint> {
    using variant::variant;
    Paint(SourceColor color) : variant(SolidPaint{std::move(color), {}}) {}

    bool isNone() const { return std::holds_alternative<NoPaint>(*this); }
    const SolidPaint* solid() const { return std::get_if<SolidPaint>(this); }
    const GradientPaint* gradient() const { return std::get_if<GradientPaint>(this); }

    bool isUsable() const;
    std::vector<SourceColor> colors() const;  // of the gradient's stops in their order
    double maximumAlpha() const;              // 0 without a colour

    // A linked paint has exactly the colour of its swatch.
    bool hasValidSwatchLink(std::span<const PaletteSwatch>) const;
    // Takes the swatch's present colour; without the swatch the colour stays and the link goes.
    Paint resolvingSwatch(const DocumentPalette&) const;

    bool operator==(const Paint&) const = default;
};

void encode(json::Writer&, const Paint&);
void decode(const json::Value&, Paint&);

// The gradient for a box that takes the place of another one, with the same colours at the same
// points, or at those where `placement` puts them. Nothing when a box has no area, the gradient
// leaves its limits, or its ellipses would lie aslant.
std::optional<GradientPaint> remappedPaint(const GradientPaint&, const Rect& from, const Rect& to,
                                           const AffineTransform& placement = {});

}  // namespace zerafin
