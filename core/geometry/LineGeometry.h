#pragma once

#include <array>
#include <string_view>
#include <tuple>
#include <utility>

#include "core/geometry/PathVertex.h"
#include "platform/json/Coding.h"
#include "platform/path/Path.h"

namespace zerafin {

// A straight segment with a body of its own width, painted with the stroke paint.
struct LineGeometry {
    PathVertex start, end;
    double thickness = 1;  // whole points

    static constexpr auto fields() {
        return std::tuple{json::field("start", &LineGeometry::start),
                          json::field("end", &LineGeometry::end),
                          json::field("thickness", &LineGeometry::thickness)};
    }

    std::array<PathVertex, 2> vertices() const { return {start, end}; }
    bool isValid() const;
    bool isAxisAligned() const;

    // Across the segment towards greater y, or greater x when it is vertical, whichever end comes
    // first. (0, 0) without a length.
    Point normal() const;

    // The area as wide as the line that reaches so far against the normal and the rest of the way
    // along it. Empty without a length.
    Path strip(double against) const;

    // The legacy strip: with an odd thickness it reaches one point further on the side of the
    // normal, so that the edges of an upright line lie on whole pixels. Empty for an invalid line.
    Path path() const;
    Rect bounds() const;  // of the strip, whole; zero for an invalid line

    bool operator==(const LineGeometry&) const = default;
};

// The numbers of a line that can be typed, with their labels.
enum class LineField { startX, startY, endX, endY, thickness };

constexpr std::pair<LineField, std::string_view> lineFieldTexts[] = {
    {LineField::startX, "AX"}, {LineField::startY, "AY"},           {LineField::endX, "BX"},
    {LineField::endY, "BY"},   {LineField::thickness, "Thickness"},
};
constexpr const auto& enumTexts(LineField) {
    return lineFieldTexts;
}

}  // namespace zerafin
