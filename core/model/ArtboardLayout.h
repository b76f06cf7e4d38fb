/*
 * Data of an artboard's guides and grid: plain values that are compared member by member and
 * stored as JSON. Each struct names its members in a tuple that the JSON code reads, so a layout
 * is stored with its guides and its grid nested in it. Assigning a member checks nothing; isValid
 * does that when it is called.
 */
#pragma once

#include <string>
#include <string_view>
#include <tuple>
#include <utility>

#include "platform/base/EnumText.h"
#include "platform/base/Geometry.h"
#include "platform/base/SharedList.h"
#include "platform/base/UUID.h"
#include "platform/json/Coding.h"

namespace zerafin {

enum class GuideOrientation {
    horizontal,  // the line y = position
    vertical,
};

// The texts are part of the stored form, so changing one makes it differ from what was written
// before.
constexpr std::pair<GuideOrientation, std::string_view> guideOrientationTexts[] = {
    {GuideOrientation::horizontal, "Horizontal"},
    {GuideOrientation::vertical, "Vertical"},
};
// Only the type of the argument counts, which picks this table among the overloads.
constexpr const auto& enumTexts(GuideOrientation) {
    return guideOrientationTexts;
}

// The coordinate across guides of this kind.
inline double coordinate(GuideOrientation orientation, Point p) {
    // For the point (3, 7) this is 7 with a horizontal guide and 3 with a vertical one.
    return orientation == GuideOrientation::horizontal ? p.y : p.x;
}

struct LayoutGuide {
    static constexpr std::size_t maximumCount = 1024;  // on one artboard

    UUID id;
    GuideOrientation orientation = GuideOrientation::horizontal;
    double position = 0;  // from the artboard's left or top edge

    static constexpr auto fields() {
        return std::tuple{json::field("id", &LayoutGuide::id),
                          json::field("orientation", &LayoutGuide::orientation),
                          json::field("position", &LayoutGuide::position)};
    }
    bool isValid() const;
    std::string positionText() const;
    // The id counts too, so two guides at the same place are unequal when their ids differ.
    bool operator==(const LayoutGuide&) const = default;
};

// Whole points.
struct LayoutGrid {
    bool isVisible = false;
    // The defaults pass isValid, which wants whole spacings of at least 1.
    double spacingX = 10, spacingY = 10;
    double originX = 0, originY = 0;

    static constexpr auto fields() {
        return std::tuple{json::field("isVisible", &LayoutGrid::isVisible),
                          json::field("spacingX", &LayoutGrid::spacingX),
                          json::field("spacingY", &LayoutGrid::spacingY),
                          json::field("originX", &LayoutGrid::originX),
                          json::field("originY", &LayoutGrid::originY)};
    }
    bool isValid() const;
    bool operator==(const LayoutGrid&) const = default;
};

struct ArtboardLayout {
    SharedList<LayoutGuide> guides;
    bool guidesVisible = true;
    LayoutGrid grid;

    static constexpr auto fields() {
        return std::tuple{json::field("guides", &ArtboardLayout::guides),
                          json::field("guidesVisible", &ArtboardLayout::guidesVisible),
                          json::field("grid", &ArtboardLayout::grid)};
    }
    bool isValid() const;  // whatever the number of guides
    bool operator==(const ArtboardLayout&) const = default;
};

}  // namespace zerafin
