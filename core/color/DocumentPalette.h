#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <tuple>
#include <utility>

#include "core/color/GradientPaint.h"
#include "core/color/SourceColor.h"
#include "platform/base/SharedList.h"
#include "platform/base/UUID.h"
#include "platform/json/Coding.h"

namespace zerafin {

struct PaletteSwatch {
    UUID id;  // paints link to it
    std::string name;
    SourceColor color;

    static constexpr auto fields() {
        return std::tuple{json::field("id", &PaletteSwatch::id),
                          json::field("name", &PaletteSwatch::name),
                          json::field("color", &PaletteSwatch::color)};
    }
    bool operator==(const PaletteSwatch&) const = default;
};

struct GradientSwatch {
    UUID id;
    std::string name;
    GradientPaint gradient;

    static constexpr auto fields() {
        return std::tuple{json::field("id", &GradientSwatch::id),
                          json::field("name", &GradientSwatch::name),
                          json::field("gradient", &GradientSwatch::gradient)};
    }
    bool operator==(const GradientSwatch&) const = default;
};

// The swatches of a document. Those of the built-in palette can't be changed; an editable copy can.
struct DocumentPalette {
    enum class BundledID { essentials };

    static constexpr int maximumSwatches = 256;  // of each kind

    std::optional<BundledID> bundledID;  // on the built-in palette only
    std::string name;
    SharedList<PaletteSwatch> swatches;
    SharedList<GradientSwatch> gradientSwatches;

    bool isReadOnly() const { return bundledID.has_value(); }
    bool canAddColors(int count) const;
    bool canAddGradient() const;

    // The rule for the names of palettes and swatches alike.
    static bool validName(std::string_view);
    bool isValid() const;

    // With the same swatch ids. Without a name, the copy is called after this palette.
    DocumentPalette editableCopy(std::optional<std::string> name = std::nullopt) const;
    // Marked as the built-in palette if it has its content, and unchanged otherwise.
    DocumentPalette restoringBundledID() const;

    static constexpr auto fields() {
        return std::tuple{json::field("name", &DocumentPalette::name),
                          json::field("swatches", &DocumentPalette::swatches),
                          json::newerField("gradientSwatches", &DocumentPalette::gradientSwatches),
                          json::fieldWithDefault("bundledID", &DocumentPalette::bundledID)};
    }
    bool operator==(const DocumentPalette&) const = default;
};

inline constexpr std::pair<DocumentPalette::BundledID, std::string_view> bundledIDTexts[] = {
    {DocumentPalette::BundledID::essentials, "essentials"},
};
constexpr const auto& enumTexts(DocumentPalette::BundledID) {
    return bundledIDTexts;
}

}  // namespace zerafin
