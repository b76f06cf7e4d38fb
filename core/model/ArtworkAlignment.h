#pragma once

#include <optional>
#include <string_view>
#include <utility>
#include <vector>

#include "core/model/DrawingObject.h"
#include "platform/base/EnumText.h"

namespace zerafin {

enum class ArtworkAlignment { left, center, right, top, middle, bottom };

constexpr std::pair<ArtworkAlignment, std::string_view> artworkAlignmentTexts[] = {
    {ArtworkAlignment::left, "Left"},
    {ArtworkAlignment::center, "Horizontal Center"},
    {ArtworkAlignment::right, "Right"},
    {ArtworkAlignment::top, "Top"},
    {ArtworkAlignment::middle, "Vertical Center"},
    {ArtworkAlignment::bottom, "Bottom"},
};
constexpr const auto& enumTexts(ArtworkAlignment) {
    return artworkAlignmentTexts;
}

// What artwork is aligned to. The id belongs to an object, or to an artboard other than the active
// one.
struct AlignmentTarget {
    enum Kind { object, artboardReference, selection, artboard };

    Kind kind = artboard;
    UUID id{};

    bool operator==(const AlignmentTarget&) const = default;
};

struct AlignmentReport {
    ArtworkAlignment direction = ArtworkAlignment::left;
    AlignmentTarget target;
    int movedObjectCount = 0;
    double maximumVisualOffset = 0;  // points

    bool operator==(const AlignmentReport&) const = default;
};

struct AlignmentOffsets {
    std::vector<Point> offsets;      // whole points, one for each object
    double maximumVisualOffset = 0;  // that remains because of that
};

// `reference` is the box of a fixed target. Nothing when a box is empty or not finite.
std::optional<AlignmentOffsets> alignedObjects(const DrawingObjects&, ArtworkAlignment,
                                               const AlignmentTarget&,
                                               const std::optional<Rect>& reference,
                                               const Rect& artboardBounds);

}  // namespace zerafin
