/*
 * Turns a laid-out text into shapes and lines to snap to, in document space. The three methods
 * take the same cached layout and map it by the text's own placement first and the caller's
 * transform second. If a font is missing they return nothing to snap to, since the ink of a
 * substitute isn't that of the text.
 */
#include "core/text/GlyphSnapGeometry.h"
#include "core/text/NativeText.h"
#include "core/text/TextLayout.h"

namespace zerafin {

namespace {

// In layout space. Null without ink. Glyphs for missing characters don't count, nor do those
// without an outline.
Rect inkOf(const TextLayout::Row& row, const GlyphRun& run) {
    // Starts null rather than at zero, which would pull the origin into the union.
    Rect box = Rect::null();
    for (const ShapedGlyph& glyph : run.glyphs)
        if (glyph.glyph != missingGlyph && run.font.hasOutline(glyph.glyph))
            box = box.united(
                TextLayout::placement(row, glyph).apply(run.font.boundingBox(glyph.glyph)));
    // Boxes without width, as a space may have, can unite to something that isn't null, so they
    // are turned into null here for the callers to test.
    return box.width > 0 ? box : Rect::null();
}

}  // namespace

Path NativeText::glyphContour(const AffineTransform& transform) const {
    const auto layout = TextLayout::cached(runs);
    if (!layout->missingFonts.empty()) return {};
    const auto toDocument = placement(layout->size).concatenating(transform);
    return layout->outlineOfCharacters().transformed(toDocument).value_or(Path());
}

// Gives each run with ink its own lines, as wide as that ink. A cap height or x-height the font
// doesn't state, being 0, gets no line, as it would lie on the baseline.
GlyphSnapGeometry NativeText::glyphSnapGeometry(const AffineTransform& transform) const {
    const auto layout = TextLayout::cached(runs);
    GlyphSnapGeometry geometry;
    if (!layout->missingFonts.empty()) return geometry;

    const auto toDocument = placement(layout->size).concatenating(transform);
    for (std::size_t rowIndex = 0; rowIndex < layout->rows.size(); ++rowIndex) {
        const auto& row = layout->rows[rowIndex];
        for (std::size_t runIndex = 0; runIndex < row.runs.size(); ++runIndex) {
            const GlyphRun& run = row.runs[runIndex];
            const Rect ink = inkOf(row, run);
            if (ink.isNull()) continue;
            geometry.contourBounds = geometry.contourBounds.united(toDocument.apply(ink));

            const auto addLine = [&](GlyphFeature feature, double height) {
                // Layout y grows downwards, so a height is subtracted: with the baseline at 80, a
                // cap height of 70 lies at 10. The key names row, run and feature, as in
                // "1:0:Baseline" for the first run of the second row.
                const double y = row.baseline - height;
                geometry.metrics.push_back(
                    {toDocument.apply(Point{ink.minX(), y}), toDocument.apply(Point{ink.maxX(), y}),
                     std::to_string(rowIndex) + ":" + std::to_string(runIndex) + ":" +
                         std::string(rawValue(feature)),
                     feature});
            };
            addLine(GlyphFeature::baseline, 0);
            if (run.font.capHeight() > 0) addLine(GlyphFeature::capHeight, run.font.capHeight());
            if (run.font.xHeight() > 0) addLine(GlyphFeature::xHeight, run.font.xHeight());
        }
    }
    // The box of a turned text is smaller than that of its turned boxes.
    if (toDocument.b != 0 || toDocument.c != 0)
        geometry.contourBounds = glyphContour(transform).boundingBox();
    return geometry;
}

// Gives one line for the first row, from the leftmost to the rightmost ink of its runs, whatever
// their fonts. Nothing if that row has no ink, even when later rows do.
std::optional<SnapSegment> NativeText::baselineGuide(const AffineTransform& transform) const {
    const auto layout = TextLayout::cached(runs);
    if (!layout->missingFonts.empty() || layout->rows.empty()) return std::nullopt;
    const auto& row = layout->rows[0];
    Rect box = Rect::null();
    for (const GlyphRun& run : row.runs) box = box.united(inkOf(row, run));
    if (box.isNull()) return std::nullopt;
    const auto toDocument = placement(layout->size).concatenating(transform);
    return SnapSegment{toDocument.apply(Point{box.minX(), row.baseline}),
                       toDocument.apply(Point{box.maxX(), row.baseline}), "",
                       GlyphFeature::baseline};
}

}  // namespace zerafin
