#pragma once

#include <string_view>
#include <tuple>
#include <utility>

#include "platform/base/EnumText.h"
#include "platform/json/Coding.h"

namespace zerafin {

// The side of the outline on which a stroke lies. Inside a line is the side of its normal.
enum class StrokeAlignment { inside, center, outside };

constexpr std::pair<StrokeAlignment, std::string_view> strokeAlignmentTexts[] = {
    {StrokeAlignment::inside, "Inside"},
    {StrokeAlignment::center, "Center"},
    {StrokeAlignment::outside, "Outside"},
};
constexpr const auto& enumTexts(StrokeAlignment) {
    return strokeAlignmentTexts;
}

enum class StrokeField { weight, dash, gap };

constexpr std::pair<StrokeField, std::string_view> strokeFieldTexts[] = {
    {StrokeField::weight, "Weight"},
    {StrokeField::dash, "Dash"},
    {StrokeField::gap, "Gap"},
};
constexpr const auto& enumTexts(StrokeField) {
    return strokeFieldTexts;
}

// Widths and lengths are whole points.
struct StrokeStyle {
    double weight = 1;  // lines have a thickness of their own
    StrokeAlignment alignment = StrokeAlignment::inside;
    bool usesLegacyLinePlacement = false;  // lines only; overrides the alignment
    bool isDashed = false;
    double dash = 8;
    double gap = 4;

    // Styles stored before there was a choice have the legacy placement.
    static constexpr auto fields() {
        return std::tuple{
            json::field("weight", &StrokeStyle::weight),
            json::field("alignment", &StrokeStyle::alignment),
            json::field("isDashed", &StrokeStyle::isDashed),
            json::field("dash", &StrokeStyle::dash),
            json::field("gap", &StrokeStyle::gap),
            json::fieldOr("usesLegacyLinePlacement", &StrokeStyle::usesLegacyLinePlacement, true)};
    }

    // Dash and gap count even while unused: they come back when dashing is turned on.
    bool isValid() const;
    bool operator==(const StrokeStyle&) const = default;
};

}  // namespace zerafin
