#pragma once

#include <optional>
#include <string_view>
#include <utility>
#include <variant>

#include "core/color/SourceColor.h"
#include "platform/base/EnumText.h"
#include "platform/base/Geometry.h"
#include "platform/color/Color.h"

namespace zerafin {

struct PixelSize {
    int width = 0, height = 0;

    bool operator==(const PixelSize&) const = default;
};

struct PNGExportOptions {
    struct Scale {
        double pixelsPerPoint;
        bool operator==(const Scale&) const = default;
    };
    // A scale keeps the artboard's proportions, an exact size may stretch it.
    using Size = std::variant<Scale, PixelSize>;
    enum class Profile { sRGB, displayP3 };

    static constexpr int maximumDimension = 16'384;
    static constexpr int maximumPixels = 16'777'216;

    Size size = Scale{1};
    std::optional<SourceColor> background;  // transparent when absent, else opaque
    Profile profile = Profile::sRGB;

    // Of the picture of an artboard. Throws PNGExportError for an artboard or options that can't be
    // used.
    PixelSize dimensions(zerafin::Size artboard) const;

    bool operator==(const PNGExportOptions&) const = default;
};

inline constexpr std::pair<PNGExportOptions::Profile, std::string_view> pngExportProfileTexts[] = {
    {PNGExportOptions::Profile::sRGB, "sRGB"},
    {PNGExportOptions::Profile::displayP3, "Display P3"},
};
constexpr const auto& enumTexts(PNGExportOptions::Profile) {
    return pngExportProfileTexts;
}
SourceColor::Space sourceSpace(PNGExportOptions::Profile);
const ColorSpace& colorSpace(PNGExportOptions::Profile);

}  // namespace zerafin
