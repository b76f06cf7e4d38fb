/*
 * Holds the validity rules for artboards, their layers and the names of both. An artboard's check
 * covers its size, placement, blending profile, name, preview colour and layout, but leaves its
 * layers to be checked on their own.
 */
#include "core/model/Artboard.h"

#include "core/geometry/Coordinates.h"
#include "platform/base/Text.h"

namespace zerafin {

bool isValidName(std::string_view name) {
    constexpr std::size_t maximumBytes = 4096;
    // The limit counts bytes, not characters, so names with accented letters reach it earlier.
    return !trimmed(name).empty() && name.size() <= maximumBytes && isUTF8(name);
}

bool DrawingLayer::isValid() const {
    return isValidName(name);
}

bool Artboard::isValid() const {
    const auto isExtent = [](double side) { return side > 0 && isWithinLimit(side); };
    if (!isExtent(bounds.width) || !isExtent(bounds.height) || bounds.x != 0 || bounds.y != 0)
        return false;
    if (!hasIntegralPlacement()) return false;
    if (cmykBlendingProfile) {
        // The profile is tested by way of a sample colour that uses it, so the rules of
        // SourceColor decide which profiles are accepted.
        const SourceColor ink{.space = SourceColor::Space::iccCMYK,
                              .components = {0, 0, 0, 0},
                              .iccProfile = cmykBlendingProfile};
        if (!ink.isValid()) return false;
    }
    return isValidName(name) && previewColor.source.isValid() && previewColor.source.alpha == 1 &&
           layout.isValid();
}

bool Artboard::hasIntegralPlacement() const {
    const Rect place = frame();
    // The far corner is checked as well, since a valid position and a valid size can together
    // reach beyond the limit.
    return isWhole(position) && isWithinLimit(position) &&
           isWithinLimit({place.maxX(), place.maxY()});
}

}  // namespace zerafin
