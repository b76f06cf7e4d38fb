#pragma once

#include <optional>
#include <string_view>
#include <tuple>
#include <utility>

#include "platform/json/Coding.h"

namespace zerafin {

enum class TextKerning {
    auto_,
    metrics,  // the font's own pairs
    optical,  // from the shapes of the glyphs
};

constexpr std::pair<TextKerning, std::string_view> textKerningTexts[] = {
    {TextKerning::auto_, "Auto"},
    {TextKerning::metrics, "Metrics"},
    {TextKerning::optical, "Optical"},
};
constexpr const auto& enumTexts(TextKerning) {
    return textKerningTexts;
}

struct TextSpacing {
    double tracking = 0;  // thousandths of an em after each cluster
    std::optional<double>
        leading;  // points from baseline to baseline; absent leaves it to the fonts
    TextKerning kerning = TextKerning::auto_;
    std::optional<int> opticalPolicy;  // the version of the rule behind optical kerning

    static constexpr auto fields() {
        return std::tuple{json::field("tracking", &TextSpacing::tracking),
                          json::field("leading", &TextSpacing::leading),
                          json::field("kerning", &TextSpacing::kerning),
                          json::field("opticalPolicy", &TextSpacing::opticalPolicy)};
    }

    bool isValid() const;
    bool operator==(const TextSpacing&) const = default;
};

}  // namespace zerafin
