#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <tuple>
#include <vector>

#include "core/text/TextRun.h"
#include "platform/base/Geometry.h"
#include "platform/base/SharedList.h"
#include "platform/fonts/Font.h"
#include "platform/json/Coding.h"
#include "platform/path/Path.h"

namespace zerafin {

class DrawingContext;
struct Color;
struct GlyphSnapGeometry;
struct SnapSegment;
struct SVGTextCluster;
struct TextSpacingChange;

// The styled text of a text object. Lines break only where the characters say so. The text is laid
// out in a space of its own (origin at the top left, y down, points), and the block is then
// stretched into `bounds`, each axis on its own. All questions about its looks are answered from a
// shared cache of layouts and may be asked on any thread.
struct NativeText {
    static constexpr std::size_t maximumRuns = 4096;

    Rect bounds;  // in the object's local space
    SharedList<TextRun> runs;

    static constexpr auto fields() {
        return std::tuple{json::field("bounds", &NativeText::bounds),
                          json::field("runs", &NativeText::runs)};
    }

    // At its natural size, with the top left corner at the point (a whole one when pixel-aligned).
    static NativeText placed(Point origin, SharedList<TextRun> runs, bool pixelAligned);

    // Says nothing about the length of the text, which documents and editing limit.
    bool isValid() const;
    static bool areValid(const SharedList<TextRun>&);
    std::string string() const;

    // The top left corner and the stretching stay, the bounds follow the new text.
    NativeText replacingRuns(SharedList<TextRun>) const;

    struct Range {
        std::size_t location = 0, length = 0;
    };  // UTF-16 units of string()
    // For the whole text without a range. Nothing when the change cannot be applied.
    std::optional<NativeText> applyingSpacing(const TextSpacingChange&,
                                              std::optional<Range> = {}) const;

    Size layoutSize() const;  // at least 1 × 1
    std::vector<double> layoutBaselines()
        const;  // distance of each row's from the top of the layout
    std::vector<std::string> missingFonts()
        const;                              // names of requested fonts that are not installed
    bool hasGlyphsWithoutOutlines() const;  // as colour and bitmap glyphs are
    std::vector<SVGTextCluster> svgTextClusters() const;

    // In local space from here on.
    Rect inkBounds() const;  // null without ink
    // Every glyph with the map from its font's space (y up).
    struct Letter {
        Font font;
        GlyphID glyph;
        AffineTransform place;
        bool operator==(const Letter&) const = default;
    };
    std::vector<Letter> letters() const;
    // One for each glyph with an outline; the flag adds the boxes of glyphs that have ink but no
    // outline.
    std::vector<Path> glyphPaths(bool includingBitmapGlyphBoxes) const;
    Path normalizedOutlinePath() const;  // all outlines as one area
    // The glyphs' control polygons together, measured no farther than just beyond the limit.
    double outlineLength(double limit) const;
    Path path() const { return normalizedOutlinePath(); }
    // Colour and bitmap glyphs keep their own colours and take the alpha only.
    void draw(DrawingContext&, const Color&) const;

    // In document coordinates, given the object's transform. Empty when a font is missing.
    GlyphSnapGeometry glyphSnapGeometry(const AffineTransform&) const;
    Path glyphContour(const AffineTransform&) const;  // all letters as one area
    std::optional<SnapSegment> baselineGuide(const AffineTransform&) const;

    bool operator==(const NativeText&) const = default;

  private:
    AffineTransform placement(const Size& layoutSize) const;  // layout space to local space
};

}  // namespace zerafin
