#include "core/text/GlyphSnapGeometry.h"
#include "core/text/NativeText.h"
#include "core/text/TextLayout.h"

namespace zerafin {

namespace {

struct RunInk {
    PathBuilder outlines;  // in layout space
    Rect box = Rect::null();
};

// Glyphs for missing characters don't count.
RunInk inkOf(const TextLayout::Row& row, const GlyphRun& run) {
    RunInk ink;
    for (const ShapedGlyph& glyph : run.glyphs) {
        if (glyph.glyph == 0) continue;
        const auto outline = run.font.outline(glyph.glyph, TextLayout::placement(row, glyph));
        if (!outline) continue;
        ink.outlines.append(*outline);
        ink.box = ink.box.united(outline->boundingBox());
    }
    return ink;
}

}  // namespace

GlyphSnapGeometry NativeText::glyphSnapGeometry(const AffineTransform& transform) const {
    const auto layout = TextLayout::cached(runs);
    GlyphSnapGeometry geometry;
    if (!layout->missingFonts.empty()) return geometry;

    const auto toDocument = placement(layout->size).concatenating(transform);
    PathBuilder outlines;
    for (std::size_t rowIndex = 0; rowIndex < layout->rows.size(); ++rowIndex) {
        const auto& row = layout->rows[rowIndex];
        for (std::size_t runIndex = 0; runIndex < row.runs.size(); ++runIndex) {
            const GlyphRun& run = row.runs[runIndex];
            RunInk ink = inkOf(row, run);
            if (ink.box.isNull() || ink.box.width <= 0) continue;
            outlines.append(ink.outlines.build(), toDocument);

            const auto addLine = [&](GlyphFeature feature, double height) {
                const double y = row.baseline - height;
                geometry.metrics.push_back({toDocument.apply(Point{ink.box.minX(), y}),
                                            toDocument.apply(Point{ink.box.maxX(), y}),
                                            std::to_string(rowIndex) + ":" +
                                                std::to_string(runIndex) + ":" +
                                                std::string(rawValue(feature)),
                                            feature});
            };
            addLine(GlyphFeature::baseline, 0);
            if (run.font.capHeight() > 0) addLine(GlyphFeature::capHeight, run.font.capHeight());
            if (run.font.xHeight() > 0) addLine(GlyphFeature::xHeight, run.font.xHeight());
        }
    }
    geometry.path = outlines.build();
    return geometry;
}

std::optional<SnapSegment> NativeText::baselineGuide(const AffineTransform& transform) const {
    const auto layout = TextLayout::cached(runs);
    if (!layout->missingFonts.empty() || layout->rows.empty()) return std::nullopt;
    const auto& row = layout->rows[0];
    Rect box = Rect::null();
    for (const GlyphRun& run : row.runs)
        if (const Rect ink = inkOf(row, run).box; !ink.isNull() && ink.width > 0)
            box = box.united(ink);
    if (box.isNull()) return std::nullopt;
    const auto toDocument = placement(layout->size).concatenating(transform);
    return SnapSegment{toDocument.apply(Point{box.minX(), row.baseline}),
                       toDocument.apply(Point{box.maxX(), row.baseline}), "",
                       GlyphFeature::baseline};
}

}  // namespace zerafin
