#pragma once

#include <array>
#include <optional>
#include <string_view>
#include <tuple>
#include <utility>

#include "core/model/ObjectTransform.h"
#include "platform/base/EnumText.h"
#include "platform/base/Geometry.h"
#include "platform/json/Coding.h"
#include "platform/path/Path.h"

namespace zerafin {

// The insets that a number field shows and sets.
enum class PaddingField { all, horizontal, vertical, top, right, bottom, left };

constexpr std::pair<PaddingField, std::string_view> paddingFieldTexts[] = {
    {PaddingField::all, "All"},           {PaddingField::horizontal, "Horizontal"},
    {PaddingField::vertical, "Vertical"}, {PaddingField::top, "Top"},
    {PaddingField::right, "Right"},       {PaddingField::bottom, "Bottom"},
    {PaddingField::left, "Left"},
};
constexpr const auto& enumTexts(PaddingField) {
    return paddingFieldTexts;
}

// The room between a rectangle and its content, in whole points.
struct ObjectPadding {
    double top = 0, right = 0, bottom = 0, left = 0;

    static constexpr auto fields() {
        return std::tuple{json::field("top", &ObjectPadding::top),
                          json::field("right", &ObjectPadding::right),
                          json::field("bottom", &ObjectPadding::bottom),
                          json::field("left", &ObjectPadding::left)};
    }
    static ObjectPadding uniform(double inset) { return {inset, inset, inset, inset}; }

    ObjectPadding setting(PaddingField, double) const;
    std::optional<double> value(PaddingField) const;  // nothing when the insets differ

    bool isValid() const;
    bool isValid(const Rect& box) const;  // and not larger than the box; it may fill it
    Rect contentBounds(const Rect& box) const;

    bool operator==(const ObjectPadding&) const = default;
};

// The content area of a padded rectangle. Its corners have the same centres as the rectangle's.
struct ResolvedPaddingBox {
    Rect outerBounds, contentBounds;  // in local coordinates
    ObjectPadding insets;
    ObjectTransform transform;
    double cornerRadius = 0;  // of the outer box

    // On the artboard, clockwise from the top left.
    std::array<Point, 4> contentCorners() const;
    Path contentPath() const;

    bool operator==(const ResolvedPaddingBox&) const = default;
};

}  // namespace zerafin
