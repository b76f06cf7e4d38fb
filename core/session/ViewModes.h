#pragma once

#include <string_view>
#include <utility>

#include "platform/base/EnumText.h"

namespace zerafin {

enum class ArtworkView { preview, outline };

constexpr std::pair<ArtworkView, std::string_view> artworkViewTexts[] = {
    {ArtworkView::preview, "Preview"},
    {ArtworkView::outline, "Outline"},
};
constexpr const auto& enumTexts(ArtworkView) {
    return artworkViewTexts;
}

// What 100 % means: a view point for each point of the document, or a pixel of the screen.
enum class PixelPreview { pointSize, actualPixels };

constexpr std::pair<PixelPreview, std::string_view> pixelPreviewTexts[] = {
    {PixelPreview::pointSize, "Point Size"},
    {PixelPreview::actualPixels, "Actual Pixels"},
};
constexpr const auto& enumTexts(PixelPreview) {
    return pixelPreviewTexts;
}

}  // namespace zerafin
