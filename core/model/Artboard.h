#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <tuple>
#include <utility>

#include "core/color/SourceColor.h"
#include "core/model/ArtboardLayout.h"
#include "platform/base/Data.h"
#include "platform/base/EnumText.h"
#include "platform/base/Geometry.h"
#include "platform/base/SharedList.h"
#include "platform/base/UUID.h"
#include "platform/json/Coding.h"

namespace zerafin {

struct ArtboardSize {
    double width = 1000, height = 1000;

    static constexpr auto fields() {
        return std::tuple{json::field("width", &ArtboardSize::width),
                          json::field("height", &ArtboardSize::height)};
    }
    bool operator==(const ArtboardSize&) const = default;
};

// What the canvas paints behind an artboard: its own preview colour, or one of the host's.
enum class ArtboardPreview { custom, dark, light };

constexpr std::pair<ArtboardPreview, std::string_view> artboardPreviewTexts[] = {
    {ArtboardPreview::custom, "Custom"},
    {ArtboardPreview::dark, "Dark"},
    {ArtboardPreview::light, "Light"},
};
constexpr const auto& enumTexts(ArtboardPreview) {
    return artboardPreviewTexts;
}

struct PreviewColor {
    SourceColor source = SourceColor::rgb(1, 1, 1);

    static PreviewColor white() { return {}; }
    static constexpr auto fields() {
        return std::tuple{json::field("source", &PreviewColor::source)};
    }
    bool operator==(const PreviewColor&) const = default;
};

struct DrawingLayer {
    static constexpr std::size_t maximumCount = 256;  // on one artboard

    UUID id;
    std::string name;
    bool isVisible = true;
    bool isLocked = false;

    bool isValid() const;
    bool operator==(const DrawingLayer&) const = default;
};

// The rule for the names of artboards and layers: not blank, at most 4,096 bytes.
bool isValidName(std::string_view);

struct Artboard {
    static constexpr double minimumExtent = 8;  // for editing; files may hold smaller ones

    UUID id;
    std::string name;
    Rect bounds;                              // the origin is always (0, 0)
    std::optional<Data> cmykBlendingProfile;  // without one it blends in RGB
    Point position;                           // among the others
    PreviewColor previewColor;
    bool isVisible = true;
    bool isLocked = false;
    bool paletteOnly = false;  // accepts colours of the palette alone
    SharedList<DrawingLayer> layers = {{.id = UUID::random(), .name = "Layer 1"}};  // bottom first
    ArtboardLayout layout;

    Rect frame() const { return bounds.translated(position.x, position.y); }

    bool isValid() const;  // the layers aside
    // It stands on a whole point. Its size may be fractional, as that of an imported page.
    bool hasIntegralPlacement() const;

    bool operator==(const Artboard&) const = default;
};

}  // namespace zerafin
