#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/base/EnumText.h"
#include "platform/base/Geometry.h"

namespace zerafin {

enum class GlyphFeature { baseline, capHeight, xHeight, contour };

constexpr std::pair<GlyphFeature, std::string_view> glyphFeatureTexts[] = {
    {GlyphFeature::baseline, "Baseline"},
    {GlyphFeature::capHeight, "Cap height"},
    {GlyphFeature::xHeight, "X-height"},
    {GlyphFeature::contour, "Contour"},
};
constexpr const auto& enumTexts(GlyphFeature) {
    return glyphFeatureTexts;
}

// A straight piece to snap to, in document coordinates.
struct SnapSegment {
    Point a, b;
    std::string key;                      // identifies the piece within its source
    std::optional<GlyphFeature> feature;  // none for the edges of an outline

    Point closestPoint(Point) const;
    // The foot of the perpendicular on the endless line. Nothing without a length.
    std::optional<Point> lineProjection(Point) const;
    // Where the endless line through another segment crosses this one.
    std::optional<Point> intersection(const SnapSegment& line) const;

    bool operator==(const SnapSegment&) const = default;
};

// What a text object offers to snap to, in document coordinates. The glyphs' outlines come apart
// from it, since they take much more memory: NativeText::glyphContour().
struct GlyphSnapGeometry {
    std::vector<SnapSegment> metrics;  // keyed by row, run and feature
    Rect contourBounds = Rect::null();

    // Null when there is nothing.
    Rect bounds() const {
        Rect box = contourBounds;
        for (const auto& segment : metrics) box = box.united(segment.a).united(segment.b);
        return box;
    }
};

}  // namespace zerafin
